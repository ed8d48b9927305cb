/**
 * Paints lines through any number of points, and fills the areas between them. Used by drawing tools and indicators.
 */
import type { ChartObject, Point } from '../state/records'
import { webChart_LineType } from '../vocabulary/enumerations'
import { setContext, setLineStyle } from './lineStyle'
import { isDistant, withoutDistantParts } from './segments'

type Context = CanvasRenderingContext2D

export type LineStyle = Pick<ChartObject, 'lineColor' | 'lineWidth' | 'lineStyle'>

/** Sets the colour, width and dash pattern of the lines that are painted next. */
export function setPen(ctx: Context, { lineColor, lineStyle, lineWidth }: LineStyle): void {
  const width = lineWidth ?? 1
  setContext(ctx, { strokeStyle: lineColor ?? '', lineWidth: width })
  setLineStyle(ctx, lineStyle || webChart_LineType.SOLID, width)
}

/**
 * How far the distant points of a dashed curve may be from the top left corner of the panel, in dashes. In the default style
 * for dashes, this is about 50,000 px.
 */
const maxDistanceInDashes = 2100

/**
 * Like `setPen`, for a curve through or around these points. If one of them is too far away, the curve is painted without
 * dashes: there would be so many that the page would freeze.
 */
export function setCurvePen(ctx: Context, style: LineStyle, points: readonly Point[]): void {
  setPen(ctx, style)
  if (!points.some(isDistant)) return
  // The pattern contains the length of each dash and of the gap after it.
  const dashCount = ctx.getLineDash().length / 2
  if (dashCount === 0) return
  const maxDistance = (maxDistanceInDashes * dashPatternLength(ctx)) / dashCount
  if (points.some(({ x, y }) => Math.max(Math.abs(x), Math.abs(y)) > maxDistance)) ctx.setLineDash([])
}

const dashPatternLength = (ctx: Context): number => ctx.getLineDash().reduce((sum, length) => sum + length, 0)

/** Paints a straight line in the current style. */
export function strokeLine(ctx: Context, x1: number, y1: number, x2: number, y2: number): void {
  const line = [
    { x: x1, y: y1 },
    { x: x2, y: y2 },
  ]
  const [start, end] = withoutDistantParts(line)
  if (!start) return
  startDashesAt(ctx, line[0], start)
  ctx.beginPath()
  ctx.moveTo(start.x, start.y)
  ctx.lineTo(end.x, end.y)
  ctx.stroke()
  ctx.lineDashOffset = 0
}

/** Paints one line through all points. Its corners are joined, and its dashes continue around them. */
export function strokePath(ctx: Context, style: LineStyle, points: readonly Point[]): void {
  setPen(ctx, style)
  const paintedPoints = withoutDistantParts(points)
  if (paintedPoints.length === 0) return
  startDashesAt(ctx, points[0], paintedPoints[0])
  ctx.beginPath()
  for (const { x, y } of paintedPoints) ctx.lineTo(x, y)
  ctx.stroke()
  ctx.lineDashOffset = 0
}

/** Lets the dashes begin at the start of the whole line, so that they move with the chart. */
function startDashesAt(ctx: Context, lineStart: Point, paintedStart: Point): void {
  if (paintedStart === lineStart) return
  const distance = Math.hypot(paintedStart.x - lineStart.x, paintedStart.y - lineStart.y)
  const patternLength = dashPatternLength(ctx)
  // Browsers round a large offset, so the dashes would jump while the chart scrolls.
  if (patternLength > 0) ctx.lineDashOffset = distance % patternLength
}

/** Fills the area between two lines whose points have the same order, or the area within a single line. */
export function fillBetween(ctx: Context, color: string, line: readonly Point[], oppositeLine: readonly Point[] = []) {
  setContext(ctx, { fillStyle: color })
  const wayBack = [...oppositeLine].reverse()
  const outline = [...line, ...wayBack]
  if (isRectangle(outline)) {
    // `fillRect` is many times as fast as a path. The first and the third corner are opposite.
    const [{ x, y }, , oppositeCorner] = outline
    ctx.fillRect(x, y, oppositeCorner.x - x, oppositeCorner.y - y)
    return
  }
  ctx.beginPath()
  for (const { x, y } of outline) ctx.lineTo(x, y)
  ctx.fill()
}

/** Whether an outline consists of two horizontal and two vertical lines. */
function isRectangle(outline: readonly Point[]): boolean {
  if (outline.length !== 4) return false
  const [a, b, c, d] = outline
  const beginsVertically = a.x === b.x && b.y === c.y && c.x === d.x && d.y === a.y
  const beginsHorizontally = a.y === b.y && b.x === c.x && c.y === d.y && d.x === a.x
  return beginsVertically || beginsHorizontally
}
