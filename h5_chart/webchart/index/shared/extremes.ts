/**
 * Finds the highest and the lowest value in each window of a series, in a single pass, however long the window
 * is. Series are newest first, like the bars. Used, for example, for swings and for the position of a price
 * within its recent range.
 */
import type { KLinePoint } from '../../state/records'

type Numbers = readonly number[]
type HighAndLow = Pick<KLinePoint, 'h' | 'l'>

/**
 * Returns a series whose element k is the highest of the `period` values from element k on. At the oldest end, the
 * windows are shorter.
 */
export const slidingMax = (values: Numbers, period: number): number[] =>
  slidingExtremes(values, period, (older, newer) => older <= newer)

export const slidingMin = (values: Numbers, period: number): number[] =>
  slidingExtremes(values, period, (older, newer) => older >= newer)

/** Returns the highest high and the lowest low of each window of `period` bars. */
export function slidingRanges(bars: readonly HighAndLow[], period: number): { highs: number[]; lows: number[] } {
  const highs = bars.map(({ h }) => h)
  const lows = bars.map(({ l }) => l)
  return { highs: slidingMax(highs, period), lows: slidingMin(lows, period) }
}

/**
 * Returns the extreme value of each window, or NaN for a window that contains NaN. The window of element k begins with
 * this element and continues with older ones.
 */
function slidingExtremes(values: Numbers, period: number, isSurpassed: (older: number, newer: number) => boolean) {
  const extremeValues = values.slice()
  // Indexes of the values that can still be the extreme of a window, with the oldest and most extreme one first.
  const candidates: number[] = []
  for (let k = values.length - 1; k >= 0; k--) {
    const hasLeftWindow = candidates.length > 0 && candidates[0] >= k + period
    if (hasLeftWindow) candidates.shift()

    const value = values[k]
    while (candidates.length > 0) {
      const newestCandidate = values[candidates[candidates.length - 1]]
      // NaN replaces all candidates. Nothing surpasses NaN, so it stays until it has left the window.
      const isReplaced = Number.isNaN(value) || isSurpassed(newestCandidate, value)
      if (!isReplaced) break
      candidates.pop()
    }
    candidates.push(k)
    extremeValues[k] = values[candidates[0]]
  }
  return extremeValues
}
