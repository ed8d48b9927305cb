/** Paints the tags of indicators and drawings on the price axis and the time axis. */
import { getYaxisValue } from '../axes/priceScale'
import { getPointX, verticalLineNeedDraw } from '../objects/drawObj'
import { runGuarded } from '../objects/guard'
import { drawToolModules, indexModules } from '../objects/kinds'
import { checkPeriodVisible } from '../objects/periodVisibility'
import { drawPriceInYAxis, drawTimeInXAxis, drawValueTag } from '../paint/axisTags'
import { _drawObjArray } from '../state/engine'
import { webChart_GetMainPanelByPanel } from '../state/lookups'
import type { _PanelParam, DrawObj } from '../state/records'
import { drawHideType, webChart_DrawObjStatus } from '../vocabulary/enumerations'
import { toolInfoOf } from '../vocabulary/toolFacts'
import { isIndexType, webChart_ToolType as T } from '../vocabulary/toolTypes'

type Context = CanvasRenderingContext2D

interface Level {
  value: number | string
  lineColor: string
  show?: boolean
}

/**
 * Paints tags with the newest values of indicators on the price axis. Call before the price lines are painted, so that
 * the tag of the last price, which is more important, covers these tags.
 */
export function drawNewestValueTags(ctx: Context, panel: _PanelParam, objects: readonly DrawObj[]): void {
  for (const obj of objects) {
    if (!isIndexType(obj)) continue
    runGuarded(obj, () => {
      const tags = indexModules.find(obj.type)?.priceTags?.(obj, panel)
      if (tags) drawPriceInYAxis(ctx, obj, panel, tags)
    })
  }
}

/**
 * Paints tags on the price axis for the levels of indicators and the prices of drawings. `objects` are the
 * visible objects of the panel.
 */
export function webchart_horizontalLine_text_in_yaxis(ctx: Context, panel: _PanelParam, objects: readonly DrawObj[]) {
  for (const obj of objects) {
    runGuarded(obj, () => {
      if (isIndexType(obj)) {
        drawLevelTags(ctx, panel, obj)
        return
      }
      // The pixels of the drawing's points were computed when the drawing was painted.
      const tags = drawToolModules.find(obj.type)?.priceTags?.(obj, panel)
      if (tags) drawPriceInYAxis(ctx, obj, panel, tags)
    })
  }
}

function drawLevelTags(ctx: Context, panel: _PanelParam, { type, strandOption }: DrawObj): void {
  const levels: readonly Level[] = strandOption.horizontals ?? []
  // Only the levels of these two indicators have a `show` switch.
  const canHideLevels = type === T.INDEX_PROFILES_DELTA || type === T.INDEX_PROFILES_CVD
  for (const { value, lineColor, show } of levels) {
    const isHidden = canHideLevels && !show
    if (!isHidden) drawValueTag(ctx, panel, getYaxisValue(value, panel), lineColor, Number(value) || 0)
  }
}

/** Paints time tags on the time axis for the vertical lines and cross lines in all panels of a chart. */
export function webchart_drawTimeMsg_in_xaxis(ctx: Context, panel: _PanelParam): void {
  const mainPanel = webChart_GetMainPanelByPanel(panel)
  if (!mainPanel || mainPanel.hide_type === drawHideType.DRAW || mainPanel.hide_type === drawHideType.ALL) return
  for (const drawing of _drawObjArray) {
    // Lines whose drawing tool hasn't loaded yet aren't painted, so they get no tag.
    const hasTimeTag = toolInfoOf(drawing).hasTimeTag && drawToolModules.find(drawing.type)
    if (hasTimeTag) runGuarded(drawing, () => drawTimeTag(ctx, panel, mainPanel, drawing))
  }
}

function drawTimeTag(ctx: Context, panel: _PanelParam, { stock }: _PanelParam, drawing: DrawObj): void {
  const isDragged = drawing.status === webChart_DrawObjStatus.edit_ing
  if (isDragged || drawing.symbolId !== stock?.symbolId) return
  if (!verticalLineNeedDraw(drawing, panel) || !checkPeriodVisible(drawing, panel)) return
  drawTimeInXAxis(ctx, drawing, panel, getPointX(drawing.points[0], panel))
}
