/**
 * Triangles, which end with a breakout. Rising and falling triangles have a horizontal side, and one that runs towards
 * it. In a symmetrical triangle, both sides run towards each other.
 */
import { indexModules } from '../../objects/kinds'
import { webChart_ToolType as T } from '../../vocabulary/toolTypes'
import { webchart_checkDistances } from '../shared/regression'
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
  trendPriceAt,
  withoutBreakout,
} from './shared/sides'

interface Limits extends Readonly<Record<string, number>> {
  /**
   * For rising and falling triangles: the maximum price difference between the swings on the horizontal side, as a
   * fraction of the price move that leads into the triangle. For symmetrical triangles: the minimum ratio between the
   * slopes of both sides, which is 1 for equal slopes.
   */
  readonly converge: number
  /**
   * Maximum distance of a high (or low) from the line through all highs (or lows), as a fraction of that line's rise.
   */
  readonly distancesThreshold: number
}

/**
 * Whether the price breaks out of a triangle: upwards, above the whole move that leads into the triangle, or downwards,
 * below the triangle's last low.
 */
function breaksOutOfTriangle(prices: readonly number[]): boolean {
  const [, leadInStart, leadInEnd] = prices
  const [previousTurn, lastTurn, endPrice] = prices.slice(-3)
  // Each limit lies beyond the prices of a move, by 38.2 % of that move.
  const upperLimit = Math.max(leadInStart, leadInEnd) + Math.abs(leadInStart - leadInEnd) * 0.382
  const lowerLimit = Math.min(previousTurn, lastTurn) - Math.abs(previousTurn - lastTurn) * 0.382
  const isUpwards = endPrice > lastTurn
  return isUpwards ? endPrice > upperLimit : endPrice < lowerLimit
}

/** Whether more than 23.6 % of the move that leads into the triangle remain after the triangle's second swing. */
function keepsLeadIn(leadInStart: number, leadInEnd: number, secondSwing: number): boolean {
  const limitPrice = leadInStart + (leadInEnd - leadInStart) * 0.236
  return leadInEnd > leadInStart ? secondSwing > limitPrice : secondSwing < limitPrice
}

/** A test for triangles with a horizontal side. `prices` are those of the swings in `run`. */
type TriangleTest = (prices: readonly number[], run: SwingRun, limits?: Partial<Limits>) => boolean

/**
 * Whether the lows of a triangle rise along a straight line, which meets the line along the highs after the triangle.
 */
function hasRisingLows(triangleSwings: SwingRun, distancesThreshold: number): boolean {
  const { upArr: highs, downArr: lows } = getUpAndDown(triangleSwings)
  // Each low leaves more than 38.2 % of the rise before it.
  if (!swingsStayBetween(triangleSwings, { checked: lows, from: 0.382, to: 1 })) return false

  const lastHigh = highs[highs.length - 1]
  const areLowsSteeper = Math.abs(slopeOf(lows)) > Math.abs(slopeOf(highs))
  const isLastHighAboveLows = lastHigh.value > trendPriceAt(lows, lastHigh.x)
  return areLowsSteeper && isLastHighAboveLows && webchart_checkDistances(lows, distancesThreshold)
}

/**
 * Whether some swings have a horizontal upper side over rising lows. The lead-in is the price move into the triangle. A
 * further swing comes before it, and the breakout comes last. Neither of them is checked.
 */
function hasRisingShape(run: SwingRun, { converge = 0.05, distancesThreshold = 0.05 }: Partial<Limits> = {}): boolean {
  // The lead-in ends at the first swing of the triangle.
  const [, leadInStart, leadInEnd, secondSwing] = pricesOf(run)
  const triangleSwings = withoutBreakout(run.slice(2))
  if (!keepsLeadIn(leadInStart, leadInEnd, secondSwing)) return false

  const { upArr: highs, downArr: lows } = getUpAndDown(triangleSwings)
  const minHigh = Math.min(...pricesOf(highs))
  const maxHigh = Math.max(...pricesOf(highs))
  const isTopHorizontal = maxHigh - minHigh < Math.abs(leadInStart - leadInEnd) * converge
  const isTopAboveLows = minHigh > lows[lows.length - 1].value
  return isTopHorizontal && isTopAboveLows && hasRisingLows(triangleSwings, distancesThreshold)
}

/** Whether some swings are a triangle with a horizontal upper side over rising lows. */
const isRisingTriangle: TriangleTest = (prices, run, limits) =>
  breaksOutOfTriangle(prices) && hasRisingShape(run, limits)

/** Whether some swings are a triangle with a horizontal lower side under falling highs. */
const isFallingTriangle: TriangleTest = (prices, run, limits) => {
  // The limits for the breakout are the same as for a rising triangle.
  if (!breaksOutOfTriangle(prices)) return false
  // Upside down, a falling triangle has the shape of a rising one.
  const upsideDownRun = run.map((swing) => ({ ...swing, value: -swing.value }))
  return hasRisingShape(upsideDownRun, limits)
}

/** The tests for triangles with a horizontal side, by type code. */
export const index_chart_triangle_handle: Readonly<Record<number, TriangleTest>> = {
  [T.INDEX_CHART_TRIANGLE_RISING]: isRisingTriangle,
  [T.INDEX_CHART_TRIANGLE_FALLING]: isFallingTriangle,
}

/**
 * Returns the direction of the breakout from a triangle with falling highs and rising lows, or false if
 * there is no such triangle.
 */
function isSymmetricalTriangle(prices: readonly number[], run: SwingRun, limits: Limits): 'up' | 'down' | false {
  if (!breaksOut(run)) return false
  const triangleSwings = withoutBreakout(run)
  // Each swing takes back 23.6 to 76.4 % of the move before it.
  if (!swingsStayBetween(triangleSwings, { from: 0.236, to: 0.764 })) return false

  const { upArr: highs, downArr: lows } = getUpAndDown(triangleSwings)
  const highSlope = slopeOf(highs)
  const lowSlope = slopeOf(lows)
  // The swings get smaller, so sides with opposite slopes can't run apart.
  const areConverging = highSlope * lowSlope < 0
  const isSymmetrical = areConverging && steepnessRatio(highSlope, lowSlope) >= limits.converge
  const isTriangle = isSymmetrical && followsTrendLines(triangleSwings, limits.distancesThreshold)
  return isTriangle ? breakoutDirection(prices) : false
}

export const index_chart_triangle = createConvergingPattern<Limits>({
  title: (type) => (type === T.INDEX_CHART_TRIANGLE_RISING ? 'Triangle Rising ' : 'Triangle Falling '),
  maxSwings: 13,
  minSwings: 7,
  firstComparedSwing: 1,
  firstLineSwing: 2,
  quality: [
    { converge: 0.1, distancesThreshold: 0.1 },
    { converge: 0.05, distancesThreshold: 0.05 },
    { converge: 0.03, distancesThreshold: 0.03 },
  ],
  findVariant: (run, limits, type) => index_chart_triangle_handle[type](pricesOf(run), run, limits),
})

const symmetricalTriangle = createConvergingPattern<Limits>({
  title: () => 'Symmetry Triangle ',
  maxSwings: 12,
  minSwings: 5,
  quality: [
    { converge: 0.8, distancesThreshold: 0.1 },
    { converge: 0.85, distancesThreshold: 0.05 },
    { converge: 0.9, distancesThreshold: 0.03 },
  ],
  findVariant: (run, limits) => isSymmetricalTriangle(pricesOf(run), run, limits),
})

export const index_chart_triangle_symmetrical = { ...symmetricalTriangle, isSymmetricalTriangle }

indexModules.register([T.INDEX_CHART_TRIANGLE_RISING, T.INDEX_CHART_TRIANGLE_FALLING], index_chart_triangle)
indexModules.register([T.INDEX_CHART_TRIANGLE_SYMMETRICAL], index_chart_triangle_symmetrical)
