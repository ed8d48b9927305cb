/**
 * The rotated rectangle. Points 1 and 2 are the middles of two opposite sides. Point 3 sets the distance
 * between the other two sides.
 */
import { drawToolModules } from '../objects/kinds'
import { type HitSegment, isMouseOnLine } from '../paint/hit'
import type { Point } from '../state/records'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import {
  createShapeTool,
  dragAxisOrWidth,
  pathThrough,
  signedDistanceFromLine,
  unfinishedShape,
  unitNormal,
} from './shared/shapeTool'
import { polygonSides } from './shared/strokes'

/** Maximum distance in px between a side and a touch that hits it. */
const hitTolerance = 5

/** Returns the corners in the order of the sides. */
export function rotatedCorners([p1, p2, p3]: readonly Point[]): Point[] {
  const normal = unitNormal(p1, p2)
  const halfWidth = Math.abs(signedDistanceFromLine(p1, p2, p3))
  const dx = halfWidth * normal.x
  const dy = halfWidth * normal.y
  return [
    { x: p1.x + dx, y: p1.y + dy },
    { x: p1.x - dx, y: p1.y - dy },
    { x: p2.x - dx, y: p2.y - dy },
    { x: p2.x + dx, y: p2.y + dy },
  ]
}

const rectangle = createShapeTool({
  geometryOf({ points }) {
    const [p1, p2, p3] = points
    if (!p3) return unfinishedShape(points)
    const corners = rotatedCorners(points)
    return {
      outline: pathThrough(corners),
      handles: [p1, p2, ...corners],
      isOnOutline: (x, y) => polygonSides(corners).some((side) => isOnSide(x, y, side)),
    }
  },
  drag: dragAxisOrWidth,
})

// `isMouseOnLine` gets a line width, of which half lies on each side of the line.
const isOnSide = (x: number, y: number, [from, to]: HitSegment): boolean =>
  isMouseOnLine(x, y, from.x, from.y, to.x, to.y, 2 * hitTolerance)

drawToolModules.register([webChart_ToolType.ROTATED_RECTANGLE], rectangle)
