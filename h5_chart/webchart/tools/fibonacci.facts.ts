/** Fibonacci tools. */
import type { DrawObj, Point } from '../state/records'
import { describeTools, type ToolFacts } from '../state/toolFacts'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { boundsAround, boundsOfFan, boundsOfRays, farthestLevel } from './shared/bounds'

/** px for the texts beside the levels. */
const textRoom = 300

/**
 * Levels lie at multiples of the distance between the points. `reachOf` tells how far, from the farthest one and the width and
 * height between the points.
 */
function withLevels(
  points: number,
  reachOf: (far: number, width: number, height: number, drawing: DrawObj) => readonly [x: number, y: number],
): ToolFacts {
  // Takes the box around the points, asks `reachOf` for the reach and adds it with the text room
  // on all sides. For a height of 100 and a farthest ratio of 1.618, `ofPrice` gives 161.8, so the
  // margin above and below is 461.8.
  const bounds = (drawing: DrawObj, places: readonly Point[]) => {
    const { left, top, right, bottom } = boundsAround(places, 0, 0)
    const far = farthestLevel(drawing.lineList, 'selected', 'ratio')
    const [x, y] = reachOf(far, right - left, bottom - top, drawing)
    return boundsAround(places, x + textRoom, y + textRoom)
  }
  return { points, isAlwaysVisible: true, bounds }
}

const endless = Number.POSITIVE_INFINITY
/**
 * One extended side is enough to make the bounds endless to both sides.
 */
const isExtended = ({ extendLeft, extendRight }: DrawObj): boolean => extendLeft || extendRight

const ofPrice: Parameters<typeof withLevels>[1] = (far, _width, height, drawing) => [
  isExtended(drawing) ? endless : 0,
  far * height,
]
/**
 * Time levels are vertical lines, so only their x position depends on the ratio.
 */
const ofTime: typeof ofPrice = (far, width) => [far * width, endless]
/**
 * The reach is the same in all directions. A box of 30 by 40 with a farthest ratio of 2 gives 2 *
 * 50 = 100.
 */
const aroundPoint: typeof ofPrice = (far, width, height) => {
  const radius = far * Math.hypot(width, height)
  return [radius, radius]
}

/** Rays through levels outside the box may go anywhere. */
const isInBox = (levels: readonly { selected: boolean; value: unknown }[] = []): boolean =>
  levels.every(({ selected, value }) => !selected || (Number(value) >= 0 && Number(value) <= 1))

describeTools([T.FIBONACCI_RETRACEMENT_LEVELS], withLevels(2, ofPrice))
describeTools([T.FIBONACCI_EXTENSION], withLevels(3, ofPrice))
describeTools([T.FIBONACCI_TIME_CYCLE], withLevels(2, ofTime))
describeTools([T.FIBONACCI_TREND_TIME], withLevels(3, ofTime))
describeTools([T.FIBONACCI_ARC, T.FIBONACCI_CIRCLES], withLevels(2, aroundPoint))
describeTools([T.FIBONACCI_WEDGE], withLevels(3, aroundPoint))
describeTools(
  [T.FIBONACCI_CHANNELS],
  withLevels(3, (far, width, height, drawing) =>
    isExtended(drawing) ? [endless, endless] : [far * width, far * height],
  ),
)
describeTools([T.FIBONACCI_ANGLES], {
  points: 2,
  isAlwaysVisible: true,
  // A selected level outside 0 to 1 in either list leaves the bounds undefined. A list that is
  // missing counts as inside the box.
  bounds: ({ priceLevels, timeLevels }, places, width) =>
    [priceLevels, timeLevels].every(isInBox) ? boundsOfFan(places, 0, Number.POSITIVE_INFINITY, width) : undefined,
})
describeTools([T.FIBONACCI_SPIRAL], { points: 2, isAlwaysVisible: true })
describeTools([T.PITCHFAN], {
  points: 3,
  isAlwaysVisible: true,
  // While the third point isn't placed, there is no median to measure from, and the bounds stay
  // undefined.
  bounds({ lineList }, places, width) {
    const [start, p2, p3] = places
    if (!p3) return undefined
    const far = farthestLevel(lineList, 'selected', 'ratio')
    // Each edge lies on the line through points 2 and 3, at `share` times half their distance from
    // the middle. With y positions of 20 and 60 and a ratio of 2, the edges are at 0 and 80.
    const edges = [far, -far].map((share) => ({
      x: (p2.x + p3.x + share * (p2.x - p3.x)) / 2,
      y: (p2.y + p3.y + share * (p2.y - p3.y)) / 2,
    }))
    // Between rays to both sides everything may be covered.
    if ((edges[0].x - start.x) * (edges[1].x - start.x) <= 0) return undefined
    const rays = edges.map((edge) => [start, edge] as const)
    return boundsOfRays(rays, boundsAround(places, textRoom, textRoom), width)
  },
})
