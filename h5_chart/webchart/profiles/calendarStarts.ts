/** Where the day, week, month, quarter or year of a chart begins and ends. */
import { changeTimeBySpecialTimeZone } from '../bars/futureSlots'
import { calendarIntervals, getTimeRangesBetween } from '../time/calendar'
import { getTimeZoneByPanelName } from '../time/zones'

/** The first millisecond of the period that holds a time, or its last one. `type` is a code of `PeriodList`. */
export function getStartOf(timestamp: number, type: number, panelName: string, isEnd = false): number {
  const interval = calendarIntervals[type]
  if (!interval) throw new Error(`No calendar period has the code ${type}.`)
  const zone = getTimeZoneByPanelName(timestamp, panelName)
  const [{ start, end }] = getTimeRangesBetween(zone, timestamp, timestamp, interval)
  return changeTimeBySpecialTimeZone(isEnd ? end - 1 : start, panelName, zone)
}
