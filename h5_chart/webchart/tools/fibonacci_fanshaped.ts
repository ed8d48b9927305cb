/** Pitchfan: rays from the first point, in pairs about the median that runs through the middle of the other two. */
import { type DrawTool, drawToolModules } from '../objects/kinds'
import { endOfRay, farEndOfRay, plotArea } from '../paint/geometry'
import { type HitSegment, recordHits } from '../paint/hit'
import { _draw_all_inflextion_point } from '../paint/primitives'
import type { Point } from '../state/records'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { boundsAround, boundsOfRays, farthestLevel } from './shared/bounds'
import { type FibonacciOptions, isOnLevels, levelsOf, type TendencyOptions, textRoom } from './shared/fibonacci'
import { fillBand, strokeSegments } from './shared/strokes'

/** The points that the two rays of a ratio run through: 1 gives the placed ones, 0 their middle twice. */
export function pitchfanPair([, p2, p3]: readonly Point[], ratio: number): [Point, Point] {
  const at = (share: number): Point => ({
    x: (p2.x + p3.x) / 2 + (share * (p2.x - p3.x)) / 2,
    y: (p2.y + p3.y) / 2 + (share * (p2.y - p3.y)) / 2,
  })
  return [at(ratio), at(-ratio)]
}

export const fibonacci_fanshaped: DrawTool<FibonacciOptions & TendencyOptions> = {
  bounds({ lineList }, places, width) {
    const [start] = places
    if (places.length < 3) return undefined
    const edges = pitchfanPair(places, farthestLevel(lineList, 'selected', 'ratio'))
    // Between rays to both sides everything may be covered.
    if ((edges[0].x - start.x) * (edges[1].x - start.x) <= 0) return undefined
    const rays = edges.map((edge) => [start, edge] as const)
    return boundsOfRays(rays, boundsAround(places, textRoom, textRoom), width)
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
    const levels = levelsOf(drawing)
    const pairs = levels.map(({ value }) => pitchfanPair(points, value))
    const [middle] = pitchfanPair(points, 0)
    const wedgeEnds = [[middle, middle], ...pairs].map((pair) => pair.map((point) => farEndOfRay(p1, point, plot)))
    if (showBg) {
      levels.forEach(({ style }, i) => {
        for (const side of [0, 1]) {
          fillBand(ctx, style, fillAlpha / 100, [p1, wedgeEnds[i][side], wedgeEnds[i + 1][side]])
        }
      })
    }
    const base: HitSegment[] = [rayThrough(middle), [p2, p3]]
    strokeSegments(ctx, tendency, base)
    ctx.setLineDash([])
    const rays = pairs.map((pair) => pair.map(rayThrough))
    levels.forEach(({ style }, i) => {
      strokeSegments(ctx, style, rays[i])
    })
    recordHits(drawing, [...base, ...rays.flat()])
    const ratios = levels.map(({ value }) => value)
    const widest = ratios.indexOf(Math.max(...ratios))
    drawing.assistEraser = widest < 0 ? [] : [p1, ...wedgeEnds[widest + 1]]
    _draw_all_inflextion_point(ctx, drawing)
  },
  isEraserIn: isOnLevels,
}

drawToolModules.register([webChart_ToolType.PITCHFAN], fibonacci_fanshaped)
