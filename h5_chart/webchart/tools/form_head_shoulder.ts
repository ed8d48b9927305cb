/**
 * The head-and-shoulders pattern: a line through seven points, and a neckline through both troughs. The neckline ends
 * where it crosses the first and the last leg, or at the border if it doesn't cross them.
 */
import { type DrawTool, drawToolModules } from '../objects/kinds'
import { type Area, endOfRay, getLineSegIntersection, isInArea, lastCrossingOfRay, plotArea } from '../paint/geometry'
import { type HitSegment, setHitShapes } from '../paint/hit'
import { _draw_all_inflextion_point, _draw_dashed, placedPoints } from '../paint/primitives'
import type { Point } from '../state/records'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { boundsOfRays, boundsOfShape } from './shared/bounds'
import { type AreaOptions, createEraserHitTest, fillAreas } from './shared/patternDrawing'
import { polylineSegments, strokePath } from './shared/strokes'

/**
 * Returns the neckline and the filled triangles: the head, and each shoulder whose outer leg crosses the neckline.
 * Undefined until both troughs are placed.
 */
export function patternShape(points: readonly Point[], plot: Area) {
  const [start, shoulder1, trough1, head, trough2, shoulder2, end] = points
  if (!trough2) return undefined

  // The longest possible neckline. It ends at the borders of the plot, or beyond them if a part of the pattern is
  // outside the plot, because the outer legs may cross the neckline there.
  const isInPlot = points.every((point) => isInArea(point, plot))
  const extendRay = isInPlot ? endOfRay : lastCrossingOfRay
  const leftBorder = extendRay(trough2, trough1, plot)
  const rightBorder = extendRay(trough1, trough2, plot)
  const firstLegCrossing = getLineSegIntersection(trough1, leftBorder, start, shoulder1)
  const lastLegCrossing = end && getLineSegIntersection(trough2, rightBorder, shoulder2, end)

  const areas = [[trough1, head, trough2]]
  if (firstLegCrossing) areas.push([firstLegCrossing, shoulder1, trough1])
  if (lastLegCrossing) areas.push([lastLegCrossing, trough2, shoulder2])
  const neckline: HitSegment = [firstLegCrossing ?? leftBorder, lastLegCrossing ?? rightBorder]
  return { neckline, areas }
}

export const form_head_shoulder: DrawTool<AreaOptions> = {
  bounds(drawing, positions, panelWidth) {
    const [, , trough1, , trough2] = positions
    if (!trough2) return undefined
    const necklineRays = [
      [trough1, trough2],
      [trough2, trough1],
    ] as const
    return boundsOfRays(necklineRays, boundsOfShape(drawing, positions), panelWidth)
  },
  draw(ctx, drawing, panel) {
    const points = placedPoints(drawing)
    const shape = patternShape(points, plotArea(panel))
    const hitSegments = polylineSegments(points)
    strokePath(ctx, drawing, points)
    if (shape) {
      // The neckline has the colour that `strokePath` has set.
      const [p1, p2] = shape.neckline
      _draw_dashed([{ p1, p2 }], ctx, drawing)
      fillAreas(ctx, drawing, shape.areas)
      hitSegments.push(shape.neckline)
    }
    setHitShapes(drawing, hitSegments)
    // With `true`, the labels of the points have a background.
    _draw_all_inflextion_point(ctx, drawing, true)
  },
  isEraserIn: createEraserHitTest((points, panel) => patternShape(points, plotArea(panel))?.areas ?? []),
}

drawToolModules.register([webChart_ToolType.HEAD_AND_SHOULDERS_PATTERN], form_head_shoulder)
