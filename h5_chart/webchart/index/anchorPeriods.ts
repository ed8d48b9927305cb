/** The calendar periods at which anchored averages start again: days, weeks, months, quarters and years of the exchange. */
import type { _PanelParam, KLinePoint } from '../state/records'
import { calendarIntervals, getRangesWithDST, getTimeRangesBetween } from '../time/calendar'
import { getPeriodDate } from '../time/periodCodes'
import { specialTimezone } from '../vocabulary/enumerations'

export interface AnchorPeriod {
  start: number
  /** Exclusive. */
  end: number
}

/** Ascending, from the period that holds `sTime` to that of `eTime`; none where the chart's own bars are as long. */
export function getTimeRange(
  { sTime, eTime, timeType = 2 }: { sTime: number; eTime: number; timeType?: number },
  { period, trading_session: session }: _PanelParam,
): AnchorPeriod[] {
  const unit = calendarIntervals[timeType]
  if (!unit || timeType <= getPeriodDate(period).type) return []
  return session.timezone === specialTimezone
    ? getRangesWithDST(sTime, eTime, session.sumer_winter_time, unit)
    : getTimeRangesBetween(session.timezone || undefined, sTime, eTime, unit)
}

/** For each bar, newest first, the place of its period among the periods: of the one in which it starts. */
export function periodsOf(bars: readonly KLinePoint[], periods: readonly AnchorPeriod[]): number[] {
  let place = periods.length - 1
  return bars.map(({ t }) => {
    while (place > 0 && periods[place].start > t) place--
    return place
  })
}
