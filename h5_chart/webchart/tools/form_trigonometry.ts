/** The triangle pattern: the triangle to which the lines through every other point close in. */
import { type DrawTool, drawToolModules } from '../objects/kinds'
import { lineCrossing } from '../paint/geometry'
import { recordHits } from '../paint/hit'
import { _draw_all_inflextion_point, placedPoints } from '../paint/primitives'
import type { Point } from '../state/records'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { type AreaOptions, erasedByAreas, fillAreas, paintPatternLine } from './shared/patternDrawing'
import { legsOf, setPen } from './shared/strokes'

/** Its corners: the outermost point, the apex, and the other line beside that point. None when the lines don't close in. */
export function triangleThrough([a, b, c, d]: readonly Point[]): Point[] | undefined {
  const lines = [
    [a, c],
    [b, d],
  ]
  const apex = lineCrossing(lines[0], lines[1])
  if (!apex || lines.some(([from, to]) => from.x === to.x)) return undefined
  const byX = [a, b, c, d].sort((p, q) => p.x - q.x)
  const outermost = apex.x > byX[0].x ? byX[0] : byX[3]
  const [from, to] = lines[lines[0].includes(outermost) ? 1 : 0]
  const y = from.y + ((outermost.x - from.x) * (to.y - from.y)) / (to.x - from.x)
  return [outermost, apex, { x: outermost.x, y }]
}

export const form_trigonometry: DrawTool<AreaOptions> = {
  draw(ctx, drawing) {
    const points = placedPoints(drawing)
    const triangle = points.length === 4 ? triangleThrough(points) : []
    if (!triangle) {
      recordHits(drawing, [])
      return
    }
    const edges = legsOf([...triangle, ...triangle.slice(0, 1)])
    paintPatternLine(ctx, drawing, edges)
    setPen(ctx, drawing)
    ctx.setLineDash([5, 5])
    // One by one: of a single line, only the dashes that show cost anything, and the apex may lie far away.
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
  isEraserIn: erasedByAreas((points) => [triangleThrough(points) ?? []]),
}

drawToolModules.register([webChart_ToolType.TRIANGULAR_STATE], form_trigonometry)
