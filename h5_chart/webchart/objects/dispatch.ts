/**
 * Paints drawings with their drawing tools: finished drawings on the canvas of their panel, new and dragged ones on the
 * display canvas. On the display canvas, points are in display pixels. The tools always work in panel pixels.
 */
import { drawPriceInYAxis, drawTimeInXAxis } from '../paint/axisTags'
import { editGraph } from '../paint/dragStep'
import type { HitRect } from '../paint/hit'
import { collectPaintedParts } from '../paint/paintedParts'
import { engine } from '../state/engine'
import { webChart_GetMainPanelByPanel, webChart_GetPanelParamByName } from '../state/lookups'
import type { _PanelParam, DrawObj, DrawPoint } from '../state/records'
import { drawHideType } from '../vocabulary/enumerations'
import { toolInfoOf } from '../vocabulary/toolFacts'
import { convertPanelIdxPrice2PanelXy } from './drawObj'
import { paintGuarded, paintWithSavedState } from './guard'
import { drawToolModules } from './kinds'

type Context = CanvasRenderingContext2D

export function drawTools(ctx: Context, drawObj: DrawObj | null | undefined, panel: _PanelParam): void {
  const areDrawingsHidden = panel.hide_type === drawHideType.DRAW || panel.hide_type === drawHideType.ALL
  if (!drawObj || areDrawingsHidden) return
  paintInPanelPixels(ctx, drawObj, panel, () => drawToolModules.find(drawObj.type)?.draw(ctx, drawObj, panel))
}

/**
 * Moves a dragged drawing by one step, and paints it with its tags on the axes. `xOffset` and `yOffset` are the
 * distance from the previous step. `x` and `y` are the touch point in display pixels.
 */
export function drawToolsInEditMode(
  ctx: Context,
  drawObj: DrawObj | null | undefined,
  panel: _PanelParam,
  xOffset: number,
  yOffset: number,
  x: number,
  y: number,
): void {
  const tool = drawObj && drawToolModules.find(drawObj.type)
  if (!tool || toolInfoOf(drawObj).isNeverDragged) return
  paintInPanelPixels(ctx, drawObj, panel, () => {
    if (tool.drawInEditMode) tool.drawInEditMode(ctx, drawObj, panel, xOffset, yOffset, x - panel.x, y - panel.y)
    else editGraph(ctx, drawObj, panel, xOffset, yOffset, (...args) => tool.draw(...args))
  })
  webchart_drawg_tool_axisMsg(ctx, drawObj, panel)

  // The time tag lies on the chart's time axis, which may be in another panel.
  const needsTagInOtherPanel = toolInfoOf(drawObj).hasTimeTag && !panel.x_axis.visibility
  if (!needsTagInOtherPanel) return
  const timeAxisPanel = webChart_GetMainPanelByPanel(panel)?.child.find((child) => child.x_axis.visibility)
  if (timeAxisPanel) paintInPanelPixels(ctx, drawObj, timeAxisPanel, () => drawTimeInXAxis(ctx, drawObj, timeAxisPanel))
}

/** Paints the price and time tags of a dragged drawing on the axes, if its tool has such tags. */
export function webchart_drawg_tool_axisMsg(ctx: Context, drawObj: DrawObj, panel: _PanelParam): void {
  const { hasPriceTag, dragsPriceTags, hasTimeTag } = toolInfoOf(drawObj)
  paintInPanelPixels(ctx, drawObj, panel, () => {
    if (hasPriceTag || dragsPriceTags) {
      const priceTags = drawToolModules.find(drawObj.type)?.priceTags?.(drawObj, panel)
      drawPriceInYAxis(ctx, drawObj, panel, priceTags)
    }
    if (hasTimeTag) drawTimeInXAxis(ctx, drawObj, panel)
  })
}

/**
 * Context of a canvas that is never shown. `findHandleAndTextBoxes` paints on it to find out where
 * the parts of a drawing lie.
 */
const hiddenCtx = document.createElement('canvas').getContext('2d')

/**
 * Returns the boxes of a drawing's texts, and of its handles if it is selected. They are in display pixels, with the
 * smallest box first.
 */
export function findHandleAndTextBoxes(drawObj: DrawObj): HitRect[] {
  const panel = webChart_GetPanelParamByName(drawObj.belong)
  if (!panel || !hiddenCtx || !convertPanelIdxPrice2PanelXy(drawObj, panel)) return []
  // The boxes are recorded while the drawing is painted. `collectPaintedParts` sorts them by size.
  const boxes = collectPaintedParts(() => drawTools(hiddenCtx, drawObj, panel))
  return boxes.map((box) => ({ ...box, x: box.x + panel.x, y: box.y + panel.y }))
}

/**
 * Calls `paint` while the drawing's points are in panel pixels. On the display canvas, the points are converted before
 * the call, and back after it.
 */
function paintInPanelPixels(ctx: Context, drawObj: DrawObj, panel: _PanelParam, paint: () => void): void {
  if (ctx !== engine._displayCtx) {
    paintGuarded(ctx, drawObj, paint)
    return
  }
  const originals = new Map(drawObj.points.map((point) => [point, { ...point }]))
  for (const point of originals.keys()) toPanelPixels(point, panel)
  paintWithSavedState(ctx, () => {
    ctx.translate(panel.x, panel.y)
    paintGuarded(ctx, drawObj, paint)
  })
  for (const [point, original] of originals) toDisplayPixels(point, original, panel)
  for (const point of drawObj.points) {
    const wasAddedByPaint = !originals.has(point)
    if (wasAddedByPaint) Object.assign(point, { x: point.x + panel.x, y: point.y + panel.y })
  }
}

const coordinateFields = ['x', 'xEditing', 'y', 'yEditing'] as const
/** Returns the distance between a value in display pixels and the same value in panel pixels. */
const panelOffset = (field: string, panel: _PanelParam): number => (field.startsWith('x') ? panel.x : panel.y)

function toPanelPixels(point: DrawPoint, panel: _PanelParam): void {
  for (const field of coordinateFields) {
    if (point[field] !== undefined) point[field] -= panelOffset(field, panel)
  }
}

/** Converts a point back to display pixels. `original` is the point before its conversion to panel pixels. */
function toDisplayPixels(point: DrawPoint, original: DrawPoint, panel: _PanelParam): void {
  for (const field of coordinateFields) {
    const displayValue = original[field]
    if (displayValue === undefined) continue
    const offset = panelOffset(field, panel)
    const isUnchanged = point[field] === displayValue - offset
    // The original value is exact. An addition could have a rounding error.
    point[field] = isUnchanged ? displayValue : Number(point[field]) + offset
  }
}
