/** Envelopes: two bands, so many per cent above and below an average. */
import { indexModules } from '../objects/kinds'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { averages, pricesOf } from './shared/averages'
import { indicator } from './shared/indicator'
import { byShift, line } from './shared/lines'

interface Settings {
  period: number
  deviation: number
  calMode: number
  applyTo: number
}

export const index_trend_envelopes = indicator({
  compute(bars, { period, deviation, calMode, applyTo }: Settings, previous) {
    const array = averages(pricesOf(bars, applyTo), period, calMode, previous?.array)
    return {
      array,
      upperBand: array.map((average) => average * (1 + deviation / 100)),
      lowerBand: array.map((average) => average * (1 - deviation / 100)),
    }
  },
  reach: ({ period }) => period,
  title: ({ period }) => `Envelopes(${period})`,
  plots: [line('upperBand', 'upperBand', { shift: byShift }), line('lowerBand', 'lowerBand', { shift: byShift })],
  titleAlone: true,
  endsWithValues: true,
})

indexModules.register([T.INDEX_TREND_ENVELOPES], index_trend_envelopes)
