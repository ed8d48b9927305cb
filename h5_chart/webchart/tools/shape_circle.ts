/**
 * The circle. Its points are the centre and a point on the outline. The centre moves the whole circle, the other
 * point changes the radius.
 */
import { drawToolModules } from '../objects/kinds'
import { changeOnePoint } from '../paint/dragStep'
import { keyPointSize } from '../paint/hit'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { createShapeTool, movePoints } from './shared/shapeTool'

const circle = createShapeTool({
  geometryOf({ points: [centre, edge] }) {
    const distanceFromCentre = (x: number, y: number): number => Math.hypot(x - centre.x, y - centre.y)
    const radius = distanceFromCentre(edge.x, edge.y)
    const outline = new Path2D()
    outline.arc(centre.x, centre.y, radius, 0, 2 * Math.PI)
    return {
      outline,
      // The radius handle is first in the hit test, so that the user can still resize a small circle,
      // where the handles overlap.
      handles: [edge, centre],
      isOnOutline: (x, y) => Math.abs(distanceFromCentre(x, y) - radius) <= keyPointSize / 2,
    }
  },
  drag(drawing, panel, xOffset, yOffset) {
    const [, edge] = drawing.points
    // The handles are in the reverse order of the points: handle 0 is on the edge, handle 1 in the centre.
    if (drawing.edit_status === 0) changeOnePoint(edge, panel, xOffset, yOffset, 'change')
    else movePoints(drawing, panel, xOffset, yOffset)
  },
})

drawToolModules.register([webChart_ToolType.CIRCLE], circle)
