/** Creates the segments of straight lines, to paint them and for hit tests. */
import type { Point } from '../state/records'
import type { Area, endOfRay } from './geometry'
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
