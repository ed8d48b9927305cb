/**
 * The plot of a panel on the canvas in use. A drawing at rest is painted on its panel's own canvas; one that is made or
 * dragged, on the display canvas over all panels, where the panel's corner counts too.
 */
import { drawingArea } from '../paint/geometry'
import { engine } from '../state/engine'
import type { _PanelParam, Point } from '../state/records'

export interface PlotArea {
  readonly left: number
  readonly top: number
  readonly right: number
  readonly bottom: number
}

/** The panel's corner in the pixels of a context. */
export function cornerOn(ctx: CanvasRenderingContext2D, panel: _PanelParam): Point {
  return ctx === engine._displayCtx ? { x: panel.x, y: panel.y } : { x: 0, y: 0 }
}

export function plotOn(ctx: CanvasRenderingContext2D, panel: _PanelParam): PlotArea {
  const { x: left, y: top } = cornerOn(ctx, panel)
  const { width, height } = drawingArea(panel)
  return { left, top, right: left + width, bottom: top + height }
}

/** Where the ray from `start` through `through` leaves the plot. One that goes away from the plot ends at `through`. */
export function endOfRay(start: Point, through: Point, plot: PlotArea): Point {
  const [dx, dy] = [through.x - start.x, through.y - start.y]
  // In lengths from `start` to `through`.
  const toSide = dx === 0 ? Number.POSITIVE_INFINITY : ((dx < 0 ? plot.left : plot.right) - start.x) / dx
  const toTopOrBottom = dy === 0 ? Number.POSITIVE_INFINITY : ((dy < 0 ? plot.top : plot.bottom) - start.y) / dy
  const exit = Math.min(toSide, toTopOrBottom)
  return exit >= 0 && Number.isFinite(exit) ? { x: start.x + exit * dx, y: start.y + exit * dy } : through
}
