/** Strokes and fills in the style of a drawing or of one of its levels. */
import { colorFrom16toRgba } from '../../paint/colours'
import { crispPen } from '../../paint/crispLines'
import type { HitSegment } from '../../paint/hit'
import { setContext, setLineStyle } from '../../paint/lineStyle'
import { fillBetween, setPen } from '../../paint/paths'
import type { Point } from '../../state/records'
import type { LineStyle } from './levels'

export { fillBetween, setPen, strokePath } from '../../paint/paths'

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

/** Strokes what `trace` adds to the path. */
export function strokeCurve(ctx: Context, style: LineStyle, trace: () => void): void {
  setPen(ctx, style)
  ctx.beginPath()
  trace()
  ctx.stroke()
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
