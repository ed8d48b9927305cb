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

/** Returns the visible part of the ray from `start` through `target`, and the point where the ray leaves the plot. */
function rayThrough(start: Point, target: Point, plot: Area) {
  const line: HitSegment = [start, endOfRay(start, target, plot)]
  return { line, exit: lastCrossingOfRay(start, target, plot) }
}

/** Paints the complete fan, and records its shapes for the hit tests. */
function paintPitchfan(ctx: CanvasRenderingContext2D, drawing: Drawing<FibonacciOptions>, plot: Area): void {
  const { points, tendency, showBg, fillAlpha } = drawing
  const [start, p2, p3] = points
  const median = rayThrough(start, middleOf(p2, p3), plot)
  const levels = visibleLevelsOf(drawing).map((level) => {
    const [target2, target3] = pitchfanPair(points, level.ratio)
    return { ...level, ray2: rayThrough(start, target2, plot), ray3: rayThrough(start, target3, plot) }
  })

  if (showBg) {
    // On each side of the median, fills the triangle between the ray of a level and that of the level before it.
    let previous = { ray2: median, ray3: median }
    for (const level of levels) {
      fillBand(ctx, level.style, fillAlpha / 100, [start, previous.ray2.exit, level.ray2.exit])
      fillBand(ctx, level.style, fillAlpha / 100, [start, previous.ray3.exit, level.ray3.exit])
      previous = level
    }
  }
  const baseLines: HitSegment[] = [median.line, [p2, p3]]
  strokeSegments(ctx, tendency, baseLines)
  ctx.setLineDash([])
  for (const { style, ray2, ray3 } of levels) strokeSegments(ctx, style, [ray2.line, ray3.line])

  setHitShapes(drawing, [...baseLines, ...levels.flatMap(({ ray2, ray3 }) => [ray2.line, ray3.line])])
  // The eraser also hits the triangle between the two outermost rays.
  const [widestLevel] = [...levels].sort((a, b) => b.ratio - a.ratio)
  drawing.assistEraser = widestLevel ? [start, widestLevel.ray2.exit, widestLevel.ray3.exit] : []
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
