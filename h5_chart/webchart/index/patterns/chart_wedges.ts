/** Wedges: highs and lows run in the same direction and converge until the price breaks out. */
import { indexModules } from '../../objects/kinds'
import { webChart_ToolType as T } from '../../vocabulary/toolTypes'
import type { SwingRun } from './shared/chartPattern'
import { createConvergingPattern } from './shared/convergingSides'
import {
  breakoutDirection,
  breaksOut,
  followsTrendLines,
  getUpAndDown,
  pricesOf,
  slopeOf,
  steepnessRatio,
  swingsStayBetween,
  withoutBreakout,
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
const quality: readonly Limits[] = [
  { slopeDifference: 0.8, distancesThreshold: 0.1, minSlope: 0.05 },
  { slopeDifference: 0.7, distancesThreshold: 0.05, minSlope: 0.1 },
  { slopeDifference: 0.6, distancesThreshold: 0.03, minSlope: 0.2 },
]

/** Whether some swings, without the breakout, run between two lines that rise (or fall) and converge. */
function isWedge(swings: SwingRun, isRising: boolean, limits: Limits): boolean {
  const { upArr: highs, downArr: lows } = getUpAndDown(swings)
  const steepSide = isRising ? lows : highs
  const flatSide = isRising ? highs : lows
  // In a rising wedge, each low takes back 23.6 to 76.4 % of the rise before it.
  if (!swingsStayBetween(swings, { checked: steepSide, from: 0.236, to: 0.764 })) return false
  // Each high exceeds the previous high by 23.6 to 76.4 % of the fall between them. Negative fractions mean prices
  // beyond the start of that fall.
  if (!swingsStayBetween(swings, { checked: flatSide, from: -0.236, to: -0.764 })) return false

  const steepSlope = slopeOf(steepSide)
  const flatSlope = slopeOf(flatSide)
  const haveDirection = isRising ? steepSlope > 0 && flatSlope > 0 : steepSlope < 0 && flatSlope < 0
  const areConverging =
    Math.abs(flatSlope) < Math.abs(steepSlope) && steepnessRatio(flatSlope, steepSlope) <= limits.slopeDifference
  return haveDirection && areConverging && followsTrendLines(swings, limits.distancesThreshold)
}

/**
 * Returns the direction of the breakout, followed by that of the wedge: "downup" for a rising wedge that breaks out
 * downwards. Returns false if the swings aren't a wedge.
 */
function checkWedgeType(prices: readonly number[], run: SwingRun, limits: Limits, type: number): string | false {
  const isRising = type === T.INDEX_CHART_WEDGE_RISING
  if (!breaksOut(run) || !isWedge(withoutBreakout(run), isRising, limits)) return false
  const wedgeDirection = isRising ? 'up' : 'down'
  return breakoutDirection(prices) + wedgeDirection
}

const wedge = createConvergingPattern({
  title: (type) => (type === T.INDEX_CHART_WEDGE_RISING ? 'Wedge Rising ' : 'Wedge Falling '),
  maxSwings: 12,
  minSwings: 7,
  quality,
  findVariant: (run, limits, type) => checkWedgeType(pricesOf(run), run, limits, type),
})

export const index_chart_wedge_rise_fall = { ...wedge, checkWedgeType }

indexModules.register([T.INDEX_CHART_WEDGE_RISING, T.INDEX_CHART_WEDGE_FALLING], index_chart_wedge_rise_fall)
