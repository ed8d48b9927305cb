/** The calendar periods at which anchored averages start again: days, weeks, months, quarters and years of the exchange. */
import { findBarIndexByTime } from '../../bars/barStore'
import { panelPointsMap } from '../../state/engine'
import type { _PanelParam, KLinePoint } from '../../state/records'
import { calendarIntervals, getServerRanges, getTimeRangesBetween } from '../../time/calendar'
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
    ? getServerRanges(sTime, eTime, session, unit)
    : getTimeRangesBetween(session.timezone || undefined, sTime, eTime, unit)
}

/**
 * Where those of a chart's first `end` bars stop that can have a value: at the start of a period. That of the oldest one may lie
 * beyond `end`. Where it isn't loaded, only the later periods count, unless the market has no older bar.
 */
export function endOfKnownPeriods(end: number, timeType: number, panel: _PanelParam): number {
  const bars = panelPointsMap[panel.name] ?? []
  const oldest = bars[Math.min(end, bars.length) - 1]
  if (!oldest) return end
  // Bars as long as their period are all there.
  const [period] = getTimeRange({ sTime: oldest.t, eTime: oldest.t, timeType }, panel)
  if (!period) return end
  const begin = findBarIndexByTime(bars, period.start - 1)
  const isLoaded = begin < bars.length || bars[begin - 1].isFirst
  return isLoaded ? begin : findBarIndexByTime(bars, period.end - 1)
}

/** For each bar, newest first, the place of its period among the periods: of the one in which it starts. */
export function periodsOf(bars: readonly KLinePoint[], periods: readonly AnchorPeriod[]): number[] {
  let place = periods.length - 1
  return bars.map(({ t }) => {
    while (place > 0 && periods[place].start > t) place--
    return place
  })
}
