/**
 * Computes the areas where drawings can be visible. Used by the drawing tools for their `bounds`: a drawing whose
 * bounds lie outside the panel isn't painted.
 */

import type { Bounds } from '../../objects/kinds'
import type { Point } from '../../state/records'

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

/** Returns the bounds of a horizontal line across the panel, including its handle. */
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
    // A vertical ray never leaves the x range of the box.
    const isVertical = start.x === throughPoint.x
    if (isVertical && isBoxBesidePanel) continue

    // The part of the ray between the sides of the panel.
    const runsRight = throughPoint.x > start.x
    const leftX = runsRight ? Math.max(start.x, 0) : 0
    const rightX = runsRight ? panelWidth : Math.min(start.x, panelWidth)
    // The ray leads away from the panel.
    if (leftX > rightX) continue
    const leftY = rayYAt(leftX, start, throughPoint)
    const rightY = rayYAt(rightX, start, throughPoint)
    top = Math.min(top, leftY - rayMargin, rightY - rayMargin)
    bottom = Math.max(bottom, leftY + rayMargin, rightY + rayMargin)
  }
  return { left: Number.NEGATIVE_INFINITY, top, right: Number.POSITIVE_INFINITY, bottom }
}

/** Returns the y of a ray at an x position. For a vertical ray, this is its infinite end. */
function rayYAt(x: number, start: Point, throughPoint: Point): number {
  const dx = throughPoint.x - start.x
  const dy = throughPoint.y - start.y
  return dx === 0 ? dy * Number.POSITIVE_INFINITY : start.y + ((x - start.x) / dx) * dy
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
  const dx = end.x - start.x
  const dy = end.y - start.y
  const runsRight = dx > 0
  /** Returns the y at which the ray with this slope factor passes an x position. */
  const yAt = (x: number, slopeFactor: number): number => start.y + ((x - start.x) / dx) * slopeFactor * dy

  // If both points lie beside the panel and the rays lead towards it, only the area between the outer rays can be
  // visible. The flat ray limits this area where the rays enter the panel, and the steep ray where they leave it.
  const isBeforePanel = runsRight ? end.x + fanMargin < 0 : end.x - fanMargin > panelWidth
  const entryX = runsRight ? 0 : panelWidth
  const exitX = runsRight ? panelWidth : 0
  // Otherwise, the fan begins at the first point, and has no limit in the vertical direction of the second point
  // (`dy * Infinity`). If both points have the same price, this limit is NaN, which never hides the drawing.
  const firstY = isBeforePanel ? yAt(entryX, minSlopeFactor) : start.y
  const lastY = isBeforePanel ? yAt(exitX, maxSlopeFactor) : dy * Number.POSITIVE_INFINITY
  return {
    left: runsRight ? start.x - fanMargin : Number.NEGATIVE_INFINITY,
    top: Math.min(firstY, lastY) - fanMargin,
    right: runsRight ? Number.POSITIVE_INFINITY : start.x + fanMargin,
    bottom: Math.max(firstY, lastY) + fanMargin,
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
 * Returns the largest absolute value of the visible levels, but at least 1. NaN if a visible level is written as a
 * ratio such as "1/8", because parsing ratios would take too long here.
 */
export function maxVisibleLevel<Entry>(
  entries: readonly Entry[] = [],
  visibleField: keyof Entry,
  valueField: keyof Entry,
): number {
  let max = 1
  for (const entry of entries) {
    if (entry[visibleField]) max = Math.max(max, Math.abs(Number(entry[valueField])))
  }
  return max
}
