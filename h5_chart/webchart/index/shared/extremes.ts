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
  slidingExtremes(values, period, (older, newer) => newer >= older)

export const slidingMin = (values: Numbers, period: number): number[] =>
  slidingExtremes(values, period, (older, newer) => newer <= older)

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
  // Indexes of the values that can still be the extreme of a window, from the oldest and most extreme one, at `first`,
  // to the newest one, at `last`.
  const candidates: number[] = []
  let first = 0
  let last = -1
  for (let k = values.length - 1; k >= 0; k--) {
    const hasLeftWindow = candidates[first] >= k + period
    if (hasLeftWindow) first++

    const value = values[k]
    // NaN replaces all candidates. Nothing surpasses NaN, so it stays until it has left the window.
    if (Number.isNaN(value)) last = first - 1
    while (last >= first && isSurpassed(values[candidates[last]], value)) last--
    last++
    candidates[last] = k
    extremeValues[k] = values[candidates[first]]
  }
  return extremeValues
}
