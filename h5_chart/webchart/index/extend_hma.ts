/** Hull Moving Average: an average of the difference between a fast and a slow average, with less delay than either. */
import { indexModules } from '../objects/kinds'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { type AverageSettings, movingAverage, pricesOf } from './shared/averages'
import { indicator } from './shared/indicator'
import { isZero, line, shiftSetting } from './shared/lines'

/**
 * A period of 20 has a root of 4.47, so the last average runs over 4 values.
 */
const roundedRoot = (period: number) => Math.round(Math.sqrt(period))

export const index_extend_hma = indicator({
  compute(bars, { period, calMode, applyTo }: AverageSettings, previous) {
    const prices = pricesOf(bars, applyTo)
    const wmaHalf = movingAverage(prices, Math.floor(period / 2), calMode, previous?.wmaHalf)
    const wmaFull = movingAverage(prices, period, calMode, previous?.wmaFull)
    // With 105 for the half period and 102 for the full one, this gives 108: the lead of the fast
    // average is added once more.
    const differences = wmaFull.map((full, k) => 2 * wmaHalf[k] - full)
    // Both inner averages are kept, though only `array` is plotted, because the next update
    // continues from them through `previous`.
    return { array: movingAverage(differences, roundedRoot(period), calMode, previous?.array), wmaHalf, wmaFull }
  },
  barsPerUpdate: ({ period }) => period + roundedRoot(period),
  title: ({ period }) => `HMA(${period})`,
  plots: [line('array', 'line', { shift: shiftSetting, missingIf: isZero })],
})

indexModules.register([T.INDEX_EXTEND_HMA], index_extend_hma)
