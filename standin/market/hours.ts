/**
 * Trading hours: the weekly sessions of a symbol in the time zone of its exchange, and when they take place. A trading
 * day is identified by its date, as the number of days since 1970. It may open on the evening before.
 */
import { IANAZone } from 'luxon'
import { getOrCreate } from '../getOrCreate'

/** Local times as HHMM numbers. 2400 is the midnight at the end of a day. */
export interface Session {
  readonly open: number
  readonly close: number
}

export interface Hours {
  /** An IANA time zone, or one of the services' own time zones below. */
  readonly zone: string
  /**
   * Sessions of each weekday, Sunday first. If the first session opens at a later time of day than the last one closes,
   * it takes place on the evening before.
   */
  readonly trade: readonly (readonly Session[])[]
  /** Hours before the regular sessions. The symbol then has the status `preMarket`, but no ticks. */
  readonly preMarket?: Session
  /** Hours after the regular sessions. The symbol then has the status `afterMarket`, but no ticks. */
  readonly afterMarket?: Session
}

interface SessionTime {
  readonly start: number
  readonly end: number
  /** Number of trading seconds on the same day before this session. */
  readonly secondsBefore: number
}

export const dayMs = 86_400_000

export const yearOf = (time: number) => new Date(time).getUTCFullYear()

/** Converts an HHMM number to minutes since midnight: 2130 → 1290. */
export const minutesOf = (hhmm: number) => Math.floor(hhmm / 100) * 60 + (hhmm % 100)

/** Returns the weekday: 0 is Sunday. Day 0, 1 January 1970, was a Thursday. */
export const weekdayOf = (day: number) => (((day + 4) % 7) + 7) % 7

export const isTradingDay = (hours: Hours, day: number) => hours.trade[weekdayOf(day)].length > 0

export const tradingSecondsOf = (hours: Hours, day: number) =>
  hours.trade[weekdayOf(day)].reduce((sum, { open, close }) => sum + (minutesOf(close) - minutesOf(open)) * 60, 0)

/** Returns the trading day before `day`, or the next one if `step` is 1. */
export function adjacentTradingDay(hours: Hours, day: number, step: 1 | -1 = -1): number {
  let adjacentDay = day + step
  while (!isTradingDay(hours, adjacentDay)) adjacentDay += step
  return adjacentDay
}

/**
 * Returns when the date of the trading day changes, in minutes from midnight: negative if the day begins on the
 * evening before, otherwise 0.
 */
export function dayStartMinutes({ trade }: Hours): number {
  const firstSessions = trade.find((daySessions) => daySessions.length > 0)!
  return firstSessions[0].open >= firstSessions[firstSessions.length - 1].close
    ? minutesOf(firstSessions[0].open) - 1440
    : 0
}

const cachedSessionTimes = new WeakMap<Hours, Map<number, SessionTime[]>>()

/** Returns the sessions of a trading day as timestamps. */
export function sessionTimesOf(hours: Hours, day: number): SessionTime[] {
  const timesByDay = getOrCreate(cachedSessionTimes, hours, () => new Map())
  return getOrCreate(timesByDay, day, () => computeSessionTimes(hours, day))
}

function computeSessionTimes(hours: Hours, day: number): SessionTime[] {
  const sessions = hours.trade[weekdayOf(day)]
  const beginsInEvening = dayStartMinutes(hours) < 0
  let secondsSoFar = 0
  return sessions.map(({ open, close }) => {
    const date = beginsInEvening && open >= sessions[0].open ? day - 1 : day
    const seconds = (minutesOf(close) - minutesOf(open)) * 60
    const start = timestampOf(hours.zone, date, minutesOf(open))
    secondsSoFar += seconds
    return { start, end: start + seconds * 1000, secondsBefore: secondsSoFar - seconds }
  })
}

/** Returns the last trading day that has opened at or before `time`. */
export function tradingDayAt(hours: Hours, time: number): number {
  let day = Math.floor((time + utcOffsetAt(hours.zone, time) * 60_000) / dayMs) + 1
  while (!isTradingDay(hours, day) || sessionTimesOf(hours, day)[0].start > time) day--
  return day
}

/** Returns the timestamp of a local time in `zone`, which is given as minutes after midnight of `day`. */
export function timestampOf(zone: string, day: number, minutes: number): number {
  const localTime = day * dayMs + minutes * 60_000
  const estimate = localTime - utcOffsetAt(zone, localTime) * 60_000
  return localTime - utcOffsetAt(zone, estimate) * 60_000
}

/** Name of the services' own time zone, two hours east of UTC, without summer time. */
export const serverZone = 'velmarsh'
/** Name of the services' time zone for symbols that change to summer time on the same day as New York. */
export const serverZoneWithSummer = 'velmarsh with summer time'

const cachedOffsets = new Map<string, Map<number, number>>()

/**
 * Returns the UTC offset in minutes, positive in the east. It is cached for each hour, because
 * clocks change on the hour.
 */
function utcOffsetAt(zone: string, time: number): number {
  if (zone === serverZone) return 120
  if (zone === serverZoneWithSummer) return utcOffsetAt('America/New_York', time) + 420
  const offsetsByHour = getOrCreate(cachedOffsets, zone, () => new Map())
  return getOrCreate(offsetsByHour, Math.floor(time / 3_600_000), () => IANAZone.create(zone).offset(time))
}

/** Returns the UTC offset in hours, positive in the east. */
export const utcOffsetHours = (zone: string, time: number): number => utcOffsetAt(zone, time) / 60

/**
 * Returns what the trading service reports about a time zone: its name, its winter offset as an HHMM number, and
 * whether it has summer time.
 */
export function zoneInfo(zone: string): { timezone: string; zoneId: number; dst: boolean } {
  const offsets = [Date.UTC(2026, 0), Date.UTC(2026, 6)].map((time) => utcOffsetAt(zone, time))
  const winterOffset = Math.min(...offsets)
  const timezone = zone === serverZoneWithSummer ? serverZone : zone
  return { timezone, zoneId: Math.trunc(winterOffset / 60) * 100 + (winterOffset % 60), dst: offsets[0] !== offsets[1] }
}
