/** Envelopes: two bands, a percentage above and below an average. */
import { indexModules } from '../objects/kinds'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { movingAverage, pricesOf } from './shared/averages'
import { indicator } from './shared/indicator'
import { line, shiftSetting } from './shared/lines'

interface Settings {
  period: number
  /**
   * Distance of each band from the average, in percent of the average: 2 puts the bands around an
   * average of 50 at 51 and 49.
   */
  deviation: number
  calMode: number
  applyTo: number
}

/**
 * The average itself isn't plotted, but it is returned with the bands, because a live update
 * continues from `previous.array`. The bands need no stored values: they are derived anew from the
 * average each time.
 */
export const index_trend_envelopes = indicator({
  compute(bars, { period, deviation, calMode, applyTo }: Settings, previous) {
    const array = movingAverage(pricesOf(bars, applyTo), period, calMode, previous?.array)
    return {
      array,
      upperBand: array.map((average) => average * (1 + deviation / 100)),
      lowerBand: array.map((average) => average * (1 - deviation / 100)),
    }
  },
  barsPerUpdate: ({ period }) => period,
  title: ({ period }) => `Envelopes(${period})`,
  plots: [
    line('upperBand', 'upperBand', { shift: shiftSetting }),
    line('lowerBand', 'lowerBand', { shift: shiftSetting }),
  ],
  hidesMissingValues: true,
  endCountsValues: true,
})

indexModules.register([T.INDEX_TREND_ENVELOPES], index_trend_envelopes)
