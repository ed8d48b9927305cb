/** Wedges: highs and lows run in the same direction and converge until the price breaks out. */
import { indexModules } from '../../objects/kinds'
import { webChart_ToolType as T } from '../../vocabulary/toolTypes'
import { webchart_checkDistances } from '../shared/regression'
import type { ZigZagPoint } from '../shared/zigzag'
import { createConvergingPattern } from './shared/convergingSides'
import {
  breaksOut,
  endsBetweenTrendLines,
  getUpAndDown,
  pricesOf,
  slopeOf,
  steepnessRatio,
  swingsStayBetween,
} from './shared/sides'

interface Limits extends Readonly<Record<string, number>> {
  /** Maximum ratio between the slopes of both sides, which is 1 for equal slopes. */
  readonly slopeDifference: number
  /**
   * Maximum distance of a high (or low) from the line through all highs (or lows), as a fraction of the price
   * difference between the first and the last of them.
   */
  readonly distancesThreshold: number
}

/** The limits for each quality level. They are also stored in the matches. No rule uses `minSlope`. */
const limitsByGrade: readonly Limits[] = [
  { slopeDifference: 0.8, distancesThreshold: 0.1, minSlope: 0.05 },
  { slopeDifference: 0.7, distancesThreshold: 0.05, minSlope: 0.1 },
  { slopeDifference: 0.6, distancesThreshold: 0.03, minSlope: 0.2 },
]

/**
 * Returns the direction of the breakout, followed by that of the wedge: "downup" for a rising wedge that breaks out
 * downwards. Returns false if the swings aren't a wedge.
 */
function checkWedgeType(
  prices: readonly number[],
  points: readonly ZigZagPoint[],
  { slopeDifference, distancesThreshold }: Limits,
  type: number,
): string | false {
  const wedgeSwings = points.slice(0, -1)
  const { upArr, downArr } = getUpAndDown(wedgeSwings)
  // The steeper side is called `near`: the lows of a rising wedge, or the highs of a falling one.
  const isRising = type === T.INDEX_CHART_WEDGE_RISING
  const [far, near] = isRising ? [upArr, downArr] : [downArr, upArr]
  if (!breaksOut(points)) return false
  if (!swingsStayBetween(wedgeSwings, near, 0.236, 0.764) || !swingsStayBetween(wedgeSwings, far, -0.236, -0.764))
    return false
  const [farSlope, nearSlope] = [far, near].map(slopeOf)
  const isWedge =
    (isRising ? farSlope > 0 && nearSlope > 0 : farSlope < 0 && nearSlope < 0) &&
    Math.abs(farSlope) < Math.abs(nearSlope) &&
    steepnessRatio(farSlope, nearSlope) <= slopeDifference &&
    [far, near].every((side) => webchart_checkDistances(side, distancesThreshold)) &&
    endsBetweenTrendLines(wedgeSwings)
  const [breakoutStart, breakoutEnd] = prices.slice(-2)
  return isWedge && `${breakoutStart > breakoutEnd ? 'down' : 'up'}${isRising ? 'up' : 'down'}`
}

export const index_chart_wedge_rise_fall = {
  ...createConvergingPattern({
    title: (type) => (type === T.INDEX_CHART_WEDGE_RISING ? 'Wedge Rising' : 'Wedge Falling'),
    ...{ maxSwings: 12, minSwings: 7, limitsByGrade },
    findVariant: (points, limits, type) => checkWedgeType(pricesOf(points), points, limits, type),
  }),
  quality: limitsByGrade,
  checkWedgeType,
}

indexModules.register([T.INDEX_CHART_WEDGE_RISING, T.INDEX_CHART_WEDGE_FALLING], index_chart_wedge_rise_fall)
