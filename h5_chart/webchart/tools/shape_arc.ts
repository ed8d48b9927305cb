/** The arc: a curve between points 1 and 2. Point 3 sets how far the curve is bent. */
import { drawToolModules } from '../objects/kinds'
import { middleOf } from '../paint/geometry'
import { keyPointSize } from '../paint/hit'
import type { Point } from '../state/records'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { controlPointThrough, curvePath, isNearCurve } from './shared/bezier'
import { createShapeTool, signedDistanceFromLine, unfinishedShape, unitNormal } from './shared/shapeTool'

/**
 * Returns the apex of the arc. It lies on the perpendicular through the middle between points 1 and 2, as far away
 * from their line as point 3.
 */
export function apexOf([p1, p2, p3]: readonly Point[]): Point {
  const middle = middleOf(p1, p2)
  const normal = unitNormal(p1, p2)
  const height = signedDistanceFromLine(p1, p2, p3)
  return { x: middle.x + height * normal.x, y: middle.y + height * normal.y }
}

const arc = createShapeTool({
  geometryOf({ points }) {
    if (points.length < 3) return unfinishedShape(points)
    const [start, end] = points
    const apex = apexOf(points)
    const curve = [start, controlPointThrough(start, apex, end), end]
    return {
      outline: curvePath(curve),
      // A drag of the apex moves point 3.
      handles: [start, end, apex],
      isOnOutline: (x, y) => isNearCurve(x, y, curve, keyPointSize / 2),
    }
  },
})

drawToolModules.register([webChart_ToolType.ARC], arc)
