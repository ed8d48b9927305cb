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
 * Returns all intervals from the one that contains `start` to the one that contains `end`, as wall times. Each interval
 * ends where the next begins.
 */
function intervalsBetween(start: number, end: number, { startOf, nextStart }: IntervalSteps): IntervalRange[] {
  const ranges: IntervalRange[] = []
  for (let intervalStart = startOf(start); intervalStart <= end; intervalStart = nextStart(intervalStart)) {
    ranges.push({ start: intervalStart, end: nextStart(intervalStart) })
  }
  return ranges
}

function requireSteps(start: number, end: number, interval: CalendarInterval): IntervalSteps {
  if (!Number.isFinite(start) || !Number.isFinite(end) || start > end) {
    throw new Error(
      'Invalid timestamps provided. Please ensure the timestamps are valid and startTimestamp <= endTimestamp.',
    )
  }
  const steps = intervals[interval]
  if (!steps) throw new Error('Invalid interval provided. Please use "day", "week", "month", "quarter", or "year".')
  return steps
}

/** Returns the intervals between two times in the calendar of `zone`. Each interval ends where the next begins. */
export function getTimeRangesBetween(
  zone: string | undefined,
  start: number,
  end: number,
  interval: CalendarInterval = 'day',
): IntervalRange[] {
  const steps = requireSteps(start, end, interval)
  const wallRanges = intervalsBetween(wallTime(zone, start), wallTime(zone, end), steps)
  return wallRanges.map((range) => ({ start: instantOf(zone, range.start), end: instantOf(zone, range.end) }))
}

/**
 * Like `getTimeRangesBetween`, but for the server's time zone, and the end of an interval is its last millisecond, not
 * the start of the next interval. Both ends use the UTC offset of the interval's start. When summer time begins or
 * ends, two intervals therefore overlap or leave a gap of one hour.
 */
export function getRangesWithDST(
  start: number,
  end: number,
  summerTable: SummerWinterTable,
  interval: CalendarInterval,
): IntervalRange[] {
  const steps = requireSteps(start, end, interval)
  return intervalsBetween(start, end, steps).map((range) => {
    // `getFullYear` uses the device's time zone. The year is the same in all zones, except near New Year.
    const summerRanges = summerTable[new Date(range.start).getFullYear()]?.summer ?? []
    const isSummer = summerRanges.some(([begin, finish]) => begin <= range.start && range.start < finish)
    // Wall times minus the offset from UTC are instants.
    const offset = isSummer ? 3 * HOUR : 2 * HOUR
    const lastMs = range.end - 1
    return { start: range.start - offset, end: lastMs - offset }
  })
}

/** Returns the intervals between two times in the server's time zone. Each interval ends where the next begins. */
export function getServerTimeRanges(start: number, end: number, clock: ServerClock, interval: CalendarInterval) {
  const steps = requireSteps(start, end, interval)
  const toInstant = (midnight: number) => {
    // The summer time table lists each clock change two days early, on a trading day. The midnight at the end of that
    // day is in winter time, so the smaller of the offsets at its start and at its end applies.
    const firstMidnight = clock.sumer_winter_time[yearOf(midnight)] ? midnight - DAY : midnight
    // Summer time never begins or ends near midnight, so `serverOffsetHours` may be called with a wall
    // time instead of an instant.
    const offsetHours = Math.min(serverOffsetHours(firstMidnight, clock), serverOffsetHours(midnight, clock))
    return midnight - offsetHours * HOUR
  }
  // Wall times of the server. The range is an hour longer on both sides, because a time near midnight may belong to the
  // previous or the next day. The filter below removes intervals that don't overlap the given times.
  const first = start + (serverOffsetHours(start, clock) - 1) * HOUR
  const last = end + (serverOffsetHours(end, clock) + 1) * HOUR
  return intervalsBetween(first, last, steps)
    .map((range) => ({ start: toInstant(range.start), end: toInstant(range.end) }))
    .filter((range) => range.end > start && range.start <= end)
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
