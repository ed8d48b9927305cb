/** Paints a line through points, for the line, area and tick displays. */
import { crispPen } from '../paint/crispLines'
import { setContext, setLineStyle } from '../paint/lineStyle'
import type { _PanelParam, DrawObj, Point } from '../state/records'
import { isSuperposition } from '../vocabulary/toolTypes'
import { _getKLine_default_theme_option } from './common'

type Context = CanvasRenderingContext2D

/** Width of all lines, in px. */
const lineWidth = 2

/** Returns the line colour of a series: for an overlaid symbol its own colour, otherwise the theme's. */
export function seriesLineColor(panel: _PanelParam, obj: DrawObj): string {
  return (isSuperposition(obj) && obj.lineColor) || _getKLine_default_theme_option(panel).lineColor
}

/** Adds the points to the current path, aligned to device pixels. In an empty path, the first point is the start. */
export function tracePoints(ctx: Context, points: readonly Point[]): void {
  const { snapToPixel } = crispPen(ctx, lineWidth)
  for (const { x, y } of points) ctx.lineTo(snapToPixel(x), snapToPixel(y))
}

export function webchart_kLine_line_draw_fn(
  ctx: Context,
  panel: _PanelParam,
  points: readonly Point[],
  obj: DrawObj,
  { strokeStyle = seriesLineColor(panel, obj) }: { strokeStyle?: string } = {},
): void {
  if (points.length === 0) return
  ctx.setLineDash([])
  if (isSuperposition(obj)) {
    // Sets only the dash pattern. The length of its dashes depends on the symbol's own line width, although all lines
    // have the same width.
    setLineStyle(ctx, obj.lineStyle, obj.lineWidth ?? 1)
  }
  setContext(ctx, { strokeStyle, lineWidth, lineJoin: 'round' })
  ctx.beginPath()
  tracePoints(ctx, points)
  ctx.stroke()
  ctx.setLineDash([])
}
