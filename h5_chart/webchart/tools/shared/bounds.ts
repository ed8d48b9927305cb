/** Where drawings can show anything at all: the small sums by which the tools spare a panel what is out of its sight. */

import type { Bounds } from '../../objects/kinds'
import type { Point } from '../../state/records'

/** As far to both sides of the points, and above and below them. */
export function boundsAround(places: readonly Point[], x: number, y: number): Bounds {
  let left = Number.POSITIVE_INFINITY
  let top = Number.POSITIVE_INFINITY
  let right = Number.NEGATIVE_INFINITY
  let bottom = Number.NEGATIVE_INFINITY
  for (const place of places) {
    left = Math.min(left, place.x)
    top = Math.min(top, place.y)
    right = Math.max(right, place.x)
    bottom = Math.max(bottom, place.y)
  }
  return { left: left - x, top: top - y, right: right + x, bottom: bottom + y }
}

/** px for a handle, a wide brush, and the slot in which a brush point stands. */
const shapeRoom = 100

/** For what reaches at most as far beyond its points as these are apart. */
export function boundsOfShape(_drawing: unknown, places: readonly Point[]): Bounds {
  const { left, top, right, bottom } = boundsAround(places, 0, 0)
  const reach = Math.hypot(right - left, bottom - top) + shapeRoom
  return boundsAround(places, reach, reach)
}

/** For what stands between the times of its points, at any height. */
export const boundsOfTimes = (_drawing: unknown, places: readonly Point[]): Bounds =>
  boundsAround(places, shapeRoom, Number.POSITIVE_INFINITY)

/** For a line along one price, with its handle. */
export const boundsOfPrice = (_drawing: unknown, places: readonly Point[]): Bounds =>
  boundsAround(places, Number.POSITIVE_INFINITY, 50)

/** px around a ray for its width. */
const rayRoom = 50

/**
 * Rays that begin in a box and go on for ever, with all that lies between them. Beside the box, only they can show. Each is a
 * start and another point on it.
 */
export function boundsOfRays(rays: readonly (readonly [Point, Point])[], box: Bounds, width: number): Bounds {
  const isBoxBeside = box.right < 0 || box.left > width
  let [top, bottom] = isBoxBeside ? [Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY] : [box.top, box.bottom]
  for (const [start, through] of rays) {
    const [dx, dy] = [through.x - start.x, through.y - start.y]
    // An upright one stays in the columns of the box.
    const columns = dx > 0 ? [Math.max(start.x, 0), width] : [0, Math.min(start.x, width)]
    if (columns[0] > columns[1] || (dx === 0 && isBoxBeside)) continue
    for (const column of columns) {
      const height = dx === 0 ? dy * Number.POSITIVE_INFINITY : start.y + ((column - start.x) / dx) * dy
      top = Math.min(top, height - rayRoom)
      bottom = Math.max(bottom, height + rayRoom)
    }
  }
  return { left: Number.NEGATIVE_INFINITY, top, right: Number.POSITIVE_INFINITY, bottom }
}

/** px around a fan's box, for handles and labels. */
const fanRoom = 100

/**
 * Rays from the first point on the second's side, between two slopes, as multiples of the slope from point to point. Beside the
 * box of both points, only what lies between the rays can show.
 */
export function boundsOfFan(
  [start, end]: readonly Point[],
  flattest: number,
  steepest: number,
  width: number,
): Bounds | undefined {
  if (!end) return undefined
  const [dx, dy] = [end.x - start.x, end.y - start.y]
  const [near, far] = dx > 0 ? [0, width] : [width, 0]
  const heightAt = (column: number, slope: number): number => start.y + ((column - start.x) / dx) * slope * dy
  const isBoxBeside = dx > 0 ? end.x + fanRoom < 0 : end.x - fanRoom > width
  const heights = isBoxBeside
    ? [heightAt(near, flattest), heightAt(far, steepest)]
    : [start.y, dy * Number.POSITIVE_INFINITY]
  return {
    left: dx > 0 ? start.x - fanRoom : Number.NEGATIVE_INFINITY,
    top: Math.min(...heights) - fanRoom,
    right: dx > 0 ? Number.POSITIVE_INFINITY : start.x + fanRoom,
    bottom: Math.max(...heights) + fanRoom,
  }
}

/** px for labels beside a grid. */
export const gridRoom = 150

/** For a grid that goes on beyond its points, to the sides and up and down by these multiples of their distance. */
export function boundsOfGrid(places: readonly Point[], across: number, along: number): Bounds {
  const { left, top, right, bottom } = boundsAround(places, 0, 0)
  return boundsAround(places, across * (right - left) + gridRoom, along * (bottom - top) + gridRoom)
}

/**
 * The largest of the levels that are shown, whatever its sign, and at least 1. No number when one is written as a ratio: reading
 * those takes too long here.
 */
export function farthestLevel<Entry>(entries: readonly Entry[] = [], isShown: keyof Entry, value: keyof Entry): number {
  let farthest = 1
  for (const entry of entries) if (entry[isShown]) farthest = Math.max(farthest, Math.abs(Number(entry[value])))
  return farthest
}
