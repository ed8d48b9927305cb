/** Creates the indicators for chart patterns with a fixed number of swings: tops, bottoms, and head and shoulders. */
import { webchart_samePricePointsGroup } from '../../shared/regression'
import { type ChartPattern, type ChartPatternMatch, createChartPattern, type MergeMatches } from './chartPattern'
import { pricesOf } from './sides'
import { runsNewestFirst } from './swingRuns'

/** Whether the prices of some swings, oldest first, form a pattern. */
export type PriceTest<Limits> = (prices: readonly number[], limits?: Partial<Limits>) => boolean

interface FixedPattern<Limits> {
  readonly title: string
  /** Identifies the pattern in the stored matches. Not shown to the user. */
  readonly tag: string
  readonly isPattern: PriceTest<Limits>
}

/** Turns prices upside down, so that the test for a top finds a bottom. */
export const upsideDown = (prices: readonly number[]): number[] => prices.map((price) => -price)

/**
 * Whether the last low is far enough below an earlier one. The minimum distance is a fraction (`minDepthRatio`) of the
 * price difference between the earlier low and `top`, the high next to that low.
 */
export const breaksThrough = (lastLow: number, earlierLow: number, top: number, minDepthRatio = 0.236): boolean =>
  lastLow < earlierLow - (top - earlierLow) * minDepthRatio

/** Whether two matches have the same prices, except at the last swing, which may still move. */
const differOnlyAtEnd = (matchA: ChartPatternMatch, matchB: ChartPatternMatch): boolean =>
  webchart_samePricePointsGroup(matchA.points.slice(0, -1), matchB.points.slice(0, -1))

/**
 * Adds the new match, or replaces the newest stored one if only its last swing has moved. A live update finds at most
 * one match, because all runs have the same length, and only the newest one is searched.
 */
const merge: MergeMatches = (storedMatches, [newMatch]) => {
  const [newestStored, ...olderStored] = storedMatches
  const isUpdate = newestStored !== undefined && differOnlyAtEnd(newestStored, newMatch)
  return isUpdate
    ? { matches: [newMatch, ...olderStored], isNew: false }
    : { matches: [newMatch, ...storedMatches], isNew: true }
}

/** Creates the indicator module for a chart pattern with a fixed number of swings. */
export function createSwingPattern<Limits extends Readonly<Record<string, number>>>({
  swingCount,
  quality,
  patterns,
  createFigure,
}: Pick<ChartPattern<Limits>, 'quality' | 'createFigure'> & {
  readonly swingCount: number
  /** The patterns by type code. */
  readonly patterns: Readonly<Record<number, FixedPattern<Limits>>>
}) {
  return createChartPattern<Limits>({
    title: (type) => patterns[type].title,
    minSwings: swingCount,
    maxSwings: swingCount,
    quality,
    listRuns: runsNewestFirst,
    matchRun(run, limits, type) {
      const { tag, isPattern } = patterns[type]
      return isPattern(pricesOf(run), limits) ? { points: run, type: tag, option: limits } : undefined
    },
    merge,
    createFigure,
  })
}
