/** Boxes with rounded corners, and with a pointer to the place that they speak of. */
import type { Point } from '../state/records'
import type { HitRect } from './hit'
import { noteShown } from './paintedParts'

/** Edges and corners, clockwise from the top edge: even numbers are edges. */
type Side = number

interface Pointer {
  readonly side: Side
  /** From the box to the tip and back, clockwise. */
  readonly path: readonly Point[]
}

const directions: readonly Point[] = [
  { x: 1, y: 0 },
  { x: 0, y: 1 },
  { x: -1, y: 0 },
  { x: 0, y: -1 },
]

/** The middle of an edge, or a corner. */
function placeOnBorder({ x, y, width, height }: HitRect, side: Side): Point {
  const [column, row] = [
    [1, 2, 2, 2, 1, 0, 0, 0],
    [0, 0, 1, 2, 2, 2, 1, 0],
  ].map((places) => places[side])
  return { x: x + (column * width) / 2, y: y + (row * height) / 2 }
}

const moved = ({ x, y }: Point, direction: Point, way: number): Point => ({
  x: x + way * direction.x,
  y: y + way * direction.y,
})

/** By where the tip lies: above, beside or under the box, and there to the left, in the middle or to the right. */
const sides: readonly (readonly (Side | undefined)[])[] = [
  [7, 0, 1],
  [6, undefined, 2],
  [5, 4, 3],
]
/** px that a pointer takes of the border to either side. */
const halfBases = [6, 8, 6, 8, 6, 8, 8, 8]

/** The pointer from a box to a tip; none when the tip lies in the box. */
export function pointerTo(tip: Point, box: HitRect): Pointer | undefined {
  const third = (way: number, reach: number) => (Math.abs(way) < reach ? 1 : way > 0 ? 2 : 0)
  const column = third(tip.x - box.x - box.width / 2, box.width / 2)
  const row = third(tip.y - box.y - box.height / 2, box.height / 2)
  const side = sides[row][column]
  if (side === undefined) return undefined
  const base = placeOnBorder(box, side)
  const [before, after] = [Math.floor(side / 2), Math.ceil(side / 2) % 4]
  const half = halfBases[side]
  return { side, path: [moved(base, directions[before], -half), tip, moved(base, directions[after], half)] }
}

/** Traces the box on the context. `radii`: top left, top right, bottom right, bottom left; without them, square corners. */
export function traceBox(
  ctx: CanvasRenderingContext2D,
  box: HitRect,
  radii: readonly number[] = [],
  pointer?: Pointer,
) {
  noteShown(box)
  const { x, y, width, height } = box
  ctx.beginPath()
  if (pointer?.side !== 0) ctx.moveTo(x + width / 2, y)
  for (let side = 0; side < 8; side++) {
    if (pointer?.side === side) {
      for (const point of pointer.path) ctx.lineTo(point.x, point.y)
    } else if (side % 2 === 1) {
      const corner = placeOnBorder(box, side)
      const next = moved(corner, directions[((side + 1) / 2) % 4], 1)
      const radius = Math.min(radii[((side + 1) / 2) % 4] ?? 0, width / 2, height / 2)
      ctx.arcTo(corner.x, corner.y, next.x, next.y, radius)
    }
  }
  ctx.closePath()
}
