/** Geometry for painters and hit tests: distances, intersections, polygons, and the points where rays leave an area. */
import { plotHeight, plotWidth } from '../state/plot'
import type { _PanelParam, Point } from '../state/records'

/** A rectangle within a panel, in panel pixels. */
export interface Area {
  readonly left: number
  readonly top: number
  readonly right: number
  readonly bottom: number
}

/** The whole panel, including its axes. */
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

/**
 * Whether all points lie to the left of an area, or all to its right, so that no line between them crosses the area.
 */
export const isBesideArea = (points: readonly Point[], { left, right }: Area): boolean =>
  points.every(({ x }) => x <= left) || points.every(({ x }) => x >= right)

/** Returns the distance from the point (x, y) to the nearest point of a segment. */
export function distanceToSegment(x: number, y: number, x1: number, y1: number, x2: number, y2: number): number {
  const [dx, dy] = [x2 - x1, y2 - y1]
  const fraction = ((x - x1) * dx + (y - y1) * dy) / (dx * dx + dy * dy || 1)
  const nearestFraction = Math.min(Math.max(fraction, 0), 1)
  return Math.hypot(x - x1 - nearestFraction * dx, y - y1 - nearestFraction * dy)
}

/** Returns 1 if the point lies in the closed polygon by the even-odd rule, else 0. */
export function isPointInPolygon(x: number, y: number, points: readonly Point[]): 0 | 1 {
  if (points.length < 3) return 0
  let isInside = false
  let from = points[points.length - 1]
  for (const to of points) {
    const crossesHeight = from.y > y !== to.y > y
    if (crossesHeight && x < from.x + ((y - from.y) / (to.y - from.y)) * (to.x - from.x)) isInside = !isInside
    from = to
  }
  return isInside ? 1 : 0
}

/** Like `isPointInPolygon`, for a polygon that is given as segments in any order. */
export function isPointInPolygon3({ x, y }: Point, segments: readonly (Point & { x1: number; y1: number })[]): boolean {
  const crossedEdges = segments.filter(
    (edge) => edge.y > y !== edge.y1 > y && x < edge.x + ((y - edge.y) / (edge.y1 - edge.y)) * (edge.x1 - edge.x),
  )
  return crossedEdges.length % 2 === 1
}

/** Returns the point where the segments p1–p2 and p3–p4 cross, in whole pixels. Null if they don't cross. */
export function getLineSegIntersection(p1: Point, p2: Point, p3: Point, p4: Point): Point | null {
  const [s1, s2, t1, t2] = [p1, p2, p3, p4].map(rounded)
  const crossing = getLineCrossing([s1, s2], [t1, t2])
  const point = crossing && rounded(crossing)
  return point && isInBox(point, s1, s2) && isInBox(point, t1, t2) ? point : null
}

/** Returns the point where the lines through two pairs of points cross. Undefined if the lines are parallel. */
export function getLineCrossing([p1, p2]: readonly Point[], [q1, q2]: readonly Point[]): Point | undefined {
  const [a, b, c] = lineCoefficients(p1, p2)
  const [d, e, f] = lineCoefficients(q1, q2)
  const denominator = a * e - b * d
  if (Math.abs(denominator) < 1e-9) return undefined
  return { x: (c * e - f * b) / denominator, y: (a * f - c * d) / denominator }
}

/** Returns a, b and c of the line ax + by = c through two points. */
function lineCoefficients(p: Point, q: Point): [number, number, number] {
  return [q.y - p.y, p.x - q.x, p.x * q.y - q.x * p.y]
}

/** Whether a point lies in the rectangle with the corners `p` and `q`. */
function isInBox({ x, y }: Point, p: Point, q: Point): boolean {
  return x >= Math.min(p.x, q.x) && x <= Math.max(p.x, q.x) && y >= Math.min(p.y, q.y) && y <= Math.max(p.y, q.y)
}

/**
 * Returns the point where the ray from `sPoint` through `ePoint` crosses a border line of the plot area. Border lines
 * continue beyond the corners. With `crossingChoice` 1, it is the nearest crossing, with 2 the farthest. By default, a
 * ray that starts in the plot area ends at the nearest crossing, and any other ray at the farthest, so that the whole
 * visible part of the ray is included. Undefined if a sloped ray crosses no border line.
 */
export function getPointOfIntersection(
  sPoint: Point,
  ePoint: Point,
  panelParam: _PanelParam,
  crossingChoice = 0,
): Point | undefined {
  const { right: width, bottom: height } = plotArea(panelParam)
  const start = rounded(sPoint)
  const end = rounded(ePoint)
  const [dx, dy] = [end.x - start.x, end.y - start.y]
  if (dx === 0 && dy === 0) return ePoint
  if (dx === 0) return { x: start.x, y: dy < 0 ? 0 : height }
  if (dy === 0) return { x: dx < 0 ? 0 : width, y: start.y }

  const isInside = start.x >= 0 && start.x <= width && start.y >= 0 && start.y <= height
  const useNearest = crossingChoice === 1 || (crossingChoice !== 2 && isInside)
  // Positions of the left, right, top and bottom border on the ray: 0 is `start`, 1 is `end`.
  const borderPositions = [-start.x / dx, (width - start.x) / dx, -start.y / dy, (height - start.y) / dy]
  // A border on which the ray starts isn't a crossing.
  const positionsAhead = borderPositions.filter((position) => position > 0)
  if (positionsAhead.length === 0) return undefined
  const position = useNearest ? Math.min(...positionsAhead) : Math.max(...positionsAhead)
  const borderIndex = borderPositions.indexOf(position)
  return {
    x: borderIndex < 2 ? borderIndex * width : start.x + position * dx,
    y: borderIndex < 2 ? start.y + position * dy : (borderIndex - 2) * height,
  }
}

/**
 * Returns the point where the ray from `start` through `target` leaves an area, or `target` if the ray leads away from
 * the area.
 */
export function endOfRay(start: Point, target: Point, { left, top, right, bottom }: Area): Point {
  const [dx, dy] = [target.x - start.x, target.y - start.y]
  // Positions on the ray: 0 is `start`, 1 is `target`.
  const sidePosition = dx === 0 ? Number.POSITIVE_INFINITY : ((dx < 0 ? left : right) - start.x) / dx
  const topOrBottomPosition = dy === 0 ? Number.POSITIVE_INFINITY : ((dy < 0 ? top : bottom) - start.y) / dy
  const exitPosition = Math.min(sidePosition, topOrBottomPosition)
  return exitPosition >= 0 && Number.isFinite(exitPosition)
    ? { x: start.x + exitPosition * dx, y: start.y + exitPosition * dy }
    : target
}

/**
 * Extends the ray from `start` through `target` to the left or right border line of an area, even if the ray leaves the
 * area at the top or bottom. A fill between two such rays covers the whole area between them. Returns `target` for a
 * vertical ray.
 */
export function sideEndOfRay(start: Point, target: Point, { left, right }: Area): Point {
  const { x, y } = target
  const dx = x - start.x
  if (dx === 0) return target
  const endX = dx < 0 ? Math.min(left, x) : Math.max(right, x)
  return { x: endX, y: y + ((endX - x) * (y - start.y)) / dx }
}

/**
 * Extends the ray from `start` through `target` until it has passed all corners of an area, and returns its
 * end. A fill between two parallel rays that end like this also covers the corners. Returns `start` if the ray
 * leads away from the area.
 */
export function rayEndPastArea(start: Point, target: Point, { left, top, right, bottom }: Area): Point {
  const farthestCorner = { x: target.x < start.x ? left : right, y: target.y < start.y ? top : bottom }
  const end = footOfPerpendicular(start, target, farthestCorner)
  const isAhead = (end.x - start.x) * (target.x - start.x) + (end.y - start.y) * (target.y - start.y) > 0
  return isAhead ? end : start
}

/**
 * Returns the last point where the ray from `start` through `target` crosses a border line of an area. Border lines
 * continue beyond the corners. A triangle between two such rays covers the whole part of the area between them. Returns
 * `target` if the ray leads away from the area.
 */
export function lastCrossingOfRay(start: Point, target: Point, { left, top, right, bottom }: Area): Point {
  const [dx, dy] = [target.x - start.x, target.y - start.y]
  // Positions on the ray: 0 is `start`, 1 is `target`.
  const sidePosition = dx === 0 ? 0 : ((dx < 0 ? left : right) - start.x) / dx
  const topOrBottomPosition = dy === 0 ? 0 : ((dy < 0 ? top : bottom) - start.y) / dy
  const endPosition = Math.max(sidePosition, topOrBottomPosition)
  return endPosition > 0 ? { x: start.x + endPosition * dx, y: start.y + endPosition * dy } : target
}

/** Returns the foot of the perpendicular from `point` to the line through `lineStart` and `lineEnd`. */
export function footOfPerpendicular(lineStart: Point, lineEnd: Point, point: Point): Point {
  const [dx, dy] = [lineEnd.x - lineStart.x, lineEnd.y - lineStart.y]
  // Two equal points count as a vertical line.
  if (dx === 0) return { x: lineStart.x, y: point.y }
  const fraction = ((point.x - lineStart.x) * dx + (point.y - lineStart.y) * dy) / (dx * dx + dy * dy)
  return { x: lineStart.x + fraction * dx, y: lineStart.y + fraction * dy }
}

/** The points where a line enters and leaves an area, from left to right. */
export interface EdgePoints {
  /**
   * The ends of the line, for filling the space between this line and a parallel one. They may be outside the area, so
   * that the fill also covers its corners.
   */
  list: Point[]
  /** The points where the line crosses the border of the area. */
  sortNearList: Point[]
  slope: number
}

/**
 * Returns where the line through two points enters and leaves an area. With mode 2, `list` contains the same
 * points as `sortNearList`, instead of the ends for a fill. Two equal points are returned unchanged, as there
 * is no line through them.
 */
export function getLineEdgePoints(
  point1: Point,
  point2: Point,
  { left, top, right, bottom }: Area,
  mode: 1 | 2 = 1,
): EdgePoints {
  const { x: x1, y: y1 } = point1
  const slope = (point2.y - y1) / (point2.x - x1)
  const createEdgePoints = (...points: Point[]): EdgePoints => ({ list: [...points], sortNearList: points, slope })
  if (Number.isNaN(slope)) return createEdgePoints(point1, point2)
  if (slope === 0) return createEdgePoints({ x: left, y: y1 }, { x: right, y: y1 })
  if (!Number.isFinite(slope)) return createEdgePoints({ x: x1, y: top }, { x: x1, y: bottom })

  const byX = (a: Point, b: Point): number => a.x - b.x
  const pointAtX = (x: number): Point => ({ x, y: y1 + (x - x1) * slope })
  const pointAtY = (y: number): Point => ({ x: x1 + (y - y1) / slope, y })
  // The line crosses all four border lines, because they continue beyond the corners. If the line crosses the area, the
  // two crossings in the middle are on the border of the area itself.
  const borderCrossings = [pointAtX(left), pointAtX(right), pointAtY(top), pointAtY(bottom)].sort(byX).slice(1, 3)
  if (mode === 2) return createEdgePoints(...borderCrossings)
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
  return {
    list: corners.map((corner) => footOfPerpendicular(point1, point2, corner)).sort(byX),
    sortNearList: borderCrossings,
    slope,
  }
}

/** Returns the point of the list that lies farthest in the direction from `source` to `target`. */
export function getFarthestInDirection(target: Point, source: Point, points: readonly Point[]): Point {
  const axis = target.x === source.x ? 'y' : 'x'
  const isAscending = axis === 'x' ? target.x > source.x : target.y >= source.y
  return points.reduce((best, p) => ((isAscending ? p[axis] > best[axis] : p[axis] < best[axis]) ? p : best))
}

/**
 * Returns the corner that a path along the border of an area passes between points on two neighbouring edges. Returns
 * no corner for points on the same edge or on opposite ones.
 */
export function getCornersBetween(start: Point, end: Point, { left, top, right, bottom }: Area): Point[] {
  const trunc = Math.trunc
  if (trunc(start.x) === trunc(end.x) || trunc(start.y) === trunc(end.y)) return []
  const [leftPoint, rightPoint] = start.x <= end.x ? [start, end] : [end, start]
  const touchesLeft = trunc(leftPoint.x) <= trunc(left) && rightPoint.x > left
  const touchesRight = trunc(rightPoint.x) >= trunc(right) && leftPoint.x < right
  const candidates: readonly (readonly [isBetween: boolean, x: number, y: number])[] = [
    [touchesLeft && leftPoint.y > top && trunc(rightPoint.y) <= trunc(top), left, top],
    [touchesRight && rightPoint.y > top && trunc(leftPoint.y) <= trunc(top), right, top],
    [touchesRight && rightPoint.y < bottom && trunc(leftPoint.y) >= trunc(bottom), right, bottom],
    [touchesLeft && leftPoint.y < bottom && trunc(rightPoint.y) >= trunc(bottom), left, bottom],
  ]
  return candidates.filter(([isBetween]) => isBetween).map(([, x, y]) => ({ x, y }))
}
