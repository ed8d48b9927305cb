/**
 * Accumulation/Distribution and On Balance Volume: running sums of the volume that flows into a symbol, minus
 * the volume that flows out.
 */
import { indexModules } from '../objects/kinds'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { recursiveSeries } from './shared/averages'
import { indicator } from './shared/indicator'
import { isZero, line } from './shared/lines'
import { accumulationDistribution } from './shared/moneyFlow'

export const index_turnover_ad = indicator({
  compute: (bars, _settings: object, previous) => ({ array: accumulationDistribution(bars, previous?.array) }),
  barsPerUpdate: () => 1,
  title: () => 'A/D',
  plots: [line('array', 'line', { missingIf: isZero })],
})

export const index_turnover_obv = indicator({
  compute(bars, _settings: object, previous) {
    const valueAt = (k: number, previousValue: number | undefined) => {
      // Without a previous sum there is nothing to add to, so the sum starts with the bar's whole
      // volume, and `bars[k + 1]`, the older neighbour, is not read.
      if (previousValue === undefined) return bars[k].v
      // An equal close gives direction 0 and leaves the sum unchanged. With a previous sum of 500
      // and a volume of 200, a lower close gives 300.
      const direction = Math.sign(bars[k].c - bars[k + 1].c)
      return previousValue + direction * bars[k].v
    }
    return { array: recursiveSeries(bars.length, valueAt, previous?.array) }
  },
  // The newest close is compared with the one before it, so a single bar isn't enough.
  barsPerUpdate: () => 2,
  title: () => 'OBV',
  plots: [line('array', 'line', { missingIf: isZero, hideIfAllZero: true })],
})

indexModules.register([T.INDEX_TURNOVER_AD], index_turnover_ad)
indexModules.register([T.INDEX_TURNOVER_OBV], index_turnover_obv)
