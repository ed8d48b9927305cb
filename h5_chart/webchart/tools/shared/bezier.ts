/**
 * Computes Bézier curves with one or two control points: their paths, points on them, and control points for curves
 * through given points. A curve is an array of its start, its control points and its end. Used by the curve tools, the
 * arc and the price forecast.
 */
import { distanceToSegment } from '../../paint/geometry'
import type { Point } from '../../state/records'
import { polylineSegments } from './strokes'

const weightedSum = (points: readonly Point[], weights: readonly number[]): Point => ({
  x: points.reduce((sum, { x }, i) => sum + x * weights[i], 0),
  y: points.reduce((sum, { y }, i) => sum + y * weights[i], 0),
})

export function curvePath(curve: readonly Point[]): Path2D {
  const path = new Path2D()
  const [start, control, controlOrEnd, end] = curve
  path.moveTo(start.x, start.y)
  if (end) path.bezierCurveTo(control.x, control.y, controlOrEnd.x, controlOrEnd.y, end.x, end.y)
  else path.quadraticCurveTo(control.x, control.y, controlOrEnd.x, controlOrEnd.y)
  return path
}

/** Returns the point of a curve for the parameter `t`, which is 0 at the start and 1 at the end. */
export function pointOnCurve(curve: readonly Point[], t: number): Point {
  const u = 1 - t
  return curve.length === 3
    ? weightedSum(curve, [u * u, 2 * u * t, t * t])
    : weightedSum(curve, [u * u * u, 3 * u * u * t, 3 * u * t * t, t * t * t])
}

/**
 * Returns points along a curve, with steps of `step` in the parameter `t`. The end of the curve is missing: rounding
 * errors add up, so that the last `t` is slightly more than 1.
 */
export function pointsAlongCurve(curve: readonly Point[], step = 0.01): Point[] {
  const points: Point[] = []
  for (let t = 0; t <= 1; t += step) points.push(pointOnCurve(curve, t))
  return points
}

/** Returns the control point of the curve that passes through `middle` at `t` = 0.5. */
export const controlPointThrough = (start: Point, middle: Point, end: Point): Point =>
  weightedSum([start, middle, end], [-0.5, 2, -0.5])

/**
 * Returns the two control points of the curve that passes close to `quarter` at `t` = 0.25 and to `threeQuarters` at
 * `t` = 0.75.
 *
 * The control points are those that a gradient descent finds if it begins with both at (0, 0) and takes 3000 steps at a
 * rate of 0.01. They are computed without the steps, which is possible because their sum and their difference change
 * independently of each other.
 */
export function fitControlPoints(start: Point, quarter: Point, threeQuarters: Point, end: Point): [Point, Point] {
  const gradientDescentFactor = (slope: number): number => (1 - (1 - 0.02 * slope * slope) ** 3000) / slope
  const [sumFactor, differenceFactor] = [gradientDescentFactor(0.5625), gradientDescentFactor(0.28125)]
  // The vectors to `quarter` and `threeQuarters` from the curve with which the gradient descent begins.
  const quarterOffset = weightedSum([quarter, start, end], [1, -27 / 64, -1 / 64])
  const threeQuartersOffset = weightedSum([threeQuarters, start, end], [1, -1 / 64, -27 / 64])
  const [nearWeight, farWeight] = [(sumFactor + differenceFactor) / 2, (sumFactor - differenceFactor) / 2]
  return [
    weightedSum([quarterOffset, threeQuartersOffset], [nearWeight, farWeight]),
    weightedSum([quarterOffset, threeQuartersOffset], [farWeight, nearWeight]),
  ]
}

/** Whether a point is at most `tolerance` px away from a curve. */
export function isNearCurve(x: number, y: number, curve: readonly Point[], tolerance: number): boolean {
  // A curve never leaves the box around its points and control points.
  const isOutside = (coordinate: number, curveCoordinates: readonly number[]): boolean =>
    coordinate < Math.min(...curveCoordinates) - tolerance || coordinate > Math.max(...curveCoordinates) + tolerance
  if (
    isOutside(
      x,
      curve.map((point) => point.x),
    ) ||
    isOutside(
      y,
      curve.map((point) => point.y),
    )
  )
    return false
  const points = [...pointsAlongCurve(curve), curve[curve.length - 1]]
  return polylineSegments(points).some(([from, to]) => distanceToSegment(x, y, from.x, from.y, to.x, to.y) <= tolerance)
}
