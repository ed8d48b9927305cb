/** OsMA: the histogram of MACD alone. */
import { indexModules } from '../objects/kinds'
import type { KLinePoint } from '../state/records'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { histogram } from './histogram'
import { indicator } from './indicator'
import { type MacdSettings, macd } from './shock_macd'

const longestPeriod = ({ fastEma, slowEma, macdEma }: MacdSettings) => Math.max(fastEma, slowEma, macdEma)

/**
 * The histogram of these bars. The newest value of a live chart comes from the newest bars alone and differs a little from
 * the one that a full calculation gives the bar later.
 */
const newestHistogram = (bars: readonly KLinePoint[], settings: MacdSettings) => macd(bars, settings).histogram

export const index_shock_osMa = indicator({
  compute: (bars, settings: MacdSettings) => ({ list: newestHistogram(bars, settings) }),
  reach: (settings) => longestPeriod(settings) + 1,
  title: ({ fastEma, slowEma, macdEma }) => `OsMA(${fastEma},${slowEma},${macdEma})`,
  plots: [histogram('list', { histogram: () => true })],
})

indexModules.register([T.INDEX_SHOCK_OSMA], index_shock_osMa)
