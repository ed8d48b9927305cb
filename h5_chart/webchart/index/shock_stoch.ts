/** Stochastic oscillator: where the close lies between the lowest and the highest of the last bars, and a signal line. */
import { indexModules } from '../objects/kinds'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { AverageMethod, averages, get_webchart_calMode_list } from './shared/averages'
import { highest, lowest } from './shared/extremes'
import { indicator } from './shared/indicator'
import { line } from './shared/lines'

interface Settings {
  kPeriod: number
  /** Over how many bars place and range are summed up before they are compared. */
  slowing: number
  dPeriod: number
  calMode: number
  /** 1 takes the range from highs and lows, 2 from closes. */
  priceField: number
}

export const index_shock_stoch = indicator({
  compute(bars, { kPeriod, slowing, dPeriod, calMode, priceField }: Settings, previous) {
    const warmUp = kPeriod + slowing - 2
    if (!previous && bars.length <= kPeriod + dPeriod + slowing) return { stochList: [], signalList: [] }
    const closes = bars.map(({ c }) => c)
    const highs = highest(priceField === 1 ? bars.map(({ h }) => h) : closes, kPeriod)
    const lows = lowest(priceField === 1 ? bars.map(({ l }) => l) : closes, kPeriod)
    const stochList = Array.from({ length: Math.max(bars.length - warmUp, 0) }, (_, k) => {
      let place = 0
      let range = 0
      for (let i = k; i < k + slowing; i++) {
        place += closes[i] - lows[i]
        range += highs[i] - lows[i]
      }
      return range === 0 ? 100 : (place / range) * 100
    })
    if (previous) return { stochList, signalList: averages(stochList, dPeriod, calMode, previous.signalList) }
    // The signal starts with the zeros that stand before the first value.
    const fromOldest = [...Array.from({ length: warmUp }, () => 0), ...[...stochList].reverse()]
    const signals = get_webchart_calMode_list(calMode, fromOldest, dPeriod) ?? []
    return { stochList, signalList: signals.slice(warmUp + 2).reverse() }
  },
  reach: ({ kPeriod, slowing, dPeriod, calMode }) => {
    const goesOn = calMode === AverageMethod.EXPONENTIAL || calMode === AverageMethod.SMOOTHED
    return kPeriod + slowing - 1 + (goesOn ? 0 : dPeriod - 1)
  },
  title: ({ kPeriod, slowing, dPeriod }) => `Stoch (${kPeriod},${slowing},${dPeriod})`,
  plots: [line('stochList', 'stoch'), line('signalList', 'signal')],
})

indexModules.register([T.INDEX_SHOCK_STOCH], index_shock_stoch)
