/** Estimates how much volume flows into a symbol and out of it, from where each bar closes within its range. */
import type { KLinePoint } from '../../state/records'

const moneyFlow = ({ h, l, c, v }: KLinePoint): number => (h === l ? 0 : ((c - l - (h - c)) / (h - l)) * v)

/**
 * Computes Accumulation/Distribution: for each bar, the sum of the money flows of all bars up to it. For live updates,
 * pass the sum up to the bar before the newest one as `sumBeforeNewest`. Then the oldest bars aren't needed.
 */
export function accumulationDistribution(bars: readonly KLinePoint[], sumBeforeNewest?: number): number[] {
  const flows = bars.map(moneyFlow)
  const sums = new Array<number>(bars.length)
  if (sumBeforeNewest === undefined) {
    for (let k = bars.length - 1; k >= 0; k--) sums[k] = flows[k] + (sums[k + 1] ?? 0)
  } else {
    sums[0] = sumBeforeNewest + flows[0]
    for (let k = 1; k < bars.length; k++) sums[k] = sums[k - 1] - flows[k - 1]
  }
  return sums
}
