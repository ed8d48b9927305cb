/** The double and the triple exponential average, which follow the price with less delay than a single one. */
import { indexModules } from '../objects/kinds'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { exponentialAverage, type PriceSettings, pricesOf } from './shared/averages'
import { indicator } from './shared/indicator'
import { line, shiftSetting } from './shared/lines'

/**
 * The result combines two averages, the second of which smooths the first. Both are returned with
 * the line, because a live update continues each from its own stored values.
 */
export const index_trend_dema = indicator({
  compute(bars, { period, applyTo }: PriceSettings, previous) {
    const maArr = exponentialAverage(pricesOf(bars, applyTo), period, previous?.maArr)
    const demaArr = exponentialAverage(maArr, period, previous?.demaArr)
    // With a first average of 105 and a second of 102, the value is 2 * 105 - 102 = 108: the lead
    // of the first over the second is added once more.
    return { array: maArr.map((average, k) => 2 * average - demaArr[k]), maArr, demaArr }
  },
  barsPerUpdate: () => 1,
  title: ({ period }) => `DEMA(${period})`,
  plots: [line('array', 'line', { shift: shiftSetting })],
})

export const index_trend_tema = indicator({
  compute(bars, { period, applyTo }: PriceSettings, previous) {
    const maArr = exponentialAverage(pricesOf(bars, applyTo), period, previous?.maArr)
    const demaArr = exponentialAverage(maArr, period, previous?.demaArr)
    const temaArr = exponentialAverage(demaArr, period, previous?.temaArr)
    // With averages of 105, 102 and 100, the value is 315 - 306 + 100 = 109.
    const array = maArr.map((average, k) => 3 * average - 3 * demaArr[k] + temaArr[k])
    return { array, maArr, demaArr, temaArr }
  },
  barsPerUpdate: () => 1,
  title: ({ period }) => `TEMA(${period})`,
  plots: [line('array', 'line', { shift: shiftSetting })],
})

indexModules.register([T.INDEX_TREND_DEMA], index_trend_dema)
indexModules.register([T.INDEX_TREND_TEMA], index_trend_tema)
