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

/**
 * Maximum distance from the top left corner of the panel in px, in each direction, up to which lines are painted with all
 * details.
 */
export const maxPaintedDistance = 10_000

/** Whether dashes up to this point would take long to paint. */
export const isDistant = ({ x, y }: Point): boolean =>
  Math.abs(x) > maxPaintedDistance || Math.abs(y) > maxPaintedDistance

/**
 * Returns the points of a line without the parts that are far to the left or right of the panel. A dashed line to a
 * point that is months away would take long to paint, because it has hundreds of thousands of dashes.
 */
export const withoutDistantParts = (line: readonly Point[]): readonly Point[] =>
  line.length > 1 && line.some(isDistant) ? polylineSegments(line).flatMap(nearPartOf) : line

/** Returns the ends of the part of a segment that isn't distant, or no points if the whole segment is. */
function nearPartOf([from, to]: HitSegment): Point[] {
  const isLeft = from.x < -maxPaintedDistance && to.x < -maxPaintedDistance
  const isRight = from.x > maxPaintedDistance && to.x > maxPaintedDistance
  return isLeft || isRight ? [] : [nearEnd(from, to), nearEnd(to, from)]
}

/** Returns the end of a segment, or if that is distant, the point where the segment comes near the panel. */
function nearEnd(end: Point, otherEnd: Point): Point {
  const nearX = Math.min(Math.max(end.x, -maxPaintedDistance), maxPaintedDistance)
  return nearX === end.x ? end : pointOnLine(end, otherEnd, (nearX - end.x) / (otherEnd.x - end.x))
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
