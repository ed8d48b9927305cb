/** Where drawings can show anything at all: the small sums by which the tools' facts spare a panel what is out of its sight. */
import type { Point } from '../state/records'
import type { Bounds } from '../state/toolFacts'

/** As far to both sides of the points, and above and below them. */
export function boundsAround(places: readonly Point[], x: number, y: number): Bounds {
  const [columns, rows] = [places.map((place) => place.x), places.map((place) => place.y)]
  return {
    left: Math.min(...columns) - x,
    top: Math.min(...rows) - y,
    right: Math.max(...columns) + x,
    bottom: Math.max(...rows) + y,
  }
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

/**
 * The largest of the levels that are shown, whatever its sign, and at least 1. No number when one is written as a ratio: reading
 * those takes too long here.
 */
export function farthestLevel<Entry>(entries: readonly Entry[] = [], isShown: keyof Entry, value: keyof Entry): number {
  let farthest = 1
  for (const entry of entries) if (entry[isShown]) farthest = Math.max(farthest, Math.abs(Number(entry[value])))
  return farthest
}
