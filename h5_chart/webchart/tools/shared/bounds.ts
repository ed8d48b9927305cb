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
  let [top, bottom] = isBoxBesidePanel
    ? [Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY]
    : [startBox.top, startBox.bottom]
  for (const [start, throughPoint] of rays) {
    const [dx, dy] = [throughPoint.x - start.x, throughPoint.y - start.y]
    // A vertical ray never leaves the x range of the box.
    const xRange = dx > 0 ? [Math.max(start.x, 0), panelWidth] : [0, Math.min(start.x, panelWidth)]
    if (xRange[0] > xRange[1] || (dx === 0 && isBoxBesidePanel)) continue
    for (const x of xRange) {
      const y = dx === 0 ? dy * Number.POSITIVE_INFINITY : start.y + ((x - start.x) / dx) * dy
      top = Math.min(top, y - rayMargin)
      bottom = Math.max(bottom, y + rayMargin)
    }
  }
  return { left: Number.NEGATIVE_INFINITY, top, right: Number.POSITIVE_INFINITY, bottom }
}

/** Space in px around the box of a fan for handles and labels. */
const fanMargin = 100

/**
 * Returns the bounds of a fan. Its rays begin at the first point and spread towards the second point. `minSlopeFactor`
 * and `maxSlopeFactor` are the slopes of the outer rays, as multiples of the slope of the line through both points. If
 * both points lie beside the panel and the rays lead towards it, the bounds only include the area between the outer
 * rays, because nothing else can be visible.
 */
export function boundsOfFan(
  [start, end]: readonly Point[],
  minSlopeFactor: number,
  maxSlopeFactor: number,
  panelWidth: number,
): Bounds | undefined {
  if (!end) return undefined
  const [dx, dy] = [end.x - start.x, end.y - start.y]
  const [nearSide, farSide] = dx > 0 ? [0, panelWidth] : [panelWidth, 0]
  const yAt = (x: number, slopeFactor: number): number => start.y + ((x - start.x) / dx) * slopeFactor * dy
  const isBoxBesidePanel = dx > 0 ? end.x + fanMargin < 0 : end.x - fanMargin > panelWidth
  const ys = isBoxBesidePanel
    ? [yAt(nearSide, minSlopeFactor), yAt(farSide, maxSlopeFactor)]
    : [start.y, dy * Number.POSITIVE_INFINITY]
  return {
    left: dx > 0 ? start.x - fanMargin : Number.NEGATIVE_INFINITY,
    top: Math.min(...ys) - fanMargin,
    right: dx > 0 ? Number.POSITIVE_INFINITY : start.x + fanMargin,
    bottom: Math.max(...ys) + fanMargin,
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
  return boundsAround(positions, factorX * (right - left) + gridMargin, factorY * (bottom - top) + gridMargin)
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
  for (const entry of entries) if (entry[visibleField]) max = Math.max(max, Math.abs(Number(entry[valueField])))
  return max
}
