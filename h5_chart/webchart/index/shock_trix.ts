/** TRIX: the change of a triple exponential average from bar to bar, as a fraction. */
import { indexModules } from '../objects/kinds'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { exponentialAverage, type PriceSettings, previousValuesOf, pricesOf } from './shared/averages'
import { indicator } from './shared/indicator'
import { line } from './shared/lines'

/**
 * Three averages are chained: the second smooths the first, the third smooths the second. All
 * three are returned beside the plotted line, because a live update reads them back from
 * `previous` to continue each stage.
 */
export const index_shock_trix = indicator({
  compute(bars, { period, applyTo }: PriceSettings, previous) {
    const ema = exponentialAverage(pricesOf(bars, applyTo), period, previous?.ema)
    const secondEma = exponentialAverage(ema, period, previous?.secondEma)
    const thirdEma = exponentialAverage(secondEma, period, previous?.thirdEma)
    const previousAverages = previousValuesOf(thirdEma, previous?.thirdEma)
    // An average that rises from 100 to 101 gives 0.01. An older average of 0 gives 0 instead of a
    // division by zero.
    const trixList = previousAverages.map((average, k) => (average === 0 ? 0 : (thirdEma[k] - average) / average))
    return { trixList, ema, secondEma, thirdEma }
  },
  barsPerUpdate: () => 1,
  title: ({ period }) => `TRIX(${period})`,
  plots: [line('trixList', 'line')],
})

indexModules.register([T.INDEX_SHOCK_TRIX], index_shock_trix)
