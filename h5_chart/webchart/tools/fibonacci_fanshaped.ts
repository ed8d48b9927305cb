/**
 * The pitchfan: a median from point 1 through the middle between points 2 and 3, and one ray on each side of
 * the median for each ratio.
 */
import { type DrawTool, drawToolModules } from '../objects/kinds'
import { endOfRay, lastCrossingOfRay, plotArea } from '../paint/geometry'
import { type HitSegment, setHitShapes } from '../paint/hit'
import { _draw_all_inflextion_point } from '../paint/primitives'
import type { Point } from '../state/records'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { boundsAround, boundsOfRays, maxVisibleLevel } from './shared/bounds'
import {
  type FibonacciOptions,
  isEraserOnLevels,
  labelMargin,
  type TrendLineOptions,
  visibleLevelsOf,
} from './shared/fibonacci'
import { fillBand, strokeSegments } from './shared/strokes'

/**
 * Returns a point on each of the two rays that belong to a ratio, one on each side of the median. For the ratio 1,
 * these are points 2 and 3. For 0, both are in the middle between points 2 and 3.
 */
export function pitchfanPair([, p2, p3]: readonly Point[], ratio: number): [Point, Point] {
  const pointAt = (signedRatio: number): Point => ({
    x: (p2.x + p3.x) / 2 + (signedRatio * (p2.x - p3.x)) / 2,
    y: (p2.y + p3.y) / 2 + (signedRatio * (p2.y - p3.y)) / 2,
  })
  return [pointAt(ratio), pointAt(-ratio)]
}

export const fibonacci_fanshaped: DrawTool<FibonacciOptions & TrendLineOptions> = {
  bounds({ lineList }, positions, panelWidth) {
    const [start] = positions
    if (positions.length < 3) return undefined
    const outerPoints = pitchfanPair(positions, maxVisibleLevel(lineList, 'selected', 'ratio'))
    // If one outer ray runs to the left and the other one to the right, the area between them
    // may cover the whole panel.
    if ((outerPoints[0].x - start.x) * (outerPoints[1].x - start.x) <= 0) return undefined
    const rays = outerPoints.map((outerPoint) => [start, outerPoint] as const)
    return boundsOfRays(rays, boundsAround(positions, labelMargin, labelMargin), panelWidth)
  },
  draw(ctx, drawing, panel) {
    const { points, tendency, showBg, fillAlpha } = drawing
    const [p1, p2, p3] = points
    const plot = plotArea(panel)
    const rayThrough = (point: Point): HitSegment => [p1, endOfRay(p1, point, plot)]
    if (!p3) {
      if (p2) strokeSegments(ctx, tendency, [rayThrough(p2)])
      _draw_all_inflextion_point(ctx, drawing)
      return
    }
    const levels = visibleLevelsOf(drawing)
    const pointPairs = levels.map(({ value }) => pitchfanPair(points, value))
    const [midpoint] = pitchfanPair(points, 0)
    // The first pair is a point on the median, twice. Each other pair contains a point on each of a level's two rays.
    const wedgeCorners = [[midpoint, midpoint], ...pointPairs].map((pair) =>
      pair.map((point) => lastCrossingOfRay(p1, point, plot)),
    )
    if (showBg) {
      levels.forEach(({ style }, i) => {
        for (const side of [0, 1]) {
          fillBand(ctx, style, fillAlpha / 100, [p1, wedgeCorners[i][side], wedgeCorners[i + 1][side]])
        }
      })
    }
    const baseLines: HitSegment[] = [rayThrough(midpoint), [p2, p3]]
    strokeSegments(ctx, tendency, baseLines)
    ctx.setLineDash([])
    const rays = pointPairs.map((pair) => pair.map(rayThrough))
    levels.forEach(({ style }, i) => {
      strokeSegments(ctx, style, rays[i])
    })
    setHitShapes(drawing, [...baseLines, ...rays.flat()])
    const ratios = levels.map(({ value }) => value)
    const widestIndex = ratios.indexOf(Math.max(...ratios))
    drawing.assistEraser = widestIndex < 0 ? [] : [p1, ...wedgeCorners[widestIndex + 1]]
    _draw_all_inflextion_point(ctx, drawing)
  },
  isEraserIn: isEraserOnLevels,
}

drawToolModules.register([webChart_ToolType.PITCHFAN], fibonacci_fanshaped)
