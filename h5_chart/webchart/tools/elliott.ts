/** Elliott waves: a line through the turning points, labelled in the notation of the wave's degree. */
import { type DrawTool, drawToolModules } from '../objects/kinds'
import { setHitShapes } from '../paint/hit'
import { _draw_all_inflextion_point, placedPoints } from '../paint/primitives'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { boundsOfShape } from './shared/bounds'
import { polylineSegments, strokePath } from './shared/strokes'

/**
 * Has no `isMouseIn`: each painting records the segments between the points as hit shapes, so they
 * follow the points when these move.
 */
export const elliott: DrawTool = {
  bounds: boundsOfShape,
  draw(ctx, drawing) {
    const points = placedPoints(drawing)
    strokePath(ctx, drawing, points)
    setHitShapes(drawing, polylineSegments(points))
    _draw_all_inflextion_point(ctx, drawing)
  },
}

// One object serves all five types, because it keeps no state and takes however many points the
// drawing has.
drawToolModules.register(
  [
    T.ELLIOTT_IMPULSIVE_WAVE_12345,
    T.ELLIOTT_CORRECTIVE_WAVE_ABC,
    T.ELLIOTT_TRIANGLE_ABCDE,
    T.ELLIOTT_DOUBLE_COMBINATION_WAVE_WXY,
    T.ELLIOTT_TRIPLET_WAVE_WXYXZ,
  ],
  elliott,
)
