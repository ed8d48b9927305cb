/** The brush and the highlighter: lines of the free hand, which are moved and never reshaped. */
import { type DrawTool, drawToolModules } from '../objects/kinds'
import { distanceToSegment } from '../paint/geometry'
import { handleAt, isTaken } from '../paint/hit'
import { _draw_single_inflection_point } from '../paint/primitives'
import type { ChartObject, DrawPoint } from '../state/records'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { boundsOfShape } from './shared/bounds'
import { legsOf, strokePath } from './shared/strokes'

const highlighterWidth = 20
/** px from the line that still count as a hit, where it isn't broader itself. */
const reach = 5

const widthOf = ({ type, lineWidth }: ChartObject) => (type === T.HIGHLIGHTER ? highlighterWidth : (lineWidth ?? 1))

const endsOf = (points: readonly DrawPoint[]): DrawPoint[] => [points[0], points[points.length - 1]]

const stroke: DrawTool = {
  bounds: boundsOfShape,
  draw(ctx, drawing) {
    const { points, lineColor } = drawing
    const { lineCap, lineJoin } = ctx
    // Round ends also show a single tap, as a dot.
    Object.assign(ctx, { lineCap: 'round', lineJoin: 'round' })
    strokePath(ctx, { lineColor, lineWidth: widthOf(drawing) }, [points[0], ...points])
    Object.assign(ctx, { lineCap, lineJoin })
    if (points[0].ing) for (const { x, y } of endsOf(points)) _draw_single_inflection_point(ctx, drawing, x, y)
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
    const distance = Math.max(reach, widthOf(drawing) / 2)
    const isOnLine = () =>
      handleAt(x, y, endsOf(points)) !== undefined ||
      legsOf(points).some(([from, to]) => distanceToSegment(x, y, from.x, from.y, to.x, to.y) <= distance)
    return isTaken(x, y, drawing, [], isOnLine)
  },
}

drawToolModules.register([T.FREE_LINE_DRAWING, T.HIGHLIGHTER], stroke)
