/** Lines through any number of points: the path, which ends in an arrow, and the polyline. */
import { type DrawTool, drawToolModules } from '../objects/kinds'
import { recordHits } from '../paint/hit'
import { _draw_all_inflextion_point, drawLineArrow } from '../paint/primitives'
import { webChart_LineArrow } from '../vocabulary/enumerations'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { boundsOfShape } from './shared/bounds'
import { legsOf, strokePath } from './shared/strokes'

const line: DrawTool<{ lineLeftArrow?: number; lineRightArrow?: number }> = {
  bounds: boundsOfShape,
  draw(ctx, drawing) {
    const { points, lineLeftArrow, lineRightArrow } = drawing
    const legs = legsOf(points)
    if (legs.length > 0) {
      const [[first, second]] = legs
      const [beforeLast, last] = legs[legs.length - 1]
      if (lineLeftArrow === webChart_LineArrow.ARROW) drawLineArrow(ctx, drawing, second, first)
      if (lineRightArrow === webChart_LineArrow.ARROW) drawLineArrow(ctx, drawing, beforeLast, last)
      strokePath(ctx, drawing, points)
    }
    recordHits(drawing, legs)
    _draw_all_inflextion_point(ctx, drawing)
  },
}

drawToolModules.register([T.PATH, T.POLYLINE], line)
