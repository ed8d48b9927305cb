/**
 * Lists the runs of swings that may be a chart pattern, and merges the matches of flags, rectangles and Elliott waves.
 */
import type { ZigZagPoint } from '../../shared/zigzag'
import type { ChartPatternMatch, ListRuns, MergeMatches, SwingRun } from './chartPattern'

/** Returns all runs of `length` successive swings, newest run first. `swings` are newest first. */
function runsOfLength(swings: readonly ZigZagPoint[], length: number): SwingRun[] {
  const runs: SwingRun[] = []
  for (let newest = 0; newest + length <= swings.length; newest++) {
    const run = swings.slice(newest, newest + length)
    runs.push(run.reverse())
  }
  return runs
}

/** Returns the longest runs first. Runs of equal length are sorted newest first. */
export const runsNewestFirst: ListRuns = (swings, { minSwings, maxSwings }, newestOnly) => {
  const runs: SwingRun[] = []
  for (let length = maxSwings; length >= minSwings; length--) {
    const searchedSwings = newestOnly ? swings.slice(0, length) : swings
    runs.push(...runsOfLength(searchedSwings, length))
  }
  return runs
}

/** Returns the longest runs first. Runs of equal length are sorted oldest first. */
export const runsOldestFirst = ((swings, { minSwings, maxSwings }) => {
  const runs: SwingRun[] = []
  for (let length = maxSwings; length >= minSwings; length--) runs.push(...runsOfLength(swings, length).reverse())
  return runs
}) satisfies ListRuns

/** Bar indexes count back from the newest bar, so an earlier swing has a higher index. */
const startIndexOf = ({ points }: ChartPatternMatch): number => points[0].x
export const endIndexOf = ({ points }: ChartPatternMatch): number => points[points.length - 1].x

/** Whether two matches have the same start and number of swings. Their last swings may differ. */
const isSamePattern = (a: ChartPatternMatch, b: ChartPatternMatch): boolean =>
  startIndexOf(a) === startIndexOf(b) && a.points.length === b.points.length

/** Whether the time of one match is within that of another one. */
const isWithin = (inner: ChartPatternMatch, outer: ChartPatternMatch): boolean =>
  startIndexOf(inner) <= startIndexOf(outer) && endIndexOf(inner) >= endIndexOf(outer)

/**
 * Adds the longest match of a live update, which is the first, and removes the stored matches that it covers.
 *
 * If the same pattern is already stored, the new match replaces it, and doesn't count as new. If the new match lies
 * within a longer stored one, it isn't added: it is only the end of that pattern, because live updates search only the
 * newest swings.
 */
export const mergeByTime: MergeMatches = (storedMatches, [newMatch]) => {
  const isStored = storedMatches.some((match) => isSamePattern(match, newMatch))
  const isWithinStored = storedMatches.some((match) => isWithin(newMatch, match))
  if (isWithinStored && !isStored) return { matches: [...storedMatches], isNew: false }

  const remaining = storedMatches.filter((match) => !isSamePattern(match, newMatch) && !isWithin(match, newMatch))
  return { matches: [...remaining, newMatch], isNew: !isStored }
}
