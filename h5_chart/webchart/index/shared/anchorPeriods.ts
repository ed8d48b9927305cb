/**
 * Finds the calendar periods of an exchange, such as days or quarters. Anchored averages start again with each period.
 */
import { findBarIndexByTime } from '../../bars/barStore'
import { panelPointsMap } from '../../state/engine'
import type { _PanelParam, KLinePoint } from '../../state/records'
import { calendarIntervals, getServerTimeRanges, getTimeRangesBetween } from '../../time/calendar'
import { getPeriodDate } from '../../time/periodCodes'
import { specialTimezone } from '../../vocabulary/enumerations'

/**
 * Returns the calendar periods from the one that contains `sTime` to the one that contains `eTime`, oldest first. The
 * `end` of a period is the first ms after it. `timeType` is a key of `calendarIntervals`, by default the day. Returns
 * none if the unit of the chart's bars, such as the month for 3-month bars, is at least as long as these periods.
 */
export function getTimeRange(
  { sTime, eTime, timeType = 2 }: { sTime: number; eTime: number; timeType?: number },
  { period, trading_session: session }: _PanelParam,
) {
  const unit = calendarIntervals[timeType]
  // A longer unit has a higher code, such as 2 for days and 3 for weeks.
  const { type: barUnit } = getPeriodDate(period)
  const isLongerThanBars = timeType > barUnit
  if (!unit || !isLongerThanBars) return []
  return session.timezone === specialTimezone
    ? getServerTimeRanges(sTime, eTime, session, unit)
    : getTimeRangesBetween(session.timezone || undefined, sTime, eTime, unit)
}

/**
 * Moves `endIndex`, the index after the oldest bar of a range, so that the range contains only completely loaded
 * calendar periods, such as weeks. Bars are newest first. If the period of the oldest bar is completely loaded, the
 * range grows to include the whole period. Otherwise, the range shrinks to exclude it.
 *
 * A period counts as completely loaded if a bar before it is loaded, or if the market has no older bars.
 */
export function endIndexOfCompletePeriods(endIndex: number, timeType: number, panel: _PanelParam): number {
  const bars = panelPointsMap[panel.name] ?? []
  const oldestBar = bars[Math.min(endIndex, bars.length) - 1]
  if (!oldestBar) return endIndex

  // `getTimeRange` only returns nothing if a bar of the chart is at least as long as the period.
  // Each bar is complete then.
  const [period] = getTimeRange({ sTime: oldestBar.t, eTime: oldestBar.t, timeType }, panel)
  if (!period) return endIndex

  // The numbers of bars since the start and since the end of the period. `findBarIndexByTime` returns how many bars
  // begin after a time.
  const endWithPeriod = findBarIndexByTime(bars, period.start - 1)
  const endWithoutPeriod = findBarIndexByTime(bars, period.end - 1)
  const isBarBeforeLoaded = endWithPeriod < bars.length
  // The bar at `endWithPeriod - 1` is the oldest one of the period.
  const isPeriodLoaded = isBarBeforeLoaded || bars[endWithPeriod - 1].isFirst
  return isPeriodLoaded ? endWithPeriod : endWithoutPeriod
}

/**
 * Returns for each bar the index of its calendar period, counted from the period of the oldest bar. A bar belongs to
 * the period in which it starts. Bars are newest first. Returns an empty list if a bar is at least as long as a period.
 */
export function findPeriodIndexes(bars: readonly KLinePoint[], timeType: number, panel: _PanelParam): number[] {
  if (bars.length === 0) return []
  const periods = getTimeRange({ sTime: bars[bars.length - 1].t, eTime: bars[0].te, timeType }, panel)
  if (periods.length === 0) return []
  // Bars are newest first, periods oldest first. Both are passed from the newest to the oldest.
  let periodIndex = periods.length - 1
  return bars.map(({ t }) => {
    while (periodIndex > 0 && periods[periodIndex].start > t) periodIndex--
    return periodIndex
  })
}
