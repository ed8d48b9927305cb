/** The time-weighted average price: the plain mean of all prices since the day, week, month … began. */
import { indexModules } from '../objects/kinds'
import { getOptionByValue, PeriodList } from '../vocabulary/indexOptions'
import { page } from '../vocabulary/page'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { endOfKnownPeriods, getTimeRange, periodsOf } from './shared/anchorPeriods'
import { pricesOf, recurrence } from './shared/averages'
import { indicator } from './shared/indicator'
import { byShift, line } from './shared/lines'

interface Settings {
  /** A code of `PeriodList`. */
  period: number
  applyTo: number
  shift: number
}

export const index_trend_twap = indicator({
  compute(bars, { period, applyTo }: Settings, previous, panel) {
    const [newest, oldest] = [bars[0], bars[bars.length - 1]]
    const periods = newest ? getTimeRange({ sTime: oldest.t, eTime: newest.te, timeType: period }, panel) : []
    if (periods.length === 0) return { array: [], totals: [], counts: [] }
    const places = periodsOf(bars, periods)
    const prices = pricesOf(bars, applyTo)
    const goesOn = (k: number) => places[k] === places[k + 1]
    const sum = (add: (k: number) => number, before?: number) =>
      recurrence(bars.length, (k, last = 0) => (goesOn(k) ? last : 0) + add(k), before)
    const totals = sum((k) => prices[k], previous?.totals)
    const counts = sum(() => 1, previous?.counts)
    return { array: totals.map((total, k) => total / counts[k]), totals, counts }
  },
  knownEnd: (end, { period }, panel) => endOfKnownPeriods(end, period, panel),
  reach: () => 2,
  title({ period, applyTo, shift }, { strandOption }) {
    const key = PeriodList.find(({ value }) => value === period)?.labelLangKey ?? ''
    return `${strandOption.name}(${page.t?.(key) ?? key}, ${shift}, ${getOptionByValue(applyTo, 1)?.alias})`
  },
  plots: [line('array', 'line', { shift: byShift })],
  titleAlone: true,
})

indexModules.register([T.INDEX_TREND_TWAP], index_trend_twap)
