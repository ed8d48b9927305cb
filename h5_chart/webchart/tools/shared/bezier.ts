/**
 * Curves with one or two control points, given as their start, control points and end: where they run, and the control points
 * that lead one past given points.
 */
import { distanceToSegment } from '../../paint/geometry'
import type { Point } from '../../state/records'
import { legsOf } from './strokes'

/** A sum of points, each with its weight. */
const mix = (points: readonly Point[], weights: readonly number[]): Point => ({
  x: points.reduce((sum, { x }, i) => sum + x * weights[i], 0),
  y: points.reduce((sum, { y }, i) => sum + y * weights[i], 0),
})

export function curvePath(curve: readonly Point[]): Path2D {
  const path = new Path2D()
  const [start, control, next, end] = curve
  path.moveTo(start.x, start.y)
  if (end) path.bezierCurveTo(control.x, control.y, next.x, next.y, end.x, end.y)
  else path.quadraticCurveTo(control.x, control.y, next.x, next.y)
  return path
}

/** The place on a curve at a share of its way, from 0 to 1. */
export function pointOnCurve(points: readonly Point[], t: number): Point {
  const u = 1 - t
  return points.length === 3
    ? mix(points, [u * u, 2 * u * t, t * t])
    : mix(points, [u * u * u, 3 * u * u * t, 3 * u * t * t, t * t * t])
}

/** Places along a curve, a share of its way apart. The shares add up with the noise of binary fractions: the end is missing. */
export function placesOnCurve(points: readonly Point[], step = 0.01): Point[] {
  const places: Point[] = []
  for (let t = 0; t <= 1; t += step) places.push(pointOnCurve(points, t))
  return places
}

/** The control point with which a curve passes through a point half way. */
export const controlThrough = (start: Point, middle: Point, end: Point): Point =>
  mix([start, middle, end], [-0.5, 2, -0.5])

/**
 * The two control points with which a curve comes close to one point after a quarter of its way and to another after three:
 * what 3000 steps of descent from the panel's corner, 0.01 of the slope each, would find. The sum and the difference of the
 * control points each go their own way there, so that the end of it can be written down.
 */
export function controlsNear(start: Point, quarter: Point, threeQuarters: Point, end: Point): [Point, Point] {
  const afterSteps = (slope: number): number => (1 - (1 - 0.02 * slope * slope) ** 3000) / slope
  const [sum, difference] = [afterSteps(0.5625), afterSteps(0.28125)]
  // How far the two points lie from where the curve would be with both control points in the corner.
  const r1 = mix([quarter, start, end], [1, -27 / 64, -1 / 64])
  const r2 = mix([threeQuarters, start, end], [1, -1 / 64, -27 / 64])
  const [same, other] = [(sum + difference) / 2, (sum - difference) / 2]
  return [mix([r1, r2], [same, other]), mix([r1, r2], [other, same])]
}

/** Whether a place lies within `reach` of a curve. */
export function isNearCurve(x: number, y: number, curve: readonly Point[], reach: number): boolean {
  // A curve stays between its points and control points.
  const isBeside = (at: number, places: readonly number[]): boolean =>
    at < Math.min(...places) - reach || at > Math.max(...places) + reach
  if (
    isBeside(
      x,
      curve.map((point) => point.x),
    ) ||
    isBeside(
      y,
      curve.map((point) => point.y),
    )
  )
    return false
  const places = [...placesOnCurve(curve), curve[curve.length - 1]]
  return legsOf(places).some(([from, to]) => distanceToSegment(x, y, from.x, from.y, to.x, to.y) <= reach)
}
