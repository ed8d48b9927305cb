/** Relative Vigor Index: how far bars move from open to close, as a fraction of their ranges, with a signal line. */
import { indexModules } from '../objects/kinds'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { padWithZeros, windowSeries } from './shared/averages'
import { indicator } from './shared/indicator'
import { isWarmingUp, line } from './shared/lines'

/** Returns the sum of four values with the weights 1, 2, 2 and 1. */
const weightedSum = (values: readonly number[], k: number) =>
  values[k] + 2 * values[k + 1] + 2 * values[k + 2] + values[k + 3]

function totalWeightedSum(values: readonly number[], from: number, count: number): number {
  let sum = 0
  for (let i = from; i < from + count; i++) sum += weightedSum(values, i)
  return sum
}

/**
 * Returns the number of bars below which the indicator shows nothing. The newest signal needs only `period` + 6 of
 * them.
 */
const minBarCount = (period: number) => period + 9

export const index_shock_rvi = indicator({
  compute(bars, { period }: { period: number }) {
    if (bars.length < minBarCount(period)) return { rviArray: [], signalArray: [] }
    const moves = bars.map(({ o, c }) => c - o)
    const ranges = bars.map(({ h, l }) => h - l)
    // Each value adds up `period` weighted sums, and each of these sums needs three more bars.
    const vigors = windowSeries(bars.length, period + 3, (k) => {
      const move = totalWeightedSum(moves, k, period)
      const range = totalWeightedSum(ranges, k, period)
      return range === 0 ? move : move / range
    })
    // The weights of four values add up to 6. In the ratio above, they cancel out.
    const signals = windowSeries(vigors.length, 4, (k) => weightedSum(vigors, k) / 6)
    return { rviArray: padWithZeros(vigors, bars.length), signalArray: padWithZeros(signals, bars.length) }
  },
  barsPerUpdate: ({ period }) => minBarCount(period),
  title: ({ period }) => `RVI(${period})`,
  plots: [
    line('rviArray', 'rvi', { skipIf: isWarmingUp, missingIf: isWarmingUp }),
    line('signalArray', 'signal', { skipIf: isWarmingUp, missingIf: isWarmingUp }),
  ],
})

indexModules.register([T.INDEX_SHOCK_RVI], index_shock_rvi)
