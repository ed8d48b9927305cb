/** TRIX: the change of a triple exponential average from bar to bar, as a fraction. */
import { indexModules } from '../objects/kinds'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { AverageMethod, movingAverage, pricesOf } from './shared/averages'
import { indicator } from './shared/indicator'
import { line } from './shared/lines'

export const index_shock_trix = indicator({
  compute(bars, { period, applyTo }: { period: number; applyTo: number }, previous) {
    const smooth = (values: number[], previousAverage?: number) =>
      movingAverage(values, period, AverageMethod.EXPONENTIAL, previousAverage)
    const ema = smooth(pricesOf(bars, applyTo), previous?.ema)
    const secondEma = smooth(ema, previous?.secondEma)
    const thirdEma = smooth(secondEma, previous?.thirdEma)
    const previousAverages = previous ? [previous.thirdEma] : thirdEma.slice(1)
    const trixList = previousAverages.map((average, k) => (average === 0 ? 0 : (thirdEma[k] - average) / average))
    return { trixList, ema, secondEma, thirdEma }
  },
  barsPerUpdate: () => 1,
  title: ({ period }) => `TRIX(${period})`,
  plots: [line('trixList', 'line')],
})

indexModules.register([T.INDEX_SHOCK_TRIX], index_shock_trix)
