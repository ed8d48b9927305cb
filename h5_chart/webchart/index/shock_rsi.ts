/** Relative Strength Index: how much of the recent price movement was upward, from 0 to 100. */
import { indexModules } from '../objects/kinds'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { AverageMethod, movingAverage, type PriceSettings, padWithZeros, pricesOf } from './shared/averages'
import { indicator } from './shared/indicator'
import { isWarmingUp, line } from './shared/lines'

/**
 * Without losses the ratio can't be computed, so a price that only rose gives 100 and one that
 * stood still gives 50. A gain of 3 and a loss of 1 give 100 - 100 / 4 = 75.
 */
function strengthIndex(gain: number, loss: number): number {
  if (loss === 0) return gain === 0 ? 50 : 100
  return 100 - 100 / (1 + gain / loss)
}

export const index_shock_rsi = indicator({
  compute(bars, { period, applyTo }: PriceSettings, previous) {
    const prices = pricesOf(bars, applyTo)
    // Each price minus the one before it in time, so there is one change fewer than bars.
    const changes = prices.slice(0, -1).map((price, k) => price - prices[k + 1])
    const rises = changes.map((change) => Math.max(change, 0))
    const falls = changes.map((change) => Math.max(-change, 0))

    const averagePeriod = period < 1 ? 14 : period
    const gains = movingAverage(rises, averagePeriod, AverageMethod.SMOOTHED, previous?.gains)
    const losses = movingAverage(falls, averagePeriod, AverageMethod.SMOOTHED, previous?.losses)
    const strengths = gains.map((gain, k) => strengthIndex(gain, losses[k]))
    // The line skips these zeros, see `isWarmingUp`.
    const rsiList = strengths.length > 0 ? padWithZeros(strengths, bars.length) : []
    // The smoothed averages are returned so that the next update can continue them.
    return { rsiList, gains, losses }
  },
  // Two bars give the one change that an update adds to the averages.
  barsPerUpdate: () => 2,
  title: ({ period }) => `RSI(${period})`,
  plots: [line('rsiList', 'line', { lineJoin: 'round', skipIf: isWarmingUp, missingIf: isWarmingUp })],
})

indexModules.register([T.INDEX_SHOCK_RSI], index_shock_rsi)
