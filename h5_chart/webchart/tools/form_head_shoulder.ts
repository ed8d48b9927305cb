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

interface PatternShape {
  readonly neckline: HitSegment
  /** The filled triangles: the head, and each shoulder whose outer leg crosses the neckline. */
  readonly areas: readonly Point[][]
}

/**
 * Returns the neckline and the filled triangles. Undefined until both troughs are placed. The points are the start, the
 * first shoulder, the first trough, the head, the second trough, the second shoulder and the end.
 */
export function patternShape(points: readonly Point[], plot: Area): PatternShape | undefined {
  const [start, shoulder1, trough1, head, trough2, shoulder2, end] = points
  if (!trough2) return undefined

  // Outside the plot, the neckline is longer, so that it also reaches the legs there.
  const extendToBorder = points.every((point) => isInArea(point, plot)) ? endOfRay : lastCrossingOfRay
  const startAtBorder = extendToBorder(trough2, trough1, plot)
  const endAtBorder = extendToBorder(trough1, trough2, plot)
  const crossingWithFirstLeg = getLineSegIntersection(trough1, startAtBorder, start, shoulder1)
  const crossingWithLastLeg = end && getLineSegIntersection(trough2, endAtBorder, shoulder2, end)

  const areas = [[trough1, head, trough2]]
  if (crossingWithFirstLeg) areas.push([crossingWithFirstLeg, shoulder1, trough1])
  if (crossingWithLastLeg) areas.push([crossingWithLastLeg, trough2, shoulder2])
  return { neckline: [crossingWithFirstLeg ?? startAtBorder, crossingWithLastLeg ?? endAtBorder], areas }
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
