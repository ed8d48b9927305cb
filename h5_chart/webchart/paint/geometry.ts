/** Plane geometry of the painters: crossings, polygons, and where a ray leaves a panel's drawing area. */
import { plotHeight, plotWidth } from '../state/plot'
import type { _PanelParam, Point } from '../state/records'

/** A part of a panel, in its pixels. */
export interface Area {
  readonly left: number
  readonly top: number
  readonly right: number
  readonly bottom: number
}

/** The whole panel, with its axes. */
export const panelArea = ({ width, height }: _PanelParam): Area => ({ left: 0, top: 0, right: width, bottom: height })

/** The panel without its axes. */
export const plotArea = (panel: _PanelParam): Area => ({
  left: 0,
  top: 0,
  right: plotWidth(panel),
  bottom: plotHeight(panel),
})

const rounded = ({ x, y }: Point): Point => ({ x: Math.round(x), y: Math.round(y) })

export const middleOf = (a: Point, b: Point): Point => ({ x: (a.x + b.x) / 2, y: (a.y + b.y) / 2 })

/** Whether points all lie on one side of an area, so that no line between them crosses it. */
export const isBeside = (points: readonly Point[], { left, right }: Area): boolean =>
  points.every(({ x }) => x <= left) || points.every(({ x }) => x >= right)

/** The distance from a point to the nearest point of a segment. */
export function distanceToSegment(x: number, y: number, x1: number, y1: number, x2: number, y2: number): number {
  const [dx, dy] = [x2 - x1, y2 - y1]
  const along = ((x - x1) * dx + (y - y1) * dy) / (dx * dx + dy * dy || 1)
  const nearest = Math.min(Math.max(along, 0), 1)
  return Math.hypot(x - x1 - nearest * dx, y - y1 - nearest * dy)
}

/** 1 inside the closed polygon, by the even-odd rule, else 0. */
export function isPointInPolygon(x: number, y: number, points: readonly Point[]): 0 | 1 {
  if (points.length < 3) return 0
  let inside = false
  let from = points[points.length - 1]
  for (const to of points) {
    const crosses = from.y > y !== to.y > y
    if (crosses && x < from.x + ((y - from.y) / (to.y - from.y)) * (to.x - from.x)) inside = !inside
    from = to
  }
  return inside ? 1 : 0
}

/** The same for a border given as segments, in any order. */
export function isPointInPolygon3({ x, y }: Point, segments: readonly (Point & { x1: number; y1: number })[]): boolean {
  const crossed = segments.filter(
    (edge) => edge.y > y !== edge.y1 > y && x < edge.x + ((y - edge.y) / (edge.y1 - edge.y)) * (edge.x1 - edge.x),
  )
  return crossed.length % 2 === 1
}

/** Where two segments cross, in whole pixels; null when they don't. */
export function getLineSegIntersection(p1: Point, p2: Point, p3: Point, p4: Point): Point | null {
  const [s1, s2, t1, t2] = [p1, p2, p3, p4].map(rounded)
  const crossing = lineCrossing([s1, s2], [t1, t2])
  const place = crossing && rounded(crossing)
  return place && isInBox(place, s1, s2) && isInBox(place, t1, t2) ? place : null
}

/** Where the lines through two pairs of points cross; undefined when they run the same way. */
export function lineCrossing([p1, p2]: readonly Point[], [q1, q2]: readonly Point[]): Point | undefined {
  const [a, b, c] = lineThrough(p1, p2)
  const [d, e, f] = lineThrough(q1, q2)
  const denominator = a * e - b * d
  if (Math.abs(denominator) < 1e-9) return undefined
  return { x: (c * e - f * b) / denominator, y: (a * f - c * d) / denominator }
}

/** a, b and c of the line ax + by = c. */
function lineThrough(p: Point, q: Point): [number, number, number] {
  return [q.y - p.y, p.x - q.x, p.x * q.y - q.x * p.y]
}

function isInBox({ x, y }: Point, p: Point, q: Point): boolean {
  return x >= Math.min(p.x, q.x) && x <= Math.max(p.x, q.x) && y >= Math.min(p.y, q.y) && y <= Math.max(p.y, q.y)
}

/**
 * Where the ray from `sPoint` through `ePoint` meets the border of the drawing area, or the border's extension: the
 * nearest crossing (type 1), the farthest (type 2), or the one that shows the whole visible part of the ray. Undefined
 * when the ray meets none.
 */
export function getPointOfIntersection(
  sPoint: Point,
  ePoint: Point,
  panelParam: _PanelParam,
  type = 0,
): Point | undefined {
  const { right: width, bottom: height } = plotArea(panelParam)
  const start = rounded(sPoint)
  const end = rounded(ePoint)
  const [dx, dy] = [end.x - start.x, end.y - start.y]
  if (dx === 0 && dy === 0) return ePoint
  if (dx === 0) return { x: start.x, y: dy < 0 ? 0 : height }
  if (dy === 0) return { x: dx < 0 ? 0 : width, y: start.y }

  const isInside = start.x >= 0 && start.x <= width && start.y >= 0 && start.y <= height
  const wantsNearest = type === 1 || (type !== 2 && isInside)
  // Positions on the ray, in lengths from start to end: left, right, top and bottom border.
  const borders = [-start.x / dx, (width - start.x) / dx, -start.y / dy, (height - start.y) / dy]
  // A start on a border doesn't end the ray there.
  const ahead = borders.filter((position) => position > 0)
  if (ahead.length === 0) return undefined
  const position = wantsNearest ? Math.min(...ahead) : Math.max(...ahead)
  const border = borders.indexOf(position)
  return {
    x: border < 2 ? border * width : start.x + position * dx,
    y: border < 2 ? start.y + position * dy : (border - 2) * height,
  }
}

/** Where the ray from `start` through `through` leaves an area. One that goes away from it ends at `through`. */
export function endOfRay(start: Point, through: Point, { left, top, right, bottom }: Area): Point {
  const [dx, dy] = [through.x - start.x, through.y - start.y]
  // In lengths from `start` to `through`.
  const toSide = dx === 0 ? Number.POSITIVE_INFINITY : ((dx < 0 ? left : right) - start.x) / dx
  const toTopOrBottom = dy === 0 ? Number.POSITIVE_INFINITY : ((dy < 0 ? top : bottom) - start.y) / dy
  const exit = Math.min(toSide, toTopOrBottom)
  return exit >= 0 && Number.isFinite(exit) ? { x: start.x + exit * dx, y: start.y + exit * dy } : through
}

/**
 * Where the ray from `start` through `through` has the area's left or right border beside it, above or below the area or not:
 * a fill between two such ends covers all that lies between their lines. An upright ray ends at `through`.
 */
export function sideEndOfRay(start: Point, through: Point, { left, right }: Area): Point {
  const { x, y } = through
  const dx = x - start.x
  if (dx === 0) return through
  const end = dx < 0 ? Math.min(left, x) : Math.max(right, x)
  return { x: end, y: y + ((end - x) * (y - start.y)) / dx }
}

/**
 * The place on a ray from which an area lies wholly behind: a band between two parallel rays that end so covers the area's
 * corners. A ray that goes away from the area ends where it starts.
 */
export function pastArea(start: Point, through: Point, { left, top, right, bottom }: Area): Point {
  const last = { x: through.x < start.x ? left : right, y: through.y < start.y ? top : bottom }
  const end = footOfPerpendicular(start, through, last)
  const isAhead = (end.x - start.x) * (through.x - start.x) + (end.y - start.y) * (through.y - start.y) > 0
  return isAhead ? end : start
}

/**
 * Where the ray from `start` through `through` meets the farthest border line of an area: the triangle between two such rays
 * covers all that the area shows between them. One that goes away from the area ends at `through`.
 */
export function farEndOfRay(start: Point, through: Point, { left, top, right, bottom }: Area): Point {
  const [dx, dy] = [through.x - start.x, through.y - start.y]
  // In lengths from `start` to `through`.
  const toSide = dx === 0 ? 0 : ((dx < 0 ? left : right) - start.x) / dx
  const toTopOrBottom = dy === 0 ? 0 : ((dy < 0 ? top : bottom) - start.y) / dy
  const end = Math.max(toSide, toTopOrBottom)
  return end > 0 ? { x: start.x + end * dx, y: start.y + end * dy } : through
}

/** The foot of the perpendicular from `c` onto the line through `a` and `b`. */
export function footOfPerpendicular(a: Point, b: Point, c: Point): Point {
  const [dx, dy] = [b.x - a.x, b.y - a.y]
  // Points that lie on each other count as upright, too.
  if (dx === 0) return { x: a.x, y: c.y }
  const along = ((c.x - a.x) * dx + (c.y - a.y) * dy) / (dx * dx + dy * dy)
  return { x: a.x + along * dx, y: a.y + along * dy }
}

/** Where a line meets an area's border, sorted from left to right. */
export interface EdgePoints {
  /** For fills: points at or beyond the border, so that the space between two such lines covers their whole strip. */
  list: Point[]
  /** The points on the border themselves. */
  sortNearList: Point[]
  slope: number
}

/** Mode 2 gives the border points in both lists. Points that lie on each other have no line: they come back as they are. */
export function edgePoints(
  point1: Point,
  point2: Point,
  { left, top, right, bottom }: Area,
  mode: 1 | 2 = 1,
): EdgePoints {
  const { x: x1, y: y1 } = point1
  const slope = (point2.y - y1) / (point2.x - x1)
  const alike = (...points: Point[]): EdgePoints => ({ list: [...points], sortNearList: points, slope })
  if (Number.isNaN(slope)) return alike(point1, point2)
  if (slope === 0) return alike({ x: left, y: y1 }, { x: right, y: y1 })
  if (!Number.isFinite(slope)) return alike({ x: x1, y: top }, { x: x1, y: bottom })

  const byX = (a: Point, b: Point): number => a.x - b.x
  const atX = (x: number): Point => ({ x, y: y1 + (x - x1) * slope })
  const atY = (y: number): Point => ({ x: x1 + (y - y1) / slope, y })
  // Of the four crossings with the border's lines, the inner two are those with the area itself.
  const sortNearList = [atX(left), atX(right), atY(top), atY(bottom)].sort(byX).slice(1, 3)
  if (mode === 2) return alike(...sortNearList)
  const corners =
    slope < 0
      ? [
          { x: left, y: bottom },
          { x: right, y: top },
        ]
      : [
          { x: left, y: top },
          { x: right, y: bottom },
        ]
  return { list: corners.map((corner) => footOfPerpendicular(point1, point2, corner)).sort(byX), sortNearList, slope }
}

/** The point of the list that lies farthest in the direction from `other` to `target`. */
export function pointAhead(target: Point, other: Point, list: readonly Point[]): Point {
  const axis = target.x === other.x ? 'y' : 'x'
  const isAhead = axis === 'x' ? target.x > other.x : target.y >= other.y
  return list.reduce((best, point) => ((isAhead ? point[axis] > best[axis] : point[axis] < best[axis]) ? point : best))
}

/** The corners of an area that lie between two points on its border: a fill that runs along the border takes them in. */
export function cornersBetween(start: Point, end: Point, { left, top, right, bottom }: Area): Point[] {
  const int = Math.trunc
  if (int(start.x) === int(end.x) || int(start.y) === int(end.y)) return []
  const [p1, p2] = start.x <= end.x ? [start, end] : [end, start]
  const isFromLeft = int(p1.x) <= int(left) && p2.x > left
  const isToRight = int(p2.x) >= int(right) && p1.x < right
  const corners: readonly (readonly [lies: boolean, x: number, y: number])[] = [
    [isFromLeft && p1.y > top && int(p2.y) <= int(top), left, top],
    [isToRight && p2.y > top && int(p1.y) <= int(top), right, top],
    [isToRight && p2.y < bottom && int(p1.y) >= int(bottom), right, bottom],
    [isFromLeft && p1.y < bottom && int(p2.y) >= int(bottom), left, bottom],
  ]
  return corners.filter(([lies]) => lies).map(([, x, y]) => ({ x, y }))
}
