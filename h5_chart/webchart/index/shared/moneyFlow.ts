/** Estimates how much volume flows into a symbol and out of it, from where each bar closes within its range. */
import type { KLinePoint } from '../../state/records'
import { recursiveSeries } from './averages'

function moneyFlow({ h, l, c, v }: KLinePoint): number {
  if (h === l) return 0
  const aboveLow = c - l
  const belowHigh = h - c
  // From `-v` for a close at the low to `v` for a close at the high.
  return ((aboveLow - belowHigh) / (h - l)) * v
}

/**
 * Computes Accumulation/Distribution: for each bar, the sum of the money flows of all bars up to it. For live updates,
 * pass the sum up to the bar before the newest one as `sumBeforeNewest`. Then the oldest bars aren't needed.
 */
export function accumulationDistribution(bars: readonly KLinePoint[], sumBeforeNewest?: number): number[] {
  const flows = bars.map(moneyFlow)
  if (sumBeforeNewest === undefined) {
    return recursiveSeries(bars.length, (k, previousSum = 0) => flows[k] + previousSum)
  }

  // From the newest bar back: each older sum is the next newer one without the flow of that newer bar.
  const sums = [sumBeforeNewest + flows[0]]
  for (let k = 1; k < bars.length; k++) sums.push(sums[k - 1] - flows[k - 1])
  return sums
}
