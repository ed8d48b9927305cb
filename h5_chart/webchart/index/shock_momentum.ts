/** Momentum: the price in per cent of the one some bars earlier. */
import { indexModules } from '../objects/kinds'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { pricesOf } from './averages'
import { indicator } from './indicator'
import { line } from './lines'

const periodOf = (period: number) => (period > 0 ? period : 14)

export const index_shock_momentum = indicator({
  compute(bars, { period, applyTo }: { period: number; applyTo: number }) {
    const prices = pricesOf(bars, applyTo)
    const earlier = prices.slice(periodOf(period))
    return { array: earlier.map((before, k) => (before === 0 ? Number.NaN : (prices[k] * 100) / before)) }
  },
  reach: ({ period }) => periodOf(period) + 1,
  title: ({ period }) => `Momentum(${periodOf(period)})`,
  plots: [line('array', 'line', { join: 'round' })],
})

indexModules.register([T.INDEX_SHOCK_MOMENTUM], index_shock_momentum)
