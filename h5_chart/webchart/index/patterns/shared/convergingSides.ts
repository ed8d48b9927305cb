/**
 * Creates the indicators for triangles and wedges: patterns between two lines that converge, with a breakout at the
 * end. The number of swings varies.
 */
import { webchart_includePricePointsGroup } from '../../shared/regression'
import { type ChartPattern, type ChartPatternMatch, createChartPattern, type SwingRun } from './chartPattern'
import { fitTrendLines } from './sides'
import { runsNewestFirst } from './swingRuns'

/** Returns the match that ends with the newest bar. Bar indexes count back from the newest bar. */
function findLatest(matches: readonly ChartPatternMatch[]): ChartPatternMatch | undefined {
  const endIndexOf = ({ points }: ChartPatternMatch) => points[points.length - 1].x
  let latest = matches[0]
  for (const match of matches) {
    if (endIndexOf(match) < endIndexOf(latest)) latest = match
  }
  return latest
}

/** Creates the indicator module for a chart pattern between two converging lines, such as a wedge. */
export function createConvergingPattern<Limits extends Readonly<Record<string, number>>>({
  leadingSwingCount = 0,
  findVariant,
  ...pattern
}: Pick<ChartPattern<Limits>, 'title' | 'minSwings' | 'maxSwings' | 'quality'> & {
  /** Number of swings before the two lines begin. */
  readonly leadingSwingCount?: 0 | 2
  /** Whether a run of swings is the pattern. May return the name of the pattern's variant instead of true. */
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
      const match = { points: run, times: run.length, option: limits }
      return typeof variant === 'string' ? { ...match, type: variant } : match
    },
    comparedSwings,
    /**
     * Adds the new match, or replaces the latest stored match if that is the same pattern. Two matches are the same
     * pattern if the compared swings of one of them contain those of the other.
     */
    merge(storedMatches, [newMatch]) {
      const latest = findLatest(storedMatches)
      const isStored =
        latest && webchart_includePricePointsGroup(comparedSwings(latest.points), comparedSwings(newMatch.points)) > 0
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
