/** The triangle pattern: the triangle between the line through points 1 and 3 and the line through points 2 and 4. */
import { type DrawTool, drawToolModules } from '../objects/kinds'
import { getLineCrossing } from '../paint/geometry'
import { setHitShapes } from '../paint/hit'
import { _draw_all_inflextion_point, placedPoints } from '../paint/primitives'
import type { Point } from '../state/records'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { type AreaOptions, createEraserHitTest, fillAreas, paintPatternLine } from './shared/patternDrawing'
import { polylineSegments, setPen } from './shared/strokes'

/**
 * Returns the corners of the triangle: the outermost of the points, the apex where both lines cross, and the
 * position on the other line that has the same x as the outermost point. Undefined if the lines are parallel, or if
 * one of them is vertical.
 */
export function triangleThrough([a, b, c, d]: readonly Point[]): Point[] | undefined {
  const lines = [
    [a, c],
    [b, d],
  ]
  const apex = getLineCrossing(lines[0], lines[1])
  if (!apex || lines.some(([from, to]) => from.x === to.x)) return undefined
  const sortedByX = [a, b, c, d].sort((p, q) => p.x - q.x)
  const outerPoint = apex.x > sortedByX[0].x ? sortedByX[0] : sortedByX[3]
  const [from, to] = lines[lines[0].includes(outerPoint) ? 1 : 0]
  const y = from.y + ((outerPoint.x - from.x) * (to.y - from.y)) / (to.x - from.x)
  return [outerPoint, apex, { x: outerPoint.x, y }]
}

export const form_trigonometry: DrawTool<AreaOptions> = {
  draw(ctx, drawing) {
    const points = placedPoints(drawing)
    const triangle = points.length === 4 ? triangleThrough(points) : []
    if (!triangle) {
      setHitShapes(drawing, [])
      return
    }
    const edges = polylineSegments([...triangle, ...triangle.slice(0, 1)])
    paintPatternLine(ctx, drawing, edges)
    setPen(ctx, drawing)
    ctx.setLineDash([5, 5])
    // Each edge is a path of its own, because the apex may be far away: for a path with a single line, the browser
    // computes only the visible dashes.
    for (const [from, to] of edges) {
      ctx.beginPath()
      ctx.moveTo(from.x, from.y)
      ctx.lineTo(to.x, to.y)
      ctx.stroke()
    }
    ctx.setLineDash([])
    fillAreas(ctx, drawing, [triangle])
    _draw_all_inflextion_point(ctx, drawing, true)
  },
  isEraserIn: createEraserHitTest((points) => [triangleThrough(points) ?? []]),
}

drawToolModules.register([webChart_ToolType.TRIANGULAR_STATE], form_trigonometry)
