/**
 * Stochastic Oscillator: the position of the close between the lowest and the highest price of the last
 * bars, with a signal line.
 */
import { indexModules } from '../objects/kinds'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { AverageMethod, get_webchart_calMode_list, movingAverage, padWithZeros, windowSeries } from './shared/averages'
import { slidingRanges } from './shared/extremes'
import { indicator } from './shared/indicator'
import { line } from './shared/lines'

interface Settings {
  kPeriod: number
  /**
   * Number of bars that each value combines: the sum of their distances from the lowest price to the close is divided
   * by the sum of their price ranges.
   */
  slowing: number
  dPeriod: number
  calMode: number
  /** 1 computes the range from highs and lows, 2 from closes. */
  priceField: number
}

/** Computes the signal line, an average of the main line `stochList`. */
function signalLine(stochList: readonly number[], barCount: number, settings: Settings): number[] {
  const { kPeriod, slowing, dPeriod, calMode } = settings
  // The oldest bars, which have no value, count as 0. The first signals may include these zeros.
  const oldestFirst = padWithZeros(stochList, barCount).reverse()
  // One signal for each bar.
  const signals = get_webchart_calMode_list(calMode, oldestFirst, dPeriod) ?? []
  // The main line begins with the first bar that completes both periods.
  const firstValueIndex = kPeriod + slowing - 2
  // Whatever its period is, the signal line begins two bars later.
  return signals.slice(firstValueIndex + 2).reverse()
}

export const index_shock_stoch = indicator({
  compute(bars, settings: Settings, previous) {
    // Damaged settings may lack `dPeriod`. The main line doesn't need it.
    const { kPeriod, slowing, dPeriod = 1, calMode, priceField } = settings
    const hasEnoughBars = bars.length > kPeriod + dPeriod + slowing
    if (!previous && !hasEnoughBars) return { stochList: [], signalList: [] }

    const closes = bars.map(({ c }) => c)
    const barsOfCloses = closes.map((c) => ({ h: c, l: c }))
    const { highs, lows } = slidingRanges(priceField === 1 ? bars : barsOfCloses, kPeriod)
    const stochList = windowSeries(bars.length, kPeriod + slowing - 1, (k) => {
      let aboveLow = 0
      let range = 0
      for (let i = k; i < k + slowing; i++) {
        aboveLow += closes[i] - lows[i]
        range += highs[i] - lows[i]
      }
      return range === 0 ? 100 : (aboveLow / range) * 100
    })
    if (!previous) return { stochList, signalList: signalLine(stochList, bars.length, settings) }

    // A live update only needs the newest signal.
    return { stochList, signalList: movingAverage(stochList, dPeriod, calMode, previous.signalList) }
  },
  barsPerUpdate: ({ kPeriod, slowing, dPeriod, calMode }) => {
    // These averages continue from their previous value. Others need the last `dPeriod` values of the main line.
    const continuesAverage = calMode === AverageMethod.EXPONENTIAL || calMode === AverageMethod.SMOOTHED
    return kPeriod + slowing - 1 + (continuesAverage ? 0 : dPeriod - 1)
  },
  title: ({ kPeriod, slowing, dPeriod }) => `Stoch (${kPeriod},${slowing},${dPeriod})`,
  plots: [line('stochList', 'stoch'), line('signalList', 'signal')],
})

indexModules.register([T.INDEX_SHOCK_STOCH], index_shock_stoch)
