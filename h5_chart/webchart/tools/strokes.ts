/** Strokes and fills in the style of a drawing or of one of its levels. */
import { colorFrom16toRgba } from '../paint/colours'
import { crispPen } from '../paint/crisp'
import type { HitSegment } from '../paint/hit'
import { setContext, setLineStyle } from '../paint/lineStyle'
import type { Point } from '../state/records'
import { webChart_LineType } from '../vocabulary/enumerations'
import type { LineStyle } from './levels'

type Context = CanvasRenderingContext2D

/** Level and upright lines cover whole device pixels, so that they are as sharp as the chart's own. */
export function strokeSegments(ctx: Context, style: LineStyle, segments: readonly HitSegment[]): void {
  const { lineColor, lineStyle, lineWidth } = style
  setContext(ctx, { strokeStyle: lineColor ?? '' })
  for (const [from, to] of segments) {
    let width = lineWidth ?? 1
    let [{ x: x1, y: y1 }, { x: x2, y: y2 }] = [from, to]
    if (x1 === x2 || y1 === y2) {
      const pen = crispPen(ctx, width)
      width = pen.lineWidth
      if (x1 === x2) x1 = x2 = pen.at(x1)
      else y1 = y2 = pen.at(y1)
    }
    setContext(ctx, { lineWidth: width })
    setLineStyle(ctx, lineStyle, width)
    ctx.beginPath()
    ctx.moveTo(x1, y1)
    ctx.lineTo(x2, y2)
    ctx.stroke()
  }
}

/** The segments between neighbouring points. */
export const legsOf = (points: readonly Point[]): HitSegment[] => points.slice(1).map((to, i) => [points[i], to])

/** One line through all points, with joined corners and a dash that runs on around them. */
export function strokePath(ctx: Context, style: LineStyle, points: readonly Point[]): void {
  setPen(ctx, style)
  ctx.beginPath()
  for (const { x, y } of points) ctx.lineTo(x, y)
  ctx.stroke()
}

/** Colour, width and dash for strokes of any form. */
export function setPen(ctx: Context, { lineColor, lineStyle, lineWidth }: LineStyle): void {
  const width = lineWidth ?? 1
  setContext(ctx, { strokeStyle: lineColor ?? '', lineWidth: width })
  setLineStyle(ctx, lineStyle || webChart_LineType.SOLID, width)
}

/** Strokes what `trace` adds to the path. */
export function strokeCurve(ctx: Context, style: LineStyle, trace: () => void): void {
  setPen(ctx, style)
  ctx.beginPath()
  trace()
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

/** Some tools store an opacity as a fraction, others in percent. */
export const alphaOf = (opacity: number): number => (opacity > 1 ? opacity / 100 : opacity)

/** A band between two levels, in a level's colour at an alpha of 0 to 1. */
export function fillBand(
  ctx: Context,
  { lineColor }: LineStyle,
  alpha: number,
  line: readonly Point[],
  other: readonly Point[] = [],
): void {
  const colour = lineColor && colorFrom16toRgba(lineColor, alpha)
  if (colour) fillBetween(ctx, colour, line, other)
}

/** The same for what `trace` adds to the path. Where two shapes overlap, it stays clear. */
export function fillCurve(ctx: Context, { lineColor }: LineStyle, alpha: number, trace: () => void): void {
  const colour = lineColor && colorFrom16toRgba(lineColor, alpha)
  if (!colour) return
  setContext(ctx, { fillStyle: colour })
  ctx.beginPath()
  trace()
  ctx.fill('evenodd')
}
