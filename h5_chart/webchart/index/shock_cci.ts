/** Commodity Channel Index: the distance of the price from its average, compared with the usual distance. */
import { indexModules } from '../objects/kinds'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { type PriceSettings, periodOr14, pricesOf, windowSeries } from './shared/averages'
import { indicator } from './shared/indicator'
import { line } from './shared/lines'

/**
 * Returns the distance of the price at index `from` from the mean of its period, divided by 1.5
 * percent of the mean distance.
 */
function cciAt(prices: readonly number[], from: number, period: number): number {
  // Uses differences from the price at `from` instead of prices. Otherwise, rounding could give equal prices a small
  // distance from their mean.
  let differenceSum = 0
  for (let i = from; i < from + period; i++) differenceSum += prices[i] - prices[from]
  const meanDifference = differenceSum / period
  let distanceSum = 0
  for (let i = from; i < from + period; i++) distanceSum += Math.abs(prices[i] - prices[from] - meanDifference)
  if (distanceSum === 0) return 0
  // Negated: if the mean is above the price at `from`, this price is below the mean.
  return -meanDifference / ((0.015 * distanceSum) / period)
}

export const index_shock_cci = indicator({
  compute(bars, { period, applyTo }: PriceSettings) {
    const prices = pricesOf(bars, applyTo)
    const barCount = periodOr14(period)
    return { array: windowSeries(prices.length, barCount, (k) => cciAt(prices, k, barCount)) }
  },
  barsPerUpdate: ({ period }) => periodOr14(period),
  title: ({ period }) => `CCI(${periodOr14(period)})`,
  plots: [line('array', 'line', { lineJoin: 'round' })],
  startsWithNA: true,
})

indexModules.register([T.INDEX_SHOCK_CCI], index_shock_cci)
