/** The arc: a chord between two points, bent as far as the third is away from it. */
import { drawToolModules } from '../objects/kinds'
import { middleOf } from '../paint/geometry'
import { keyPointSize } from '../paint/hit'
import type { Point } from '../state/records'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { controlThrough, curvePath, isNearCurve } from './shared/bezier'
import { distanceAcross, figureTool, stepAcross, unfinished } from './shared/shapeTool'

/** The top of the arc, over the middle of its chord. */
export function apexOf([p1, p2, p3]: readonly Point[]): Point {
  const [middle, step, height] = [middleOf(p1, p2), stepAcross(p1, p2), distanceAcross(p1, p2, p3)]
  return { x: middle.x + height * step.x, y: middle.y + height * step.y }
}

const arc = figureTool({
  figureOf({ points }) {
    if (points.length < 3) return unfinished(points)
    const [start, end] = points
    const apex = apexOf(points)
    const curve = [start, controlThrough(start, apex, end), end]
    return {
      outline: curvePath(curve),
      handles: [start, end, apex],
      isOnOutline: (x, y) => isNearCurve(x, y, curve, keyPointSize / 2),
    }
  },
})

drawToolModules.register([webChart_ToolType.ARC], arc)
