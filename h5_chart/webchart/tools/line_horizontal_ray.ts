/** The horizontal ray: one price, from a bar on. */
import { drawToolModules } from '../objects/kinds'
import { priceTagsAtPoints } from '../paint/axisTags'
import { plotArea } from '../paint/geometry'
import { type HitSegment, recordHits } from '../paint/hit'
import { _draw_all_inflextion_point } from '../paint/primitives'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { boundsOfPrice } from './shared/bounds'
import { strokeSegments } from './shared/strokes'

drawToolModules.register([webChart_ToolType.H_RAY], {
  bounds: boundsOfPrice,
  priceTags: priceTagsAtPoints,
  draw(ctx, drawing, panel) {
    const [start] = drawing.points
    const ray: HitSegment = [start, { x: Math.max(plotArea(panel).right, start.x), y: start.y }]
    strokeSegments(ctx, drawing, [ray])
    recordHits(drawing, [ray])
    _draw_all_inflextion_point(ctx, drawing)
  },
})
