/** TRIX: by which fraction a triple exponential average changes from bar to bar. */
import { indexModules } from '../objects/kinds'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { AverageMethod, averages, pricesOf } from './shared/averages'
import { indicator } from './shared/indicator'
import { line } from './shared/lines'

export const index_shock_trix = indicator({
  compute(bars, { period, applyTo }: { period: number; applyTo: number }, previous) {
    const smooth = (values: number[], before?: number) => averages(values, period, AverageMethod.EXPONENTIAL, before)
    const ema = smooth(pricesOf(bars, applyTo), previous?.ema)
    const secondEma = smooth(ema, previous?.secondEma)
    const thirdEma = smooth(secondEma, previous?.thirdEma)
    const older = previous ? [previous.thirdEma] : thirdEma.slice(1)
    const trixList = older.map((before, k) => (before === 0 ? 0 : (thirdEma[k] - before) / before))
    return { trixList, ema, secondEma, thirdEma }
  },
  reach: () => 1,
  title: ({ period }) => `TRIX(${period})`,
  plots: [line('trixList', 'line')],
})

indexModules.register([T.INDEX_SHOCK_TRIX], index_shock_trix)
