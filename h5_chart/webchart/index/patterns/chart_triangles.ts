/**
 * Triangles, which end with a breakout. Rising and falling triangles have a horizontal side, and one that runs towards
 * it. In a symmetrical triangle, both sides run towards each other.
 */
import { indexModules } from '../../objects/kinds'
import { webChart_ToolType as T } from '../../vocabulary/toolTypes'
import { webchart_checkDistances, webchart_getLinearRegression } from '../shared/regression'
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

type Swings = readonly ZigZagPoint[]

/**
 * Whether the price breaks out of a triangle: upwards, above the whole move that leads into the triangle, or downwards,
 * below the triangle's last low.
 */
function breaksOutOfTriangle(prices: readonly number[]): boolean {
  const [, leadInStart, leadInEnd] = prices
  const [previousTurn, turn, endPrice] = prices.slice(-3)
  if (endPrice > turn) return endPrice > Math.max(leadInStart, leadInEnd) + Math.abs(leadInStart - leadInEnd) * 0.382
  const [low, high] = [Math.min(previousTurn, turn), Math.max(previousTurn, turn)]
  return endPrice < low - (high - low) * 0.382
}

/**
 * Returns a function that detects triangles with a horizontal side. With `up` = 1, the highs form that side. With -1,
 * the lows do, because the prices are turned upside down.
 */
const horizontalTriangle =
  (up: 1 | -1) =>
  (prices: readonly number[], points: Swings, limits: Partial<Limits> = {}): boolean => {
    const { converge = 0.05, distancesThreshold = 0.05 } = limits
    const adjusted = points.map((point) => ({ ...point, value: up * point.value }))
    const [, leadInStart, leadInEnd, nextPrice] = pricesOf(adjusted)
    const triangleSwings = adjusted.slice(2, -1)
    const { upArr, downArr } = getUpAndDown(triangleSwings)
    const [highs, lows] = [upArr, downArr].map(pricesOf)
    const retracementLimit = leadInStart + (leadInEnd - leadInStart) * 0.236
    const lastHigh = upArr[upArr.length - 1]
    return (
      (leadInEnd > leadInStart ? nextPrice > retracementLimit : nextPrice < retracementLimit) &&
      Math.max(...highs) - Math.min(...highs) < Math.abs(leadInStart - leadInEnd) * converge &&
      breaksOutOfTriangle(prices) &&
      Math.min(...highs) > lows[lows.length - 1] &&
      swingsStayBetween(triangleSwings, downArr, 0.382, 1) &&
      Math.abs(slopeOf(downArr)) > Math.abs(slopeOf(upArr)) &&
      webchart_checkDistances(downArr, distancesThreshold) &&
      lastHigh.value > webchart_getLinearRegression(downArr).x(lastHigh.x).y
    )
  }

/**
 * Functions that detect a triangle, by type code. A rising triangle has a horizontal upper side over rising lows, a
 * falling one a horizontal lower side under falling highs.
 */
export const index_chart_triangle_handle: Readonly<Record<number, ReturnType<typeof horizontalTriangle>>> = {
  [T.INDEX_CHART_TRIANGLE_RISING]: horizontalTriangle(1),
  [T.INDEX_CHART_TRIANGLE_FALLING]: horizontalTriangle(-1),
}

/**
 * Returns the direction of the breakout from a triangle with falling highs and rising lows, or false if
 * there is no such triangle.
 */
function isSymmetricalTriangle(prices: readonly number[], points: Swings, limits: Limits): 'up' | 'down' | false {
  const triangleSwings = points.slice(0, -1)
  const { upArr, downArr } = getUpAndDown(triangleSwings)
  const isTriangle =
    breaksOut(points) &&
    swingsStayBetween(triangleSwings, triangleSwings, 0.236, 0.764) &&
    slopeOf(upArr) * slopeOf(downArr) < 0 &&
    steepnessRatio(slopeOf(upArr), slopeOf(downArr)) >= limits.converge &&
    [upArr, downArr].every((side) => webchart_checkDistances(side, limits.distancesThreshold)) &&
    endsBetweenTrendLines(triangleSwings)
  const [breakoutStart, breakoutEnd] = prices.slice(-2)
  return isTriangle && (breakoutStart > breakoutEnd ? 'down' : 'up')
}

const titles: Readonly<Record<number, string>> = {
  [T.INDEX_CHART_TRIANGLE_RISING]: 'Triangle Rising',
  [T.INDEX_CHART_TRIANGLE_FALLING]: 'Triangle Falling',
}
const limitsByGrade: readonly Limits[] = [
  { converge: 0.1, distancesThreshold: 0.1 },
  { converge: 0.05, distancesThreshold: 0.05 },
  { converge: 0.03, distancesThreshold: 0.03 },
]
const symmetricalLimits: readonly Limits[] = [
  { converge: 0.8, distancesThreshold: 0.1 },
  { converge: 0.85, distancesThreshold: 0.05 },
  { converge: 0.9, distancesThreshold: 0.03 },
]

export const index_chart_triangle = {
  ...createConvergingPattern({
    title: (type) => titles[type],
    ...{ maxSwings: 13, minSwings: 7, limitsByGrade, leadingSwingCount: 2 },
    findVariant: (points, limits, type) => index_chart_triangle_handle[type](pricesOf(points), points, limits),
  }),
  quality: limitsByGrade,
}

export const index_chart_triangle_symmetrical = {
  ...createConvergingPattern({
    title: () => 'Symmetry Triangle',
    ...{ maxSwings: 12, minSwings: 5, limitsByGrade: symmetricalLimits },
    findVariant: (points, limits) => isSymmetricalTriangle(pricesOf(points), points, limits),
  }),
  quality: symmetricalLimits,
  isSymmetricalTriangle,
}

indexModules.register([T.INDEX_CHART_TRIANGLE_RISING, T.INDEX_CHART_TRIANGLE_FALLING], index_chart_triangle)
indexModules.register([T.INDEX_CHART_TRIANGLE_SYMMETRICAL], index_chart_triangle_symmetrical)
