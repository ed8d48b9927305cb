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
export function plotArea(panel: _PanelParam): Area {
  return { left: 0, top: 0, right: plotWidth(panel), bottom: plotHeight(panel) }
}

export const isInArea = ({ x, y }: Point, { left, top, right, bottom }: Area): boolean =>
  x >= left && x <= right && y >= top && y <= bottom

const rounded = ({ x, y }: Point): Point => ({ x: Math.round(x), y: Math.round(y) })

export const middleOf = (a: Point, b: Point): Point => ({ x: (a.x + b.x) / 2, y: (a.y + b.y) / 2 })

/**
 * Whether all points lie to the left of an area, or all to its right, so that no line between them crosses the area.
 */
export const isBesideArea = (points: readonly Point[], { left, right }: Pick<Area, 'left' | 'right'>): boolean =>
  points.every(({ x }) => x <= left) || points.every(({ x }) => x >= right)

/** Returns the distance from the point (x, y) to the nearest point of a segment. */
export function distanceToSegment(x: number, y: number, x1: number, y1: number, x2: number, y2: number): number {
  const dx = x2 - x1
  const dy = y2 - y1
  const squaredLength = dx * dx + dy * dy
  // Positions on the line: 0 is the start of the segment, 1 its end. The foot is where the line is nearest to (x, y),
  // even beyond the segment. With a length of 0, any divisor gives position 0.
  const footPosition = ((x - x1) * dx + (y - y1) * dy) / (squaredLength || 1)
  const nearestPosition = Math.min(Math.max(footPosition, 0), 1)
  return Math.hypot(x - x1 - nearestPosition * dx, y - y1 - nearestPosition * dy)
}

/** Whether a horizontal ray that leads from the point (x, y) to the right crosses an edge of a polygon. */
function isLeftOfEdge(x: number, y: number, from: Point, to: Point): boolean {
  const isFromBelow = from.y > y
  const isToBelow = to.y > y
  if (isFromBelow === isToBelow) return false
  const edgeX = from.x + ((y - from.y) / (to.y - from.y)) * (to.x - from.x)
  return x < edgeX
}

/** Returns 1 if the point lies in the closed polygon by the even-odd rule, else 0. */
export function isPointInPolygon(x: number, y: number, points: readonly Point[]): 0 | 1 {
  if (points.length < 3) return 0
  let isInside = false
  let from = points[points.length - 1]
  for (const to of points) {
    if (isLeftOfEdge(x, y, from, to)) isInside = !isInside
    from = to
  }
  return isInside ? 1 : 0
}

/** Like `isPointInPolygon`, for a polygon that is given as segments in any order. */
export function isPointInPolygon3({ x, y }: Point, segments: readonly (Point & { x1: number; y1: number })[]): boolean {
  const crossedEdges = segments.filter((edge) => isLeftOfEdge(x, y, edge, { x: edge.x1, y: edge.y1 }))
  return crossedEdges.length % 2 === 1
}

/** Returns the point where the segments p1–p2 and p3–p4 cross, in whole pixels. Null if they don't cross. */
export function getLineSegIntersection(p1: Point, p2: Point, p3: Point, p4: Point): Point | null {
  const segment = [rounded(p1), rounded(p2)] as const
  const otherSegment = [rounded(p3), rounded(p4)] as const
  const crossing = getLineCrossing(segment, otherSegment)
  if (!crossing) return null

  const point = rounded(crossing)
  return isInBox(point, ...segment) && isInBox(point, ...otherSegment) ? point : null
}

/** Returns the point where the lines through two pairs of points cross. Undefined if the lines are parallel. */
export function getLineCrossing([p1, p2]: readonly Point[], [q1, q2]: readonly Point[]): Point | undefined {
  const line1 = lineCoefficients(p1, p2)
  const line2 = lineCoefficients(q1, q2)
  // Solves the two equations by Cramer's rule. The determinant of parallel lines is 0.
  const determinant = line1.a * line2.b - line1.b * line2.a
  if (Math.abs(determinant) < 1e-9) return undefined
  return {
    x: (line1.c * line2.b - line2.c * line1.b) / determinant,
    y: (line1.a * line2.c - line1.c * line2.a) / determinant,
  }
}

/** Returns a, b and c of the line ax + by = c through two points. */
const lineCoefficients = (p: Point, q: Point) => ({ a: q.y - p.y, b: p.x - q.x, c: p.x * q.y - q.x * p.y })

/** Whether a point lies in the rectangle with the corners `p` and `q`. */
export function isInBox({ x, y }: Point, p: Point, q: Point): boolean {
  return x >= Math.min(p.x, q.x) && x <= Math.max(p.x, q.x) && y >= Math.min(p.y, q.y) && y <= Math.max(p.y, q.y)
}

/**
 * Returns the point where the ray from `sPoint` through `ePoint` crosses a border line of the plot area. Border lines
 * continue beyond the corners. Undefined if a sloped ray crosses no border line.
 *
 * `crossingChoice` is 1 for the nearest crossing, and 2 for the farthest. By default, it is the nearest one for a ray
 * that starts in the plot area, and the farthest one for any other, so that the whole visible part of the ray is
 * included.
 */
export function getPointOfIntersection(sPoint: Point, ePoint: Point, panelParam: _PanelParam, crossingChoice = 0) {
  const area = plotArea(panelParam)
  const start = rounded(sPoint)
  const end = rounded(ePoint)
  const dx = end.x - start.x
  const dy = end.y - start.y
  if (dx === 0 && dy === 0) return ePoint
  // Vertical and horizontal rays cross only one border line.
  if (dx === 0) return { x: start.x, y: dy < 0 ? area.top : area.bottom }
  if (dy === 0) return { x: dx < 0 ? area.left : area.right, y: start.y }

  const crossings = crossingsOfRay(start, end, area)
  const isDefault = crossingChoice !== 1 && crossingChoice !== 2
  const takesNearest = isDefault ? isInArea(start, area) : crossingChoice === 1
  crossings.sort((a, b) => (takesNearest ? a.position - b.position : b.position - a.position))
  return crossings[0]?.point
}

/**
 * Returns where a sloped ray crosses the four border lines of an area. Positions on the ray: 0 is `start`, 1 is
 * `target`.
 */
function crossingsOfRay(start: Point, target: Point, { left, top, right, bottom }: Area) {
  const dx = target.x - start.x
  const dy = target.y - start.y
  const crossingAtX = (x: number) => {
    const position = (x - start.x) / dx
    return { position, point: { x, y: start.y + position * dy } }
  }
  const crossingAtY = (y: number) => {
    const position = (y - start.y) / dy
    return { position, point: { x: start.x + position * dx, y } }
  }
  const crossings = [crossingAtX(left), crossingAtX(right), crossingAtY(top), crossingAtY(bottom)]
  // A border on which the ray starts isn't a crossing. Those with negative positions are behind the start.
  return crossings.filter(({ position }) => position > 0)
}

/**
 * Returns where the ray from `start` through `target` crosses the border lines of an area that lie in its direction: at
 * the left or right, and at the top or bottom. Positions on the ray: 0 is `start`, 1 is `target`.
 */
function borderPositions(start: Point, target: Point, { left, top, right, bottom }: Area): number[] {
  const dx = target.x - start.x
  const dy = target.y - start.y
  const positions: number[] = []
  if (dx !== 0) positions.push(((dx < 0 ? left : right) - start.x) / dx)
  if (dy !== 0) positions.push(((dy < 0 ? top : bottom) - start.y) / dy)
  return positions
}

/** Returns a point of the line through `start` (position 0) and `target` (position 1). */
export function pointOnLine(start: Point, target: Point, position: number): Point {
  return { x: start.x + position * (target.x - start.x), y: start.y + position * (target.y - start.y) }
}

/**
 * Returns the point where the ray from `start` through `target` leaves an area, or `target` if the ray leads away from
 * the area.
 */
export function endOfRay(start: Point, target: Point, area: Area): Point {
  if (start.x === target.x && start.y === target.y) return target
  // `borderPositions` only returns the borders toward which the ray leads, such as the right one and the top one. The
  // ray leaves the area at the first of the two.
  const exitPosition = Math.min(...borderPositions(start, target, area))
  return exitPosition >= 0 ? pointOnLine(start, target, exitPosition) : target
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
  // A target that is already beyond the border line stays the end.
  const endX = dx < 0 ? Math.min(left, x) : Math.max(right, x)
  return { x: endX, y: y + ((endX - x) * (y - start.y)) / dx }
}

/**
 * Extends the ray from `start` through `target` until it has passed all corners of an area, and returns its
 * end. A fill between two parallel rays that end like this also covers the corners. Returns `start` if the ray
 * leads away from the area.
 */
export function rayEndPastArea(start: Point, target: Point, { left, top, right, bottom }: Area): Point {
  // The ray passes this corner last. Its end is the foot of the perpendicular from there.
  const farthestCorner = { x: target.x < start.x ? left : right, y: target.y < start.y ? top : bottom }
  const endPosition = footPosition(start, target, farthestCorner)
  return endPosition > 0 ? pointOnLine(start, target, endPosition) : start
}

/**
 * Returns an end for the ray from `start` through `target`, so that a triangle between two such rays covers the whole
 * part of an area between them. The end is the last crossing with a border line, often beyond a corner. Returns
 * `target` if the ray leads away from the area.
 */
export function lastCrossingOfRay(start: Point, target: Point, area: Area): Point {
  const lastPosition = Math.max(...borderPositions(start, target, area))
  return lastPosition > 0 ? pointOnLine(start, target, lastPosition) : target
}

/** Returns the foot of the perpendicular from `point` to the line through `lineStart` and `lineEnd`. */
export function footOfPerpendicular(lineStart: Point, lineEnd: Point, point: Point): Point {
  // Two equal points count as a vertical line.
  if (lineStart.x === lineEnd.x) return { x: lineStart.x, y: point.y }
  return pointOnLine(lineStart, lineEnd, footPosition(lineStart, lineEnd, point))
}

/**
 * Returns the foot of the perpendicular from a point to a line, as a position on this line: 0 is `start`, 1 is
 * `target`.
 */
function footPosition(start: Point, target: Point, { x, y }: Point): number {
  const dx = target.x - start.x
  const dy = target.y - start.y
  return ((x - start.x) * dx + (y - start.y) * dy) / (dx * dx + dy * dy)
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
 * Returns where the line through two points enters and leaves an area. With mode 1, `list` contains ends for a fill
 * instead, which can be farther out.
 */
export function getLineEdgePoints(point1: Point, point2: Point, area: Area, mode: 1 | 2 = 1): EdgePoints {
  const slope = (point2.y - point1.y) / (point2.x - point1.x)
  // There is no line through two equal points.
  if (Number.isNaN(slope)) return { list: [point1, point2], sortNearList: [point1, point2], slope }

  const crossings = borderCrossings(point1, slope, area)
  // A fill between two horizontal or two vertical lines covers the corners anyway.
  const isSloped = Number.isFinite(slope) && slope !== 0
  const needsFillEnds = mode === 1 && isSloped
  const list = needsFillEnds ? fillEndsOfLine(point1, point2, slope, area) : [...crossings]
  return { list, sortNearList: crossings, slope }
}

/**
 * Returns where the line through `point` with this slope enters and leaves an area, from left to right. If it misses
 * the area, the two points are outside.
 */
function borderCrossings({ x, y }: Point, slope: number, { left, top, right, bottom }: Area): Point[] {
  const isVertical = !Number.isFinite(slope)
  const isHorizontal = slope === 0
  if (isVertical) return [top, bottom].map((borderY) => ({ x, y: borderY }))
  if (isHorizontal) return [left, right].map((borderX) => ({ x: borderX, y }))

  const pointAtX = (borderX: number): Point => ({ x: borderX, y: y + (borderX - x) * slope })
  const pointAtY = (borderY: number): Point => ({ x: x + (borderY - y) / slope, y: borderY })
  // Border lines continue beyond the corners, so a sloped line crosses all four. It has entered the area when it has
  // crossed two of them, and leaves it at the third.
  const crossings = [pointAtX(left), pointAtX(right), pointAtY(top), pointAtY(bottom)]
  const [, entry, exit] = crossings.sort((a, b) => a.x - b.x)
  return [entry, exit]
}

/**
 * Returns the ends of a sloped line for a fill between this line and a parallel one. The fill also covers the corners
 * of the area between the two lines, because no corner is farther along the lines than these ends.
 */
function fillEndsOfLine(point1: Point, point2: Point, slope: number, { left, top, right, bottom }: Area): Point[] {
  // The corners toward which the line leads: for a line that rises to the right, bottom left and top right.
  const leftCorner = { x: left, y: slope < 0 ? bottom : top }
  const rightCorner = { x: right, y: slope < 0 ? top : bottom }
  return [footOfPerpendicular(point1, point2, leftCorner), footOfPerpendicular(point1, point2, rightCorner)]
}

/** Returns the point of the list that lies farthest in the direction from `source` to `target`. */
export function getFarthestInDirection(target: Point, source: Point, points: readonly Point[]): Point {
  // Along a line, the order by x is also the order by distance. Only a vertical line needs y.
  const axis = target.x === source.x ? 'y' : 'x'
  const isAscending = target[axis] >= source[axis]
  const isFarther = (a: Point, b: Point) => (isAscending ? a[axis] > b[axis] : a[axis] < b[axis])
  return points.reduce((farthest, point) => (isFarther(point, farthest) ? point : farthest))
}

/**
 * Returns the corner that a path along the border of an area passes between points on two neighbouring edges. Returns
 * no corner for points on the same edge or on opposite ones.
 */
export function getCornersBetween(start: Point, end: Point, { left, top, right, bottom }: Area): Point[] {
  const { trunc } = Math
  const areOnSameEdge = trunc(start.x) === trunc(end.x) || trunc(start.y) === trunc(end.y)
  if (areOnSameEdge) return []

  const [leftPoint, rightPoint] = start.x <= end.x ? [start, end] : [end, start]
  // A point that is less than a pixel inside the area is still on its edge. A path that stays on or outside one edge
  // passes no corner.
  const isOnLeft = trunc(leftPoint.x) <= trunc(left) && rightPoint.x > left
  const isOnRight = trunc(rightPoint.x) >= trunc(right) && leftPoint.x < right
  const passesTop = (sidePoint: Point, topPoint: Point) => sidePoint.y > top && trunc(topPoint.y) <= trunc(top)
  const passesBottom = (sidePoint: Point, bottomPoint: Point) =>
    sidePoint.y < bottom && trunc(bottomPoint.y) >= trunc(bottom)

  const corners: Point[] = []
  if (isOnLeft && passesTop(leftPoint, rightPoint)) corners.push({ x: left, y: top })
  if (isOnRight && passesTop(rightPoint, leftPoint)) corners.push({ x: right, y: top })
  if (isOnRight && passesBottom(rightPoint, leftPoint)) corners.push({ x: right, y: bottom })
  if (isOnLeft && passesBottom(leftPoint, rightPoint)) corners.push({ x: left, y: bottom })
  return corners
}
