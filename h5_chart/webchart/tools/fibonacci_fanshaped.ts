/**
 * The pitchfan: a median from point 1 through the middle between points 2 and 3, and one ray on each side of
 * the median for each ratio.
 */
import { type DrawTool, drawToolModules } from '../objects/kinds'
import { type Area, endOfRay, lastCrossingOfRay, plotArea } from '../paint/geometry'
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
  // Ratio 1 leads from the middle to point 2, which is half of the way from point 3 to point 2.
  const pointAt = (signedRatio: number): Point => ({
    x: (p2.x + p3.x) / 2 + (signedRatio * (p2.x - p3.x)) / 2,
    y: (p2.y + p3.y) / 2 + (signedRatio * (p2.y - p3.y)) / 2,
  })
  return [pointAt(ratio), pointAt(-ratio)]
}

/**
 * Returns the visible parts of the two rays of a level, and the points where the rays leave the plot. For the median,
 * both rays are the same.
 */
function rayPair(points: readonly Point[], ratio: number, plot: Area) {
  const [start] = points
  const targets = pitchfanPair(points, ratio)
  const rays = targets.map((target): HitSegment => [start, endOfRay(start, target, plot)])
  const exits = targets.map((target) => lastCrossingOfRay(start, target, plot))
  return { rays, exits }
}

/** Paints the complete fan, and records its shapes for the hit tests. */
function paintPitchfan(ctx: CanvasRenderingContext2D, drawing: Drawing<FibonacciOptions>, plot: Area): void {
  const { points, tendency, showBg, fillAlpha } = drawing
  const [start, p2, p3] = points
  const median = rayPair(points, 0, plot)
  const levels = visibleLevelsOf(drawing).map((level) => ({ ...level, ...rayPair(points, level.ratio, plot) }))

  if (showBg) {
    // On each side of the median, fills the triangle between the ray of a level and that of the level before it.
    let innerExits = median.exits
    for (const { style, exits } of levels) {
      for (const side of [0, 1]) fillBand(ctx, style, fillAlpha / 100, [start, innerExits[side], exits[side]])
      innerExits = exits
    }
  }
  // Both rays of the median are the same, so only one is painted.
  const baseLines: HitSegment[] = [median.rays[0], [p2, p3]]
  strokeSegments(ctx, tendency, baseLines)
  ctx.setLineDash([])
  for (const { style, rays } of levels) strokeSegments(ctx, style, rays)

  setHitShapes(drawing, [...baseLines, ...levels.flatMap(({ rays }) => rays)])
  // The eraser also hits the triangle between the two outermost rays. The levels are in the order of the settings, so
  // the widest one isn't always the last.
  const maxRatio = Math.max(...levels.map(({ ratio }) => ratio))
  const widestLevel = levels.find(({ ratio }) => ratio === maxRatio)
  drawing.assistEraser = widestLevel ? [start, ...widestLevel.exits] : []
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
