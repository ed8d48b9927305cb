/** The ellipse. Points 1 and 2 are the ends of an axis. Point 3 sets the radius on both sides of this axis. */
import { drawToolModules } from '../objects/kinds'
import { middleOf } from '../paint/geometry'
import type { Point } from '../state/records'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { createShapeTool, dragAxisOrWidth, signedDistanceFromLine, unfinishedShape } from './shared/shapeTool'

/**
 * A touch hits the outline if the absolute result of `ellipseEquation` is at most this number. In px, the
 * tolerance grows with the ellipse.
 */
const tolerance = 0.05

type Ellipse = ReturnType<typeof ellipseThrough>

export function ellipseThrough([p1, p2, p3]: readonly Point[]) {
  const dx = p2.x - p1.x
  const dy = p2.y - p1.y
  return {
    centre: middleOf(p1, p2),
    radiusX: Math.hypot(dx, dy) / 2,
    radiusY: Math.abs(signedDistanceFromLine(p1, p2, p3)),
    radians: Math.atan2(dy, dx),
  }
}

/**
 * Returns 0 for a point on the outline, a negative number for a point inside, and a positive one for a point outside.
 */
export function ellipseEquation(x: number, y: number, { centre, radiusX, radiusY, radians }: Ellipse): number {
  const dx = x - centre.x
  const dy = y - centre.y
  // The position relative to the axes of the ellipse.
  const rotatedX = dx * Math.cos(radians) + dy * Math.sin(radians)
  const rotatedY = dy * Math.cos(radians) - dx * Math.sin(radians)
  return (rotatedX / radiusX) ** 2 + (rotatedY / radiusY) ** 2 - 1
}

/** Returns the ends of the axis that is perpendicular to the line through points 1 and 2. */
function endsOfSecondAxis({ centre, radiusY, radians }: Ellipse): Point[] {
  const dx = radiusY * Math.sin(radians)
  const dy = -radiusY * Math.cos(radians)
  return [
    { x: centre.x + dx, y: centre.y + dy },
    { x: centre.x - dx, y: centre.y - dy },
  ]
}

const ellipse = createShapeTool({
  geometryOf({ points }) {
    const [p1, p2, p3] = points
    if (!p3) return unfinishedShape(points)
    const shape = ellipseThrough(points)
    const { centre, radiusX, radiusY, radians } = shape
    const outline = new Path2D()
    outline.ellipse(centre.x, centre.y, radiusX, radiusY, radians, 0, 2 * Math.PI)
    return {
      outline,
      handles: [p1, p2, ...endsOfSecondAxis(shape)],
      isOnOutline: (x, y) => Math.abs(ellipseEquation(x, y, shape)) <= tolerance,
    }
  },
  drag: dragAxisOrWidth,
})

drawToolModules.register([webChart_ToolType.OVAL], ellipse)
