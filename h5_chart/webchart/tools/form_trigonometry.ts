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
 * Returns the corners of the triangle: the apex, where both lines cross, and the two ends of the vertical side. This
 * side begins at the leftmost or the rightmost point. Undefined if the lines are parallel, or if one of them is
 * vertical.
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
  // The vertical side is on the left, unless the apex is to the left of all points.
  const sideStart = apex.x > leftmost.x ? leftmost : rightmost
  const otherLine = firstLine.includes(sideStart) ? secondLine : firstLine
  const sideEnd = { x: sideStart.x, y: lineYAt(sideStart.x, otherLine) }
  return [sideStart, apex, sideEnd]
}

/** Returns the y of the line through two points at an x position. */
const lineYAt = (x: number, [from, to]: readonly Point[]): number =>
  from.y + ((x - from.x) * (to.y - from.y)) / (to.x - from.x)

/** Paints a triangle with dashed edges. Returns its edges. */
function paintTriangle(ctx: CanvasRenderingContext2D, drawing: Drawing<AreaOptions>, triangle: Point[]): HitSegment[] {
  const edges = polygonSides(triangle)
  setPen(ctx, drawing)
  ctx.setLineDash([5, 5])
  // `strokeLine` paints only the dashes near the panel, because the apex may be far away.
  for (const [from, to] of edges) strokeLine(ctx, from.x, from.y, to.x, to.y)
  ctx.setLineDash([])
  fillAreas(ctx, drawing, [triangle])
  return edges
}

export const form_trigonometry: DrawTool<AreaOptions> = {
  draw(ctx, drawing) {
    const points = placedPoints(drawing)
    const isComplete = points.length === 4
    const triangle = isComplete ? triangleThrough(points) : undefined
    setHitShapes(drawing, [])
    // The lines through the four points form no triangle. Nothing is painted then.
    if (isComplete && !triangle) return

    strokePath(ctx, drawing, points)
    const edges = triangle ? paintTriangle(ctx, drawing, triangle) : []
    setHitShapes(drawing, [...polylineSegments(points), ...edges])
    // With `true`, the labels of the points have a background.
    _draw_all_inflextion_point(ctx, drawing, true)
  },
  isEraserIn: createEraserHitTest((points) => [triangleThrough(points) ?? []]),
}

drawToolModules.register([webChart_ToolType.TRIANGULAR_STATE], form_trigonometry)
