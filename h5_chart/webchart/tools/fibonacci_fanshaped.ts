/**
 * The pitchfan: a median from point 1 through the middle between points 2 and 3, and one ray on each side of
 * the median for each ratio.
 */
import { type DrawTool, drawToolModules } from '../objects/kinds'
import { type Area, endOfRay, lastCrossingOfRay, middleOf, plotArea } from '../paint/geometry'
import { type HitSegment, setHitShapes } from '../paint/hit'
import { _draw_all_inflextion_point } from '../paint/primitives'
import type { Drawing, Point } from '../state/records'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { boundsAround, boundsOfRays, maxVisibleLevel } from './shared/bounds'
import { type FibonacciOptions, isEraserOnLevels, labelMargin, visibleLevelsOf } from './shared/fibonacci'
import { fillBand, strokeSegments } from './shared/strokes'

/**
 * Returns a point on each of the two rays that belong to a ratio, one on each side of the median. For the ratio 1,
 * these are points 2 and 3. For 0, both are in the middle between points 2 and 3.
 */
export function pitchfanPair([, p2, p3]: readonly Point[], ratio: number): [Point, Point] {
  const middle = middleOf(p2, p3)
  const dx = (ratio * (p2.x - p3.x)) / 2
  const dy = (ratio * (p2.y - p3.y)) / 2
  return [
    { x: middle.x + dx, y: middle.y + dy },
    { x: middle.x - dx, y: middle.y - dy },
  ]
}

/**
 * Returns the visible parts of the two rays of a level, and the points where the rays leave the plot (`exit2` on the
 * side of point 2, `exit3` on the side of point 3). For the median, both rays are the same.
 */
function rayPair(points: readonly Point[], ratio: number, plot: Area) {
  const [start] = points
  const targets = pitchfanPair(points, ratio)
  const rays = targets.map((target): HitSegment => [start, endOfRay(start, target, plot)])
  const [exit2, exit3] = targets.map((target) => lastCrossingOfRay(start, target, plot))
  return { rays, exit2, exit3 }
}

/** Paints the complete fan, and records its shapes for the hit tests. */
function paintPitchfan(ctx: CanvasRenderingContext2D, drawing: Drawing<FibonacciOptions>, plot: Area): void {
  const { points, tendency, showBg, fillAlpha } = drawing
  const [start, p2, p3] = points
  // `rayPair` returns the visible parts of two `rays`, and the points where they leave the plot: `exit2` on the side of
  // point 2, and `exit3` on the side of point 3.
  const median = rayPair(points, 0, plot)
  const levels = visibleLevelsOf(drawing).map((level) => ({ ...level, ...rayPair(points, level.ratio, plot) }))

  if (showBg) {
    // On each side of the median, fills the triangle between the ray of a level and that of the level before it.
    let previous = median
    for (const level of levels) {
      fillBand(ctx, level.style, fillAlpha / 100, [start, previous.exit2, level.exit2])
      fillBand(ctx, level.style, fillAlpha / 100, [start, previous.exit3, level.exit3])
      previous = level
    }
  }
  // Both rays of the median are the same, so only one is painted.
  const baseLines: HitSegment[] = [median.rays[0], [p2, p3]]
  strokeSegments(ctx, tendency, baseLines)
  ctx.setLineDash([])
  for (const { style, rays } of levels) strokeSegments(ctx, style, rays)

  setHitShapes(drawing, [...baseLines, ...levels.flatMap(({ rays }) => rays)])
  // The eraser also hits the triangle between the two outermost rays.
  const [widestLevel] = [...levels].sort((a, b) => b.ratio - a.ratio)
  drawing.assistEraser = widestLevel ? [start, widestLevel.exit2, widestLevel.exit3] : []
}

export const fibonacci_fanshaped: DrawTool<FibonacciOptions> = {
  bounds({ lineList }, positions, panelWidth) {
    if (positions.length < 3) return undefined
    const [start] = positions
    const [outer1, outer2] = pitchfanPair(positions, maxVisibleLevel(lineList, 'selected', 'ratio'))
    // If one outer ray runs to the left and the other one to the right, the area between them
    // may cover the whole panel.
    if ((outer1.x - start.x) * (outer2.x - start.x) <= 0) return undefined

    const outerRays = [outer1, outer2].map((target): HitSegment => [start, target])
    return boundsOfRays(outerRays, boundsAround(positions, labelMargin, labelMargin), panelWidth)
  },
  draw(ctx, drawing, panel) {
    const [p1, p2, p3] = drawing.points
    const plot = plotArea(panel)
    if (p3) paintPitchfan(ctx, drawing, plot)
    else if (p2) strokeSegments(ctx, drawing.tendency, [[p1, endOfRay(p1, p2, plot)]])
    _draw_all_inflextion_point(ctx, drawing)
  },
  isEraserIn: isEraserOnLevels,
}

drawToolModules.register([webChart_ToolType.PITCHFAN], fibonacci_fanshaped)
