/** The ellipse: two points are the ends of one axis, the third tells how far it reaches to the sides. */
import { drawToolModules } from '../objects/kinds'
import { middleOf } from '../paint/geometry'
import type { Point } from '../state/records'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { distanceAcross, dragByAxis, figureTool, unfinished } from './shared/shapeTool'

/** How far beside the outline a finger may be, as a share of the ellipse's equation: the band widens with the ellipse. */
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
    radiusY: Math.abs(distanceAcross(p1, p2, p3)),
    radians: Math.atan2(dy, dx),
  }
}

/** 0 on the outline, less inside, more outside. */
export function offEllipse(x: number, y: number, { centre, radiusX, radiusY, radians }: Ellipse): number {
  const [dx, dy] = [x - centre.x, y - centre.y]
  const along = dx * Math.cos(radians) + dy * Math.sin(radians)
  const across = dy * Math.cos(radians) - dx * Math.sin(radians)
  return (along / radiusX) ** 2 + (across / radiusY) ** 2 - 1
}

const ellipse = figureTool({
  figureOf({ points }) {
    if (points.length < 3) return unfinished(points)
    const shape = ellipseThrough(points)
    const { centre, radiusX, radiusY, radians } = shape
    const outline = new Path2D()
    outline.ellipse(centre.x, centre.y, radiusX, radiusY, radians, 0, 2 * Math.PI)
    const [stepX, stepY] = [radiusY * Math.sin(radians), -radiusY * Math.cos(radians)]
    return {
      outline,
      handles: [
        points[0],
        points[1],
        { x: centre.x + stepX, y: centre.y + stepY },
        { x: centre.x - stepX, y: centre.y - stepY },
      ],
      isOnOutline: (x, y) => Math.abs(offEllipse(x, y, shape)) <= tolerance,
    }
  },
  drag: dragByAxis,
})

drawToolModules.register([webChart_ToolType.OVAL], ellipse)
