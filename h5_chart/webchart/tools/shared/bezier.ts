/**
 * Computes Bézier curves with one or two control points: their paths, points on them, and control points for curves
 * through given points. A curve is an array of its start, its control points and its end. Used by the curve tools, the
 * arc and the price forecast.
 */
import { middleOf } from '../../paint/geometry'
import type { Point } from '../../state/records'
import { boundsAround } from './bounds'
import { isNearPolyline, maxPaintedDistance, neighbours } from './strokes'

/** Returns the sum of all points, each multiplied by the weight with the same index. */
function weightedSum(points: readonly Point[], weights: readonly number[]): Point {
  const sum = { x: 0, y: 0 }
  points.forEach(({ x, y }, i) => {
    sum.x += x * weights[i]
    sum.y += y * weights[i]
  })
  return sum
}

export function curvePath(curve: readonly Point[]): Path2D {
  const path = new Path2D()
  path.moveTo(curve[0].x, curve[0].y)
  for (const part of partsOf(curve)) {
    const end = part[part.length - 1]
    const [, control1, control2] = part
    if (part.length === 2) path.lineTo(end.x, end.y)
    else if (part.length === 3) path.quadraticCurveTo(control1.x, control1.y, end.x, end.y)
    else path.bezierCurveTo(control1.x, control1.y, control2.x, control2.y, end.x, end.y)
  }
  return path
}

/**
 * Divides a curve to points that are months away, because a browser needs up to a second to paint it: into short curves
 * near the panel, and straight lines elsewhere. Returns any other curve as a whole.
 */
function partsOf(curve: readonly Point[]): (readonly Point[])[] {
  const { left, top, right, bottom } = boundsAround(curve, 0, 0)
  const isBeside = left > maxPaintedDistance || right < -maxPaintedDistance
  const isAboveOrBelow = top > maxPaintedDistance || bottom < -maxPaintedDistance
  if (isBeside || isAboveOrBelow) return [[curve[0], curve[curve.length - 1]]]

  const size = Math.max(right - left, bottom - top)
  const isLong = size > maxPaintedDistance && Number.isFinite(size)
  return isLong ? halvesOf(curve).flatMap(partsOf) : [curve]
}

/** Returns the two curves that together look like `curve`, and meet where its parameter is 0.5. */
function halvesOf(curve: readonly Point[]): Point[][] {
  const firstHalf: Point[] = []
  const secondHalf: Point[] = []
  let points = curve
  while (points.length > 0) {
    firstHalf.push(points[0])
    secondHalf.unshift(points[points.length - 1])
    points = neighbours(points).map(([from, to]) => middleOf(from, to))
  }
  return [firstHalf, secondHalf]
}

/** Returns the point of a curve for the parameter `t`, which is 0 at the start and 1 at the end. */
export function pointOnCurve(curve: readonly Point[], t: number): Point {
  const u = 1 - t
  if (curve.length === 3) return weightedSum(curve, [u * u, 2 * u * t, t * t])
  return weightedSum(curve, [u * u * u, 3 * u * u * t, 3 * u * t * t, t * t * t])
}

/** Returns points along a curve, in steps of `step` in the parameter `t`. Omits the end, where `t` is 1. */
export function pointsAlongCurve(curve: readonly Point[], step = 0.01): Point[] {
  const points: Point[] = []
  for (let t = 0; t < 1; t += step) points.push(pointOnCurve(curve, t))
  return points
}

/** Returns the control point of the curve that passes through `middle` at `t` = 0.5. */
export const controlPointThrough = (start: Point, middle: Point, end: Point): Point =>
  weightedSum([start, middle, end], [-0.5, 2, -0.5])

/**
 * Returns the c that a gradient descent finds for `slope` * c = 1, if it begins at 0 and takes 3000 steps at a rate of
 * 0.01. Each step multiplies the remaining error by 1 - 0.02 * `slope`².
 */
const gradientDescentFactor = (slope: number): number => (1 - (1 - 0.02 * slope * slope) ** 3000) / slope
// At `t` = 0.25, the weight of the first control point is 27/64, and that of the second one is 9/64.
const sumFactor = gradientDescentFactor(27 / 64 + 9 / 64)
const differenceFactor = gradientDescentFactor(27 / 64 - 9 / 64)
// The weights with which `fitControlPoints` solves its two equations. They are slightly inexact, because the gradient
// descent ends early.
const nearWeight = (sumFactor + differenceFactor) / 2
const farWeight = (sumFactor - differenceFactor) / 2

/**
 * Returns the two control points of the curve that passes close to `quarter` at `t` = 0.25 and to `threeQuarters` at
 * `t` = 0.75.
 */
export function fitControlPoints(start: Point, quarter: Point, threeQuarters: Point, end: Point): [Point, Point] {
  // A quarter of the way along a curve, its start has the weight 27/64, and its end 1/64. The control points must
  // contribute the rest.
  const quarterRest = weightedSum([quarter, start, end], [1, -27 / 64, -1 / 64])
  const threeQuartersRest = weightedSum([threeQuarters, start, end], [1, -1 / 64, -27 / 64])
  // Solves two equations for the control points:
  //   27/64 * control1 +  9/64 * control2 = quarterRest
  //    9/64 * control1 + 27/64 * control2 = threeQuartersRest
  // Each is a weighted sum of both right sides: that of its own equation (near), and the other one (far).
  const control1 = weightedSum([quarterRest, threeQuartersRest], [nearWeight, farWeight])
  const control2 = weightedSum([quarterRest, threeQuartersRest], [farWeight, nearWeight])
  return [control1, control2]
}

/** Whether a position is at most `tolerance` px away from a curve. */
export function isNearCurve(x: number, y: number, curve: readonly Point[], tolerance: number): boolean {
  return partsOf(curve).some((part) => {
    // A curve never leaves the box around its points and control points.
    const { left, top, right, bottom } = boundsAround(part, tolerance, tolerance)
    const isOutsideBox = x < left || x > right || y < top || y > bottom
    if (isOutsideBox) return false
    const end = part[part.length - 1]
    // `pointsAlongCurve` omits the end.
    return isNearPolyline(x, y, [...pointsAlongCurve(part), end], tolerance)
  })
}
