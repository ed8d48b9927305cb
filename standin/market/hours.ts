/**
 * When a symbol trades: weekly sessions in the exchange's zone, and the real times they stand for. A trading day goes by
 * its date, counted in days since 1970; it may open on the evening before.
 */
import { IANAZone } from 'luxon'
import { remembered } from '../getOrCreate'

/** Wall-clock times as HHMM numbers; 2400 is the midnight that ends a day. */
export interface Session {
  readonly open: number
  readonly close: number
}

export interface Hours {
  /** A zone name, or one of the services' own. */
  readonly zone: string
  /** Sunday first. A day whose first session opens later than its last one closes opens on the evening before. */
  readonly trade: readonly (readonly Session[])[]
  /** Quoted but not traded on the exchange's main market. */
  readonly preMarket?: Session
  readonly afterMarket?: Session
}

interface OpenTime {
  readonly start: number
  readonly end: number
  /** Trading seconds of the day before this session. */
  readonly before: number
}

export const dayLength = 86_400_000

export const yearOf = (time: number) => new Date(time).getUTCFullYear()

/** 2130 → 1290. */
export const minutesOf = (hhmm: number) => Math.floor(hhmm / 100) * 60 + (hhmm % 100)

/** 1 January 1970 was a Thursday. */
export const weekdayOf = (day: number) => (((day + 4) % 7) + 7) % 7

export const isTradingDay = (hours: Hours, day: number) => hours.trade[weekdayOf(day)].length > 0

export const secondsOf = (hours: Hours, day: number) =>
  hours.trade[weekdayOf(day)].reduce((sum, { open, close }) => sum + (minutesOf(close) - minutesOf(open)) * 60, 0)

/** The trading day before `day`, or after it with `step` 1. */
export function neighbour(hours: Hours, day: number, step: 1 | -1 = -1): number {
  let next = day + step
  while (!isTradingDay(hours, next)) next += step
  return next
}

/** Minutes from midnight to the time at which trading dates change: negative when a day opens on the evening before. */
export function dateChange({ trade }: Hours): number {
  const sessions = trade.find((list) => list.length > 0)!
  return sessions[0].open >= sessions[sessions.length - 1].close ? minutesOf(sessions[0].open) - 1440 : 0
}

const openTimes = new WeakMap<Hours, Map<number, OpenTime[]>>()

/** The sessions of a trading day as real times. */
export function openTimesOf(hours: Hours, day: number): OpenTime[] {
  const days = remembered(openTimes, hours, () => new Map())
  return remembered(days, day, () => findOpenTimes(hours, day))
}

function findOpenTimes(hours: Hours, day: number): OpenTime[] {
  const sessions = hours.trade[weekdayOf(day)]
  const eveningBefore = dateChange(hours) < 0
  let before = 0
  return sessions.map(({ open, close }) => {
    const date = eveningBefore && open >= sessions[0].open ? day - 1 : day
    const seconds = (minutesOf(close) - minutesOf(open)) * 60
    const start = instantOf(hours.zone, date, minutesOf(open))
    before += seconds
    return { start, end: start + seconds * 1000, before: before - seconds }
  })
}

/** The last trading day that has opened at `time`. */
export function dayAt(hours: Hours, time: number): number {
  let day = Math.floor((time + offsetAt(hours.zone, time) * 60_000) / dayLength) + 1
  while (!isTradingDay(hours, day) || openTimesOf(hours, day)[0].start > time) day--
  return day
}

/** The instant at which a clock in `zone` shows that many minutes after the midnight that starts `day`. */
export function instantOf(zone: string, day: number, minutes: number): number {
  const wall = day * dayLength + minutes * 60_000
  const guess = wall - offsetAt(zone, wall) * 60_000
  return wall - offsetAt(zone, guess) * 60_000
}

/** The services' own zone, two hours east of UTC; some of its symbols change their clocks with New York's. */
export const serverZone = 'velmarsh'
export const serverZoneWithSummer = 'velmarsh with summer time'

const offsets = new Map<string, Map<number, number>>()

/** Minutes east of UTC. Clocks change on the hour, so one look-up serves an hour. */
function offsetAt(zone: string, time: number): number {
  if (zone === serverZone) return 120
  if (zone === serverZoneWithSummer) return offsetAt('America/New_York', time) + 420
  const hours = remembered(offsets, zone, () => new Map())
  return remembered(hours, Math.floor(time / 3_600_000), () => IANAZone.create(zone).offset(time))
}

/** What a clock in the zone shows at that time, in hours east of UTC. */
export const hoursEast = (zone: string, time: number): number => offsetAt(zone, time) / 60

/** What the trading service tells about a zone: its name, its winter offset as an HHMM number, and whether it has a summer time. */
export function zoneFacts(zone: string): { timezone: string; zoneId: number; dst: boolean } {
  const offsets = [Date.UTC(2026, 0), Date.UTC(2026, 6)].map((time) => offsetAt(zone, time))
  const base = Math.min(...offsets)
  const timezone = zone === serverZoneWithSummer ? serverZone : zone
  return { timezone, zoneId: Math.trunc(base / 60) * 100 + (base % 60), dst: offsets[0] !== offsets[1] }
}
