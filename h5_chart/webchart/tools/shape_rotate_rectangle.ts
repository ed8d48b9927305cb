/**
 * The rotated rectangle. Points 1 and 2 are the middles of two opposite sides. Point 3 sets the distance
 * between the other two sides.
 */
import { drawToolModules } from '../objects/kinds'
import { isMouseOnLine } from '../paint/hit'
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
import { polylineSegments } from './shared/strokes'

/** Maximum distance in px between a side and a touch that hits it. */
const hitTolerance = 5

export function rotatedCorners([p1, p2, p3]: readonly Point[]): Point[] {
  const normal = unitNormal(p1, p2)
  const halfWidth = Math.abs(signedDistanceFromLine(p1, p2, p3))
  const pointBeside = ({ x, y }: Point, distance: number): Point => ({
    x: x + distance * normal.x,
    y: y + distance * normal.y,
  })
  return [
    pointBeside(p1, halfWidth),
    pointBeside(p1, -halfWidth),
    pointBeside(p2, -halfWidth),
    pointBeside(p2, halfWidth),
  ]
}

const rectangle = createShapeTool({
  geometryOf({ points }) {
    if (points.length < 3) return unfinishedShape(points)
    const corners = rotatedCorners(points)
    const sides = polylineSegments([...corners, corners[0]])
    return {
      outline: pathThrough(corners),
      handles: [points[0], points[1], ...corners],
      isOnOutline: (x, y) =>
        sides.some(([from, to]) => isMouseOnLine(x, y, from.x, from.y, to.x, to.y, 2 * hitTolerance)),
    }
  },
  drag: dragAxisOrWidth,
})

drawToolModules.register([webChart_ToolType.ROTATED_RECTANGLE], rectangle)
