/** The moving averages: simple, exponential, smoothed and linear weighted, as one line over the bars. */
import { indexModules } from '../objects/kinds'
import { getOptionByValue } from '../vocabulary/indexOptions'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { type AverageSettings, movingAverage, pricesOf } from './shared/averages'
import { indicator } from './shared/indicator'
import { line, shiftSetting } from './shared/lines'

/**
 * One module serves all four kinds of average. `calMode` from the settings picks the method, not
 * the type under which the indicator was created.
 */
export const index_trend_ma = indicator({
  compute: (bars, { period, calMode, applyTo }: AverageSettings, previous) => ({
    array: movingAverage(pricesOf(bars, applyTo), period, calMode, previous?.array),
  }),
  barsPerUpdate: ({ period }) => period,
  // The name comes from the options of the object and the method from `calMode`, which gives for
  // example "MA(10, SMMA)".
  title: ({ period, calMode }, { strandOption }) =>
    `${strandOption.name}(${period}, ${getOptionByValue(calMode, 2)?.alias})`,
  plots: [line('array', 'line', { shift: shiftSetting })],
  hidesMissingValues: true,
  endCountsValues: true,
})

// All four types share this one object, so a change to it affects each of them.
indexModules.register([T.INDEX_TREND_MA, T.INDEX_TREND_EMA, T.INDEX_TREND_SMMA, T.INDEX_TREND_LWMA], index_trend_ma)
