/** The horizontal ray: a line at one price, from a bar to the right edge of the plot. */
import { drawToolModules } from '../objects/kinds'
import { priceTagsAtPoints } from '../paint/axisTags'
import { plotArea } from '../paint/geometry'
import { setHitShapes } from '../paint/hit'
import { _draw_all_inflextion_point } from '../paint/primitives'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { boundsOfHorizontalLine } from './shared/bounds'
import { horizontalLine, strokeSegments } from './shared/strokes'

drawToolModules.register([webChart_ToolType.H_RAY], {
  bounds: boundsOfHorizontalLine,
  priceTags: priceTagsAtPoints,
  draw(ctx, drawing, panel) {
    const [start] = drawing.points
    // A ray that starts to the right of the plot has no length.
    const endX = Math.max(plotArea(panel).right, start.x)
    const ray = horizontalLine(start.y, start.x, endX)
    strokeSegments(ctx, drawing, [ray])
    setHitShapes(drawing, [ray])
    _draw_all_inflextion_point(ctx, drawing)
  },
})
