/** The canvas over all panels, on which a drawing is created or dragged. */
import { engine } from '../state/engine'
import type { _PanelParam } from '../state/records'

/** Clears what a drawing in progress has spilled outside the plot of its panel. */
export function clearOuterAreaOfPanel(panel: _PanelParam): void {
  const { _displayCanvas: canvas, _displayCtx: ctx } = engine
  if (!canvas || !ctx) return
  const { x, y, width, height, x_axis, y_axis } = panel
  const right = x + width - (y_axis.visibility ? y_axis.width : 0)
  const bottom = y + height - (x_axis.visibility ? x_axis.height : 0)
  if (x > 0) ctx.clearRect(0, 0, x, canvas.height)
  if (y > 0) ctx.clearRect(0, 0, canvas.width, y)
  if (right < canvas.width) ctx.clearRect(right, 0, canvas.width - right, canvas.height)
  if (bottom < canvas.height) ctx.clearRect(0, bottom, canvas.width, canvas.height - bottom)
}
