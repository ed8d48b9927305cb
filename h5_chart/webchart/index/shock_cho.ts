/** Chaikin Oscillator: a fast average of Accumulation/Distribution, minus a slow one. */
import { indexModules } from '../objects/kinds'
import { getOptionByValue } from '../vocabulary/indexOptions'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { movingAverage } from './shared/averages'
import { indicator } from './shared/indicator'
import { isZero, line } from './shared/lines'
import { accumulationDistribution } from './shared/moneyFlow'

interface Settings {
  fastEma: number
  slowEma: number
  calMode: number
}

/**
 * A live update passes in the previous value of each series by its name. That is why `compute`
 * also returns `adList`, `fastMa` and `slowMa`, though only `array` is plotted.
 */
export const index_shock_cho = indicator({
  compute(bars, { fastEma, slowEma, calMode }: Settings, previous) {
    // Accumulation/Distribution is a running total, so an update has to add to the previous total
    // instead of starting again.
    const adList = accumulationDistribution(bars, previous?.adList)
    const fastMa = movingAverage(adList, fastEma, calMode, previous?.fastMa)
    const slowMa = movingAverage(adList, slowEma, calMode, previous?.slowMa)
    // The slow average usually has fewer values.
    const array = fastMa.slice(0, slowMa.length).map((fast, k) => fast - slowMa[k])
    return { array, adList, fastMa, slowMa }
  },
  // Enough bars for the longer of the two averages, whichever setting holds it.
  barsPerUpdate: ({ fastEma, slowEma }) => Math.max(fastEma, slowEma),
  title: ({ fastEma, slowEma, calMode }) => `CHO(${fastEma},${slowEma},${getOptionByValue(calMode, 2)?.alias})`,
  plots: [line('array', 'line', { missingIf: isZero })],
  startsWithNA: true,
})

indexModules.register([T.INDEX_SHOCK_CHO], index_shock_cho)
