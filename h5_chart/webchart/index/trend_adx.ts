/** Average Directional Index: the strength of a trend (ADX), of its rises (+DI) and of its falls (-DI). */
import { indexModules } from '../objects/kinds'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { recursiveSeries } from './shared/averages'
import { directionalMoves, effectivePeriod, percent } from './shared/directionalMoves'
import { indicator } from './shared/indicator'
import { line } from './shared/lines'

export const index_trend_adx = indicator({
  compute(bars, settings: { period: number }, previous) {
    const period = effectivePeriod(settings.period)
    const moves = directionalMoves(bars)
    const factor = 2 / (period + 1)
    /** Computes an exponential average that starts from 0. */
    const smooth = (valueAt: (k: number) => number, previousAverage?: number) =>
      recursiveSeries(moves.length, (k, average = 0) => valueAt(k) * factor + average * (1 - factor), previousAverage)

    const pdi = smooth((k) => percent(moves[k].up, moves[k].trueRange), previous?.pdi)
    const ndi = smooth((k) => percent(moves[k].down, moves[k].trueRange), previous?.ndi)
    const adx = smooth((k) => percent(Math.abs(pdi[k] - ndi[k]), pdi[k] + ndi[k]), previous?.adx)
    const resultCount = previous ? 1 : Math.max(bars.length - period, 0)
    return { adx: adx.slice(0, resultCount), pdi: pdi.slice(0, resultCount), ndi: ndi.slice(0, resultCount) }
  },
  barsPerUpdate: () => 2,
  title: ({ period }) => `ADX(${period})`,
  plots: [line('adx', 'adx'), line('pdi', 'addDl'), line('ndi', 'minusDl')],
  endCountsValues: true,
})

indexModules.register([T.INDEX_TREND_ADX], index_trend_adx)
