/** Volume profiles and the anchored VWAP. */
import { getYaxisValue } from '../axes/priceScale'
import type { _PanelParam, DrawObj } from '../state/records'
import { type AxisTag, describeTools } from '../state/toolFacts'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'

function newestValueTag(drawing: DrawObj, panel: _PanelParam): AxisTag[] | undefined {
  const newest: number | undefined = drawing.dataRemember?.data?.res?.at(-1)
  // An anchor later than all that the time axis shows, as in a replay, has no place: the value is that of an earlier paint.
  const isPainted = Number.isFinite(drawing.points[0].x)
  if (!drawing.showPriceLabel || newest === undefined || !isPainted) return undefined
  return [{ y: getYaxisValue(newest, panel), fillColor: drawing.lineColor }]
}

describeTools([T.ANCHORED_VWAP], { isAlwaysVisible: true, priceTags: newestValueTag })
describeTools([T.FIXED_RANGE_VOLUME_PROFILE], { points: 2, isAlwaysVisible: true })
describeTools([T.ANCHORED_VOLUME_PROFILE], { isAlwaysVisible: true })
