/** Relative Strength Index: how much of the recent price movement was upward, from 0 to 100. */
import { indexModules } from '../objects/kinds'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { AverageMethod, movingAverage, pricesOf } from './shared/averages'
import { indicator } from './shared/indicator'
import { isWarmingUp, line } from './shared/lines'

interface Settings {
  period: number
  applyTo: number
}

function strengthIndex(gain: number, loss: number): number {
  if (loss === 0) return gain === 0 ? 50 : 100
  return 100 - 100 / (1 + gain / loss)
}

export const index_shock_rsi = indicator({
  compute(bars, { period, applyTo }: Settings, previous) {
    const prices = pricesOf(bars, applyTo)
    const changes = prices.slice(0, -1).map((price, k) => price - prices[k + 1])
    const smooth = (values: number[], previousAverage?: number) =>
      movingAverage(values, period < 1 ? 14 : period, AverageMethod.SMOOTHED, previousAverage)
    const gains = smooth(
      changes.map((change) => Math.max(change, 0)),
      previous?.gains,
    )
    const losses = smooth(
      changes.map((change) => Math.max(-change, 0)),
      previous?.losses,
    )
    const warmUp = gains.length > 0 ? bars.slice(gains.length).map(() => 0) : []
    return { rsiList: [...gains.map((gain, k) => strengthIndex(gain, losses[k])), ...warmUp], gains, losses }
  },
  barsPerUpdate: () => 2,
  title: ({ period }) => `RSI(${period})`,
  plots: [line('rsiList', 'line', { lineJoin: 'round', skipIf: isWarmingUp, missingIf: isWarmingUp })],
})

indexModules.register([T.INDEX_SHOCK_RSI], index_shock_rsi)
