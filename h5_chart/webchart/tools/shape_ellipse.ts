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

interface Ellipse {
  readonly centre: Point
  readonly radiusX: number
  readonly radiusY: number
  readonly radians: number
}

export function ellipseThrough([p1, p2, p3]: readonly Point[]): Ellipse {
  const [dx, dy] = [p2.x - p1.x, p2.y - p1.y]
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
  const [dx, dy] = [x - centre.x, y - centre.y]
  const rotatedX = dx * Math.cos(radians) + dy * Math.sin(radians)
  const rotatedY = dy * Math.cos(radians) - dx * Math.sin(radians)
  return (rotatedX / radiusX) ** 2 + (rotatedY / radiusY) ** 2 - 1
}

const ellipse = createShapeTool({
  geometryOf({ points }) {
    if (points.length < 3) return unfinishedShape(points)
    const shape = ellipseThrough(points)
    const { centre, radiusX, radiusY, radians } = shape
    const outline = new Path2D()
    outline.ellipse(centre.x, centre.y, radiusX, radiusY, radians, 0, 2 * Math.PI)
    const [offsetX, offsetY] = [radiusY * Math.sin(radians), -radiusY * Math.cos(radians)]
    return {
      outline,
      handles: [
        points[0],
        points[1],
        { x: centre.x + offsetX, y: centre.y + offsetY },
        { x: centre.x - offsetX, y: centre.y - offsetY },
      ],
      isOnOutline: (x, y) => Math.abs(ellipseEquation(x, y, shape)) <= tolerance,
    }
  },
  drag: dragAxisOrWidth,
})

drawToolModules.register([webChart_ToolType.OVAL], ellipse)
