/** Average Directional Index: the strength of a trend (ADX), of its rises (+DI) and of its falls (-DI). */
import { indexModules } from '../objects/kinds'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { nextExponential, recursiveSeries } from './shared/averages'
import { directionalMoves, effectivePeriod, percent } from './shared/directionalMoves'
import { indicator } from './shared/indicator'
import { line } from './shared/lines'

/** Computes an exponential average that starts from 0. With `previousAverage`, returns only the newest average. */
const averageFromZero = (values: readonly number[], period: number, previousAverage?: number): number[] =>
  recursiveSeries(values.length, (k, average = 0) => nextExponential(values[k], average, period), previousAverage)

export const index_trend_adx = indicator({
  compute(bars, settings: { period: number }, previous) {
    const period = effectivePeriod(settings.period)
    const moves = directionalMoves(bars)
    const rises = moves.map(({ up, trueRange }) => percent(up, trueRange))
    const falls = moves.map(({ down, trueRange }) => percent(down, trueRange))

    const pdi = averageFromZero(rises, period, previous?.pdi)
    const ndi = averageFromZero(falls, period, previous?.ndi)
    const strengths = pdi.map((up, k) => percent(Math.abs(up - ndi[k]), up + ndi[k]))
    const adx = averageFromZero(strengths, period, previous?.adx)

    // A live update has computed only the newest values.
    if (previous) return { adx, pdi, ndi }

    // Leaves out the oldest averages, at the end of the lists. They are too low, because they start from 0.
    const valueCount = Math.max(bars.length - period, 0)
    return { adx: adx.slice(0, valueCount), pdi: pdi.slice(0, valueCount), ndi: ndi.slice(0, valueCount) }
  },
  barsPerUpdate: () => 2,
  title: ({ period }) => `ADX(${period})`,
  plots: [line('adx', 'adx'), line('pdi', 'addDl'), line('ndi', 'minusDl')],
  endCountsValues: true,
})

indexModules.register([T.INDEX_TREND_ADX], index_trend_adx)
