/**
 * Flags: a steep move (the pole), a pause between two lines, and a breakout in the direction of the pole. The lines of
 * a flag are parallel, those of a triangle flag have different slopes.
 */
import { indexModules } from '../../objects/kinds'
import type { Point } from '../../state/records'
import { webChart_ToolType as T } from '../../vocabulary/toolTypes'
import { webchart_findIntersection } from '../shared/regression'
import { createChartPattern, type SwingRun } from './shared/chartPattern'
import type { PatternFigure } from './shared/figure'
import {
  areaBetween,
  areParallel,
  breaksOut,
  endsBetweenTrendLines,
  fitLine,
  getUpAndDown,
  isStraight,
  pricesOf,
  sidesOf,
  slopeOf,
  steepnessRatio,
} from './shared/sides'
import { upsideDown } from './shared/swingForm'
import { mergeByTime, runsOldestFirst } from './shared/swingRuns'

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
 * `maxRetracement` in the pause after it. The first swing is the one before the pole, the last one is the breakout.
 */
function hasPole(run: SwingRun, type: number, maxRetracement: number): boolean {
  // A falling flag is a rising one upside down.
  const prices = isRisingFlag(type) ? pricesOf(run) : upsideDown(pricesOf(run))
  const [priceBeforePole, poleStart, poleEnd] = prices
  const poleHeight = poleEnd - poleStart
  // The move before the pole is at most half as high as the pole.
  const isPoleLong = poleEnd > poleStart && priceBeforePole <= poleStart + poleHeight * 0.5
  // The pause begins with the end of the pole, and ends before the breakout.
  return isPoleLong && isRetracementSmall(prices.slice(2, -1), poleHeight, maxRetracement)
}

/**
 * Whether the price stays near the end of the pole during the pause. `prices` are those of the swings from the end of
 * the pole: a high, a low, a high, a low and so on.
 */
function isRetracementSmall(prices: readonly number[], poleHeight: number, maxRetracement: number): boolean {
  const [poleEnd, firstLow, , secondLow] = prices
  const [previousPrice, lastPrice] = prices.slice(-2)
  const endsWithLow = previousPrice > lastPrice
  if (!endsWithLow || poleEnd !== Math.max(...prices)) return false

  // Long pauses have further lows between the second and the last one. Those aren't checked.
  const checkedLows = [firstLow, secondLow, lastPrice]
  return checkedLows.every((low) => Math.abs((low - poleEnd) / poleHeight) <= maxRetracement)
}

/**
 * Returns the shapes of a flag: the pole, and the lines along its highs and lows, from the pole to the breakout. The
 * line through all swings isn't painted, but can be hit. The second position is the start of the pole, the third one is
 * its end and the first swing of the flag.
 */
function createFigure(positions: readonly Point[]): PatternFigure {
  const pole = positions.slice(1, 3)
  const breakout = positions.slice(-2)
  const { firstSide, secondSide } = sidesOf(positions.slice(2, -1))
  const firstStart = webchart_findIntersection(firstSide, pole)
  const firstEnd = webchart_findIntersection(firstSide, breakout)
  const secondStart = webchart_findIntersection(secondSide, pole)
  const secondEnd = webchart_findIntersection(secondSide, breakout)
  // If a side of the flag is parallel to the pole or to the breakout, the two lines never meet, and
  // the flag can't be painted.
  if (!firstStart || !firstEnd || !secondStart || !secondEnd) return { lines: [] }

  // The first side always begins at the later one of the two points on the pole. This isn't always `firstStart`,
  // because the sides may cross each other before they reach the pole.
  const earlierX = Math.min(firstStart.x, secondStart.x)
  const laterX = Math.max(firstStart.x, secondStart.x)
  // Both sides end where the later of them meets the breakout.
  const endX = Math.max(firstEnd.x, secondEnd.x)
  const sides = [fitLine(firstSide, laterX, endX), fitLine(secondSide, earlierX, endX)]
  return { lines: [pole, ...sides], hitLines: [positions, ...sides], paintOnlyArea: areaBetween(sides) }
}

interface FlagDefinition {
  /** The titles by indicator type. */
  readonly titles: Readonly<Record<number, string>>
  readonly quality: readonly Limits[]
  /**
   * Whether the swings between the pole and the breakout (`swings`) have the shape of this flag. The slopes are those
   * of the lines along their highs and lows, and `slopeRatioLimit` is the limit for the ratio of these slopes.
   */
  hasFlagShape(highSlope: number, lowSlope: number, slopeRatioLimit: number, swings: SwingRun): boolean
}

function createFlagPattern({ titles, quality, hasFlagShape }: FlagDefinition) {
  const isFlag = (run: SwingRun, limits: Limits, indicatorType: number) => {
    const { k: slopeRatioLimit, b: maxDistance, back: maxRetracement } = limits
    if (!hasPole(run, indicatorType, maxRetracement) || !breaksOut(run)) return false
    // The run consists of the swing before the pole, the start of the pole, the swings of the flag, and the breakout.
    const flagSwings = run.slice(2, -1)
    const { upArr: highs, downArr: lows } = getUpAndDown(flagSwings)
    const hasShape = hasFlagShape(slopeOf(highs), slopeOf(lows), slopeRatioLimit, flagSwings)
    return hasShape && isStraight(highs, maxDistance) && isStraight(lows, maxDistance)
  }

  return createChartPattern({
    title: (type) => titles[type],
    minSwings: 7,
    maxSwings: 13,
    quality,
    listRuns: runsOldestFirst,
    matchRun(run, limits, indicatorType) {
      if (!isFlag(run, limits, indicatorType)) return undefined
      // Flags and triangle flags are stored with the same names.
      return { points: run, type: isRisingFlag(indicatorType) ? 'triangle-flag-rising' : 'triangle-flag-falling' }
    },
    merge: mergeByTime,
    createFigure,
  })
}

export const index_chart_flag_riseFall = createFlagPattern({
  titles: { [T.INDEX_CHART_FLAG_RISING]: 'Flag Rising ', [T.INDEX_CHART_FLAG_FALLING]: 'Flag Falling ' },
  quality: [
    { k: 0.8, b: 0.1, back: 0.5 },
    { k: 0.85, b: 0.05, back: 0.382 },
    { k: 0.9, b: 0.03, back: 0.236 },
  ],
  hasFlagShape: areParallel,
})

export const index_chart_triangleFlag_riseFall = createFlagPattern({
  titles: {
    [T.INDEX_CHART_TRIANGLE_FLAG_RISING]: 'Triangle Flag Rising ',
    [T.INDEX_CHART_TRIANGLE_FLAG_FALLING]: 'Triangle Flag Falling ',
  },
  quality: [
    { k: 0.8, b: 0.1, back: 0.5 },
    { k: 0.7, b: 0.05, back: 0.382 },
    { k: 0.6, b: 0.03, back: 0.236 },
  ],
  hasFlagShape(highSlope, lowSlope, maxSlopeRatio, flagSwings) {
    const haveSameDirection = highSlope * lowSlope > 0
    // With steeper lows, two rising lines meet. Two falling ones run apart, but count as a triangle, too.
    const areLowsSteeper = Math.abs(lowSlope) > Math.abs(highSlope)
    const fallsAndRises = highSlope < 0 && lowSlope > 0
    const isTriangle = haveSameDirection ? areLowsSteeper : fallsAndRises
    return isTriangle && steepnessRatio(highSlope, lowSlope) <= maxSlopeRatio && endsBetweenTrendLines(flagSwings)
  },
})

indexModules.register([T.INDEX_CHART_FLAG_RISING, T.INDEX_CHART_FLAG_FALLING], index_chart_flag_riseFall)
indexModules.register(
  [T.INDEX_CHART_TRIANGLE_FLAG_RISING, T.INDEX_CHART_TRIANGLE_FLAG_FALLING],
  index_chart_triangleFlag_riseFall,
)
