/** Paints profile indicators that cover a single range of bars: the visible bars, or those since an anchor. */
import { getYaxisValue } from '../../axes/priceScale'
import { getXValueByIdx } from '../../axes/viewport'
import { calcPocHandle } from '../../objects/valueArea'
import { plotArea } from '../../paint/geometry'
import { findBarSpan } from '../../profiles/barSpans'
import { ProfileShapes, type ProfileStyle } from '../../profiles/histogram'
import { objSelAssistMap } from '../../state/engine'
import type { _PanelParam, DrawObj } from '../../state/records'
import type { RangeProfile } from '../../state/volumeProfiles'
import { rowLayoutOf } from './profileIndicators'

interface RangeOptions extends ProfileStyle {
  volumnPoint: number
  /** Bars and lines may use the whole width of the panel, instead of the width of the range. */
  spaceBetween: boolean
}

const optionsOf = ({ strandOption }: DrawObj) => strandOption as RangeOptions

interface Layout {
  /** Right edge of the profile. */
  readonly right: 'axis' | 'newest bar'
  readonly growsFrom: 'left' | 'right'
  readonly background?: string
}

/**
 * Finds the bar indexes of a range by its times, because each new bar shifts the indexes. If the range ended with the
 * newest bar, it now includes the new bars.
 */
function currentBarSpan(
  { startTime = Number.NaN, endTime = Number.NaN, firstIdx = 0 }: RangeProfile,
  panel: _PanelParam,
) {
  const span = findBarSpan(panel, { startTime, endTime: endTime - 1 })
  return firstIdx > 0 ? span : { ...span, endXIdx: 0 }
}

export function paintRangeProfile(
  ctx: CanvasRenderingContext2D,
  panel: _PanelParam,
  obj: DrawObj,
  profile: RangeProfile,
  layout: Layout,
): void {
  const shapes = new ProfileShapes(panel)
  const { high, low, step = 0, price, volume, volumeRate } = profile
  const { startXIdx, endXIdx } = Object.assign(profile, currentBarSpan(profile, panel))
  const left = getXValueByIdx(startXIdx, panel) - panel.wItem / 2
  const width = (startXIdx - endXIdx + 1) * panel.wItem
  const right = layout.right === 'axis' ? plotArea(panel).right : left + width
  if (layout.background) {
    const y = getYaxisValue(high, panel)
    shapes.addBox(layout.background, { x: left, y, width, height: getYaxisValue(low, panel) - y })
  }
  if (price?.length && volume && volumeRate) {
    const options = optionsOf(obj)
    const { setType, setSize } = rowLayoutOf(obj)
    const { spaceBetween, volumnPoint } = options
    shapes.addHistogram(
      {
        price,
        volume,
        volumeRate,
        area: calcPocHandle(profile, volumnPoint, setType === 0 ? setSize : undefined),
        rowHeight: getYaxisValue(0, panel) - getYaxisValue(step, panel),
        left,
        right,
        growsFrom: layout.growsFrom,
        baseWidth: spaceBetween ? panel.width : width,
        lineRange: spaceBetween ? [0, panel.width] : undefined,
        emptyRows: 'lines',
        labelSizes: 'shared',
      },
      options,
    )
  }
  shapes.paint(ctx)
  objSelAssistMap[obj.name] = { list: shapes.hits, begin: 0, end: 0 }
}
