/** The moving averages: simple, exponential, smoothed and linear weighted, as one line over the bars. */
import { indexModules } from '../objects/kinds'
import { getOptionByValue } from '../vocabulary/indexOptions'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { averages, pricesOf } from './shared/averages'
import { indicator } from './shared/indicator'
import { byShift, line } from './shared/lines'

interface Settings {
  period: number
  calMode: number
  applyTo: number
}

export const index_trend_ma = indicator({
  compute: (bars, { period, calMode, applyTo }: Settings, previous) => ({
    array: averages(pricesOf(bars, applyTo), period, calMode, previous?.array),
  }),
  reach: ({ period }) => period,
  title: ({ period, calMode }, { strandOption }) =>
    `${strandOption.name}(${period}, ${getOptionByValue(calMode, 2)?.alias})`,
  plots: [line('array', 'line', { shift: byShift })],
  titleAlone: true,
  endsWithValues: true,
})

indexModules.register([T.INDEX_TREND_MA, T.INDEX_TREND_EMA, T.INDEX_TREND_SMMA, T.INDEX_TREND_LWMA], index_trend_ma)
