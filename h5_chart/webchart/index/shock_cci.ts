/** Commodity Channel Index: how far the price lies from its average, in units of its usual distance. */
import { indexModules } from '../objects/kinds'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { periodOr14, pricesOf } from './shared/averages'
import { indicator } from './shared/indicator'
import { line } from './shared/lines'

/** How far the price at `from` lies from the mean of its period, in units of 1.5 per cent of the mean distance. */
function distanceAt(prices: readonly number[], from: number, period: number): number {
  // Measured from that price: equal prices then have a mean distance of exactly 0.
  let sum = 0
  for (let i = from; i < from + period; i++) sum += prices[i] - prices[from]
  const mean = sum / period
  let distances = 0
  for (let i = from; i < from + period; i++) distances += Math.abs(prices[i] - prices[from] - mean)
  return distances === 0 ? 0 : -mean / ((0.015 * distances) / period)
}

export const index_shock_cci = indicator({
  compute(bars, { period, applyTo }: { period: number; applyTo: number }) {
    const prices = pricesOf(bars, applyTo)
    const count = periodOr14(period)
    return {
      array: Array.from({ length: Math.max(prices.length - count + 1, 0) }, (_, k) => distanceAt(prices, k, count)),
    }
  },
  reach: ({ period }) => periodOr14(period),
  title: ({ period }) => `CCI(${periodOr14(period)})`,
  plots: [line('array', 'line', { join: 'round' })],
  startsWithNone: true,
})

indexModules.register([T.INDEX_SHOCK_CCI], index_shock_cci)
