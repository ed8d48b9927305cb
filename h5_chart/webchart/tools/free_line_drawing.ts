/** The brush and the highlighter: freehand lines, which the user can move, but not reshape. */
import { type DrawTool, drawToolModules } from '../objects/kinds'
import { distanceToSegment } from '../paint/geometry'
import { findHandleIndex, hitTestObject } from '../paint/hit'
import { _draw_single_inflection_point } from '../paint/primitives'
import type { ChartObject, DrawPoint } from '../state/records'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { boundsOfShape } from './shared/bounds'
import { polylineSegments, strokePath } from './shared/strokes'

const highlighterWidth = 20
/** Maximum distance in px between a touch and the line that it hits. A wide line is hit on its whole width. */
const hitTolerance = 5

const penWidthOf = ({ type, lineWidth }: ChartObject) => (type === T.HIGHLIGHTER ? highlighterWidth : (lineWidth ?? 1))

const endPointsOf = (points: readonly DrawPoint[]): DrawPoint[] => [points[0], points[points.length - 1]]

const strokeTool: DrawTool = {
  bounds: boundsOfShape,
  draw(ctx, drawing) {
    const { points, lineColor } = drawing
    const { lineCap, lineJoin } = ctx
    // With round ends, a stroke with a single point is visible as a dot.
    Object.assign(ctx, { lineCap: 'round', lineJoin: 'round' })
    strokePath(ctx, { lineColor, lineWidth: penWidthOf(drawing) }, [points[0], ...points])
    Object.assign(ctx, { lineCap, lineJoin })
    if (points[0].ing) for (const { x, y } of endPointsOf(points)) _draw_single_inflection_point(ctx, drawing, x, y)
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
    const isOnStroke = () =>
      findHandleIndex(x, y, endPointsOf(points)) !== undefined ||
      polylineSegments(points).some(([from, to]) => distanceToSegment(x, y, from.x, from.y, to.x, to.y) <= tolerance)
    return hitTestObject(x, y, drawing, [], isOnStroke)
  },
}

drawToolModules.register([T.FREE_LINE_DRAWING, T.HIGHLIGHTER], strokeTool)
