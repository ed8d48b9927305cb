/**
 * Creates the indicators for triangles and wedges: patterns between two lines that converge, with a breakout at the
 * end. The number of swings varies.
 */
import type { IndexModule } from '../../../objects/kinds'
import { webchart_includePricePointsGroup } from '../../shared/regression'
import type { ZigZagPoint } from '../../shared/zigzag'
import { type ChartPatternMatch, createChartPattern } from './chartPattern'
import { fitTrendLines } from './sides'
import { runsOf } from './swingForm'
import { findDistinctPatterns, sizesDescending } from './swingRuns'

type Swings = readonly ZigZagPoint[]

const latestMatch = (matches: readonly ChartPatternMatch[]): ChartPatternMatch | undefined => {
  const endIndexOf = ({ points }: ChartPatternMatch) => points[points.length - 1].x
  return matches.reduce<ChartPatternMatch | undefined>(
    (latest, match) => (latest && endIndexOf(latest) <= endIndexOf(match) ? latest : match),
    undefined,
  )
}

/** Creates the indicator module for a chart pattern between two converging lines, such as a wedge. */
export function createConvergingPattern<Limits extends Readonly<Record<string, number>>>({
  title,
  maxSwings,
  minSwings,
  limitsByGrade,
  leadingSwingCount = 0,
  findVariant,
}: {
  title(type: number): string
  readonly maxSwings: number
  readonly minSwings: number
  readonly limitsByGrade: readonly Limits[]
  /** Number of swings before the two lines begin. */
  readonly leadingSwingCount?: 0 | 2
  /**
   * Whether the given swings, oldest first, are the pattern. May return the name of the pattern's
   * variant instead of true.
   */
  findVariant(points: Swings, limits: Limits, type: number): string | boolean
}): IndexModule {
  // Returns the swings by which two matches are compared: those along the pattern's lines, and the last swing before
  // them if the pattern has one. The breakout isn't compared.
  const comparedSwingsOf = (points: Swings) => points.slice(leadingSwingCount && leadingSwingCount - 1, -1)

  return createChartPattern({
    title: (type) => `${title(type)} `,
    swingCount: maxSwings,
    find(swings, grade, { type }, newestOnly) {
      const limits = limitsByGrade[grade]
      const runs = sizesDescending(maxSwings, minSwings).flatMap((size) => runsOf(swings, size, newestOnly))
      const toMatch = (points: Swings): ChartPatternMatch | undefined => {
        const variant = findVariant(points, limits, type)
        if (!variant) return undefined
        return { points, times: points.length, option: limits, ...(typeof variant === 'string' && { type: variant }) }
      }
      return findDistinctPatterns(runs, toMatch, comparedSwingsOf)
    },
    /**
     * Adds the new match, or replaces the latest stored match if that is the same pattern. Two matches are the same
     * pattern if the compared swings of one of them contain those of the other (see `comparedSwingsOf`).
     */
    merge(storedMatches, [newMatch]) {
      const latest = latestMatch(storedMatches)
      const isStored =
        latest &&
        webchart_includePricePointsGroup(comparedSwingsOf(latest.points), comparedSwingsOf(newMatch.points)) > 0
      return isStored
        ? { matches: storedMatches.map((match) => (match === latest ? newMatch : match)), isNew: false }
        : { matches: [newMatch, ...storedMatches], isNew: true }
    },
    createFigure(positions) {
      const { lines, corners } = fitTrendLines(positions.slice(leadingSwingCount, -1))
      return { lines, area: corners }
    },
  })
}
