/** The tags that indicator levels and drawings put on the axes. */
import { getYaxisValue } from '../axes/priceScale'
import { verticalLineNeedDraw, xOfTime } from '../objects/drawObj'
import { guarded } from '../objects/guard'
import { drawToolModules, indexModules } from '../objects/kinds'
import { checkPeriodVisible } from '../objects/periodVisibility'
import { drawPriceInYAxis, drawTimeInXAxis, drawValueTag } from '../paint/axisTags'
import { _drawObjArray } from '../state/engine'
import { webChart_GetMainPanelByPanel } from '../state/lookups'
import type { _PanelParam, DrawObj } from '../state/records'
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
  for (const { value, lineColor, show } of levels) {
    if (hasSwitches && !show) continue
    drawValueTag(ctx, panel, getYaxisValue(value, panel), lineColor, Number(value) || 0)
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
  // While the code of the tools is on its way, there is no line to tag.
  for (const obj of _drawObjArray.filter((each) => factsOf(each).tagsTime && drawToolModules.find(each.type))) {
    guarded(obj, () => {
      if (isShown(obj)) drawTimeInXAxis(ctx, obj, panel, xOfTime(obj.points[0], panel))
    })
  }
}
