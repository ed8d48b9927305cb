/**
 * Flags: a steep move (the pole), a pause between two lines, and a breakout in the direction of the pole. The lines of
 * a flag are parallel, those of a triangle flag have different slopes.
 */
import { type IndexModule, indexModules } from '../../objects/kinds'
import type { Point } from '../../state/records'
import { webChart_ToolType as T } from '../../vocabulary/toolTypes'
import { webchart_findIntersection, webchart_getLinearRegression } from '../shared/regression'
import type { ZigZagPoint } from '../shared/zigzag'
import { createChartPattern } from './shared/chartPattern'
import type { PatternFigure } from './shared/figure'
import {
  areParallel,
  breaksOut,
  endsBetweenTrendLines,
  getUpAndDown,
  isStraight,
  pricesOf,
  sidesOf,
  slopeOf,
  steepnessRatio,
} from './shared/sides'
import { findDistinctPatterns, mergeByTime, runsByLength } from './shared/swingRuns'

interface Limits {
  /**
   * Limit for the ratio between the slopes of the flag's two lines, which is 1 for equal slopes. It is the minimum for
   * a flag, and the maximum for a triangle flag.
   */
  readonly k: number
  /**
   * Maximum distance of a high (or low) from the line through all highs (or lows), as a fraction of their price range.
   */
  readonly b: number
  /** Maximum fraction of the pole (the steep move) that the price may give back in the pause after it. */
  readonly back: number
}

const isRisingFlag = (type: number): boolean =>
  type === T.INDEX_CHART_FLAG_RISING || type === T.INDEX_CHART_TRIANGLE_FLAG_RISING

/**
 * Whether the given swings contain a pole: a steep move, of which the price gives back at most
 * `maxRetracement` in the pause after it.
 */
function hasPole(points: readonly ZigZagPoint[], type: number, maxRetracement: number): boolean {
  const prices = pricesOf(points).map((price) => (isRisingFlag(type) ? price : -price))
  const [priceBeforePole, poleStart, poleEnd, low1, , low2] = prices
  const flagPrices = prices.slice(2, -1)
  const [lastHigh, lastLow] = flagPrices.slice(-2)
  return (
    poleEnd > poleStart &&
    lastHigh > lastLow &&
    [low1, low2, lastLow].every((price) => Math.abs((price - poleEnd) / (poleEnd - poleStart)) <= maxRetracement) &&
    priceBeforePole <= poleStart + (poleEnd - poleStart) * 0.5 &&
    poleEnd === Math.max(...flagPrices)
  )
}

/**
 * Returns the shapes of a flag: the pole, and the lines along its highs and lows, from the pole to the breakout. The
 * line through all swings isn't painted, but can be hit.
 */
function createFigure(positions: readonly Point[], type: number): PatternFigure | undefined {
  const pole = positions.slice(1, 3)
  const [poleSide, otherSide] = sidesOf(positions.slice(2, -1))
  const sides = isRisingFlag(type) ? [poleSide, otherSide] : [otherSide, poleSide]
  const startXs = sides.flatMap((side) => webchart_findIntersection(side, pole)?.x ?? [])
  const endXs = sides.flatMap((side) => webchart_findIntersection(side, positions.slice(-2))?.x ?? [])
  // If a side of the flag is parallel to the pole or to the breakout, the two lines never meet, and
  // the flag can't be painted.
  if (startXs.length + endXs.length < 4) return undefined
  const [minStartX, maxStartX] = [Math.min(...startXs), Math.max(...startXs)]
  const [upper, lower] = sides.map((side, k) => {
    const line = webchart_getLinearRegression(side)
    return [line.x((k === 0) === isRisingFlag(type) ? maxStartX : minStartX), line.x(Math.max(...endXs))]
  })
  return {
    paintOnlyLines: [pole, upper, lower],
    hiddenLines: [positions, upper, lower],
    paintOnlyArea: [...upper, lower[1], lower[0]],
  }
}

function createFlagPattern({
  titles,
  limitsByGrade,
  hasFlagShape,
}: {
  readonly titles: Readonly<Record<number, string>>
  readonly limitsByGrade: readonly Limits[]
  /**
   * Whether the swings between the pole and the breakout (`swings`) have the shape of this flag. The slopes are those
   * of the lines along their highs and lows, and `slopeRatioLimit` is the limit for the ratio of these slopes.
   */
  hasFlagShape(highSlope: number, lowSlope: number, slopeRatioLimit: number, swings: readonly ZigZagPoint[]): boolean
}): IndexModule & { readonly quality: readonly Limits[] } {
  const maxSwings = 13
  const module = createChartPattern({
    title: (type) => `${titles[type]} `,
    swingCount: maxSwings,
    find(swings, grade, { type }) {
      const { k: slopeRatioLimit, b: tolerance, back: maxRetracement } = limitsByGrade[grade]
      const isFlag = (points: readonly ZigZagPoint[]) => {
        if (!hasPole(points, type, maxRetracement) || !breaksOut(points)) return false
        const flagSwings = points.slice(2, -1)
        const { upArr, downArr } = getUpAndDown(flagSwings)
        return (
          hasFlagShape(slopeOf(upArr), slopeOf(downArr), slopeRatioLimit, flagSwings) &&
          isStraight(upArr, tolerance) &&
          isStraight(downArr, tolerance)
        )
      }
      const tag = isRisingFlag(type) ? 'triangle-flag-rising' : 'triangle-flag-falling'
      return findDistinctPatterns(runsByLength(swings, maxSwings, 7), (points) =>
        isFlag(points) ? { points, type: tag } : undefined,
      )
    },
    merge: mergeByTime,
    createFigure,
  })
  return { ...module, quality: limitsByGrade }
}

export const index_chart_flag_riseFall = createFlagPattern({
  titles: { [T.INDEX_CHART_FLAG_RISING]: 'Flag Rising', [T.INDEX_CHART_FLAG_FALLING]: 'Flag Falling' },
  limitsByGrade: [
    { k: 0.8, b: 0.1, back: 0.5 },
    { k: 0.85, b: 0.05, back: 0.382 },
    { k: 0.9, b: 0.03, back: 0.236 },
  ],
  hasFlagShape: areParallel,
})

export const index_chart_triangleFlag_riseFall = createFlagPattern({
  titles: {
    [T.INDEX_CHART_TRIANGLE_FLAG_RISING]: 'Triangle Flag Rising',
    [T.INDEX_CHART_TRIANGLE_FLAG_FALLING]: 'Triangle Flag Falling',
  },
  limitsByGrade: [
    { k: 0.8, b: 0.1, back: 0.5 },
    { k: 0.7, b: 0.05, back: 0.382 },
    { k: 0.6, b: 0.03, back: 0.236 },
  ],
  hasFlagShape: (highSlope, lowSlope, maxSlopeRatio, pauseSwings) =>
    steepnessRatio(highSlope, lowSlope) <= maxSlopeRatio &&
    // If both lines have the same direction, the lows must be steeper. Otherwise, the lines must converge.
    (highSlope * lowSlope > 0 ? Math.abs(lowSlope) > Math.abs(highSlope) : highSlope < 0 && lowSlope > 0) &&
    endsBetweenTrendLines(pauseSwings),
})

indexModules.register([T.INDEX_CHART_FLAG_RISING, T.INDEX_CHART_FLAG_FALLING], index_chart_flag_riseFall)
indexModules.register(
  [T.INDEX_CHART_TRIANGLE_FLAG_RISING, T.INDEX_CHART_TRIANGLE_FLAG_FALLING],
  index_chart_triangleFlag_riseFall,
)
