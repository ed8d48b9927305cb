/** Calendar of a time zone: lists days, weeks, months, quarters and years, and splits times into date parts. */
import type { SummerWinterTable } from '../state/records'
import { webChart_TimeDisplayType } from '../vocabulary/enumerations'
import { absoluteMonthOf, dayOf, startOfMonth, startOfWeek, weekdayOf, weekNumberOf, yearOf } from './dates'
import { DAY, HOUR, WEEK } from './lengths'
import { type ServerClock, serverOffsetHours } from './serverClock'
import { instantOf, wallTime } from './zoneOffsets'

export type CalendarInterval = 'day' | 'week' | 'month' | 'quarter' | 'year'

/** Calendar intervals by their codes in `PeriodList`. */
export const calendarIntervals: Readonly<Record<number, CalendarInterval | undefined>> = {
  2: 'day',
  3: 'week',
  4: 'month',
  5: 'quarter',
  6: 'year',
}
export const yearCode = 6

interface IntervalSteps {
  /**
   * Returns the start of the interval that contains `wallMs`. Both are wall times: the local time
   * in ms, as if it were UTC.
   */
  readonly startOf: (wallMs: number) => number
  readonly nextStart: (start: number) => number
}

const monthSteps = (count: number): IntervalSteps => ({
  startOf: (wallMs) => {
    const month = absoluteMonthOf(wallMs)
    // Months are counted from a January, so each quarter and year begins at a multiple of `count`.
    return startOfMonth(month - (month % count))
  },
  nextStart: (start) => startOfMonth(absoluteMonthOf(start) + count),
})

const intervals: Readonly<Record<CalendarInterval, IntervalSteps>> = {
  day: { startOf: (wallMs) => dayOf(wallMs) * DAY, nextStart: (start) => start + DAY },
  week: { startOf: startOfWeek, nextStart: (start) => start + WEEK },
  month: monthSteps(1),
  quarter: monthSteps(3),
  year: monthSteps(12),
}

type IntervalRange = { start: number; end: number }

/**
 * Returns all intervals from the one that contains `start` to the one that contains `end`. All times are wall times.
 * Each interval ends where the next begins.
 */
function intervalsBetween(start: number, end: number, interval: CalendarInterval): IntervalRange[] {
  const steps = intervals[interval]
  if (!steps) throw new Error('Invalid interval provided. Please use "day", "week", "month", "quarter", or "year".')
  const { startOf, nextStart } = steps
  const ranges: IntervalRange[] = []
  for (let intervalStart = startOf(start); intervalStart <= end; intervalStart = nextStart(intervalStart)) {
    ranges.push({ start: intervalStart, end: nextStart(intervalStart) })
  }
  return ranges
}

function requireValidRange(start: number, end: number): void {
  if (!Number.isFinite(start) || !Number.isFinite(end) || start > end) {
    throw new Error(
      'Invalid timestamps provided. Please ensure the timestamps are valid and startTimestamp <= endTimestamp.',
    )
  }
}

/** Returns the intervals between two times in the calendar of `zone`. Each interval ends where the next begins. */
export function getTimeRangesBetween(
  zone: string | undefined,
  start: number,
  end: number,
  interval: CalendarInterval = 'day',
): IntervalRange[] {
  requireValidRange(start, end)
  const wallRanges = intervalsBetween(wallTime(zone, start), wallTime(zone, end), interval)
  return wallRanges.map((range) => ({ start: instantOf(zone, range.start), end: instantOf(zone, range.end) }))
}

/**
 * Like `getTimeRangesBetween`, but for wall times of the server's time zone. The end of an interval is its last
 * millisecond, not the start of the next interval. Both ends use the UTC offset of the interval's start. When summer
 * time begins or ends, two intervals therefore overlap or leave a gap of one hour.
 */
export function getRangesWithDST(
  wallStart: number,
  wallEnd: number,
  summerTable: SummerWinterTable,
  interval: CalendarInterval,
): IntervalRange[] {
  requireValidRange(wallStart, wallEnd)
  return intervalsBetween(wallStart, wallEnd, interval).map(({ start, end }) => {
    const summerRanges = summerTable[yearOf(start)]?.summer ?? []
    // The table contains instants. A wall time is exact enough here, because clocks never change near midnight.
    const isSummer = summerRanges.some(([summerStart, summerEnd]) => summerStart <= start && start < summerEnd)
    const utcOffset = isSummer ? 3 * HOUR : 2 * HOUR
    return { start: start - utcOffset, end: end - utcOffset - 1 }
  })
}

/** Returns the intervals between two times in the server's time zone. Each interval ends where the next begins. */
export function getServerTimeRanges(start: number, end: number, clock: ServerClock, interval: CalendarInterval) {
  requireValidRange(start, end)
  // The search begins an hour early and ends an hour late, because the offset at the midnights can differ by an hour
  // from the offset at `start` and `end`. The filter removes intervals that were found needlessly.
  const wallStart = start + (serverOffsetHours(start, clock) - 1) * HOUR
  const wallEnd = end + (serverOffsetHours(end, clock) + 1) * HOUR
  const toInstant = (midnight: number) => midnight - midnightOffsetHours(midnight, clock) * HOUR
  return intervalsBetween(wallStart, wallEnd, interval)
    .map((range) => ({ start: toInstant(range.start), end: toInstant(range.end) }))
    .filter((range) => range.end > start && range.start <= end)
}

/** Returns the server's offset from UTC at a midnight on the server, which is given as a wall time. */
function midnightOffsetHours(midnight: number, clock: ServerClock): number {
  // Clocks never change near midnight, so the wall time is exact enough here.
  const offsetHours = serverOffsetHours(midnight, clock)
  const isYearInTable = Boolean(clock.sumer_winter_time[yearOf(midnight)])
  if (!isYearInTable) return offsetHours
  // The table lists a clock change on the Friday before, for example on 8 instead of 10 March 2024. This Friday must
  // not end before its last hour of trading, so its midnight is at 22:00 UTC (UTC+2), not at 21:00 (UTC+3).
  return Math.min(offsetHours, serverOffsetHours(midnight - DAY, clock))
}

/**
 * Returns the instant of a date and time in a zone, or NaN for an unknown zone. Hour 24 is the midnight at the end of
 * the date.
 */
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

/**
 * Returns the date and time parts of an instant in a zone. For an unknown zone, the texts are "Invalid
 * DateTime" and the numbers NaN.
 */
export function parseTimeByTimeZone(time: number, zone?: string) {
  const wallMs = wallTime(zone, time)
  const date = new Date(wallMs)
  const toText = (value: number, digits = 2) =>
    Number.isNaN(wallMs) ? 'Invalid DateTime' : String(value).padStart(digits, '0')
  return {
    year: toText(date.getUTCFullYear(), 4),
    month: toText(date.getUTCMonth() + 1),
    day: toText(date.getUTCDate()),
    hours: toText(date.getUTCHours()),
    minutes: toText(date.getUTCMinutes()),
    seconds: toText(date.getUTCSeconds()),
    dayOfWeek: weekdayOf(dayOf(wallMs)),
    weekNumber: weekNumberOf(wallMs),
  }
}

/** Formats a time in a zone, for example "2024-02-15 09:30:00". */
export function convertToTimezone(time: number, zone?: string): string {
  const { year, month, day, hours, minutes, seconds } = parseTimeByTimeZone(time, zone)
  return year === 'Invalid DateTime' ? year : `${year}-${month}-${day} ${hours}:${minutes}:${seconds}`
}

/**
 * Formats a time in the device's time zone. Supports only one format. For all others, returns the number with a label.
 */
export function getTimeString(time: number, format: string): string {
  return format === webChart_TimeDisplayType.YYYY_MM_DD_HH_MM_SS ? convertToTimezone(time) : `时间戳:${time}`
}
