/** Channels and pitchforks. */
import type { DrawObj, Point } from '../state/records'
import { describeTools, type ToolFacts } from '../state/toolFacts'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { boundsAround, boundsOfRays, farthestLevel } from './shared/bounds'

/** px for handles, arrows and prices. */
const textRoom = 300

/** Two lines over the same bars; `cornerOf` gives the height of the second one at point 1. */
function channel(cornerOf: (p1: number, p2: number, p3: number) => number): ToolFacts {
  // Gives no bounds until point 3 exists. The second line spans the x range of points 1 and 2, so
  // only the height of point 3 matters here.
  const bounds = ({ extendLeft, extendRight }: DrawObj, places: readonly Point[], width: number) => {
    const [p1, p2, p3] = places
    if (!p3) return undefined
    const end = { x: p2.x, y: p3.y }
    const corner = { x: p1.x, y: cornerOf(p1.y, p2.y, p3.y) }
    const box = boundsAround([p1, p2, end, corner], textRoom, textRoom)
    if (!extendLeft && !extendRight) return box
    const lines = [[p1, p2] as const, [corner, end] as const]
    // One flag is enough to pass both lines in both directions, so the result is the same
    // whichever side is extended.
    return boundsOfRays([...lines, ...lines.map(([from, to]) => [to, from] as const)], box, width)
  }
  return { points: 3, isAlwaysVisible: true, bounds }
}

/** The median begins at these shares of the way from point 1 to point 2. */
function pitchfork(across: number, down: number): ToolFacts {
  const bounds = ({ steps, extendLine }: DrawObj, places: readonly Point[], width: number) => {
    const [p1, p2, p3] = places
    if (!p3) return undefined
    // With the shares 0 and 0.5, the points (100, 150) and (200, 100) give the origin (100, 125).
    const origin = { x: p1.x + across * (p2.x - p1.x), y: p1.y + down * (p2.y - p1.y) }
    const middle = { x: (p2.x + p3.x) / 2, y: (p2.y + p3.y) / 2 }
    const far = farthestLevel(steps, 'select', 'val')
    // Share 1 is point 2 and share -1 is point 3, because `middle` lies halfway between them.
    const starts = [-far, far].map((share) => ({
      x: middle.x + share * (p2.x - middle.x),
      y: middle.y + share * (p2.y - middle.y),
    }))
    const ways = extendLine ? [1, -1] : [1]
    const rays = [origin, ...starts].flatMap((start) =>
      ways.map((way) => {
        // Adding the same vector, from `origin` to `middle`, to each start keeps the rays parallel
        // to the median.
        const through = { x: start.x + way * (middle.x - origin.x), y: start.y + way * (middle.y - origin.y) }
        return [start, through] as const
      }),
    )
    return boundsOfRays(rays, boundsAround([...places, ...starts], textRoom, textRoom), width)
  }
  return { points: 3, isAlwaysVisible: true, bounds }
}

describeTools([T.LINEAR_REGRESSION_CHANNEL], { points: 2, isAlwaysVisible: true, needsBars: true })
// The heights 150, 100 and 180 give 150 + 180 - 100 = 230, so both lines rise by 50.
describeTools(
  [T.EQUIDISTANT_CHANNEL],
  channel((p1, p2, p3) => p1 + p3 - p2),
)
describeTools(
  [T.FLAT_TOP_BOTTOM],
  channel((_p1, _p2, p3) => p3),
)
// Has to agree with `secondLineStart`, which places the painted corner: the heights 150, 100 and
// 180 give 130.
describeTools(
  [T.DISJOINT_CHANNEL],
  channel((p1, p2, p3) => p3 + p2 - p1),
)
describeTools([T.ANDREW_S_BIFURCATION_LINE], pitchfork(0, 0))
describeTools([T.SCHIFF_PITCHFORK], pitchfork(0, 0.5))
describeTools([T.MODIFIED_SCHIFF_PITCHFORK], pitchfork(0.5, 0.5))
describeTools([T.INSIDE_PITCHFORK], pitchfork(0.75, 0.75))
