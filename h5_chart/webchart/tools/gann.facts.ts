/** Gann tools. */
import type { DrawObj, Point } from '../state/records'
import { describeTools } from '../state/toolFacts'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import type { StepLevel } from './gann_box'
import { boundsAround, boundsOfFan, farthestLevel } from './shared/bounds'
import { shownLevels } from './shared/levels'

/** px for labels beside a grid. */
const textRoom = 150
/** Units from side to side of a square. */
const units = 5

/** How often a square contains the distance that its side is made of, with the arcs that are wider than it. */
function sidesOf({ lines, circles }: DrawObj): number {
  const widestArc = farthestLevel(circles, 'select', 'val1') + 1
  return Math.max(farthestLevel(lines, 'select', 'val'), widestArc / units)
}

function besideBy(far: number, places: readonly Point[]) {
  const { top, bottom } = boundsAround(places, 0, 0)
  return boundsAround(places, Number.POSITIVE_INFINITY, far * (bottom - top) + textRoom)
}

describeTools([T.GANN_BOX], {
  points: 2,
  bounds: ({ priceSteps }, places) => besideBy(farthestLevel(priceSteps, 'select', 'val'), places),
})
describeTools([T.GANN_SQUARE], { points: 2, bounds: (square, places) => besideBy(sidesOf(square), places) })
// The rays of a fan, and a square that is larger than the distance of its points, show when those have left the view.
describeTools([T.GANN_SQUARE_FIXED], {
  points: 2,
  isAlwaysVisible: true,
  bounds(square, places) {
    const { left, top, right, bottom } = boundsAround(places, 0, 0)
    const side = units * sidesOf(square) * Math.hypot(right - left, bottom - top)
    return boundsAround(places, side + textRoom, side + textRoom)
  },
})
describeTools([T.GANN_ANGLE_LINE], {
  points: 2,
  isAlwaysVisible: true,
  bounds({ steps }, places, width) {
    const ratios = shownLevels<StepLevel>(steps ?? [], 'select', 'val').map(({ value }) => value)
    const [lowest, highest] = [Math.min(...ratios), Math.max(...ratios)]
    return lowest > 0 ? boundsOfFan(places, 1 / highest, 1 / lowest, width) : undefined
  },
})
