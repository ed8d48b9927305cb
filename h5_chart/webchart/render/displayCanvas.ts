/** The canvas over all panels, on which a drawing is created or dragged. */
import { drawTools } from '../objects/dispatch'
import { clearDisplayCanvas } from '../state/canvas'
import { engine } from '../state/engine'
import { webChart_GetPanelParamByName } from '../state/lookups'
import { plotHeight, plotWidth } from '../state/plot'
import type { _PanelParam } from '../state/records'
import { followChart } from './anchoredPoints'

/** Paints the drawing that is being made. Live prices may have moved the chart since the last tap: its points go along. */
export function paintDrawingInProgress(): void {
  const { _curDrawingObj: drawing, _displayCtx: ctx } = engine
  const panel = webChart_GetPanelParamByName(drawing?.belong)
  if (!drawing || drawing.drawFinishStatus || !panel || !ctx) return
  followChart(drawing.points, panel)
  clearDisplayCanvas()
  drawTools(ctx, drawing, panel)
  clearOuterAreaOfPanel(panel)
}

/** Clears what a drawing in progress has spilled outside the plot of its panel. */
export function clearOuterAreaOfPanel(panel: _PanelParam): void {
  const { _displayCanvas: canvas, _displayCtx: ctx } = engine
  if (!canvas || !ctx) return
  const { x, y } = panel
  const [right, bottom] = [x + plotWidth(panel), y + plotHeight(panel)]
  if (x > 0) ctx.clearRect(0, 0, x, canvas.height)
  if (y > 0) ctx.clearRect(0, 0, canvas.width, y)
  if (right < canvas.width) ctx.clearRect(right, 0, canvas.width - right, canvas.height)
  if (bottom < canvas.height) ctx.clearRect(0, bottom, canvas.width, canvas.height - bottom)
}
