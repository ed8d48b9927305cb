/** The cross line: a horizontal and a vertical line through one point, in a single panel. */
import { drawToolModules } from '../objects/kinds'
import { priceTagsAtPoints } from '../paint/axisTags'
import { plotArea } from '../paint/geometry'
import { type HitSegment, setHitShapes } from '../paint/hit'
import { _draw_all_inflextion_point } from '../paint/primitives'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { horizontalLine, strokeSegments, verticalLine } from './shared/strokes'

drawToolModules.register([webChart_ToolType.CROSS_LINE], {
  priceTags: priceTagsAtPoints,
  draw(ctx, drawing, panel) {
    const { x, y } = drawing.points[0]
    const { right, bottom } = plotArea(panel)
    // Each line depends on one coordinate only, so the two are tested separately. With `right` at
    // 800 and `bottom` at 400, a point at x = -20, y = 100 still gets its horizontal line.
    const isTimeVisible = x >= 0 && x <= right
    const isPriceVisible = y >= 0 && y <= bottom
    const lines: HitSegment[] = []
    if (isPriceVisible) lines.push(horizontalLine(y, 0, right))
    if (isTimeVisible) lines.push(verticalLine(x, 0, bottom))
    strokeSegments(ctx, drawing, lines)
    // Takes the same list that was painted, so a line outside the plot adds no hit shape.
    setHitShapes(drawing, lines)
    // The point is in the plot only if both lines are.
    if (isTimeVisible && isPriceVisible) _draw_all_inflextion_point(ctx, drawing)
  },
})
