/** The rotated rectangle: two points are the middles of opposite sides, the third tells how wide it is. */
import { drawToolModules } from '../objects/kinds'
import { isMouseOnLine } from '../paint/hit'
import type { Point } from '../state/records'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { distanceAcross, dragByAxis, figureTool, pathThrough, stepAcross, unfinished } from './shared/shapeTool'
import { legsOf } from './shared/strokes'

/** px to either side of an edge that count as a hit. */
const reach = 5

export function rotatedCorners([p1, p2, p3]: readonly Point[]): Point[] {
  const step = stepAcross(p1, p2)
  const half = Math.abs(distanceAcross(p1, p2, p3))
  const beside = ({ x, y }: Point, side: number): Point => ({ x: x + side * step.x, y: y + side * step.y })
  return [beside(p1, half), beside(p1, -half), beside(p2, -half), beside(p2, half)]
}

const rectangle = figureTool({
  figureOf({ points }) {
    if (points.length < 3) return unfinished(points)
    const corners = rotatedCorners(points)
    const sides = legsOf([...corners, corners[0]])
    return {
      outline: pathThrough(corners),
      handles: [points[0], points[1], ...corners],
      isOnOutline: (x, y) => sides.some(([from, to]) => isMouseOnLine(x, y, from.x, from.y, to.x, to.y, 2 * reach)),
    }
  },
  drag: dragByAxis,
})

drawToolModules.register([webChart_ToolType.ROTATED_RECTANGLE], rectangle)
