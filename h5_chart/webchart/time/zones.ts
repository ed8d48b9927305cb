/** Time zones of the user, the exchanges and the server. All offsets are in hours east of UTC. */
import { webChart_GetPanelParamByName } from '../state/lookups'
import type { _PanelParam, TradingSession } from '../state/records'
import { specialTimezone } from '../vocabulary/enumerations'
import { dayOf, twoDigits } from './dates'
import { DAY, HOUR } from './lengths'
import { serverOffsetHours } from './serverClock'
import { zoneOffset } from './zoneOffsets'

export const TimezoneOffset = {
  UTC_0: 0,
  UTC_1: 1,
  UTC_2: 2,
  UTC_3: 3,
  UTC_3_30: 3.5,
  UTC_4: 4,
  UTC_4_30: 4.5,
  UTC_5: 5,
  UTC_5_30: 5.5,
  UTC_5_45: 5.75,
  UTC_6: 6,
  UTC_6_30: 6.5,
  UTC_7: 7,
  UTC_8: 8,
  UTC_8_30: 8.5,
  UTC_8_45: 8.75,
  UTC_9: 9,
  UTC_9_30: 9.5,
  UTC_10: 10,
  UTC_10_30: 10.5,
  UTC_11: 11,
  UTC_12: 12,
  UTC_12_45: 12.75,
  UTC_13: 13,
  UTC_13_45: 13.75,
  UTC_14: 14,
  UTC_MINUS_1: -1,
  UTC_MINUS_2: -2,
  UTC_MINUS_2_30: -2.5,
  UTC_MINUS_3: -3,
  UTC_MINUS_3_30: -3.5,
  UTC_MINUS_4: -4,
  UTC_MINUS_5: -5,
  UTC_MINUS_6: -6,
  UTC_MINUS_7: -7,
  UTC_MINUS_8: -8,
  UTC_MINUS_9: -9,
  UTC_MINUS_9_30: -9.5,
  UTC_MINUS_10: -10,
  UTC_MINUS_11: -11,
  UTC_MINUS_12: -12,
  /** Codes of two exchanges, not offsets. */
  UTC_SHANGHAI: 100,
  UTC_NASDAQ: 101,
} as const

/** The offsets that users can choose, sorted from east to west. */
export const utcOffsetList: readonly { readonly label: string; readonly value: number }[] = Object.values(
  TimezoneOffset,
)
  .filter((value) => value <= 14)
  .sort((a, b) => b - a)
  .map((value) => ({ label: offsetLabel(value), value }))

/** Formats an offset, for example as "+05:30". */
function offsetLabel(offsetHours: number): string {
  const sign = offsetHours < 0 ? '-' : '+'
  const totalMinutes = Math.round(Math.abs(offsetHours) * 60)
  const hours = twoDigits(Math.floor(totalMinutes / 60))
  const minutes = twoDigits(totalMinutes % 60)
  return `${sign}${hours}:${minutes}`
}

/**
 * Converts a time zone code of the server, such as -930, to an offset in hours, here -9.5. Returns
 * unknown codes unchanged.
 */
export function getTimezoneOffset(hhmmCode: number | string): number {
  const hhmm = Number.parseInt(String(hhmmCode), 10)
  // The label "-09:30" becomes the number -930.
  const offset = utcOffsetList.find(({ label }) => Number(label.replace(':', '')) === hhmm)
  return offset ? offset.value : hhmm
}

/** Returns the label of an offset, such as "+05:30", or "+08:00" for an offset that users can't choose. */
export function getTimezoneType(offset: number): string {
  return utcOffsetList.find(({ value }) => value === offset)?.label ?? '+08:00'
}

/**
 * Formats an offset as a zone for `zoneOffset`. Accepts any offset, because virtual zones (see `sessions.ts`) can have
 * one that users can't choose.
 */
const zoneText = (offsetHours: number) =>
  Number.isFinite(offsetHours) ? `UTC${offsetLabel(offsetHours)}` : 'UTC+08:00'

/**
 * Returns the time zone of a main panel's calendar: the exchange's, or the user's if the symbol has none. `time`
 * matters only for zones with summer time.
 */
export function getTimeZoneByPanelName(time: number, panelName: string): string {
  const panel = webChart_GetPanelParamByName(panelName)
  if (!panel) return 'UTC+08:00'
  const { timezone, trading_across_status, zoneDiff = 0 } = panel.trading_session
  // Browsers don't know the server's own zone.
  if (timezone === specialTimezone) return zoneText(serverOffsetHours(time, panel.trading_session))
  // Shifts midnight by `zoneDiff` hours, so that no trading day crosses it.
  if (trading_across_status) return zoneText(zoneOffset(timezone, time) / HOUR + zoneDiff)
  return timezone || zoneText(panel.cur_utc)
}

/** Returns the offset of the exchange at `time` in hours, including summer time, unlike `utc` in the session. */
export function exchangeOffset(time: number, session: TradingSession): number {
  const { timezone, utc } = session
  if (timezone === specialTimezone) return serverOffsetHours(time, session)
  const offset = zoneOffset(timezone, time) / HOUR
  // NaN if the browser doesn't know the zone.
  return Number.isFinite(offset) ? offset : utc
}

/** Returns the hours to add to `utc` in the session to get the server's offset at `time`. */
export const getVelmarshTimezoneOffset = (time: number, { trading_session }: _PanelParam): number =>
  serverOffsetHours(time, trading_session) - trading_session.utc

/** Formats an offset, for example as "+0530". */
export function formatTimezoneOffset(offset: number, extraHours = 0): string {
  return offsetLabel(offset + extraHours).replace(':', '')
}

/** Parses a text such as 2024-02-15T09:30:00+0800. Returns NaN for any other text. */
export function convertToTimestamp(text: string): number {
  const isDateTime = /^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d[+-]\d{4}$/.test(text)
  if (!isDateTime) return Number.NaN
  // `Date.parse` needs a colon in the offset, as in +08:00.
  return Date.parse(text.replace(/\d\d$/, ':$&'))
}

/** Splits an instant into date and time at a fixed offset. */
export function parseUtcTimestampWithOffset(time: number, offset: number) {
  const wallDate = new Date(time + offset * HOUR)
  return {
    year: wallDate.getUTCFullYear(),
    month: twoDigits(wallDate.getUTCMonth() + 1),
    day: twoDigits(wallDate.getUTCDate()),
    hours: twoDigits(wallDate.getUTCHours()),
    minutes: twoDigits(wallDate.getUTCMinutes()),
    seconds: twoDigits(wallDate.getUTCSeconds()),
    dayOfWeek: wallDate.getUTCDay(),
    startOfDayTimestamp: dayOf(wallDate.getTime()) * DAY - offset * HOUR,
  }
}

/**
 * Returns the date `days` days later and the instant at which it begins. `startOfDay` is the start of the given date,
 * at a fixed offset from UTC (see `parseUtcTimestampWithOffset`), so every day has 24 hours.
 */
export function addDaysToDate(year: number, month: number, day: number, startOfDay: number, days: number) {
  const date = new Date(Date.UTC(year, month - 1, day + days))
  return {
    calc_year: date.getUTCFullYear(),
    calc_month: date.getUTCMonth() + 1,
    calc_day: date.getUTCDate(),
    calc_week: date.getUTCDay(),
    startOfDayTimestamp: startOfDay + days * DAY,
  }
}
