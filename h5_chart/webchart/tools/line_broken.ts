/** The path and the polyline: lines through any number of points. By default, the path ends with an arrow. */
import { type DrawTool, drawToolModules } from '../objects/kinds'
import { setHitShapes } from '../paint/hit'
import { _draw_all_inflextion_point, drawLineArrow } from '../paint/primitives'
import { webChart_LineArrow } from '../vocabulary/enumerations'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { boundsOfShape } from './shared/bounds'
import { polylineSegments, strokePath } from './shared/strokes'

const polylineTool: DrawTool<{ lineLeftArrow?: number; lineRightArrow?: number }> = {
  bounds: boundsOfShape,
  draw(ctx, drawing) {
    const { points, lineLeftArrow, lineRightArrow } = drawing
    const segments = polylineSegments(points)
    if (segments.length > 0) {
      const [[firstPoint, secondPoint]] = segments
      const [secondLastPoint, lastPoint] = segments[segments.length - 1]
      if (lineLeftArrow === webChart_LineArrow.ARROW) drawLineArrow(ctx, drawing, secondPoint, firstPoint)
      if (lineRightArrow === webChart_LineArrow.ARROW) drawLineArrow(ctx, drawing, secondLastPoint, lastPoint)
      strokePath(ctx, drawing, points)
    }
    setHitShapes(drawing, segments)
    _draw_all_inflextion_point(ctx, drawing)
  },
}

drawToolModules.register([T.PATH, T.POLYLINE], polylineTool)
