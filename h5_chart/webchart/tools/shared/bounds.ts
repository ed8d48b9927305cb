/**
 * Computes the areas where drawings can be visible. Used by the drawing tools for their `bounds`: a drawing whose
 * bounds lie outside the panel isn't painted.
 */

import type { Bounds } from '../../objects/kinds'
import type { Point } from '../../state/records'

/** Limits a value to a range. Returns `min` if `max` is smaller than `min`. */
export const clamp = (value: number, min: number, max: number): number => Math.max(Math.min(value, max), min)

/**
 * Returns the smallest box around some points, extended by `marginX` px to the left and right, and by `marginY`
 * px to the top and bottom.
 */
export function boundsAround(points: readonly Point[], marginX: number, marginY: number): Bounds {
  let left = Number.POSITIVE_INFINITY
  let top = Number.POSITIVE_INFINITY
  let right = Number.NEGATIVE_INFINITY
  let bottom = Number.NEGATIVE_INFINITY
  for (const point of points) {
    left = Math.min(left, point.x)
    top = Math.min(top, point.y)
    right = Math.max(right, point.x)
    bottom = Math.max(bottom, point.y)
  }
  return { left: left - marginX, top: top - marginY, right: right + marginX, bottom: bottom + marginY }
}

/**
 * Space in px around a shape for its handles, for wide brush strokes, and for brush points that aren't at
 * the centre of their slot.
 */
const shapeMargin = 100

/** Returns the bounds of a shape that extends beyond its points by at most the diagonal of the box around them. */
export function boundsOfShape(_drawing: unknown, positions: readonly Point[]): Bounds {
  const { left, top, right, bottom } = boundsAround(positions, 0, 0)
  const margin = Math.hypot(right - left, bottom - top) + shapeMargin
  return boundsAround(positions, margin, margin)
}

/** Returns the bounds of a drawing that lies between the times of its points, at any price. */
export const boundsOfTimeRange = (_drawing: unknown, positions: readonly Point[]): Bounds =>
  boundsAround(positions, shapeMargin, Number.POSITIVE_INFINITY)

/** Returns the bounds of a line that runs across the panel between the heights of its points, including its handles. */
export const boundsOfHorizontalLine = (_drawing: unknown, positions: readonly Point[]): Bounds =>
  boundsAround(positions, Number.POSITIVE_INFINITY, 50)

/** Space in px around a ray for its line width. */
const rayMargin = 50

/**
 * Returns the bounds of rays that begin in `startBox` and have no end, and of the area between them. Each ray is given
 * by its start and a second point. If the box lies to the left or right of the panel, the bounds don't include the box,
 * because only the rays and the area between them can be visible.
 */
export function boundsOfRays(rays: readonly (readonly [Point, Point])[], startBox: Bounds, panelWidth: number): Bounds {
  const isBoxBesidePanel = startBox.right < 0 || startBox.left > panelWidth
  // Without the box, the range from `top` to `bottom` is empty until a ray extends it.
  let top = isBoxBesidePanel ? Number.POSITIVE_INFINITY : startBox.top
  let bottom = isBoxBesidePanel ? Number.NEGATIVE_INFINITY : startBox.bottom
  for (const [start, throughPoint] of rays) {
    // Beside the panel, a vertical ray is never visible. Otherwise, it may be visible at any height.
    const isVertical = start.x === throughPoint.x
    if (isVertical && isBoxBesidePanel) continue
    if (isVertical) return boundsBetween(Number.NEGATIVE_INFINITY, Number.POSITIVE_INFINITY)

    const runsRight = throughPoint.x > start.x
    const leadsAway = runsRight ? start.x > panelWidth : start.x < 0
    if (leadsAway) continue

    // The ray begins in the panel, or enters it at one side. It leaves the panel at the side towards which it runs.
    const firstY = rayYAt(clamp(start.x, 0, panelWidth), start, throughPoint)
    const lastY = rayYAt(runsRight ? panelWidth : 0, start, throughPoint)
    top = Math.min(top, firstY - rayMargin, lastY - rayMargin)
    bottom = Math.max(bottom, firstY + rayMargin, lastY + rayMargin)
  }
  return boundsBetween(top, bottom)
}

/** Returns the bounds of a drawing that can be visible at any time, but only between two heights. */
function boundsBetween(top: number, bottom: number): Bounds {
  return { left: Number.NEGATIVE_INFINITY, top, right: Number.POSITIVE_INFINITY, bottom }
}

/**
 * Returns the y of a ray at an x position. The ray must not be vertical. `slopeFactor` makes it steeper (above 1) or
 * flatter (below 1) than the line through both points.
 */
function rayYAt(x: number, start: Point, throughPoint: Point, slopeFactor = 1): number {
  const dx = throughPoint.x - start.x
  const dy = throughPoint.y - start.y
  return start.y + ((x - start.x) / dx) * slopeFactor * dy
}

/** Space in px around the box of a fan for handles and labels. */
const fanMargin = 100

/**
 * Returns the bounds of a fan. Its rays begin at the first point and spread towards the second point. `minSlopeFactor`
 * and `maxSlopeFactor` are the slopes of the outer rays, as multiples of the slope of the line through both points.
 */
export function boundsOfFan(
  [start, end]: readonly Point[],
  minSlopeFactor: number,
  maxSlopeFactor: number,
  panelWidth: number,
): Bounds | undefined {
  if (!end) return undefined
  const runsRight = end.x > start.x
  const runsLeft = end.x < start.x
  const entersAtLeft = runsRight && end.x + fanMargin < 0
  const entersAtRight = runsLeft && end.x - fanMargin > panelWidth
  if (entersAtLeft || entersAtRight) {
    const entryX = entersAtLeft ? 0 : panelWidth
    const exitX = entersAtLeft ? panelWidth : 0
    // All rays lead away from the height of the first point. In the panel, they are nearest to this height where the
    // flattest ray enters, and farthest from it where the steepest ray leaves.
    const nearestY = rayYAt(entryX, start, end, minSlopeFactor)
    const farthestY = rayYAt(exitX, start, end, maxSlopeFactor)
    return boundsBetween(Math.min(nearestY, farthestY) - fanMargin, Math.max(nearestY, farthestY) + fanMargin)
  }

  // The fan begins at the first point, and is unlimited in the direction of the second point.
  return {
    left: runsRight ? start.x - fanMargin : Number.NEGATIVE_INFINITY,
    top: end.y > start.y ? start.y - fanMargin : Number.NEGATIVE_INFINITY,
    right: runsLeft ? start.x + fanMargin : Number.POSITIVE_INFINITY,
    bottom: end.y < start.y ? start.y + fanMargin : Number.POSITIVE_INFINITY,
  }
}

/** Space in px around a grid for its labels. */
export const gridMargin = 150

/**
 * Returns the bounds of a grid that extends beyond its points: horizontally by `factorX` times the width between them,
 * and vertically by `factorY` times the height.
 */
export function boundsOfGrid(positions: readonly Point[], factorX: number, factorY: number): Bounds {
  const { left, top, right, bottom } = boundsAround(positions, 0, 0)
  const marginX = factorX * (right - left) + gridMargin
  const marginY = factorY * (bottom - top) + gridMargin
  return boundsAround(positions, marginX, marginY)
}

/**
 * Returns the largest absolute value of the visible levels, but at least 1. Returns NaN if this value isn't known.
 * Bounds that are computed from NaN never hide a drawing.
 */
export function maxVisibleLevel<Entry>(
  entries: readonly Entry[] = [],
  visibleField: keyof Entry,
  valueField: keyof Entry,
): number {
  let max = 1
  for (const entry of entries) {
    if (!entry[visibleField]) continue
    const level = Number(entry[valueField])
    // A ratio such as "1/8". Parsing it would take too long here.
    if (Number.isNaN(level)) return Number.NaN
    max = Math.max(max, Math.abs(level))
  }
  return max
}
