/** Lines through many points and the areas between them, in a style that a trader has chosen. Tools and indicators use them. */
import type { ChartObject, Point } from '../state/records'
import { webChart_LineType } from '../vocabulary/enumerations'
import { setContext, setLineStyle } from './lineStyle'

type Context = CanvasRenderingContext2D

export type LineStyle = Pick<ChartObject, 'lineColor' | 'lineWidth' | 'lineStyle'>

/** Colour, width and dash for strokes of any form. */
export function setPen(ctx: Context, { lineColor, lineStyle, lineWidth }: LineStyle): void {
  const width = lineWidth ?? 1
  setContext(ctx, { strokeStyle: lineColor ?? '', lineWidth: width })
  setLineStyle(ctx, lineStyle || webChart_LineType.SOLID, width)
}

/** One line through all points, with joined corners and a dash that runs on around them. */
export function strokePath(ctx: Context, style: LineStyle, points: readonly Point[]): void {
  setPen(ctx, style)
  ctx.beginPath()
  for (const { x, y } of points) ctx.lineTo(x, y)
  ctx.stroke()
}

/** Fills the space between two lines that run the same way, or within the one. */
export function fillBetween(ctx: Context, colour: string, line: readonly Point[], other: readonly Point[] = []): void {
  setContext(ctx, { fillStyle: colour })
  const corners = [...line, ...[...other].reverse()]
  if (isRectangle(corners)) {
    // Many times as fast as a path.
    const [{ x, y }, , opposite] = corners
    ctx.fillRect(x, y, opposite.x - x, opposite.y - y)
    return
  }
  ctx.beginPath()
  for (const { x, y } of corners) ctx.lineTo(x, y)
  ctx.fill()
}

function isRectangle(corners: readonly Point[]): boolean {
  const [a, b, c, d] = corners
  if (corners.length !== 4) return false
  return a.x === b.x
    ? a.y === d.y && b.y === c.y && c.x === d.x
    : a.y === b.y && a.x === d.x && b.x === c.x && c.y === d.y
}
