/** Paints on the display canvas, which lies over all panels and shows drawings while the user creates or drags them. */
import { drawTools } from '../objects/dispatch'
import { clearDisplayCanvas } from '../state/canvas'
import { engine } from '../state/engine'
import { webChart_GetPanelParamByName } from '../state/lookups'
import { plotHeight, plotWidth } from '../state/plot'
import type { _PanelParam } from '../state/records'
import { movePointsWithChart } from './anchoredPoints'

/**
 * Paints the drawing in progress. Moves its points with the chart first, because live prices may have changed the price
 * scale or added a bar since the last tap.
 */
export function paintDrawingInProgress(): void {
  const { _curDrawingObj: drawing, _displayCtx: ctx } = engine
  const panel = webChart_GetPanelParamByName(drawing?.belong)
  if (!drawing || drawing.drawFinishStatus || !panel || !ctx) return
  movePointsWithChart(drawing.points, panel)
  clearDisplayCanvas()
  drawTools(ctx, drawing, panel)
  clearOuterAreaOfPanel(panel)
}

/**
 * Clears the parts of the display canvas outside the plot area of `panel`, because a drawing may have been painted
 * there.
 */
export function clearOuterAreaOfPanel(panel: _PanelParam): void {
  const { _displayCanvas: canvas, _displayCtx: ctx } = engine
  if (!canvas || !ctx) return
  const { x, y } = panel
  const right = x + plotWidth(panel)
  const bottom = y + plotHeight(panel)
  // The size of the canvas is in device pixels, so some of these rectangles extend beyond the canvas.
  if (x > 0) ctx.clearRect(0, 0, x, canvas.height)
  if (y > 0) ctx.clearRect(0, 0, canvas.width, y)
  if (right < canvas.width) ctx.clearRect(right, 0, canvas.width - right, canvas.height)
  if (bottom < canvas.height) ctx.clearRect(0, bottom, canvas.width, canvas.height - bottom)
}
