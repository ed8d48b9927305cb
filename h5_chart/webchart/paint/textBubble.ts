/**
 * Traces text boxes with rounded corners. Like a speech bubble, a box can have a tail that leads to the point that the
 * text is about. Used by the text tools.
 */
import type { Point } from '../state/records'
import type { HitRect } from './hit'
import { reportPaintedPart } from './paintedParts'

const right: Point = { x: 1, y: 0 }
const down: Point = { x: 0, y: 1 }
const left: Point = { x: -1, y: 0 }
const up: Point = { x: 0, y: -1 }

/** An edge or a corner of a box. */
interface BorderPart {
  /** The centre of the edge, or the corner. 0 is the left or top edge of the box, 1 the right or bottom edge. */
  readonly x: number
  readonly y: number
  /** The clockwise directions of the border before and after this point. */
  readonly before: Point
  readonly after: Point
  /** Half the width in px of a tail that begins here. */
  readonly halfTailWidth: number
  /** The index of a corner in a list of radii. */
  readonly corner?: number
}

/** The edges and corners of a box in clockwise order, beginning with the top edge. */
const borderParts: readonly BorderPart[] = [
  { x: 0.5, y: 0, before: right, after: right, halfTailWidth: 6 },
  { x: 1, y: 0, before: right, after: down, halfTailWidth: 8, corner: 1 },
  { x: 1, y: 0.5, before: down, after: down, halfTailWidth: 6 },
  { x: 1, y: 1, before: down, after: left, halfTailWidth: 8, corner: 2 },
  { x: 0.5, y: 1, before: left, after: left, halfTailWidth: 6 },
  { x: 0, y: 1, before: left, after: up, halfTailWidth: 8, corner: 3 },
  { x: 0, y: 0.5, before: up, after: up, halfTailWidth: 8 },
  { x: 0, y: 0, before: up, after: right, halfTailWidth: 8, corner: 0 },
]

interface Tail {
  /** The index in `borderParts` of the edge or corner where the tail begins. */
  readonly borderPart: number
  /** The points of the tail: from the box to the tip and back, clockwise. */
  readonly path: readonly Point[]
}

function positionOn({ x, y, width, height }: HitRect, part: BorderPart): Point {
  return { x: x + part.x * width, y: y + part.y * height }
}

function movePoint({ x, y }: Point, direction: Point, distance: number): Point {
  return { x: x + distance * direction.x, y: y + distance * direction.y }
}

/** Returns 0 for a position before a range, 0.5 within the range, and 1 after it. */
function sideOfRange(position: number, start: number, size: number): number {
  if (position >= start + size) return 1
  return position > start ? 0.5 : 0
}

/** Returns the tail that leads from a box to the point `tip`. Undefined if this point lies in the box. */
export function createTail(tip: Point, box: HitRect): Tail | undefined {
  // 0 is left of the box or above it, 0.5 within its width or height, and 1 right of it or below it.
  const sideX = sideOfRange(tip.x, box.x, box.width)
  const sideY = sideOfRange(tip.y, box.y, box.height)
  // The edge or corner that is nearest to the tip. There is none for a tip in the box.
  const borderPart = borderParts.findIndex(({ x, y }) => x === sideX && y === sideY)
  if (borderPart < 0) return undefined

  const part = borderParts[borderPart]
  const base = positionOn(box, part)
  // `before` and `after` lead along the border, clockwise. At the top right corner, the tail begins to the left of the
  // corner, and ends below it.
  const tailStart = movePoint(base, part.before, -part.halfTailWidth)
  const tailEnd = movePoint(base, part.after, part.halfTailWidth)
  return { borderPart, path: [tailStart, tip, tailEnd] }
}

/**
 * Begins a path with the outline of a box. `radii` are for the top left, top right, bottom right and bottom left
 * corner. By default, corners are square.
 */
export function traceBox(ctx: CanvasRenderingContext2D, box: HitRect, radii: readonly number[] = [], tail?: Tail) {
  reportPaintedPart(box)
  ctx.beginPath()
  // Part 0 is the top edge. The outline begins at its centre, or with a tail there.
  const start = tail?.borderPart === 0 ? tail.path[0] : positionOn(box, borderParts[0])
  ctx.moveTo(start.x, start.y)
  // The tail replaces its edge or corner. Other edges need no line of their own, because `arcTo` also adds the line to
  // the next corner.
  borderParts.forEach((part, i) => {
    if (i === tail?.borderPart) for (const point of tail.path) ctx.lineTo(point.x, point.y)
    else if (part.corner !== undefined) traceCorner(ctx, box, part, radii[part.corner])
  })
  ctx.closePath()
}

function traceCorner(ctx: CanvasRenderingContext2D, box: HitRect, part: BorderPart, radius = 0): void {
  const corner = positionOn(box, part)
  // `arcTo` needs any point on the next edge, to know its direction.
  const nextPoint = movePoint(corner, part.after, 1)
  const fittingRadius = Math.min(radius, box.width / 2, box.height / 2)
  ctx.arcTo(corner.x, corner.y, nextPoint.x, nextPoint.y, fittingRadius)
}
