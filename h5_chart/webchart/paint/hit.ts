/**
 * Tests what a touch hits: rectangles, segments, arcs and ellipses, and the shapes that painters record for drawings
 * and indicators. Touches and shapes are in panel pixels.
 */
import { objSelAssistMap } from '../state/engine'
import type { ChartObject, DrawObj, Point } from '../state/records'
import { isDrawType, isIndexType } from '../vocabulary/toolTypes'
import { distanceToSegment } from './geometry'

/** Diameter of a drawing's handle in px, and side length of the square in which a touch hits the handle. */
export const keyPointSize = 25
/** Maximum distance in px between a touch and the line that it hits. */
export const lineTolerance = keyPointSize / 4

export interface HitRect extends Point {
  width: number
  height: number
}
export type HitSegment = readonly [Point, Point]
/**
 * A shape that a touch can hit. Painters record these shapes in `assistSelect` or `objSelAssistMap`. Later shapes lie
 * on top of earlier ones.
 */
export type HitShape = HitRect | HitSegment

/** Whether a point lies in a rectangle or on its edges. The height is equal to the width by default. */
export function isMouseOnRect(mouseX: number, mouseY: number, x: number, y: number, w: number, h = w): boolean {
  return mouseX >= x && mouseX <= x + w && mouseY >= y && mouseY <= y + h
}

/** Whether a point lies in the square around `target` that extends `tolerance` px to each side. */
export const isNear = (x: number, y: number, target: Point, tolerance: number): boolean =>
  Math.abs(x - target.x) <= tolerance && Math.abs(y - target.y) <= tolerance

/** Returns the index of the first point whose handle is hit. */
export function findHandleIndex(x: number, y: number, points: readonly Point[], tolerance = keyPointSize / 2) {
  const index = points.findIndex((point) => isNear(x, y, point, tolerance))
  return index < 0 ? undefined : index
}

type SegmentAndWidth = [x1: number, y1: number, x2: number, y2: number, lineWidth: number, tolerance?: number]
type SegmentTest = (mouseX: number, mouseY: number, ...segment: SegmentAndWidth) => boolean

/** Whether a point lies on a segment that is painted with this line width. A segment of length 0 is never hit. */
export const isMouseOnLine: SegmentTest = (mouseX, mouseY, x1, y1, x2, y2, lineWidth) =>
  (x1 !== x2 || y1 !== y2) && distanceToSegment(mouseX, mouseY, x1, y1, x2, y2) <= lineWidth / 2

/** Whether a point is at most `lineWidth` plus `tolerance` away from a segment. */
export const _check_isMouseOnLine: SegmentTest = (mouseX, mouseY, x1, y1, x2, y2, lineWidth, tolerance) =>
  distanceToSegment(mouseX, mouseY, x1, y1, x2, y2) <= lineWidth + (tolerance || 10)

/**
 * Returns whether a touch hits a chart object, and stores in `edit_status` what a drag will move: the index of the
 * first handle that is hit, or "move" for the whole object.
 */
export function hitTestObject(
  x: number,
  y: number,
  drawObj: Pick<ChartObject, 'edit_status'>,
  handles: readonly Point[],
  hitTestBody: () => unknown,
  tolerance?: number,
): boolean {
  const handleIndex = findHandleIndex(x, y, handles, tolerance)
  if (handleIndex === undefined && !hitTestBody()) return false
  drawObj.edit_status = handleIndex ?? 'move'
  return true
}

/** The hit test of most drawings and indicators. Checks the handles of a drawing first, then the recorded shapes. */
export function isMouseIn(x: number, y: number, drawObj: DrawObj): boolean {
  const handles = isDrawType(drawObj) ? drawObj.points : []
  const shapes = isIndexType(drawObj) ? objSelAssistMap[drawObj.name]?.list : drawObj.assistSelect
  const hitTestShapes = () => shapes?.some((shape) => isOnShape(x, y, shape as HitShape))
  return hitTestObject(x, y, drawObj, handles, hitTestShapes)
}

/** Replaces the shapes of a drawing that a touch can hit, apart from its handles. */
export function setHitShapes({ assistSelect }: ChartObject, shapes: readonly HitShape[]): void {
  assistSelect.length = 0
  // Copies the ends of segments, because they may be points of the drawing, which move.
  for (const shape of shapes) assistSelect.push('width' in shape ? shape : shape.map(({ x, y }) => ({ x, y })))
}

export function isOnShape(x: number, y: number, shape: HitShape): boolean {
  if ('width' in shape) return isMouseOnRect(x, y, shape.x, shape.y, shape.width, shape.height)
  const [p1, p2] = shape
  return isMouseOnLine(x, y, p1.x, p1.y, p2.x, p2.y, 2 * lineTolerance)
}

const fullTurn = 2 * Math.PI
/** Returns the same angle in the range [0, 2π). */
function normalizeAngle(angle: number): number {
  const remainder = angle % fullTurn
  return remainder < 0 ? remainder + fullTurn : remainder
}
const angleFromCentre = (x: number, y: number, cx: number, cy: number) => normalizeAngle(Math.atan2(y - cy, x - cx))

/**
 * Whether an angle lies between `start` and `end` in the clockwise direction of the canvas. If `end` is less than
 * `start`, the range includes 0.
 */
const isAngleBetween = (angle: number, start: number, end: number): boolean =>
  start <= end ? angle >= start && angle <= end : angle >= start || angle <= end

/**
 * Whether a point lies on a circular arc that is painted clockwise with this line width. An angle of 2π counts as 0, so
 * a full circle is only hit at its start.
 */
export function webchart_isPointOnArc(
  x: number,
  y: number,
  cx: number,
  cy: number,
  r: number,
  startAngle: number,
  endAngle: number,
  lineWidth: number,
): boolean {
  const arc = { x: cx, y: cy, r, startAngle, endAngle, angleState: false }
  return isMouseInArc({ xm: x, ym: y }, arc, lineWidth / 2).isOnLine
}

/**
 * Whether a point is at most `threshold` px away from a circular arc. The angles must be from 0 to 2π. `angleState`
 * swaps start and end.
 */
export function webchart_isPointOnArcLine(
  px: number,
  py: number,
  cx: number,
  cy: number,
  r: number,
  startAngle: number,
  endAngle: number,
  angleState?: boolean,
  threshold = 5,
): boolean {
  const isNearCircle = Math.abs(Math.hypot(px - cx, py - cy) - r) <= threshold
  if (!isNearCircle) return false
  const angle = angleFromCentre(px, py, cx, cy)
  return angleState ? isAngleBetween(angle, endAngle, startAngle) : isAngleBetween(angle, startAngle, endAngle)
}

/**
 * Whether a point lies on an arc of an ellipse with horizontal and vertical axes. The allowed distance is about half of
 * `tolerance`, and less at the flat sides of the ellipse.
 */
export function webchart_isPointOnEllipseArc(
  center: Point,
  xRadius: number,
  yRadius: number,
  startAngle: number,
  endAngle: number,
  point: Point,
  tolerance = 5,
): boolean {
  // In units of the radii, the ellipse is a circle with a radius of 1.
  const x = (point.x - center.x) / xRadius
  const y = (point.y - center.y) / yRadius
  const squaredDistance = x * x + y * y
  // Near 1, a square changes twice as fast as the number itself. So a point can be up to half of `tolerance` away.
  const maxDifference = tolerance / Math.max(xRadius, yRadius)
  if (Math.abs(squaredDistance - 1) > maxDifference) return false
  return isAngleBetween(angleFromCentre(x, y, 0, 0), startAngle, endAngle)
}

/**
 * The parameters of a circular arc on the canvas. `angleState` is true for an arc that is painted counter-clockwise.
 */
export interface Arc extends Point {
  readonly r: number
  readonly startAngle: number
  readonly endAngle: number
  readonly angleState: boolean
}

/**
 * Returns whether a touch is at most `threshold` px away from an arc, and whether it lies in the sector between the arc
 * and its centre.
 */
export function isMouseInArc(
  { xm: mouseX, ym: mouseY }: { readonly xm: number; readonly ym: number },
  { x, y, r, startAngle, endAngle, angleState: isCounterclockwise }: Arc,
  threshold = 5,
): { isOnLine: boolean; isInSide: boolean } {
  // A counter-clockwise arc covers the same angles as a clockwise one from its end to its start.
  const start = normalizeAngle(isCounterclockwise ? endAngle : startAngle)
  const end = normalizeAngle(isCounterclockwise ? startAngle : endAngle)
  const isInAngle = isAngleBetween(angleFromCentre(mouseX, mouseY, x, y), start, end)
  const distance = Math.hypot(mouseX - x, mouseY - y)
  return { isOnLine: isInAngle && Math.abs(distance - r) <= threshold, isInSide: isInAngle && distance <= r }
}

/**
 * An ellipse with horizontal and vertical axes: its centre (x, y), its horizontal radius `a` and its vertical radius
 * `b`.
 */
export interface Ellipse extends Point {
  readonly a: number
  readonly b: number
}

/** Whether a touch hits the outline of an ellipse. The distance is measured in the direction of the centre. */
export function isNearEllipse(mouseX: number, mouseY: number, { x, y, a, b }: Ellipse): boolean {
  const dx = mouseX - x
  const dy = mouseY - y
  const distance = Math.hypot(dx, dy)
  // 0.5 halfway between the centre and the outline, 1 on the outline, 2 at twice its distance.
  const relativeDistance = Math.hypot(dx / a, dy / b)
  const outlineDistance = distance / relativeDistance
  return Math.abs(distance - outlineDistance) <= lineTolerance
}

/**
 * Returns where a touch is: on the outline of an ellipse ("online"), inside the ellipse or outside. The tolerance
 * around the outline grows with the ellipse. If the ellipse has no width or height, every touch is outside.
 */
export function isMouseInEllipse(
  { xm: mouseX, ym: mouseY }: { readonly xm: number; readonly ym: number },
  { x, y, a, b }: Ellipse,
): 'online' | 'inside' | 'outside' {
  // In units of the radii: 1 on the outline, less inside.
  const squaredDistance = ((mouseX - x) / a) ** 2 + ((mouseY - y) / b) ** 2
  if (Math.abs(squaredDistance - 1) < 0.03) return 'online'
  return squaredDistance < 1 ? 'inside' : 'outside'
}
