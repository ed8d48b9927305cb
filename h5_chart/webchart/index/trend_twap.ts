/** Time-weighted average price: the mean of all prices since the start of the day, week, month or another period. */
import { indexModules } from '../objects/kinds'
import { getOptionByValue, PeriodList } from '../vocabulary/indexOptions'
import { page } from '../vocabulary/page'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { endIndexOfCompletePeriods, findPeriodIndexes } from './shared/anchorPeriods'
import { pricesOf, recursiveSeries } from './shared/averages'
import { indicator } from './shared/indicator'
import { line, shiftSetting } from './shared/lines'

interface Settings {
  /** Code from `PeriodList`. */
  period: number
  applyTo: number
  shift: number
}

export const index_trend_twap = indicator({
  compute(bars, { period, applyTo }: Settings, previous, panel) {
    const periodIndexes = findPeriodIndexes(bars, period, panel)
    // There are no indexes if a bar is at least as long as a period.
    if (periodIndexes.length === 0) return { array: [], totals: [], counts: [] }

    const sumInPeriod = (values: readonly number[], previousSum?: number) => {
      // Bar k + 1 is the one before bar k. The first bar of a period starts a new sum.
      const continuesPeriod = (k: number) => periodIndexes[k] === periodIndexes[k + 1]
      const sumAt = (k: number, sumBefore = 0) => (continuesPeriod(k) ? sumBefore + values[k] : values[k])
      return recursiveSeries(bars.length, sumAt, previousSum)
    }
    const totals = sumInPeriod(pricesOf(bars, applyTo), previous?.totals)
    const barCounts = bars.map(() => 1)
    const counts = sumInPeriod(barCounts, previous?.counts)
    return { array: totals.map((total, k) => total / counts[k]), totals, counts }
  },
  computableEnd: (end, { period }, panel) => endIndexOfCompletePeriods(end, period, panel),
  barsPerUpdate: () => 2,
  title({ period, applyTo, shift }, { strandOption }) {
    const key = PeriodList.find(({ value }) => value === period)?.labelLangKey ?? ''
    return `${strandOption.name}(${page.t?.(key) ?? key}, ${shift}, ${getOptionByValue(applyTo, 1)?.alias})`
  },
  plots: [line('array', 'line', { shift: shiftSetting })],
  hidesMissingValues: true,
})

indexModules.register([T.INDEX_TREND_TWAP], index_trend_twap)
