/** Plane geometry of the painters: crossings, polygons, and where a ray leaves a panel's drawing area. */
import type { _PanelParam, Point } from '../state/records'

const rounded = ({ x, y }: Point): Point => ({ x: Math.round(x), y: Math.round(y) })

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

/** Where two segments cross, in whole pixels; null when they don't. */
export function getLineSegIntersection(p1: Point, p2: Point, p3: Point, p4: Point): Point | null {
  const [s1, s2, t1, t2] = [p1, p2, p3, p4].map(rounded)
  const [a, b, c] = lineThrough(s1, s2)
  const [d, e, f] = lineThrough(t1, t2)
  const denominator = a * e - b * d
  if (Math.abs(denominator) < 1e-9) return null
  const crossing = rounded({ x: (c * e - f * b) / denominator, y: (a * f - c * d) / denominator })
  return isInBox(crossing, s1, s2) && isInBox(crossing, t1, t2) ? crossing : null
}

/** a, b and c of the line ax + by = c. */
function lineThrough(p: Point, q: Point): [number, number, number] {
  return [q.y - p.y, p.x - q.x, p.x * q.y - q.x * p.y]
}

function isInBox({ x, y }: Point, p: Point, q: Point): boolean {
  return x >= Math.min(p.x, q.x) && x <= Math.max(p.x, q.x) && y >= Math.min(p.y, q.y) && y <= Math.max(p.y, q.y)
}

/** The size of a panel without its axes. */
export function drawingArea({ width, height, x_axis, y_axis }: _PanelParam): { width: number; height: number } {
  return {
    width: width - (y_axis.visibility ? y_axis.width : 0),
    height: height - (x_axis.visibility ? x_axis.height : 0),
  }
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
  const { width, height } = drawingArea(panelParam)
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
