/**
 * Creates the indicators for triangles and wedges: patterns between two lines that converge, with a breakout at the
 * end. The number of swings varies.
 */
import { webchart_includePricePointsGroup } from '../../shared/regression'
import { type ChartPattern, createChartPattern, type SwingRun } from './chartPattern'
import { fitTrendLines } from './sides'
import { endIndexOf, runsNewestFirst } from './swingRuns'

/** Creates the indicator module for a chart pattern between two converging lines, such as a wedge. */
export function createConvergingPattern<Limits extends Readonly<Record<string, number>>>({
  leadingSwingCount = 0,
  findVariant,
  ...pattern
}: Pick<ChartPattern<Limits>, 'title' | 'minSwings' | 'maxSwings' | 'quality'> & {
  /** Number of swings before the two lines begin. */
  readonly leadingSwingCount?: 0 | 2
  /**
   * Whether a run of swings is the pattern. If the pattern has variants, returns the name of the variant instead of
   * true.
   */
  findVariant(run: SwingRun, limits: Limits, type: number): string | boolean
}) {
  /**
   * Returns the swings along the pattern's lines, and the last swing before them if the pattern has one. Leaves out the
   * breakout.
   */
  const comparedSwings = (run: SwingRun) => run.slice(Math.max(leadingSwingCount - 1, 0), -1)

  return createChartPattern<Limits>({
    ...pattern,
    listRuns: runsNewestFirst,
    matchRun(run, limits, type) {
      const variant = findVariant(run, limits, type)
      if (!variant) return undefined
      const variantName = variant === true ? undefined : variant
      return { points: run, type: variantName, times: run.length, option: limits }
    },
    comparedSwings,
    /**
     * Adds the longest new match, which is the first, or replaces the latest stored match if that is the same pattern.
     * Two matches are the same pattern if the compared swings of one of them contain those of the other.
     */
    merge(storedMatches, [newMatch]) {
      // Bar indexes count back from the newest bar, so the latest match has the lowest index.
      const [latest] = [...storedMatches].sort((a, b) => endIndexOf(a) - endIndexOf(b))
      const isStored =
        latest && webchart_includePricePointsGroup(comparedSwings(latest.points), comparedSwings(newMatch.points)) > 0
      return isStored
        ? { matches: storedMatches.map((match) => (match === latest ? newMatch : match)), isNew: false }
        : { matches: [newMatch, ...storedMatches], isNew: true }
    },
    createFigure: (positions) => fitTrendLines(positions.slice(leadingSwingCount, -1)),
  })
}
