/** Dates in a zone: the days, weeks, months, quarters and years over a stretch of time, and the parts and text of a time. */
import type { SummerWinterTable } from '../state/records'
import { webChart_TimeDisplayType } from '../vocabulary/enumerations'
import { dayOf, monthOf, startOfMonth, startOfWeek, weekdayOf, weekNumberOf, yearOf } from './dates'
import { DAY, HOUR, WEEK } from './lengths'
import { type ServerClock, serverOffset } from './serverClock'
import { instantOf, wallTime } from './zoneOffsets'

export type CalendarInterval = 'day' | 'week' | 'month' | 'quarter' | 'year'

/** By the codes of `PeriodList`. */
export const calendarIntervals: Readonly<Record<number, CalendarInterval | undefined>> = {
  2: 'day',
  3: 'week',
  4: 'month',
  5: 'quarter',
  6: 'year',
}
export const yearCode = 6

interface IntervalSteps {
  /** The wall time at which the interval with this wall time begins. */
  readonly startOf: (wall: number) => number
  readonly next: (start: number) => number
}

const ofMonths = (count: number): IntervalSteps => ({
  startOf: (wall) => startOfMonth(monthOf(wall) - (monthOf(wall) % count)),
  next: (start) => startOfMonth(monthOf(start) + count),
})

const intervals: Readonly<Record<CalendarInterval, IntervalSteps>> = {
  day: { startOf: (wall) => dayOf(wall) * DAY, next: (start) => start + DAY },
  week: { startOf: startOfWeek, next: (start) => start + WEEK },
  month: ofMonths(1),
  quarter: ofMonths(3),
  year: ofMonths(12),
}

/** The intervals from the one that holds `start` to the one that holds `end`, as wall times [start, next start]. */
function* intervalsBetween(start: number, end: number, { startOf, next }: IntervalSteps) {
  for (let from = startOf(start); from <= end; from = next(from)) yield [from, next(from)] as const
}

function checkedSteps(start: number, end: number, interval: CalendarInterval): IntervalSteps {
  if (!Number.isFinite(start) || !Number.isFinite(end) || start > end) {
    throw new Error(
      'Invalid timestamps provided. Please ensure the timestamps are valid and startTimestamp <= endTimestamp.',
    )
  }
  const steps = intervals[interval]
  if (!steps) throw new Error('Invalid interval provided. Please use "day", "week", "month", "quarter", or "year".')
  return steps
}

/** The intervals of a zone's calendar that cover two times; each ends where the next begins. */
export function getTimeRangesBetween(
  zone: string | undefined,
  start: number,
  end: number,
  interval: CalendarInterval = 'day',
): { start: number; end: number }[] {
  const steps = checkedSteps(start, end, interval)
  return Array.from(intervalsBetween(wallTime(zone, start), wallTime(zone, end), steps), ([from, to]) => ({
    start: instantOf(zone, from),
    end: instantOf(zone, to),
  }))
}

/**
 * The same in the server's own zone, with the last millisecond of each interval as its end. An interval keeps the offset
 * of its start, so that two of them overlap or leave a gap of an hour where summer time begins or ends.
 */
export function getRangesWithDST(
  start: number,
  end: number,
  summerTable: SummerWinterTable,
  interval: CalendarInterval,
): { start: number; end: number }[] {
  const steps = checkedSteps(start, end, interval)
  return Array.from(intervalsBetween(start, end, steps), ([from, to]) => {
    const summer = summerTable[new Date(from).getFullYear()]?.summer ?? []
    const offset = summer.some(([begin, finish]) => from >= begin && from < finish) ? 3 * HOUR : 2 * HOUR
    return { start: from - offset, end: to - 1 - offset }
  })
}

/** The intervals of the server's own clock that cover two times; each ends where the next begins. */
export function getServerRanges(
  start: number,
  end: number,
  clock: ServerClock,
  interval: CalendarInterval,
): { start: number; end: number }[] {
  const steps = checkedSteps(start, end, interval)
  const instant = (midnight: number) => {
    // A table changes the clocks two days early, while the market is open: that day ends by the old ones.
    const dayBefore = clock.sumer_winter_time[yearOf(midnight)] ? midnight - DAY : midnight
    // No clock changes near midnight, so the wall time does for the real one.
    return midnight - Math.min(serverOffset(dayBefore, clock), serverOffset(midnight, clock)) * HOUR
  }
  // So the hour beside a midnight may belong to the other day.
  const first = start + (serverOffset(start, clock) - 1) * HOUR
  const last = end + (serverOffset(end, clock) + 1) * HOUR
  const ranges = Array.from(intervalsBetween(first, last, steps), ([from, to]) => ({
    start: instant(from),
    end: instant(to),
  }))
  return ranges.filter((range) => range.end > start && range.start <= end)
}

/** The instant of a date and time in a zone; an hour of 24 is the midnight that ends the date. NaN for an unknown zone. */
export function getTimestampFromDateInTimezone(
  year: number,
  month: number,
  day: number,
  hour = 0,
  minute = 0,
  second = 0,
  zone?: string,
): number {
  return instantOf(zone, Date.UTC(year, month - 1, day, hour, minute, second))
}

/** The parts of a time in a zone. An unknown zone has "Invalid DateTime" for texts and NaN for numbers. */
export function parseTimeByTimeZone(time: number, zone?: string) {
  const wall = wallTime(zone, time)
  const date = new Date(wall)
  const text = (value: number, digits = 2) =>
    Number.isNaN(wall) ? 'Invalid DateTime' : String(value).padStart(digits, '0')
  return {
    year: text(date.getUTCFullYear(), 4),
    month: text(date.getUTCMonth() + 1),
    day: text(date.getUTCDate()),
    hours: text(date.getUTCHours()),
    minutes: text(date.getUTCMinutes()),
    seconds: text(date.getUTCSeconds()),
    dayOfWeek: weekdayOf(dayOf(wall)),
    weekNumber: weekNumberOf(wall),
  }
}

/** 2024-02-15 09:30:00 */
export function convertToTimezone(time: number, zone?: string): string {
  const { year, month, day, hours, minutes, seconds } = parseTimeByTimeZone(time, zone)
  return year === 'Invalid DateTime' ? year : `${year}-${month}-${day} ${hours}:${minutes}:${seconds}`
}

/** A time on the device's clock; for a format that isn't built, its number. */
export function getTimeString(time: number, format: string): string {
  return format === webChart_TimeDisplayType.YYYY_MM_DD_HH_MM_SS ? convertToTimezone(time) : `时间戳:${time}`
}
