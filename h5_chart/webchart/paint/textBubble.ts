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
  // The distance from the middle of the range.
  const offset = position - start - size / 2
  if (Math.abs(offset) < size / 2) return 0.5
  return offset > 0 ? 1 : 0
}

/** Returns the tail that leads from a box to the point `tip`. Undefined if this point lies in the box. */
export function createTail(tip: Point, box: HitRect): Tail | undefined {
  const sideX = sideOfRange(tip.x, box.x, box.width)
  const sideY = sideOfRange(tip.y, box.y, box.height)
  // A point in the box has the sides 0.5 and 0.5, which no part of the border has.
  const borderPart = borderParts.findIndex(({ x, y }) => x === sideX && y === sideY)
  if (borderPart < 0) return undefined

  const part = borderParts[borderPart]
  const base = positionOn(box, part)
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
  const { x, y, width, height } = box
  ctx.beginPath()
  // The outline starts at the centre of the top edge (part 0), or with the tail if it is there.
  if (tail?.borderPart !== 0) ctx.moveTo(x + width / 2, y)
  for (const [i, part] of borderParts.entries()) {
    if (i === tail?.borderPart) {
      for (const point of tail.path) ctx.lineTo(point.x, point.y)
    } else if (part.corner !== undefined) {
      const corner = positionOn(box, part)
      // `arcTo` needs any point on the next edge, to know its direction.
      const nextPoint = movePoint(corner, part.after, 1)
      const radius = Math.min(radii[part.corner] ?? 0, width / 2, height / 2)
      ctx.arcTo(corner.x, corner.y, nextPoint.x, nextPoint.y, radius)
    }
  }
  ctx.closePath()
}
