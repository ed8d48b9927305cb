/** The horizontal line: one price across the whole plot. */
import { drawToolModules } from '../objects/kinds'
import { plotArea } from '../paint/geometry'
import { type HitSegment, recordHits } from '../paint/hit'
import { _draw_single_inflection_point } from '../paint/primitives'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { strokeSegments } from './strokes'

drawToolModules.register([webChart_ToolType.HORIZONTAL_LINE], {
  draw(ctx, drawing, panel) {
    const { y, ing } = drawing.points[0]
    const { left, right } = plotArea(panel)
    const line: HitSegment = [
      { x: left, y },
      { x: right, y },
    ]
    strokeSegments(ctx, drawing, [line])
    recordHits(drawing, [line])
    // The handle stands in the middle, wherever along the line the user placed it.
    if (ing) _draw_single_inflection_point(ctx, drawing, (left + right) / 2, y)
  },
})
