/** Commodity Channel Index: how far the price lies from its average, in units of its usual distance. */
import { indexModules } from '../objects/kinds'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { periodOr14, pricesOf, SimpleMA } from './averages'
import { indicator } from './indicator'
import { line } from './lines'

function meanDistance(prices: readonly number[], from: number, period: number, average: number): number {
  let sum = 0
  for (let i = from; i < from + period; i++) sum += Math.abs(prices[i] - average)
  return sum / period
}

export const index_shock_cci = indicator({
  compute(bars, { period, applyTo }: { period: number; applyTo: number }) {
    const prices = pricesOf(bars, applyTo)
    const count = periodOr14(period)
    const array = SimpleMA(prices, count).map((average, k) => {
      const unit = 0.015 * meanDistance(prices, k, count, average)
      return unit === 0 ? 0 : (prices[k] - average) / unit
    })
    return { array }
  },
  reach: ({ period }) => periodOr14(period),
  title: ({ period }) => `CCI(${periodOr14(period)})`,
  plots: [line('array', 'line', { join: 'round' })],
  startsWithNone: true,
})

indexModules.register([T.INDEX_SHOCK_CCI], index_shock_cci)
