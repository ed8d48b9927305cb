/** The triangle and the polygon. A polygon is an open line until its last point is placed. */
import { drawToolModules } from '../objects/kinds'
import { isOnShape } from '../paint/hit'
import { webChart_DrawObjStatus } from '../vocabulary/enumerations'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { createShapeTool, pathThrough, strokeAndFill } from './shared/shapeTool'
import { polygonSides, strokePath } from './shared/strokes'

const polygon = createShapeTool({
  geometryOf({ points }) {
    // The hit test keeps these sides in its closure, so a touch is tested without building them
    // again.
    const sides = polygonSides(points)
    return {
      outline: pathThrough(points),
      handles: points,
      isOnOutline: (x, y) => sides.some((side) => isOnShape(x, y, side)),
    }
  },
  paint(ctx, drawing, outline) {
    // The triangle shares this function, so the type is tested as well: a triangle with the status
    // `new_one` still goes to `strokeAndFill`. An open polygon is painted from its points, and
    // `outline` is unused.
    const isOpen = drawing.type === T.POLYGON && drawing.status === webChart_DrawObjStatus.new_one
    if (isOpen) strokePath(ctx, drawing, drawing.points)
    else strokeAndFill(ctx, drawing, outline)
  },
})

drawToolModules.register([T.TRIANGLE, T.POLYGON], polygon)
