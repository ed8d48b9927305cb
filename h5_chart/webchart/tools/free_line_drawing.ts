/** The brush and the highlighter: freehand lines, which the user can move, but not reshape. */
import { type DrawTool, drawToolModules } from '../objects/kinds'
import { findHandleIndex } from '../paint/hit'
import type { ChartObject, DrawPoint } from '../state/records'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { boundsOfShape } from './shared/bounds'
import { paintHandles } from './shared/handles'
import { isNearPolyline, strokePath } from './shared/strokes'

const highlighterWidth = 20
/** Maximum distance in px between a touch and the line that it hits. A wide line is hit on its whole width. */
const hitTolerance = 5

const penWidthOf = ({ type, lineWidth }: ChartObject) => (type === T.HIGHLIGHTER ? highlighterWidth : (lineWidth ?? 1))

const endPointsOf = (points: readonly DrawPoint[]): DrawPoint[] => [points[0], points[points.length - 1]]

const strokeTool: DrawTool = {
  bounds: boundsOfShape,
  draw(ctx, drawing) {
    const { points, lineColor } = drawing
    const pen = { lineColor, lineWidth: penWidthOf(drawing) }
    const { lineCap, lineJoin } = ctx
    Object.assign(ctx, { lineCap: 'round', lineJoin: 'round' })
    // The first point is repeated, so that a stroke with a single point is visible as a dot.
    strokePath(ctx, pen, [points[0], ...points])
    Object.assign(ctx, { lineCap, lineJoin })
    paintHandles(ctx, drawing, endPointsOf(points))
  },
  drawInEditMode(ctx, drawing, panel, xOffset, yOffset) {
    for (const point of drawing.points) {
      point.x += xOffset
      point.y += yOffset
    }
    this.draw(ctx, drawing, panel)
  },
  isMouseIn(x, y, drawing) {
    const { points } = drawing
    const tolerance = Math.max(hitTolerance, penWidthOf(drawing) / 2)
    const isOnHandle = findHandleIndex(x, y, endPointsOf(points)) !== undefined
    const isHit = isOnHandle || isNearPolyline(x, y, points, tolerance)
    // The handles move the whole stroke, too.
    if (isHit) drawing.edit_status = 'move'
    return isHit
  },
}

drawToolModules.register([T.FREE_LINE_DRAWING, T.HIGHLIGHTER], strokeTool)
