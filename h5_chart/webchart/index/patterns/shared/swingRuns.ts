/** Lists the runs of successive swings that may be a chart pattern. */
import type { ZigZagPoint } from '../../shared/zigzag'
import type { SwingRun } from './chartPattern'

/** Returns all runs of `length` successive swings, newest run first. `swings` are newest first. */
function runsOfLength(swings: readonly ZigZagPoint[], length: number): SwingRun[] {
  const runs: SwingRun[] = []
  for (let newest = 0; newest + length <= swings.length; newest++) {
    const run = swings.slice(newest, newest + length)
    runs.push(run.reverse())
  }
  return runs
}

/**
 * Returns all runs with `minLength` to `maxLength` swings, or only those that end with the newest swing. The longest
 * runs come first. Runs of equal length are sorted newest first.
 */
export function runsNewestFirst(
  swings: readonly ZigZagPoint[],
  maxLength: number,
  minLength: number,
  newestOnly: boolean,
): SwingRun[] {
  const runs: SwingRun[] = []
  for (let length = maxLength; length >= minLength; length--) {
    const searchedSwings = newestOnly ? swings.slice(0, length) : swings
    runs.push(...runsOfLength(searchedSwings, length))
  }
  return runs
}

/**
 * Returns all runs with `minLength` to `maxLength` swings. The longest runs come first. Runs of equal length are sorted
 * oldest first.
 */
export function runsOldestFirst(swings: readonly ZigZagPoint[], maxLength: number, minLength: number): SwingRun[] {
  const runs: SwingRun[] = []
  for (let length = maxLength; length >= minLength; length--) runs.push(...runsOfLength(swings, length).reverse())
  return runs
}
