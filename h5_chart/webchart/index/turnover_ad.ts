/** Accumulation/Distribution, and the On Balance Volume: where the volume goes, added up bar by bar. */
import { indexModules } from '../objects/kinds'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { recurrence } from './shared/averages'
import { indicator } from './shared/indicator'
import { isZero, line } from './shared/lines'
import { accumulation } from './shared/moneyFlow'

export const index_turnover_ad = indicator({
  compute: (bars, _settings: object, previous) => ({ array: accumulation(bars, previous?.array) }),
  reach: () => 1,
  title: () => 'A/D',
  plots: [line('array', 'line', { none: isZero })],
})

export const index_turnover_obv = indicator({
  compute(bars, _settings: object, previous) {
    const step = (k: number, before: number | undefined) =>
      before === undefined ? bars[k].v : before + Math.sign(bars[k].c - bars[k + 1].c) * bars[k].v
    return { array: recurrence(bars.length, step, previous?.array) }
  },
  reach: () => 2,
  title: () => 'OBV',
  plots: [line('array', 'line', { none: isZero, hidesZeros: true })],
})

indexModules.register([T.INDEX_TURNOVER_AD], index_turnover_ad)
indexModules.register([T.INDEX_TURNOVER_OBV], index_turnover_obv)
