/** The double and the triple exponential average: averages that make up for their own delay. */
import { indexModules } from '../objects/kinds'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { AverageMethod, averages, pricesOf } from './shared/averages'
import { indicator } from './shared/indicator'
import { byShift, line } from './shared/lines'

interface Settings {
  period: number
  applyTo: number
}

const smooth = (values: readonly number[], period: number, before?: number) =>
  averages(values, period, AverageMethod.EXPONENTIAL, before)

export const index_trend_dema = indicator({
  compute(bars, { period, applyTo }: Settings, previous) {
    const maArr = smooth(pricesOf(bars, applyTo), period, previous?.maArr)
    const demaArr = smooth(maArr, period, previous?.demaArr)
    return { array: maArr.map((first, k) => 2 * first - demaArr[k]), maArr, demaArr }
  },
  reach: () => 1,
  title: ({ period }) => `DEMA(${period})`,
  plots: [line('array', 'line', { shift: byShift })],
})

export const index_trend_tema = indicator({
  compute(bars, { period, applyTo }: Settings, previous) {
    const maArr = smooth(pricesOf(bars, applyTo), period, previous?.maArr)
    const demaArr = smooth(maArr, period, previous?.demaArr)
    const temaArr = smooth(demaArr, period, previous?.temaArr)
    return { array: maArr.map((first, k) => 3 * first - 3 * demaArr[k] + temaArr[k]), maArr, demaArr, temaArr }
  },
  reach: () => 1,
  title: ({ period }) => `TEMA(${period})`,
  plots: [line('array', 'line', { shift: byShift })],
})

indexModules.register([T.INDEX_TREND_DEMA], index_trend_dema)
indexModules.register([T.INDEX_TREND_TEMA], index_trend_tema)
