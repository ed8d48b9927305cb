/** The tags that indicator levels and drawings put on the axes. */
import { getYaxisValue } from '../axes/priceScale'
import { verticalLineNeedDraw } from '../objects/drawObj'
import { guarded } from '../objects/guard'
import { drawToolModules, indexModules } from '../objects/kinds'
import { checkPeriodVisible } from '../objects/periodVisibility'
import { drawPriceInYAxis, drawTimeInXAxis } from '../paint/axisTags'
import { plotArea } from '../paint/geometry'
import { setContext } from '../paint/lineStyle'
import { _draw_round_rect } from '../paint/primitives'
import { textWidth } from '../paint/text'
import { _drawObjArray } from '../state/engine'
import { webChart_GetMainPanelByPanel } from '../state/lookups'
import type { _PanelParam, DrawObj } from '../state/records'
import { webChart_FrameParam } from '../state/themes'
import { drawHideType, webChart_DrawObjStatus } from '../vocabulary/enumerations'
import { factsOf } from '../vocabulary/toolFacts'
import { isIndexType, webChart_ToolType as T } from '../vocabulary/toolTypes'

type Context = CanvasRenderingContext2D

interface Level {
  value: number | string
  lineColor: string
  show?: boolean
}

/** The newest values that indicators tell among the prices. They lie under the tag of the newest price, which counts more. */
export function drawNewestValueTags(ctx: Context, panel: _PanelParam, objects: readonly DrawObj[]): void {
  for (const obj of objects.filter(isIndexType)) {
    guarded(obj, () => drawPriceInYAxis(ctx, obj, panel, indexModules.find(obj.type)?.priceTags?.(obj, panel) ?? []))
  }
}

/** The value tags of indicator levels and the price tags of drawings, for the objects that a panel shows. */
export function webchart_horizontalLine_text_in_yaxis(
  ctx: Context,
  panel: _PanelParam,
  objects: readonly DrawObj[],
): void {
  for (const obj of objects) {
    guarded(obj, () => {
      if (isIndexType(obj)) {
        drawLevelTags(ctx, panel, obj)
        return
      }
      // Its points were placed when it was painted.
      const tags = drawToolModules.find(obj.type)?.priceTags?.(obj, panel)
      if (tags) drawPriceInYAxis(ctx, obj, panel, tags)
    })
  }
}

function drawLevelTags(ctx: Context, panel: _PanelParam, { type, strandOption }: DrawObj): void {
  const levels: readonly Level[] = strandOption.horizontals ?? []
  const hasSwitches = type === T.INDEX_PROFILES_DELTA || type === T.INDEX_PROFILES_CVD
  const { y_axis } = panel
  const margin = y_axis.font_x_offset
  const h = Number.parseInt(y_axis.fontSize, 10) + 2 * margin
  const x = panel.width - y_axis.width + y_axis.wPtTag
  const { bottom } = plotArea(panel)
  for (const { value, lineColor, show } of levels) {
    if (hasSwitches && !show) continue
    const middle = getYaxisValue(value, panel)
    // Of a level out of sight, a sliver of the tag would look like a mark.
    if (middle < 0 || middle > bottom) continue
    setContext(ctx, { font: `${y_axis.fontSize} ${y_axis.fontFamily}`, textBaseline: 'top' })
    const text = (Number(value) || 0).toFixed(y_axis.precision)
    const top = middle - h / 2
    const w = textWidth(ctx, text) + 2 * margin
    // The end of a longer label behind the tag would read as further digits of its value.
    ctx.clearRect(x, top, y_axis.width, h)
    _draw_round_rect(ctx, { x, y: Math.round(top), w, h, r: webChart_FrameParam.radius }, { fill: lineColor })
    setContext(ctx, { fillStyle: '#ffffff' })
    ctx.fillText(text, x + margin, top + margin)
  }
}

/** The time tags of vertical and cross lines, which belong to the whole chart. */
export function webchart_drawTimeMsg_in_xaxis(ctx: Context, panel: _PanelParam): void {
  const mainPanel = webChart_GetMainPanelByPanel(panel)
  if (!mainPanel || mainPanel.hide_type === drawHideType.DRAW || mainPanel.hide_type === drawHideType.ALL) return
  const isShown = (obj: DrawObj) =>
    obj.status !== webChart_DrawObjStatus.edit_ing &&
    obj.symbolId === mainPanel.stock?.symbolId &&
    verticalLineNeedDraw(obj, panel) &&
    checkPeriodVisible(obj, panel)
  for (const obj of _drawObjArray.filter((each) => factsOf(each).tagsTime)) {
    guarded(obj, () => {
      if (isShown(obj)) drawTimeInXAxis(ctx, obj, panel)
    })
  }
}
