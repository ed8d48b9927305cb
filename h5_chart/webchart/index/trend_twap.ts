/** Time-weighted average price: the mean of all prices since the start of the day, week, month or another period. */
import { indexModules } from '../objects/kinds'
import { ApplyToList, PeriodList } from '../vocabulary/indexOptions'
import { page } from '../vocabulary/page'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { endIndexOfCompletePeriods, findPeriodIndexes } from './shared/anchorPeriods'
import { pricesOf } from './shared/averages'
import { indicator } from './shared/indicator'
import { line, shiftSetting } from './shared/lines'

interface Settings {
  /** Code from `PeriodList`. */
  period: number
  applyTo: number
  shift: number
}

/**
 * Returns for each bar the sum of the values since the start of its period. All lists are newest first, and
 * `periodIndexes` has the period of each bar. For a live update, pass the sum at the second bar as `previousSum`.
 */
function sumsSincePeriodStart(values: readonly number[], periodIndexes: readonly number[], previousSum?: number) {
  const sums = [...values]
  // A live update passes only two values.
  if (previousSum !== undefined) sums[1] = previousSum
  for (let k = sums.length - 2; k >= 0; k--) {
    const isSamePeriod = periodIndexes[k] === periodIndexes[k + 1]
    if (isSamePeriod) sums[k] += sums[k + 1]
  }
  return sums
}

export const index_trend_twap = indicator({
  compute(bars, { period, applyTo }: Settings, previous, panel) {
    const periodIndexes = findPeriodIndexes(bars, period, panel)
    // There are no indexes if a bar is at least as long as a period.
    if (periodIndexes.length === 0) return { array: [], totals: [], counts: [] }

    const totals = sumsSincePeriodStart(pricesOf(bars, applyTo), periodIndexes, previous?.totals)
    const ones = bars.map(() => 1)
    const counts = sumsSincePeriodStart(ones, periodIndexes, previous?.counts)
    return { array: totals.map((total, k) => total / counts[k]), totals, counts }
  },
  computableEnd: (end, { period }, panel) => endIndexOfCompletePeriods(end, period, panel),
  barsPerUpdate: () => 2,
  title({ period, applyTo, shift }, { strandOption }) {
    const periodKey = PeriodList.find(({ value }) => value === period)?.labelLangKey ?? ''
    const periodName = page.t?.(periodKey) ?? periodKey
    const price = ApplyToList.find(({ value }) => value === applyTo)
    return `${strandOption.name}(${periodName}, ${shift}, ${price?.alias})`
  },
  plots: [line('array', 'line', { shift: shiftSetting })],
  hidesMissingValues: true,
})

indexModules.register([T.INDEX_TREND_TWAP], index_trend_twap)
