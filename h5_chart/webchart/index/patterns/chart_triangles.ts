/** Triangles: one side level and the other running towards it, or both sides running together, and then a breakout. */
import { indexModules } from '../../objects/kinds'
import { webChart_ToolType as T } from '../../vocabulary/toolTypes'
import { webchart_checkDistances, webchart_getLinearRegression } from '../shared/regression'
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
  /** How far the turns of a level side may differ, as a part of the swing before; without one, how alike the slopes must be. */
  readonly converge: number
  /** How far turns may miss their line, as a part of its rise. */
  readonly distancesThreshold: number
}

type Swings = readonly ZigZagPoint[]

/** The price has left the triangle: upwards beyond the swing from a to b, which led into it, or below its last low. */
function leavesTriangle(prices: readonly number[]): boolean {
  const [, a, b] = prices
  const [before, turn, end] = prices.slice(-3)
  if (end > turn) return end > Math.max(a, b) + Math.abs(a - b) * 0.382
  const [low, high] = [Math.min(before, turn), Math.max(before, turn)]
  return end < low - (high - low) * 0.382
}

/** With `up` -1 the prices are looked at upside down: then the lows are the level side. */
const levelTriangle =
  (up: 1 | -1) =>
  (prices: readonly number[], points: Swings, limits: Partial<Limits> = {}): boolean => {
    const { converge = 0.05, distancesThreshold = 0.05 } = limits
    const turned = points.map((point) => ({ ...point, value: up * point.value }))
    const [, a, b, next] = pricesOf(turned)
    const sides = turned.slice(2, -1)
    const { upArr, downArr } = getUpAndDown(sides)
    const [highs, lows] = [upArr, downArr].map(pricesOf)
    const leastWayBack = a + (b - a) * 0.236
    const lastHigh = upArr[upArr.length - 1]
    return (
      (b > a ? next > leastWayBack : next < leastWayBack) &&
      Math.max(...highs) - Math.min(...highs) < Math.abs(a - b) * converge &&
      leavesTriangle(prices) &&
      Math.min(...highs) > lows[lows.length - 1] &&
      turnsLieBetween(sides, downArr, 0.382, 1) &&
      Math.abs(slopeOf(downArr)) > Math.abs(slopeOf(upArr)) &&
      webchart_checkDistances(downArr, distancesThreshold) &&
      lastHigh.value > webchart_getLinearRegression(downArr).x(lastHigh.x).y
    )
  }

/** By the codes of the indicators: a level top over rising lows, and a level floor under falling highs. */
export const index_chart_triangle_handle: Readonly<Record<number, ReturnType<typeof levelTriangle>>> = {
  [T.INDEX_CHART_TRIANGLE_RISING]: levelTriangle(1),
  [T.INDEX_CHART_TRIANGLE_FALLING]: levelTriangle(-1),
}

/** Where the price has gone from between falling highs and rising lows; false without such a triangle. */
function isSymmetricalTriangle(prices: readonly number[], points: Swings, limits: Limits): 'up' | 'down' | false {
  const sides = points.slice(0, -1)
  const { upArr, downArr } = getUpAndDown(sides)
  const isTriangle =
    breaksOut(points) &&
    turnsLieBetween(sides, sides, 0.236, 0.764) &&
    slopeOf(upArr) * slopeOf(downArr) < 0 &&
    steepnessRatio(slopeOf(upArr), slopeOf(downArr)) >= limits.converge &&
    [upArr, downArr].every((side) => webchart_checkDistances(side, limits.distancesThreshold)) &&
    endsBetweenSides(sides)
  const [turn, end] = prices.slice(-2)
  return isTriangle && (turn > end ? 'down' : 'up')
}

const titles: Readonly<Record<number, string>> = {
  [T.INDEX_CHART_TRIANGLE_RISING]: 'Triangle Rising',
  [T.INDEX_CHART_TRIANGLE_FALLING]: 'Triangle Falling',
}
const quality: readonly Limits[] = [
  { converge: 0.1, distancesThreshold: 0.1 },
  { converge: 0.05, distancesThreshold: 0.05 },
  { converge: 0.03, distancesThreshold: 0.03 },
]
const symmetricalQuality: readonly Limits[] = [
  { converge: 0.8, distancesThreshold: 0.1 },
  { converge: 0.85, distancesThreshold: 0.05 },
  { converge: 0.9, distancesThreshold: 0.03 },
]

export const index_chart_triangle = {
  ...convergingSides({
    title: (type) => titles[type],
    ...{ longest: 13, shortest: 7, quality, lead: 2 },
    judge: (points, limits, type) => index_chart_triangle_handle[type](pricesOf(points), points, limits),
  }),
  quality,
}

export const index_chart_triangle_symmetrical = {
  ...convergingSides({
    title: () => 'Symmetry Triangle',
    ...{ longest: 12, shortest: 5, quality: symmetricalQuality },
    judge: (points, limits) => isSymmetricalTriangle(pricesOf(points), points, limits),
  }),
  quality: symmetricalQuality,
  isSymmetricalTriangle,
}

indexModules.register([T.INDEX_CHART_TRIANGLE_RISING, T.INDEX_CHART_TRIANGLE_FALLING], index_chart_triangle)
indexModules.register([T.INDEX_CHART_TRIANGLE_SYMMETRICAL], index_chart_triangle_symmetrical)
