/**
 * Creates the indicators for triangles and wedges: patterns between two lines that converge, with a breakout at the
 * end. The number of swings varies.
 */
import { webchart_includePricePointsGroup } from '../../shared/regression'
import { type ChartPattern, type ChartPatternMatch, createChartPattern, type SwingRun } from './chartPattern'
import { fitTrendLines, withoutBreakout } from './sides'
import { endIndexOf, runsNewestFirst } from './swingRuns'

interface Options<Limits> extends Pick<ChartPattern<Limits>, 'title' | 'minSwings' | 'maxSwings' | 'quality'> {
  /** Index of the first swing that counts when two matches are compared. Default: 0. */
  readonly firstComparedSwing?: number
  /** Index of the swing at which the two lines begin. Default: 0. */
  readonly firstLineSwing?: number
  /**
   * Whether a run of swings is the pattern. If the pattern has variants, returns the name of the variant instead of
   * true.
   */
  findVariant(run: SwingRun, limits: Limits, type: number): string | boolean
}

/** Creates the indicator module for a chart pattern between two converging lines, such as a wedge. */
export function createConvergingPattern<Limits extends Readonly<Record<string, number>>>(options: Options<Limits>) {
  const { firstComparedSwing = 0, firstLineSwing = 0, findVariant } = options
  const comparedSwings = (run: SwingRun) => withoutBreakout(run.slice(firstComparedSwing))

  /** Whether the compared swings of one match contain those of the other one. */
  const isSamePattern = (matchA: ChartPatternMatch, matchB: ChartPatternMatch) =>
    webchart_includePricePointsGroup(comparedSwings(matchA.points), comparedSwings(matchB.points)) !== 0

  /**
   * Adds the longest new match, which is the first, or replaces the latest stored match if that is the same pattern.
   */
  const merge: ChartPattern<Limits>['merge'] = (storedMatches, [newMatch]) => {
    // Bar indexes count back from the newest bar, so the latest match has the lowest index.
    const [latest] = [...storedMatches].sort((a, b) => endIndexOf(a) - endIndexOf(b))
    if (!latest || !isSamePattern(latest, newMatch)) return { matches: [newMatch, ...storedMatches], isNew: true }
    return { matches: storedMatches.map((match) => (match === latest ? newMatch : match)), isNew: false }
  }

  return createChartPattern<Limits>({
    ...options,
    listRuns: runsNewestFirst,
    matchRun(run, limits, type) {
      const variant = findVariant(run, limits, type)
      if (!variant) return undefined
      // A pattern without variants has no type.
      return { points: run, type: variant === true ? undefined : variant, times: run.length, option: limits }
    },
    comparedSwings,
    merge,
    createFigure: (positions) => fitTrendLines(withoutBreakout(positions.slice(firstLineSwing))),
  })
}
