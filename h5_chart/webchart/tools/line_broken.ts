/** The path and the polyline: lines through any number of points. By default, the path ends with an arrow. */
import { type DrawTool, drawToolModules } from '../objects/kinds'
import { setHitShapes } from '../paint/hit'
import { _draw_all_inflextion_point } from '../paint/primitives'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { type ArrowOptions, paintArrowHeads } from './shared/arrows'
import { boundsOfShape } from './shared/bounds'
import { polylineSegments, strokePath } from './shared/strokes'

const polylineTool: DrawTool<ArrowOptions> = {
  bounds: boundsOfShape,
  draw(ctx, drawing) {
    const { points } = drawing
    if (points.length > 1) {
      paintArrowHeads(ctx, drawing, points)
      strokePath(ctx, drawing, points)
    }
    setHitShapes(drawing, polylineSegments(points))
    _draw_all_inflextion_point(ctx, drawing)
  },
}

drawToolModules.register([T.PATH, T.POLYLINE], polylineTool)
