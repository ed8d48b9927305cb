/** Bollinger Bands, and the standard deviation as an indicator of its own. */
import { getValueFromIndexObjByString } from '../objects/indicatorOptions'
import { indexModules } from '../objects/kinds'
import { getOptionByValue } from '../vocabulary/indexOptions'
import { page } from '../vocabulary/page'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { AverageMethod, type AverageSettings, movingAverage, pricesOf, StdDev_Func } from './shared/averages'
import { indicator } from './shared/indicator'
import { line, shiftSetting } from './shared/lines'

interface Settings {
  period: number
  /** Distance of the bands from the average, in standard deviations. */
  deviation: number
  calMode?: number
  applyTo: number
}

export const index_trend_bollinger = indicator({
  compute(bars, { period, deviation, calMode = AverageMethod.SIMPLE, applyTo }: Settings, previous) {
    const prices = pricesOf(bars, applyTo)
    const middleLine = movingAverage(prices, period, calMode, previous?.ml)
    const standardDeviations = StdDev_Func(prices, middleLine, period)
    return {
      ml: middleLine,
      tl: middleLine.map((middle, k) => middle + deviation * standardDeviations[k]),
      bl: middleLine.map((middle, k) => middle - deviation * standardDeviations[k]),
    }
  },
  barsPerUpdate: ({ period }) => period,
  initialTitle: ({ period }) => `Bollinger(${period})`,
  // Shows the period as it is stored, even if it is too low to compute with.
  title: (_, obj) => `Bollinger(${getValueFromIndexObjByString(obj).period})`,
  plots: [
    line('tl', 'upper', { shift: shiftSetting }),
    line('ml', 'middle', { shift: shiftSetting }),
    line('bl', 'lower', { shift: shiftSetting }),
  ],
  endCountsValues: true,
  isHidden: (obj) => Boolean(page.webchart_hide_index_callback?.(obj)),
})

export const index_trend_stdDev = indicator({
  compute(bars, { period, calMode, applyTo }: AverageSettings, previous) {
    const prices = pricesOf(bars, applyTo)
    const maArray = movingAverage(prices, period, calMode, previous?.maArray)
    // All lists are newest first. The oldest bars have too few prices before them for a standard deviation, but an
    // exponential average has values there, too.
    const deviationCount = Math.max(prices.length - period + 1, 0)
    return { array: StdDev_Func(prices, maArray.slice(0, deviationCount), period), maArray }
  },
  barsPerUpdate: ({ period }) => period,
  title: ({ period, calMode }) => `StdDev(${period}, ${getOptionByValue(calMode, 2)?.alias})`,
  plots: [line('array', 'line', { shift: shiftSetting })],
})

indexModules.register([T.INDEX_TREND_BOLLINGER], index_trend_bollinger)
indexModules.register([T.INDEX_TREND_STDDEV], index_trend_stdDev)
