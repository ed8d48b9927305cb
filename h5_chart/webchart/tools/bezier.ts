/** Curves with one or two control points: where they run, and the control points that lead a curve through given points. */
import type { Point } from '../state/records'

/** Weighted sums of points, axis by axis. */
const mix = (points: readonly Point[], weights: readonly number[]): Point => ({
  x: points.reduce((sum, { x }, i) => sum + x * weights[i], 0),
  y: points.reduce((sum, { y }, i) => sum + y * weights[i], 0),
})

/** The place on a curve at a share of its way, from 0 to 1. With three points it has one control point, with four two. */
export function pointOnCurve(points: readonly Point[], t: number): Point {
  const u = 1 - t
  return points.length === 3
    ? mix(points, [u * u, 2 * u * t, t * t])
    : mix(points, [u * u * u, 3 * u * u * t, 3 * u * t * t, t * t * t])
}

/** Places along a curve, `step` apart in its way. The steps add up with the noise of binary fractions, so the end itself is missing. */
export function placesOnCurve(points: readonly Point[], step: number): Point[] {
  const places: Point[] = []
  for (let t = 0; t <= 1; t += step) places.push(pointOnCurve(points, t))
  return places
}

/** The control point with which a curve passes through a point half way. */
export const controlThrough = (start: Point, middle: Point, end: Point): Point =>
  mix([start, middle, end], [-0.5, 2, -0.5])
