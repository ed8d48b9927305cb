/** Paints lines, curves and filled bands in the style of a drawing or of one of its levels. */
import { colorFrom16toRgba } from '../../paint/colours'
import { crispPen } from '../../paint/crispLines'
import type { HitSegment } from '../../paint/hit'
import { setContext, setLineStyle } from '../../paint/lineStyle'
import { fillBetween, setPen } from '../../paint/paths'
import type { Point } from '../../state/records'
import type { LineStyle } from './levels'

export { fillBetween, setPen, strokePath } from '../../paint/paths'

type Context = CanvasRenderingContext2D

/**
 * Paints segments. Horizontal and vertical ones cover whole device pixels, so that they are as sharp
 * as the chart's own lines.
 */
export function strokeSegments(ctx: Context, style: LineStyle, segments: readonly HitSegment[]): void {
  const { lineColor, lineStyle, lineWidth } = style
  setContext(ctx, { strokeStyle: lineColor ?? '' })
  for (const [from, to] of segments) {
    let width = lineWidth ?? 1
    let [{ x: x1, y: y1 }, { x: x2, y: y2 }] = [from, to]
    if (x1 === x2 || y1 === y2) {
      const pen = crispPen(ctx, width)
      width = pen.lineWidth
      if (x1 === x2) x1 = x2 = pen.lineCentre(x1)
      else y1 = y2 = pen.lineCentre(y1)
    }
    setContext(ctx, { lineWidth: width })
    setLineStyle(ctx, lineStyle, width)
    ctx.beginPath()
    ctx.moveTo(x1, y1)
    ctx.lineTo(x2, y2)
    ctx.stroke()
  }
}

/** Returns the segments that connect neighbouring points. */
export const polylineSegments = (points: readonly Point[]): HitSegment[] =>
  points.slice(1).map((to, i) => [points[i], to])

/** Strokes the path that `tracePath` adds to the canvas. */
export function strokeCurve(ctx: Context, style: LineStyle, tracePath: () => void): void {
  setPen(ctx, style)
  ctx.beginPath()
  tracePath()
  ctx.stroke()
}

/** Converts an opacity to a fraction from 0 to 1. Values above 1 are percentages, all others are already fractions. */
export const opacityFraction = (opacity: number): number => (opacity > 1 ? opacity / 100 : opacity)

/**
 * Fills the band between two lines, or the area within a single line. The colour is `lineColor`, and `alpha`
 * its opacity from 0 to 1.
 */
export function fillBand(
  ctx: Context,
  { lineColor }: LineStyle,
  alpha: number,
  line: readonly Point[],
  otherLine: readonly Point[] = [],
): void {
  const colour = lineColor && colorFrom16toRgba(lineColor, alpha)
  if (colour) fillBetween(ctx, colour, line, otherLine)
}

/**
 * Fills the path that `tracePath` adds to the canvas. The colour is `lineColor`, and `alpha` its opacity from 0 to 1.
 * Areas where two parts of the path overlap stay empty.
 */
export function fillCurve(ctx: Context, { lineColor }: LineStyle, alpha: number, tracePath: () => void): void {
  const colour = lineColor && colorFrom16toRgba(lineColor, alpha)
  if (!colour) return
  setContext(ctx, { fillStyle: colour })
  ctx.beginPath()
  tracePath()
  ctx.fill('evenodd')
}
