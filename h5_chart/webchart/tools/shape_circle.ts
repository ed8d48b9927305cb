/** The circle: a point on it sizes it, its centre moves it. */
import { drawToolModules } from '../objects/kinds'
import { changeOnePoint } from '../paint/dragStep'
import { keyPointSize } from '../paint/hit'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { figureTool } from './shared/shapeTool'

const circle = figureTool({
  figureOf({ points: [centre, edge] }) {
    const distanceTo = (x: number, y: number): number => Math.hypot(x - centre.x, y - centre.y)
    const radius = distanceTo(edge.x, edge.y)
    const outline = new Path2D()
    outline.arc(centre.x, centre.y, radius, 0, 2 * Math.PI)
    return {
      outline,
      // On a small circle they lie over each other: sizing it must stay possible.
      handles: [edge, centre],
      isOnOutline: (x, y) => Math.abs(distanceTo(x, y) - radius) <= keyPointSize / 2,
    }
  },
  drag({ edit_status: held, points }, panel, xOffset, yOffset) {
    if (held === 0) changeOnePoint(points[1], panel, xOffset, yOffset, 'change')
    else for (const point of points) changeOnePoint(point, panel, xOffset, yOffset)
  },
})

drawToolModules.register([webChart_ToolType.CIRCLE], circle)
