/** Wedges: highs and lows run the same way and come together, until the price breaks out. */
import { indexModules } from '../../objects/kinds'
import { webChart_ToolType as T } from '../../vocabulary/toolTypes'
import { webchart_checkDistances } from '../shared/regression'
import type { ZigZagPoint } from '../shared/zigzag'
import { convergingSides } from './shared/convergingSides'
import {
  breaksOut,
  endsBetweenSides,
  getUpAndDown,
  pricesOf,
  slopeOf,
  steepnessRatio,
  turnsLieBetween,
} from './shared/sides'

interface Limits extends Readonly<Record<string, number>> {
  /** How alike the slopes of both lines may be. */
  readonly slopeDifference: number
  /** How far turns may miss their line, as a part of its rise. */
  readonly distancesThreshold: number
}

/** Whoever reads the patterns that were found gets `minSlope`, too; no rule asks for it. */
const quality: readonly Limits[] = [
  { slopeDifference: 0.8, distancesThreshold: 0.1, minSlope: 0.05 },
  { slopeDifference: 0.7, distancesThreshold: 0.05, minSlope: 0.1 },
  { slopeDifference: 0.6, distancesThreshold: 0.03, minSlope: 0.2 },
]

/** Where the price has gone, then where the wedge leads: "downup" for a rising one that broke down. False without one. */
function checkWedgeType(
  prices: readonly number[],
  points: readonly ZigZagPoint[],
  { slopeDifference, distancesThreshold }: Limits,
  type: number,
): string | false {
  const sides = points.slice(0, -1)
  const { upArr, downArr } = getUpAndDown(sides)
  // The near side runs after the far one, which rises or falls more slowly.
  const isRising = type === T.INDEX_CHART_WEDGE_RISING
  const [far, near] = isRising ? [upArr, downArr] : [downArr, upArr]
  if (!breaksOut(points)) return false
  if (!turnsLieBetween(sides, near, 0.236, 0.764) || !turnsLieBetween(sides, far, -0.236, -0.764)) return false
  const [farSlope, nearSlope] = [far, near].map(slopeOf)
  const isWedge =
    (isRising ? farSlope > 0 && nearSlope > 0 : farSlope < 0 && nearSlope < 0) &&
    Math.abs(farSlope) < Math.abs(nearSlope) &&
    steepnessRatio(farSlope, nearSlope) <= slopeDifference &&
    [far, near].every((side) => webchart_checkDistances(side, distancesThreshold)) &&
    endsBetweenSides(sides)
  const [turn, end] = prices.slice(-2)
  return isWedge && `${turn > end ? 'down' : 'up'}${isRising ? 'up' : 'down'}`
}

export const index_chart_wedge_rise_fall = {
  ...convergingSides({
    title: (type) => (type === T.INDEX_CHART_WEDGE_RISING ? 'Wedge Rising' : 'Wedge Falling'),
    ...{ longest: 12, shortest: 7, quality },
    judge: (points, limits, type) => checkWedgeType(pricesOf(points), points, limits, type),
  }),
  quality,
  checkWedgeType,
}

indexModules.register([T.INDEX_CHART_WEDGE_RISING, T.INDEX_CHART_WEDGE_FALLING], index_chart_wedge_rise_fall)
