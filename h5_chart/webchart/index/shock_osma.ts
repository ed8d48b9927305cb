/** OsMA: the histogram of the MACD, without its lines. */
import { indexModules } from '../objects/kinds'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { histogram } from './shared/histogram'
import { indicator } from './shared/indicator'
import { computeMacd, type MacdSettings } from './shock_macd'

export const index_shock_osMa = indicator({
  compute(bars, settings: MacdSettings, previous) {
    // An update continues the three averages, and `computeMacd` looks them up as `fast`, `slow`
    // and `deas`. They are returned under these names for that reason, though only `list` is
    // drawn. `difs` can be left out, because it follows from `fast` and `slow`.
    const { histogram: list, fast, slow, deas } = computeMacd(bars, settings, previous)
    return { list, fast, slow, deas }
  },
  barsPerUpdate: () => 1,
  title: ({ fastEma, slowEma, macdEma }) => `OsMA(${fastEma},${slowEma},${macdEma})`,
  plots: [histogram('list', { histogram: () => true })],
})

indexModules.register([T.INDEX_SHOCK_OSMA], index_shock_osMa)
