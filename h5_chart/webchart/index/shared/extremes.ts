/**
 * The highest and the lowest value of a sliding window, in one pass whatever the period. Series are newest first, as the
 * bars are; indicators that look for swings, channels or the place of a price in its range read them.
 */
import type { KLinePoint } from '../../state/records'

type Numbers = readonly number[]

/** Element k is the highest of elements k to k + period - 1; at the oldest end, of those that there are. */
export const highest = (values: Numbers, period: number): number[] =>
  extremes(values, period, (older, newer) => older <= newer)

export const lowest = (values: Numbers, period: number): number[] =>
  extremes(values, period, (older, newer) => older >= newer)

/** The highest highs and the lowest lows of the bars of each window. */
export const rangesOf = (bars: readonly KLinePoint[], period: number): { highs: number[]; lows: number[] } => ({
  highs: highest(
    bars.map(({ h }) => h),
    period,
  ),
  lows: lowest(
    bars.map(({ l }) => l),
    period,
  ),
})

/** A window with a value that is no number has no extreme. */
function extremes(values: Numbers, period: number, isOutdone: (older: number, newer: number) => boolean): number[] {
  const result = values.slice()
  // Where the extremes of this window and of newer ones can lie: the older, the more extreme. Those before `first` are past.
  const candidates: number[] = []
  let first = 0
  for (let k = values.length - 1; k >= 0; k--) {
    if (candidates[first] >= k + period) first++
    const value = values[k]
    while (
      candidates.length > first &&
      (Number.isNaN(value) || isOutdone(values[candidates[candidates.length - 1]], value))
    ) {
      candidates.pop()
    }
    candidates.push(k)
    result[k] = values[candidates[first]]
  }
  return result
}
