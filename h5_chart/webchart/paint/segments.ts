/** Creates the segments of straight lines, to paint them and for hit tests. */
import type { Point } from '../state/records'
import { type Area, type endOfRay, pointOnLine } from './geometry'
import type { HitSegment } from './hit'

export const horizontalLine = (y: number, x1: number, x2: number): HitSegment => [
  { x: x1, y },
  { x: x2, y },
]

export const verticalLine = (x: number, y1: number, y2: number): HitSegment => [
  { x, y: y1 },
  { x, y: y2 },
]

/** Returns each item together with the one after it. */
export const neighbours = <Item>(items: readonly Item[]): [Item, Item][] =>
  items.slice(1).map((nextItem, i) => [items[i], nextItem])

/** Returns the segments that connect neighbouring points. */
export const polylineSegments = (points: readonly Point[]): HitSegment[] => neighbours(points)

/** Maximum distance of a painted position from the left edge of the panel, in px. */
const maxPaintedX = 10_000
const isDistant = ({ x }: Point): boolean => Math.abs(x) > maxPaintedX

/**
 * Returns the points of a line without the parts that are far outside the panel. A dashed line to a point that is
 * months away would take long to paint, because it has hundreds of thousands of dashes.
 */
export const withoutDistantParts = (line: readonly Point[]): readonly Point[] =>
  line.length > 1 && line.some(isDistant) ? polylineSegments(line).flatMap(nearPartOf) : line

function nearPartOf([from, to]: HitSegment): readonly Point[] {
  if (from.x === to.x) return [from, to]
  return [from, to].map(({ x }) => {
    const nearX = Math.min(Math.max(x, -maxPaintedX), maxPaintedX)
    return pointOnLine(from, to, (nearX - from.x) / (to.x - from.x))
  })
}

/** Returns the sides of a polygon. The last side leads back to the first corner. */
export const polygonSides = (corners: readonly Point[]): HitSegment[] =>
  polylineSegments([...corners, ...corners.slice(0, 1)])

/** Extends a segment to the left or right, as the options say. `findEnd` returns where a ray leaves the area. */
export function extendSegment(
  [from, to]: HitSegment,
  { extendLeft, extendRight }: Readonly<Record<'extendLeft' | 'extendRight', boolean>>,
  area: Area,
  findEnd: typeof endOfRay,
): HitSegment {
  return [extendLeft ? findEnd(to, from, area) : from, extendRight ? findEnd(from, to, area) : to]
}
