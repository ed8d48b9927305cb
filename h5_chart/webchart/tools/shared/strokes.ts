/** Paints lines, curves and filled bands in the style of a drawing or of one of its levels. */
import { colorFrom16toRgba } from '../../paint/colours'
import { crispPen } from '../../paint/crispLines'
import { distanceToSegment } from '../../paint/geometry'
import type { HitSegment } from '../../paint/hit'
import { setContext, setLineStyle } from '../../paint/lineStyle'
import { fillBetween, setPen, strokeLine } from '../../paint/paths'
import { isDistant, polylineSegments } from '../../paint/segments'
import type { Point } from '../../state/records'
import type { Level, LineStyle } from './levels'

export { fillBetween, setCurvePen, setPen, strokeLine, strokePath } from '../../paint/paths'
export * from '../../paint/segments'

type Context = CanvasRenderingContext2D
type Line = readonly Point[]

/**
 * Paints segments. Horizontal and vertical ones cover whole device pixels, so that they are as sharp
 * as the chart's own lines.
 */
export function strokeSegments(ctx: Context, style: LineStyle, segments: readonly HitSegment[]): void {
  const { lineColor, lineStyle, lineWidth } = style
  const slopedWidth = lineWidth ?? 1
  const { lineWidth: sharpWidth, lineCentre } = crispPen(ctx, slopedWidth)
  setContext(ctx, { strokeStyle: lineColor ?? '' })
  for (const [from, to] of segments) {
    const isVertical = from.x === to.x
    const isHorizontal = from.y === to.y
    const width = isVertical || isHorizontal ? sharpWidth : slopedWidth
    setContext(ctx, { lineWidth: width })
    setLineStyle(ctx, lineStyle, width)
    if (isVertical) strokeLine(ctx, lineCentre(from.x), from.y, lineCentre(to.x), to.y)
    else if (isHorizontal) strokeLine(ctx, from.x, lineCentre(from.y), to.x, lineCentre(to.y))
    else strokeLine(ctx, from.x, from.y, to.x, to.y)
  }
}

/** Whether a position is at most `tolerance` px away from the line through all points. */
export const isNearPolyline = (x: number, y: number, points: readonly Point[], tolerance: number): boolean =>
  polylineSegments(points).some(([from, to]) => distanceToSegment(x, y, from.x, from.y, to.x, to.y) <= tolerance)

/**
 * Strokes the path that `tracePath` adds to the canvas. `points` are those of the drawing. If one of them is distant, the
 * path is painted without dashes. `setCurvePen` would allow too many, because a drawing has several such paths, and they
 * may be much longer than the distance between the points.
 */
export function strokeCurve(ctx: Context, style: LineStyle, points: Line, tracePath: () => void): void {
  setPen(ctx, style)
  if (points.some(isDistant)) ctx.setLineDash([])
  ctx.beginPath()
  tracePath()
  ctx.stroke()
}

/** The background of a shape or a text box. */
export interface FillOptions {
  showBg: boolean
  fillColor: string
}

/** Fills the current path of the canvas if the drawing has a background. */
export function fillBackground(ctx: Context, { showBg, fillColor }: FillOptions): void {
  if (!showBg) return
  setContext(ctx, { fillStyle: fillColor })
  ctx.fill()
}

/** Converts an opacity to a fraction from 0 to 1. Values above 1 are percentages, all others are already fractions. */
export const opacityFraction = (opacity: number): number => (opacity > 1 ? opacity / 100 : opacity)

/**
 * Fills the band between two lines, or the area within a single line. The colour is `lineColor`, and `alpha`
 * its opacity from 0 to 1.
 */
export function fillBand(ctx: Context, style: LineStyle, alpha: number, line: Line, otherLine: Line = []): void {
  const colour = style.lineColor && colorFrom16toRgba(style.lineColor, alpha)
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

/**
 * Fills the curve of each level in the colour of the level, except for the area of the curve before it. `trace` adds
 * the curve of a level to the canvas.
 */
export function fillRings<L extends Level>(ctx: Context, levels: L[], alpha: number, trace: (level: L) => void): void {
  levels.forEach((level, i) => {
    fillCurve(ctx, level.style, alpha, () => {
      trace(level)
      // `fillCurve` leaves the area of the previous curve empty, because both curves overlap there.
      if (i > 0) trace(levels[i - 1])
    })
  })
}
