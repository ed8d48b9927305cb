/**
 * What a finger hits: rectangles, segments and arcs, and the common test of drawings and indicators against the shapes
 * that their painters record. Points and shapes are in the pixels of one panel.
 */
import { objSelAssistMap } from '../state/engine'
import type { ChartObject, DrawObj, Point } from '../state/records'
import { isDrawType, isIndexType } from '../vocabulary/toolTypes'
import { distanceToSegment } from './geometry'

/** Diameter of a drawing's handle, and side of the square around an anchor that counts as a hit on it. */
export const keyPointSize = 25
/** px beside a line in which a thumb takes it. */
export const lineReach = keyPointSize / 4

/** What painters record in `assistSelect` or `objSelAssistMap`; later shapes lie on top. */
export interface HitRect extends Point {
  width: number
  height: number
}
export type HitSegment = readonly [Point, Point]
export type HitShape = HitRect | HitSegment

/** Inclusive on all four edges; without a height, a square. */
export function isMouseOnRect(mouseX: number, mouseY: number, x: number, y: number, w: number, h = w): boolean {
  return mouseX >= x && mouseX <= x + w && mouseY >= y && mouseY <= y + h
}

/** Whether a point lies within `reach` of a target, sideways and up or down. */
export const isNear = (x: number, y: number, target: Point, reach: number): boolean =>
  Math.abs(x - target.x) <= reach && Math.abs(y - target.y) <= reach

/** The index of the first point whose handle is hit. */
export function handleAt(x: number, y: number, points: readonly Point[], reach = keyPointSize / 2): number | undefined {
  const index = points.findIndex((point) => isNear(x, y, point, reach))
  return index < 0 ? undefined : index
}

/** Whether a point lies within half a line width of a segment. A segment without length is never hit. */
export function isMouseOnLine(
  mouseX: number,
  mouseY: number,
  x1: number,
  y1: number,
  x2: number,
  y2: number,
  lineWidth: number,
): boolean {
  return (x1 !== x2 || y1 !== y2) && distanceToSegment(mouseX, mouseY, x1, y1, x2, y2) <= lineWidth / 2
}

/** Whether a point lies within a line's width and a tolerance of a segment. */
export function _check_isMouseOnLine(
  mouseX: number,
  mouseY: number,
  x1: number,
  y1: number,
  x2: number,
  y2: number,
  lineWidth: number,
  tolerance?: number,
): boolean {
  return distanceToSegment(mouseX, mouseY, x1, y1, x2, y2) <= lineWidth + (tolerance || 10)
}

/**
 * What a finger takes of a drawing: the first handle under it, or the whole when it lies on the body. A hit tells in
 * `edit_status` what a drag will move.
 */
export function isTaken(
  x: number,
  y: number,
  drawObj: Pick<ChartObject, 'edit_status'>,
  handles: readonly Point[],
  isOnBody: () => unknown,
  reach?: number,
): boolean {
  const handle = handleAt(x, y, handles, reach)
  if (handle === undefined && !isOnBody()) return false
  drawObj.edit_status = handle ?? 'move'
  return true
}

/** The hit test that most drawings and all indicators share: anchors first, then the recorded shapes. */
export function isMouseIn(x: number, y: number, drawObj: DrawObj): boolean {
  const shapes = isIndexType(drawObj) ? objSelAssistMap[drawObj.name]?.list : drawObj.assistSelect
  const isOnBody = () => shapes?.some((shape) => isOnShape(x, y, shape as HitShape))
  return isTaken(x, y, drawObj, isDrawType(drawObj) ? drawObj.points : [], isOnBody)
}

/** Replaces what a finger can hit of a drawing, besides its handles. */
export function recordHits({ assistSelect }: ChartObject, shapes: readonly HitShape[]): void {
  assistSelect.length = 0
  for (const shape of shapes) assistSelect.push('width' in shape ? shape : shape.map(({ x, y }) => ({ x, y })))
}

export function isOnShape(x: number, y: number, shape: HitShape): boolean {
  if ('width' in shape) return isMouseOnRect(x, y, shape.x, shape.y, shape.width, shape.height)
  const [p1, p2] = shape
  return isMouseOnLine(x, y, p1.x, p1.y, p2.x, p2.y, 2 * lineReach)
}

const fullTurn = 2 * Math.PI
/** An angle in [0, 2π). */
function normalAngle(angle: number): number {
  const rest = angle % fullTurn
  return rest < 0 ? rest + fullTurn : rest
}
const angleOf = (x: number, y: number, cx: number, cy: number) => normalAngle(Math.atan2(y - cy, x - cx))

/** Between start and end in the canvas's direction; an end before the start wraps through 0. */
function isAngleBetween(angle: number, start: number, end: number): boolean {
  return start <= end ? angle >= start && angle <= end : angle >= start || angle <= end
}

/** Whether a point lies on the stroke of a circular arc. An end of 2π counts as 0. */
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
  if (Math.abs(Math.hypot(x - cx, y - cy) - r) > lineWidth / 2) return false
  return isAngleBetween(angleOf(x, y, cx, cy), normalAngle(startAngle), normalAngle(endAngle))
}

/** Whether a point lies within `threshold` of a circular arc between angles of 0 to 2π; `angleState` swaps its ends. */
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
  const [start, end] = angleState ? [endAngle, startAngle] : [startAngle, endAngle]
  const isNear = Math.abs(Math.hypot(px - cx, py - cy) - r) <= threshold
  return isNear && isAngleBetween(angleOf(px, py, cx, cy), start, end)
}

/** Whether a point lies on an arc of an axis-parallel ellipse. The accepted band narrows with the larger radius. */
export function webchart_isPointOnEllipseArc(
  center: Point,
  xRadius: number,
  yRadius: number,
  startAngle: number,
  endAngle: number,
  point: Point,
  tolerance = 5,
): boolean {
  const [x, y] = [(point.x - center.x) / xRadius, (point.y - center.y) / yRadius]
  if (Math.abs(x * x + y * y - 1) > tolerance / Math.max(xRadius, yRadius)) return false
  return isAngleBetween(angleOf(x, y, 0, 0), startAngle, endAngle)
}

/** A circular arc as the canvas was given it; `angleState` says that it was drawn counter-clockwise. */
export interface Arc extends Point {
  readonly r: number
  readonly startAngle: number
  readonly endAngle: number
  readonly angleState: boolean
}

/** Where a touch lies: within `threshold` px of an arc, and in the sector between the arc and its centre. */
export function isMouseInArc(
  { xm, ym }: { readonly xm: number; readonly ym: number },
  { x, y, r, startAngle, endAngle, angleState }: Arc,
  threshold = 5,
): { isOnLine: boolean; isInSide: boolean } {
  const [start, end] = (angleState ? [endAngle, startAngle] : [startAngle, endAngle]).map(normalAngle)
  const isBetween = isAngleBetween(angleOf(xm, ym, x, y), start, end)
  const distance = Math.hypot(xm - x, ym - y)
  return { isOnLine: isBetween && Math.abs(distance - r) <= threshold, isInSide: isBetween && distance <= r }
}

/** An ellipse along the axes, by its centre and half its extents. */
export interface UprightEllipse extends Point {
  readonly a: number
  readonly b: number
}

/** Whether a place lies within a thumb's reach of an ellipse, on the way to its centre. */
export function isNearEllipse(xm: number, ym: number, { x, y, a, b }: UprightEllipse): boolean {
  const [dx, dy] = [xm - x, ym - y]
  return Math.abs(Math.hypot(dx, dy) * (1 - 1 / Math.hypot(dx / a, dy / b))) <= lineReach
}

/** The band that counts as the line grows with the ellipse. One without extent is never met. */
export function isMouseInEllipse(
  { xm, ym }: { readonly xm: number; readonly ym: number },
  { x, y, a, b }: UprightEllipse,
): 'online' | 'inside' | 'outside' {
  const square = ((xm - x) / a) ** 2 + ((ym - y) / b) ** 2
  if (Math.abs(square - 1) < 0.03) return 'online'
  return square < 1 ? 'inside' : 'outside'
}
