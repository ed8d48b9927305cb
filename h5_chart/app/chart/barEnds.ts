/** When a bar ends: by the calendar of its exchange, and for days and longer at the close of a trading day. */
import {
  addPeriods,
  getPeriodDate,
  getTimeZoneByPanelName,
  instantOf,
  type SessionHours,
  wallTime,
  webChart_GetPanelParamByName,
  weekdayOf,
} from '../../webchart/engine'
import { type Period, PeriodUnit } from '../tables/periods'

const [second, minute, hour, day] = [1000, 60_000, 3_600_000, 86_400_000]
/** How many days back from a period's end its last trading day is looked for. */
const daysBack = 5
/** No market is closed for so many days in a row. */
const longestHoliday = 14

/** HHMM as ms since midnight; 2400 is the midnight that ends the day. */
const clock = (hhmm: number) => Math.floor(hhmm / 100) * hour + (hhmm % 100) * minute

function weekOf(panelName: string): { week: readonly SessionHours[][]; zone: string } | undefined {
  const panel = webChart_GetPanelParamByName(panelName)
  return panel && { week: panel.trading_session.ori_array, zone: panel.trading_session.timezone }
}

/** The end (s) of the bar that starts at `t` (s); `t` itself when the chart is gone. */
export function createdEndTime(t: number, { name, peiod }: Period, panelName: string): number {
  const week = weekOf(panelName)?.week
  if (!week) return t
  const start = t * second
  const zone = getTimeZoneByPanelName(start, panelName)
  const end = addPeriods(start, 1, getPeriodDate(name), zone)
  if (peiod < PeriodUnit.day) return end / second
  return lastClose(end, week, zone) / second
}

/** The close of the last trading day before a period's end (ms); the end itself when there is none nearby. */
function lastClose(end: number, week: readonly SessionHours[][], zone: string): number {
  const endDay = Math.floor(wallTime(zone, end) / day)
  for (let back = 1; back <= daysBack; back++) {
    const sessions = week[weekdayOf(endDay - back)]
    const close = sessions?.at(-1)?.close
    if (close !== undefined) return instantOf(zone, (endDay - back) * day + clock(close))
  }
  return end
}

/**
 * The end (s) of a bar of a user-made period. The service ends the newest bar where its data ends, so one that is still
 * growing is extended to its full count.
 */
export function adjustCustomBarEnd(
  t: number,
  aggregated: number,
  beginTime: number | undefined,
  isNewest: boolean,
  period: Period,
  panelName: string,
): number {
  const sessions = webChart_GetPanelParamByName(panelName)?.trading_session
  if (!sessions) return t
  const isGrowing = isNewest && aggregated !== period.periodNum && Boolean(beginTime)
  const missing = period.periodNum - aggregated
  const end = t * second

  if (period.peiod < PeriodUnit.day) {
    if (!isGrowing || t < beginTime!) return t
    const grown = end + (missing / period.periodNum) * period.millisecond
    return clampBarEnd(end - second, grown, 'day', panelName) / second
  }
  let full = end
  if (isGrowing && t <= beginTime!) {
    const week = sessions.trading_across_status ? sessions.origin_trading_hour : sessions.ori_array
    const units = period.peiod === PeriodUnit.day ? calendarDays(end, missing, week ?? [], panelName) : missing
    const one = getPeriodDate(`${period.periodType}1`)
    full = clampBarEnd(end, addPeriods(end, units, one, getTimeZoneByPanelName(end, panelName)), 'year', panelName)
  }
  const single = { ...period, name: `${period.periodType}1`, periodNum: 1 }
  return createdEndTime(full / second, single, panelName)
}

/** How many calendar days hold `tradingDays` trading days after a time; as many as asked for when the week has none. */
function calendarDays(from: number, tradingDays: number, week: readonly SessionHours[][], panelName: string): number {
  const first = Math.floor(wallTime(getTimeZoneByPanelName(from, panelName), from) / day)
  let days = 0
  for (let found = 0; found < tradingDays; ) {
    days += 1
    if (week[weekdayOf(first + days)]?.length) found += 1
    if (days > longestHoliday * tradingDays) return tradingDays
  }
  return days
}

/** Keeps a bar's end inside the day or year in which the bar starts, by the exchange's calendar. */
function clampBarEnd(start: number, end: number, unit: 'day' | 'year', panelName: string): number {
  const zone = getTimeZoneByPanelName(start, panelName)
  const [startWall, endWall] = [wallTime(zone, start), wallTime(zone, end)]
  const yearOf = (wall: number) => new Date(wall).getUTCFullYear()
  if (unit === 'year') {
    if (yearOf(startWall) === yearOf(endWall)) return end
    return instantOf(zone, Date.UTC(yearOf(startWall) + 1, 0)) - 1
  }
  const startDay = Math.floor(startWall / day)
  return startDay === Math.floor(endWall / day) ? end : instantOf(zone, (startDay + 1) * day) - 1
}
