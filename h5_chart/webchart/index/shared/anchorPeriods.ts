/**
 * Finds the calendar periods of an exchange, such as days or quarters. Anchored averages start again with each period.
 */
import { findBarIndexByTime } from '../../bars/barStore'
import { panelPointsMap } from '../../state/engine'
import type { _PanelParam, KLinePoint } from '../../state/records'
import { calendarIntervals, getServerTimeRanges, getTimeRangesBetween } from '../../time/calendar'
import { getPeriodDate } from '../../time/periodCodes'
import { specialTimezone } from '../../vocabulary/enumerations'

interface AnchorPeriod {
  start: number
  /** First ms after the period. */
  end: number
}

/**
 * Returns the calendar periods from the one that contains `sTime` to the one that contains `eTime`, oldest first.
 * Returns none if the bars of the chart are at least as long as these periods.
 */
export function getTimeRange(
  { sTime, eTime, timeType = 2 }: { sTime: number; eTime: number; timeType?: number },
  { period, trading_session: session }: _PanelParam,
): AnchorPeriod[] {
  const unit = calendarIntervals[timeType]
  if (!unit || timeType <= getPeriodDate(period).type) return []
  return session.timezone === specialTimezone
    ? getServerTimeRanges(sTime, eTime, session, unit)
    : getTimeRangesBetween(session.timezone || undefined, sTime, eTime, unit)
}

/**
 * Returns the index after the oldest bar whose calendar period, such as its week, is completely loaded. That is the
 * case if the period's first bar is loaded, or if the market has no older bars.
 *
 * `endIndex` is the index after the oldest bar to compute. If the calendar period of that bar is completely loaded, the
 * result includes the whole period, so it may be larger than `endIndex`. Otherwise, the result excludes that period.
 */
export function endIndexOfCompletePeriods(endIndex: number, timeType: number, panel: _PanelParam): number {
  const bars = panelPointsMap[panel.name] ?? []
  const oldestBar = bars[Math.min(endIndex, bars.length) - 1]
  if (!oldestBar) return endIndex
  // There is no calendar period if a bar of the chart is at least as long. Then each bar is complete by itself.
  const [period] = getTimeRange({ sTime: oldestBar.t, eTime: oldestBar.t, timeType }, panel)
  if (!period) return endIndex
  const periodEndIndex = findBarIndexByTime(bars, period.start - 1)
  const isPeriodLoaded = periodEndIndex < bars.length || bars[periodEndIndex - 1].isFirst
  return isPeriodLoaded ? periodEndIndex : findBarIndexByTime(bars, period.end - 1)
}

/**
 * Returns for each bar the index of its period in `periods`. A bar belongs to the period in which it
 * starts. Bars are newest first.
 */
export function findPeriodIndexes(bars: readonly KLinePoint[], periods: readonly AnchorPeriod[]): number[] {
  let periodIndex = periods.length - 1
  return bars.map(({ t }) => {
    while (periodIndex > 0 && periods[periodIndex].start > t) periodIndex--
    return periodIndex
  })
}
