/**
 * When a bar ends: within a day by the hours of its exchange, and for days and longer at the close of a trading day. All
 * periods that end with the same close end at the same time.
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

const [second, minute, hour, day] = [1000, 60_000, 3_600_000, 86_400_000]
/** How many days back from a period's end its last trading day is looked for. */
const daysBack = 5
/** No market is closed for so many days in a row. */
const longestHoliday = 14

type Week = readonly (readonly SessionHours[])[]

/** HHMM as ms since midnight; 2400 is the midnight that ends the day. */
const clock = (hhmm: number) => Math.floor(hhmm / 100) * hour + (hhmm % 100) * minute

/** The hours by the calendar in which the panel's days are reckoned: no trading day crosses midnight there. */
function weekOf(panelName: string): Week | undefined {
  const session = webChart_GetPanelParamByName(panelName)?.trading_session
  return (session?.trading_across_status && session.origin_trading_hour) || session?.ori_array
}

const wallTimeOf = (time: number, panelName: string) => wallTime(getTimeZoneByPanelName(time, panelName), time)

/** A time `count` units later on that calendar, past changes of its clocks too. */
function later(time: number, count: number, unit: PeriodDate, panelName: string): number {
  const zone = getTimeZoneByPanelName(time, panelName)
  return changeTimeBySpecialTimeZone(addPeriods(time, count, unit, zone), panelName, zone)
}

/** The end (s) of the bar that starts at `t` (s); `t` itself when the chart is gone. */
export function createdEndTime(t: number, { name, peiod }: Period, panelName: string): number {
  const week = weekOf(panelName)
  if (!week) return t
  const start = t * second
  const end = later(start, 1, getPeriodDate(name), panelName)
  if (peiod >= PeriodUnit.day) return lastClose(end, week, panelName) / second
  const session = sessionsFrom(start, start, week, panelName)[0]
  return (session && session.open <= start ? Math.min(end, session.close) : end) / second
}

/** The close of the last trading day before a period's end (ms); the end itself when there is none nearby. */
function lastClose(end: number, week: Week, panelName: string): number {
  const zone = getTimeZoneByPanelName(end, panelName)
  const endDay = Math.floor(wallTime(zone, end) / day)
  for (let back = 1; back <= daysBack; back++) {
    const close = week[weekdayOf(endDay - back)]?.at(-1)?.close
    if (close === undefined) continue
    // A close at midnight counts as the last second of its day, so that it names that day and not the next.
    const time = Math.min(clock(close), day - second)
    return changeTimeBySpecialTimeZone(instantOf(zone, (endDay - back) * day + time), panelName, zone)
  }
  return end
}

/** The sessions (ms) that are not over at `time`, on the trading day that holds `dayTime`. */
function sessionsFrom(time: number, dayTime: number, week: Week, panelName: string) {
  const zone = getTimeZoneByPanelName(dayTime, panelName)
  const date = Math.floor(wallTime(zone, dayTime) / day)
  return (week[weekdayOf(date)] ?? [])
    .map(({ open, close }) => ({
      open: instantOf(zone, date * day + clock(open)),
      close: instantOf(zone, date * day + clock(close)),
    }))
    .filter(({ close }) => close > time)
}

/**
 * The end (s) of a bar of a user-made period. The service ends the newest bar where its data ends, so one that is still
 * growing is extended to its full count, but never into another trading day, or for longer units into another year.
 */
export function adjustCustomBarEnd(
  t: number,
  aggregated: number,
  beginTime: number | undefined,
  isNewest: boolean,
  period: Period,
  panelName: string,
): number {
  const week = weekOf(panelName)
  if (!week) return t
  const isWithinDay = period.peiod < PeriodUnit.day
  const isGrowing = isNewest && beginTime && (isWithinDay ? t >= beginTime : t <= beginTime)
  const missing = isGrowing ? period.periodNum - aggregated : 0
  const end = t * second
  if (isWithinDay) {
    return afterTrading(end, missing, period.millisecond / period.periodNum, week, panelName) / second
  }
  const one = getPeriodDate(`${period.periodType}1`)
  let units = period.peiod === PeriodUnit.day ? calendarDays(end, missing, week, panelName) : missing
  const yearAfter = (count: number) => yearOf(wallTimeOf(later(end, count, one, panelName), panelName))
  while (units > 0 && yearAfter(units) > yearAfter(0)) units--
  const single = { ...period, name: `${period.periodType}1`, periodNum: 1 }
  return createdEndTime(later(end, units, one, panelName) / second, single, panelName)
}

/** The time at which so many further units have been traded, or the close of the trading day. A unit ends with its session. */
function afterTrading(from: number, units: number, length: number, week: Week, panelName: string): number {
  let end = from
  for (let i = 0; i < units; i++) {
    // What ends at midnight is of the day before.
    const [session] = sessionsFrom(end, from - second, week, panelName)
    if (!session) break
    end = Math.min(Math.max(end, session.open) + length, session.close)
  }
  return end
}

/** How many calendar days hold `tradingDays` trading days after a time; as many as asked for when the week has none. */
function calendarDays(from: number, tradingDays: number, week: Week, panelName: string): number {
  const first = Math.floor(wallTimeOf(from, panelName) / day)
  let days = 0
  for (let found = 0; found < tradingDays; ) {
    days += 1
    if (week[weekdayOf(first + days)]?.length) found += 1
    if (days > longestHoliday * tradingDays) return tradingDays
  }
  return days
}
