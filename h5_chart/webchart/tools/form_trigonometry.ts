/** The triangle pattern: the triangle between the line through points 1 and 3 and the line through points 2 and 4. */
import { type DrawTool, drawToolModules } from '../objects/kinds'
import { getLineCrossing } from '../paint/geometry'
import { type HitSegment, setHitShapes } from '../paint/hit'
import { _draw_all_inflextion_point, placedPoints } from '../paint/primitives'
import type { Drawing, Point } from '../state/records'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { type AreaOptions, createEraserHitTest, fillAreas } from './shared/patternDrawing'
import { polygonSides, polylineSegments, setPen, strokeLine, strokePath } from './shared/strokes'

/**
 * Returns the corners of the triangle: the outermost of the points, the apex where both lines cross, and the
 * position on the other line that has the same x as the outermost point. Undefined if the lines are parallel, or if
 * one of them is vertical.
 */
export function triangleThrough([p1, p2, p3, p4]: readonly Point[]): Point[] | undefined {
  const firstLine = [p1, p3]
  const secondLine = [p2, p4]
  const apex = getLineCrossing(firstLine, secondLine)
  const isOneVertical = p1.x === p3.x || p2.x === p4.x
  if (!apex || isOneVertical) return undefined

  const sortedByX = [p1, p2, p3, p4].sort((a, b) => a.x - b.x)
  const leftmost = sortedByX[0]
  const rightmost = sortedByX[3]
  // The outermost point is on the side away from the apex.
  const outerPoint = apex.x > leftmost.x ? leftmost : rightmost
  const otherLine = firstLine.includes(outerPoint) ? secondLine : firstLine
  return [outerPoint, apex, { x: outerPoint.x, y: lineYAt(outerPoint.x, otherLine) }]
}

/** Returns the y of the line through two points at an x position. */
const lineYAt = (x: number, [from, to]: readonly Point[]): number =>
  from.y + ((x - from.x) * (to.y - from.y)) / (to.x - from.x)

function paintDashedEdges(ctx: CanvasRenderingContext2D, drawing: Drawing, edges: readonly HitSegment[]): void {
  setPen(ctx, drawing)
  ctx.setLineDash([5, 5])
  // Each edge is a path of its own, because the apex may be far away: for a path with a single line, the browser
  // computes only the visible dashes.
  for (const [from, to] of edges) strokeLine(ctx, from.x, from.y, to.x, to.y)
  ctx.setLineDash([])
}

export const form_trigonometry: DrawTool<AreaOptions> = {
  draw(ctx, drawing) {
    const points = placedPoints(drawing)
    const isComplete = points.length === 4
    // Empty until all points are placed. Undefined if their lines form no triangle: the drawing is invisible then.
    const triangle = isComplete ? triangleThrough(points) : []
    if (!triangle) {
      setHitShapes(drawing, [])
      return
    }
    const edges = polygonSides(triangle)
    setHitShapes(drawing, [...polylineSegments(points), ...edges])
    strokePath(ctx, drawing, points)
    paintDashedEdges(ctx, drawing, edges)
    fillAreas(ctx, drawing, [triangle])
    // With `true`, the labels of the points have a background.
    _draw_all_inflextion_point(ctx, drawing, true)
  },
  isEraserIn: createEraserHitTest((points) => [triangleThrough(points) ?? []]),
}

drawToolModules.register([webChart_ToolType.TRIANGULAR_STATE], form_trigonometry)
