/** Finds the start and the end of a day, week, month, quarter or year in the time zone of a chart's calendar. */
import { changeTimeBySpecialTimeZone } from '../bars/futureSlots'
import { calendarIntervals, getTimeRangesBetween } from '../time/calendar'
import { getTimeZoneByPanelName } from '../time/zones'

/**
 * Returns the first millisecond of the calendar period that contains a time, or its last millisecond with `isEnd`.
 * `intervalCode` is a key of `calendarIntervals`.
 */
export function getStartOf(timestamp: number, intervalCode: number, panelName: string, isEnd = false): number {
  const interval = calendarIntervals[intervalCode]
  if (!interval) throw new Error(`No calendar period has the code ${intervalCode}.`)
  const zone = getTimeZoneByPanelName(timestamp, panelName)
  // `end` is already the start of the next period.
  const [{ start, end }] = getTimeRangesBetween(zone, timestamp, timestamp, interval)
  const time = isEnd ? end - 1 : start
  // `zone` may be the UTC offset at `timestamp`. This corrects the result if summer time has begun or ended in between.
  return changeTimeBySpecialTimeZone(time, panelName, zone)
}
