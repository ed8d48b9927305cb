/**
 * Traces text boxes with rounded corners. Like a speech bubble, a box can have a tail that leads to the point that the
 * text is about. Used by the text tools.
 */
import type { Point } from '../state/records'
import type { HitRect } from './hit'
import { reportPaintedPart } from './paintedParts'

/** An edge or a corner of a box, numbered clockwise. Even numbers are edges, and 0 is the top edge. */
type BorderPart = number

interface Tail {
  readonly borderPart: BorderPart
  /** The points of the tail: from the box to the tip and back, clockwise. */
  readonly path: readonly Point[]
}

/** The directions of the edges in clockwise order, beginning with the top edge. */
const edgeDirections: readonly Point[] = [
  { x: 1, y: 0 },
  { x: 0, y: 1 },
  { x: -1, y: 0 },
  { x: 0, y: -1 },
]

/** Returns the centre of an edge, or the position of a corner. */
function getBorderPoint({ x, y, width, height }: HitRect, borderPart: BorderPart): Point {
  const [column, row] = [
    [1, 2, 2, 2, 1, 0, 0, 0],
    [0, 0, 1, 2, 2, 2, 1, 0],
  ].map((positions) => positions[borderPart])
  return { x: x + (column * width) / 2, y: y + (row * height) / 2 }
}

const movePoint = ({ x, y }: Point, direction: Point, distance: number): Point => ({
  x: x + distance * direction.x,
  y: y + distance * direction.y,
})

/**
 * The edge or corner of the box where the tail begins, by the position of the tail's tip. Rows: the tip is above,
 * beside or below the box. Columns: the tip is to the left, in the middle or to the right.
 */
const borderPartByTipPosition: readonly (readonly (BorderPart | undefined)[])[] = [
  [7, 0, 1],
  [6, undefined, 2],
  [5, 4, 3],
]
/** Half the width of the tail at its base in px, by the edge or corner of the box where the tail begins. */
const halfWidths = [6, 8, 6, 8, 6, 8, 8, 8]

/** Returns the tail that leads from a box to the point `tip`. Undefined if this point lies in the box. */
export function createTail(tip: Point, box: HitRect): Tail | undefined {
  const getRowOrColumn = (offset: number, halfSize: number) => (Math.abs(offset) < halfSize ? 1 : offset > 0 ? 2 : 0)
  const column = getRowOrColumn(tip.x - box.x - box.width / 2, box.width / 2)
  const row = getRowOrColumn(tip.y - box.y - box.height / 2, box.height / 2)
  const borderPart = borderPartByTipPosition[row][column]
  if (borderPart === undefined) return undefined
  const base = getBorderPoint(box, borderPart)
  const [edgeBefore, edgeAfter] = [Math.floor(borderPart / 2), Math.ceil(borderPart / 2) % 4]
  const halfWidth = halfWidths[borderPart]
  return {
    borderPart,
    path: [
      movePoint(base, edgeDirections[edgeBefore], -halfWidth),
      tip,
      movePoint(base, edgeDirections[edgeAfter], halfWidth),
    ],
  }
}

/**
 * Begins a path with the outline of a box. `radii` are for the top left, top right, bottom right and bottom left
 * corner. By default, corners are square.
 */
export function traceBox(ctx: CanvasRenderingContext2D, box: HitRect, radii: readonly number[] = [], tail?: Tail) {
  reportPaintedPart(box)
  const { x, y, width, height } = box
  ctx.beginPath()
  if (tail?.borderPart !== 0) ctx.moveTo(x + width / 2, y)
  for (let borderPart = 0; borderPart < 8; borderPart++) {
    if (tail?.borderPart === borderPart) {
      for (const point of tail.path) ctx.lineTo(point.x, point.y)
    } else if (borderPart % 2 === 1) {
      const corner = getBorderPoint(box, borderPart)
      const nextPoint = movePoint(corner, edgeDirections[((borderPart + 1) / 2) % 4], 1)
      const radius = Math.min(radii[((borderPart + 1) / 2) % 4] ?? 0, width / 2, height / 2)
      ctx.arcTo(corner.x, corner.y, nextPoint.x, nextPoint.y, radius)
    }
  }
  ctx.closePath()
}
