/**
 * Paints lines through any number of points, and fills the areas between them. Used by drawing tools and indicators.
 */
import type { ChartObject, Point } from '../state/records'
import { webChart_LineType } from '../vocabulary/enumerations'
import { setContext, setLineStyle } from './lineStyle'

type Context = CanvasRenderingContext2D

export type LineStyle = Pick<ChartObject, 'lineColor' | 'lineWidth' | 'lineStyle'>

/** Sets the colour, width and dash pattern of the lines that are painted next. */
export function setPen(ctx: Context, { lineColor, lineStyle, lineWidth }: LineStyle): void {
  const width = lineWidth ?? 1
  setContext(ctx, { strokeStyle: lineColor ?? '', lineWidth: width })
  setLineStyle(ctx, lineStyle || webChart_LineType.SOLID, width)
}

/** Paints one line through all points. Its corners are joined, and its dashes continue around them. */
export function strokePath(ctx: Context, style: LineStyle, points: readonly Point[]): void {
  setPen(ctx, style)
  ctx.beginPath()
  for (const { x, y } of points) ctx.lineTo(x, y)
  ctx.stroke()
}

/** Fills the area between two lines whose points have the same order, or the area within a single line. */
export function fillBetween(
  ctx: Context,
  colour: string,
  linePoints: readonly Point[],
  oppositeLinePoints: readonly Point[] = [],
): void {
  setContext(ctx, { fillStyle: colour })
  const corners = [...linePoints, ...[...oppositeLinePoints].reverse()]
  if (isRectangle(corners)) {
    // `fillRect` is many times as fast as a path.
    const [{ x, y }, , oppositeCorner] = corners
    ctx.fillRect(x, y, oppositeCorner.x - x, oppositeCorner.y - y)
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
