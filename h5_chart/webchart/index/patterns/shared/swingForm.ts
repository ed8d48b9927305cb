/** Creates the indicators for chart patterns with a fixed number of swings: tops, bottoms, and head and shoulders. */
import type { IndexModule } from '../../../objects/kinds'
import { webchart_samePricePointsGroup } from '../../shared/regression'
import type { ZigZagPoint } from '../../shared/zigzag'
import { type ChartPattern, createChartPattern } from './chartPattern'

type LimitValues = Readonly<Record<string, number>>

/** Whether the prices of some swings, oldest first, form a pattern. */
export type PriceTest<Limits> = (prices: readonly number[], limits?: Partial<Limits>) => boolean

interface FixedPattern<Limits> {
  readonly title: string
  /** Identifies the pattern in the stored matches. Not shown to the user. */
  readonly tag: string
  readonly isPattern: PriceTest<Limits>
}

/**
 * Returns all runs of `size` successive swings, or only the newest one with `newestOnly`. Newest run first; the swings
 * in each run are oldest first.
 */
export function runsOf(swings: readonly ZigZagPoint[], size: number, newestOnly: boolean): ZigZagPoint[][] {
  const runCount = Math.max(swings.length - size + 1, 0)
  return Array.from({ length: newestOnly ? Math.min(runCount, 1) : runCount }, (_, k) =>
    swings.slice(k, k + size).reverse(),
  )
}

/** Turns prices upside down, so that the test for a top finds a bottom. */
export const upsideDown = (prices: readonly number[]): number[] => prices.map((price) => -price)

/**
 * Whether the last low is far enough below an earlier one. The minimum distance is a fraction (`minDepthRatio`) of the
 * price difference between the earlier low and `top`, the high next to that low.
 */
export const breaksThrough = (lastLow: number, earlierLow: number, top: number, minDepthRatio = 0.236): boolean =>
  lastLow < earlierLow - (top - earlierLow) * minDepthRatio

/** Creates the indicator module for a chart pattern with a fixed number of swings. */
export function createSwingPattern<Limits extends LimitValues>({
  swingCount,
  limitsByGrade,
  patterns,
  createFigure,
}: {
  readonly swingCount: number
  /** The limits for each quality level. */
  readonly limitsByGrade: readonly Limits[]
  /** The patterns by type code. */
  readonly patterns: Readonly<Record<number, FixedPattern<Limits>>>
  readonly createFigure: ChartPattern['createFigure']
}): IndexModule {
  return createChartPattern({
    title: (type) => patterns[type].title,
    swingCount,
    find(swings, grade, { type }, newestOnly) {
      const { tag, isPattern } = patterns[type]
      const limits = limitsByGrade[grade]
      const pricesOf = (points: readonly ZigZagPoint[]) => points.map(({ value }) => value)
      return runsOf(swings, swingCount, newestOnly)
        .filter((points) => isPattern(pricesOf(points), limits))
        .map((points) => ({ points, type: tag, option: limits }))
    },
    /** Adds the new match. Replaces the newest stored one if only its last swing has moved. */
    merge(storedMatches, [newMatch]) {
      const isStored =
        storedMatches.length > 0 && webchart_samePricePointsGroup(storedMatches[0].points.slice(0, -1), newMatch.points)
      return { matches: [newMatch, ...storedMatches.slice(isStored ? 1 : 0)], isNew: !isStored }
    },
    createFigure,
  })
}
