/**
 * Computes the ends of bars for the history loader. A bar of less than a day ends with its trading session at the
 * latest, or with its trading day if its period is user-made. A longer bar ends when the market closes on the bar's
 * last trading day, so that bars of different periods with the same last day end at the same time.
 */
import {
  addPeriods,
  changeTimeBySpecialTimeZone,
  getPeriodDate,
  getTimeZoneByPanelName,
  instantOf,
  type PeriodDate,
  type SessionHours,
  wallTime,
  webChart_GetPanelParamByName,
  weekdayOf,
  yearOf,
} from '../../webchart/engine'
import { type Period, PeriodUnit } from '../tables/periods'

const [secondMs, minuteMs, hourMs, dayMs] = [1000, 60_000, 3_600_000, 86_400_000]
/** Maximum number of days between the end of a period and its last trading day. */
const maxDaysBack = 5
/** Maximum number of days in a row on which a market is closed. */
const maxClosedDays = 14

/** The trading sessions of each weekday, beginning with Sunday. */
type TradingWeek = readonly (readonly SessionHours[])[]

/** Converts HHMM to ms since midnight. 2400 is midnight at the end of the day. */
const timeOfDayMs = (hhmm: number) => Math.floor(hhmm / 100) * hourMs + (hhmm % 100) * minuteMs

/**
 * Returns the trading hours of each weekday in the time zone of the panel's calendar. In this time zone, no trading day
 * crosses midnight. Undefined if the chart has been closed.
 */
function tradingWeekOf(panelName: string): TradingWeek | undefined {
  const session = webChart_GetPanelParamByName(panelName)?.trading_session
  return (session?.trading_across_status && session.origin_trading_hour) || session?.ori_array
}

const wallTimeOf = (time: number, panelName: string) => wallTime(getTimeZoneByPanelName(time, panelName), time)

/** Returns the time `count` units later in the panel's calendar, also across changes to and from summer time. */
function addCalendarUnits(time: number, count: number, unit: PeriodDate, panelName: string): number {
  const zone = getTimeZoneByPanelName(time, panelName)
  return changeTimeBySpecialTimeZone(addPeriods(time, count, unit, zone), panelName, zone)
}

/**
 * Returns the end (s) of the bar that starts at `startTime` (s), or `startTime` itself if the chart has been closed.
 */
export function createdEndTime(startTime: number, { name, peiod }: Period, panelName: string): number {
  const week = tradingWeekOf(panelName)
  if (!week) return startTime
  const start = startTime * secondMs
  const end = addCalendarUnits(start, 1, getPeriodDate(name), panelName)
  if (peiod >= PeriodUnit.day) return lastClosingTimeBefore(end, week, panelName) / secondMs
  const session = sessionsEndingAfter(start, start, week, panelName)[0]
  return (session && session.open <= start ? Math.min(end, session.close) : end) / secondMs
}

/**
 * Returns the time (ms) at which the market closes on the last trading day before `time`. Returns `time` itself if the
 * market was closed on all days shortly before.
 */
function lastClosingTimeBefore(time: number, week: TradingWeek, panelName: string): number {
  const zone = getTimeZoneByPanelName(time, panelName)
  const endDay = Math.floor(wallTime(zone, time) / dayMs)
  for (let daysBack = 1; daysBack <= maxDaysBack; daysBack++) {
    const closingTime = week[weekdayOf(endDay - daysBack)]?.at(-1)?.close
    if (closingTime === undefined) continue
    // A close at midnight becomes the last second of its day. Otherwise, it would belong to the next day.
    const timeOfDay = Math.min(timeOfDayMs(closingTime), dayMs - secondMs)
    return changeTimeBySpecialTimeZone(instantOf(zone, (endDay - daysBack) * dayMs + timeOfDay), panelName, zone)
  }
  return time
}

/** Returns the sessions (ms) that aren't over at `afterTime`, on the trading day that contains `anyTimeOnDay`. */
function sessionsEndingAfter(afterTime: number, anyTimeOnDay: number, week: TradingWeek, panelName: string) {
  const zone = getTimeZoneByPanelName(anyTimeOnDay, panelName)
  const dayNumber = Math.floor(wallTime(zone, anyTimeOnDay) / dayMs)
  return (week[weekdayOf(dayNumber)] ?? [])
    .map(({ open, close }) => ({
      open: instantOf(zone, dayNumber * dayMs + timeOfDayMs(open)),
      close: instantOf(zone, dayNumber * dayMs + timeOfDayMs(close)),
    }))
    .filter(({ close }) => close > afterTime)
}

/**
 * Returns the end (s) of a bar of a user-made period, such as five days. `reportedEnd` is the end in the response, and
 * `unitCount` the number of units (here days) that the bar contains. For the newest bar, the service reports the end of
 * the data so far. This function then adds the units that are still to come. A bar of less than a day ends with its
 * trading day at the latest, a longer one with the last unit that begins in its year.
 */
export function adjustCustomBarEnd(
  reportedEnd: number,
  unitCount: number,
  beginTime: number | undefined,
  isNewest: boolean,
  period: Period,
  panelName: string,
): number {
  const week = tradingWeekOf(panelName)
  if (!week) return reportedEnd
  const isWithinDay = period.peiod < PeriodUnit.day
  const isGrowing = isNewest && beginTime && (isWithinDay ? reportedEnd >= beginTime : reportedEnd <= beginTime)
  const missingUnits = isGrowing ? period.periodNum - unitCount : 0
  const end = reportedEnd * secondMs
  if (isWithinDay) {
    return addTradingTime(end, missingUnits, period.millisecond / period.periodNum, week, panelName) / secondMs
  }
  const unit = getPeriodDate(`${period.periodType}1`)
  let addedUnits =
    period.peiod === PeriodUnit.day ? countCalendarDays(end, missingUnits, week, panelName) : missingUnits
  const yearAfterAdding = (count: number) =>
    yearOf(wallTimeOf(addCalendarUnits(end, count, unit, panelName), panelName))
  while (addedUnits > 0 && yearAfterAdding(addedUnits) > yearAfterAdding(0)) addedUnits--
  const singlePeriod = { ...period, name: `${period.periodType}1`, periodNum: 1 }
  return createdEndTime(addCalendarUnits(end, addedUnits, unit, panelName) / secondMs, singlePeriod, panelName)
}

/**
 * Adds `unitCount` units of trading time, each `unitLength` long, to a time in ms. A unit never extends beyond its
 * trading session, and the result is never after the close of the trading day.
 */
function addTradingTime(
  startTime: number,
  unitCount: number,
  unitLength: number,
  week: TradingWeek,
  panelName: string,
): number {
  let endTime = startTime
  for (let i = 0; i < unitCount; i++) {
    // A bar that ends at midnight belongs to the previous day.
    const [session] = sessionsEndingAfter(endTime, startTime - secondMs, week, panelName)
    if (!session) break
    endTime = Math.min(Math.max(endTime, session.open) + unitLength, session.close)
  }
  return endTime
}

/**
 * Returns how many calendar days after `startTime` contain `tradingDays` trading days. Returns `tradingDays` if the
 * symbol has no trading days.
 */
function countCalendarDays(startTime: number, tradingDays: number, week: TradingWeek, panelName: string): number {
  const startDay = Math.floor(wallTimeOf(startTime, panelName) / dayMs)
  let calendarDays = 0
  for (let foundTradingDays = 0; foundTradingDays < tradingDays; ) {
    calendarDays += 1
    if (week[weekdayOf(startDay + calendarDays)]?.length) foundTradingDays += 1
    if (calendarDays > maxClosedDays * tradingDays) return tradingDays
  }
  return calendarDays
}
