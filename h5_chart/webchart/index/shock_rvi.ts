/** Relative Vigor Index: how much of their ranges the bars have gone from open to close, and a signal line. */
import { indexModules } from '../objects/kinds'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { indicator } from './shared/indicator'
import { isWarmingUp, line } from './shared/lines'

/** Four bars in the weights 1, 2, 2, 1. */
const weighted = (values: readonly number[], k: number) =>
  values[k] + 2 * values[k + 1] + 2 * values[k + 2] + values[k + 3]

function sumOf(values: readonly number[], from: number, count: number): number {
  let sum = 0
  for (let i = from; i < from + count; i++) sum += weighted(values, i)
  return sum
}

/** The oldest bars have no value yet, and hold 0. */
const filled = (values: readonly number[], length: number) => [...values, ...Array.from({ length }, () => 0)]

/** Fewer bars than the period and these give nothing. */
const spare = 9

export const index_shock_rvi = indicator({
  compute(bars, { period }: { period: number }) {
    if (bars.length < period + spare) return { rviArray: [], signalArray: [] }
    const ways = bars.map(({ o, c }) => c - o)
    const ranges = bars.map(({ h, l }) => h - l)
    const strengths = Array.from({ length: bars.length - period - 2 }, (_, k) => {
      const range = sumOf(ranges, k, period)
      const way = sumOf(ways, k, period)
      return range === 0 ? way : way / range
    })
    const signals = Array.from({ length: strengths.length - 3 }, (_, k) => weighted(strengths, k) / 6)
    return { rviArray: filled(strengths, period + 2), signalArray: filled(signals, period + 5) }
  },
  reach: ({ period }) => period + spare,
  title: ({ period }) => `RVI(${period})`,
  plots: [
    line('rviArray', 'rvi', { gaps: isWarmingUp, none: isWarmingUp }),
    line('signalArray', 'signal', { gaps: isWarmingUp, none: isWarmingUp }),
  ],
})

indexModules.register([T.INDEX_SHOCK_RVI], index_shock_rvi)
