/** Momentum: the price in percent of an earlier price. */
import { indexModules } from '../objects/kinds'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { type PriceSettings, periodOr14, pricesOf } from './shared/averages'
import { indicator } from './shared/indicator'
import { line } from './shared/lines'

export const index_shock_momentum = indicator({
  compute(bars, { period, applyTo }: PriceSettings) {
    const prices = pricesOf(bars, applyTo)
    // Bars are newest first, so dropping the first `period` prices puts the earlier price at the
    // same index as the later one. With a period of 14, 60 bars give 46 values. A price of 105
    // after 100 gives 105.
    const earlierPrices = prices.slice(periodOr14(period))
    const array = earlierPrices.map((earlier, k) => (earlier === 0 ? Number.NaN : (prices[k] * 100) / earlier))
    return { array }
  },
  barsPerUpdate: ({ period }) => periodOr14(period) + 1,
  title: ({ period }) => `Momentum(${periodOr14(period)})`,
  plots: [line('array', 'line', { lineJoin: 'round' })],
})

indexModules.register([T.INDEX_SHOCK_MOMENTUM], index_shock_momentum)
