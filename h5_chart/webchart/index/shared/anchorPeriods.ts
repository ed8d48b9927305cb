/** The calendar periods at which anchored averages start again: days, weeks, months, quarters and years of the exchange. */
import { findBarIndexByTime } from '../../bars/barStore'
import type { _PanelParam, KLinePoint } from '../../state/records'
import { calendarIntervals, getRangesWithDST, getTimeRangesBetween } from '../../time/calendar'
import { getPeriodDate } from '../../time/periodCodes'
import { specialTimezone } from '../../vocabulary/enumerations'

interface AnchorPeriod {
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

/**
 * The bars, newest first, of periods that are there from their start. The oldest period may have begun before the oldest
 * bar, unless that is the market's first one. Bars as long as their period are all there.
 */
export function barsOfWholePeriods(
  bars: readonly KLinePoint[],
  timeType: number,
  panel: _PanelParam,
): readonly KLinePoint[] {
  const [newest, oldest] = [bars[0], bars[bars.length - 1]]
  if (!oldest || oldest.isFirst) return bars
  const periods = getTimeRange({ sTime: oldest.t, eTime: newest.te, timeType }, panel)
  if (periods.length === 0) return bars
  return periods.length > 1 ? bars.slice(0, findBarIndexByTime(bars, periods[1].start - 1)) : []
}

/** For each bar, newest first, the place of its period among the periods: of the one in which it starts. */
export function periodsOf(bars: readonly KLinePoint[], periods: readonly AnchorPeriod[]): number[] {
  let place = periods.length - 1
  return bars.map(({ t }) => {
    while (place > 0 && periods[place].start > t) place--
    return place
  })
}
