/** The cross line: a horizontal and a vertical line through one point, in a single panel. */
import { drawToolModules } from '../objects/kinds'
import { priceTagsAtPoints } from '../paint/axisTags'
import { plotArea } from '../paint/geometry'
import { type HitSegment, setHitShapes } from '../paint/hit'
import { _draw_all_inflextion_point } from '../paint/primitives'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { strokeSegments } from './shared/strokes'

drawToolModules.register([webChart_ToolType.CROSS_LINE], {
  priceTags: priceTagsAtPoints,
  draw(ctx, drawing, panel) {
    const { x, y } = drawing.points[0]
    const { right, bottom } = plotArea(panel)
    const lines: HitSegment[] = []
    if (y >= 0 && y <= bottom)
      lines.push([
        { x: 0, y },
        { x: right, y },
      ])
    if (x >= 0 && x <= right)
      lines.push([
        { x, y: 0 },
        { x, y: bottom },
      ])
    strokeSegments(ctx, drawing, lines)
    setHitShapes(drawing, lines)
    if (lines.length === 2) _draw_all_inflextion_point(ctx, drawing)
  },
})
