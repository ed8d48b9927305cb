/** The Hull average: a fast average of the difference between two others, which takes their delay out. */
import { indexModules } from '../objects/kinds'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { averages, pricesOf } from './shared/averages'
import { indicator } from './shared/indicator'
import { byShift, isZero, line } from './shared/lines'

interface Settings {
  period: number
  calMode: number
  applyTo: number
}

const rootOf = (period: number) => Math.round(Math.sqrt(period))

export const index_extend_hma = indicator({
  compute(bars, { period, calMode, applyTo }: Settings, previous) {
    const prices = pricesOf(bars, applyTo)
    const wmaHalf = averages(prices, Math.floor(period / 2), calMode, previous?.wmaHalf)
    const wmaFull = averages(prices, period, calMode, previous?.wmaFull)
    const differences = wmaFull.map((full, k) => 2 * wmaHalf[k] - full)
    return { array: averages(differences, rootOf(period), calMode, previous?.array), wmaHalf, wmaFull }
  },
  reach: ({ period }) => period + rootOf(period),
  title: ({ period }) => `HMA(${period})`,
  plots: [line('array', 'line', { shift: byShift, none: isZero })],
})

indexModules.register([T.INDEX_EXTEND_HMA], index_extend_hma)
