/**
 * Decides which runs of successive swings are tested, and which matches are stored, for chart patterns with a
 * varying number of swings.
 */
import type { ZigZagPoint } from '../../shared/zigzag'
import type { ChartPattern, ChartPatternMatch } from './chartPattern'
import { runsOf } from './swingForm'

/** Successive swings, oldest first. */
type SwingRun = readonly ZigZagPoint[]

export const sizesDescending = (max: number, min: number): number[] =>
  Array.from({ length: max - min + 1 }, (_, k) => max - k)

/**
 * Returns all runs of successive swings with `minLength` to `maxLength` swings, longest first. Runs of equal length
 * are sorted oldest first.
 */
export const runsByLength = (swings: readonly ZigZagPoint[], maxLength: number, minLength: number): SwingRun[] =>
  sizesDescending(maxLength, minLength).flatMap((size) => runsOf(swings, size, false).reverse())

/**
 * Checks which runs of swings are patterns, and returns the matches. Leaves out a match if its swings are within those
 * of an earlier match, because both are parts of the same pattern. `comparedSwingsOf` returns the swings of a run that
 * are compared, by default all.
 */
export function findDistinctPatterns(
  runs: readonly SwingRun[],
  matchRun: (run: SwingRun) => ChartPatternMatch | undefined,
  comparedSwingsOf = (run: SwingRun): SwingRun => run,
): ChartPatternMatch[] {
  const keptSwings: SwingRun[] = []
  return runs.flatMap((run) => {
    const match = matchRun(run)
    const swings = comparedSwingsOf(run)
    const [first, last] = [swings[0], swings[swings.length - 1]]
    if (!match || keptSwings.some((kept) => kept.includes(first) && kept.includes(last))) return []
    keptSwings.push(swings)
    return match
  })
}

const spanOf = ({ points }: ChartPatternMatch) => ({ firstIndex: points[0].x, lastIndex: points[points.length - 1].x })

const isWithin = (inner: ChartPatternMatch, outer: ChartPatternMatch): boolean =>
  spanOf(inner).firstIndex <= spanOf(outer).firstIndex && spanOf(inner).lastIndex >= spanOf(outer).lastIndex

/**
 * Adds the match of a live update, and removes the stored matches that it covers.
 *
 * If a stored match has the same start and number of swings, the new match replaces it, and doesn't count as new. If
 * the new match lies within a longer stored one, it isn't added: it is only the end of that pattern, because live
 * updates search only the newest swings.
 */
export const mergeByTime: ChartPattern['merge'] = (storedMatches, [newMatch]) => {
  const isSamePattern = ({ points }: ChartPatternMatch) =>
    points[0].x === newMatch.points[0].x && points.length === newMatch.points.length
  const isStored = storedMatches.some(isSamePattern)
  if (!isStored && storedMatches.some((match) => isWithin(newMatch, match)))
    return { matches: [...storedMatches], isNew: false }
  return {
    matches: [...storedMatches.filter((match) => !isSamePattern(match) && !isWithin(match, newMatch)), newMatch],
    isNew: !isStored,
  }
}
