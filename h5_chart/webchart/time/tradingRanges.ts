/**
 * Computes the trading time ranges of a period between two times, in the exchange's time zone. Market profiles use
 * these ranges. Hosts can use them to request bars of custom periods, which the services don't store.
 */
import type { _PanelParam } from '../state/records'
import { type PeriodUnit, peiodUnitType, specialTimezone } from '../vocabulary/enumerations'
import { dayOf, startOfMonth, startOfWeek, startOfYear, weekdayOf, yearOf } from './dates'
import { DAY, HOUR, MINUTE, SECOND, WEEK } from './lengths'
import { getPeriodDate } from './periodCodes'
import { timeToMinutes } from './sessions'
import { groupUnits } from './slotGroups'
import { tradingDays } from './slotWalk'
import { instantOf } from './zoneOffsets'
import { getVelmarshTimezoneOffset } from './zones'

/** Start and end in ms. The end is exclusive. */
export type TimeRange = [number, number]

/** Converts a day and a time of day at the exchange to an instant. */
type TimeConverter = (day: number, timeOfDay?: number) => number

const maxYears = 3000
const maxDays = 10_000

/**
 * Returns the trading ranges that overlap the time from `start` to `end`, oldest first. Days, weeks and months begin at
 * midnight of the exchange's winter time, even in summer.
 */
export function getLongXstandTradingTime5Future(
  start: number,
  end: number,
  panel: _PanelParam,
  period = panel.period,
): TimeRange[] {
  return rangesBetween(start, end, panel, period, winterTimeConverter(panel))
}

/** Like `getLongXstandTradingTime5Future`, but in summer, days begin at midnight of the exchange's summer time. */
export function getLongXstandTradingTime5FutureWithVelmarsh(
  start: number,
  end: number,
  panel: _PanelParam,
  period = panel.period,
): TimeRange[] {
  return rangesBetween(start, end, panel, period, summerTimeConverter(panel))
}

function winterTimeConverter({ trading_session: { utc } }: _PanelParam): TimeConverter {
  return (day, timeOfDay = 0) => day * DAY + timeOfDay - utc * HOUR
}

function summerTimeConverter(panel: _PanelParam): TimeConverter {
  const { dst, timezone } = panel.trading_session
  const winterInstant = winterTimeConverter(panel)
  if (!dst || !timezone) return winterInstant
  if (timezone !== specialTimezone) return (day, timeOfDay = 0) => instantOf(timezone, day * DAY + timeOfDay)
  return (day, timeOfDay) => winterInstant(day, timeOfDay) - getVelmarshTimezoneOffset(winterInstant(day), panel) * HOUR
}

function rangesBetween(
  start: number,
  end: number,
  panel: _PanelParam,
  periodCode: string,
  dayConverter: TimeConverter,
): TimeRange[] {
  const { type, n, v } = getPeriodDate(periodCode)
  if (type === peiodUnitType.tick || v === 0) return []
  // Starts one day earlier: `utc` is the same in summer and winter, so the computed day can be one day
  // ahead of the exchange's date.
  const firstDay = dayOf(start + panel.trading_session.utc * HOUR) - 1
  let ranges: Iterable<TimeRange>
  if (type < peiodUnitType.day) ranges = intradayRanges(firstDay, end, panel, v, type)
  else
    ranges = calendarRanges(
      firstDay,
      end,
      panel,
      n,
      type,
      type === peiodUnitType.day ? dayConverter : winterTimeConverter(panel),
    )
  return Array.from(ranges)
    .filter(([from, to]) => to > from && to > start && from < end)
    .sort((a, b) => a[0] - b[0])
}

/**
 * Yields ranges for periods in seconds, minutes or hours. If trading pauses within a day, a range continues after the
 * break, but never on the next day.
 */
function* intradayRanges(
  firstDay: number,
  end: number,
  panel: _PanelParam,
  lengthMs: number,
  type: PeriodUnit,
): Generator<TimeRange> {
  const toInstant = summerTimeConverter(panel)
  const unitMs = type === peiodUnitType.second ? SECOND : MINUTE
  for (let day = firstDay; day < firstDay + maxDays && toInstant(day) < end; day++) {
    const sessions = panel.trading_session.ori_array[weekdayOf(day)] ?? []
    const intervals = sessions.map(({ open, close }) => {
      const start = toInstant(day, timeToMinutes(open) * MINUTE)
      const finish = toInstant(day, timeToMinutes(close) * MINUTE)
      return { start, unitCount: (finish - start) / unitMs, end: finish }
    })
    for (const { s, e } of groupUnits(intervals, unitMs, lengthMs / unitMs)) yield [s, e]
  }
}

/** Yields ranges of one or more days, weeks or months. Each year begins with a new range. */
function* calendarRanges(
  firstDay: number,
  end: number,
  panel: _PanelParam,
  unitsPerRange: number,
  type: PeriodUnit,
  toInstant: TimeConverter,
): Generator<TimeRange> {
  const firstYear = yearOf(firstDay * DAY)
  for (let year = firstYear; year < firstYear + maxYears && toInstant(dayOf(startOfYear(year))) < end; year++) {
    const units = unitsOfYear(year, type, panel)
    for (let i = 0; i < units.length; i += unitsPerRange) {
      yield [toInstant(units[i].firstDay), toInstant(units[Math.min(i + unitsPerRange, units.length) - 1].endDay)]
    }
  }
}

/** Returns the trading days, weeks or months of a year as ranges of days. `endDay` is exclusive. */
function unitsOfYear(year: number, type: PeriodUnit, panel: _PanelParam): { firstDay: number; endDay: number }[] {
  const [yearStart, yearEnd] = [dayOf(startOfYear(year)), dayOf(startOfYear(year + 1))]
  if (type === peiodUnitType.day) {
    return tradingDays(panel.trading_session.ori_array, yearStart, yearEnd).map((day) => ({
      firstDay: day,
      endDay: day + 1,
    }))
  }
  const unitStarts = [yearStart]
  if (type === peiodUnitType.month) {
    for (let month = 1; month < 12; month++) unitStarts.push(dayOf(startOfMonth(year * 12 + month)))
  } else {
    // The first week of a year lasts until the first Monday after 1 January. A Monday on 31 December
    // doesn't begin a new week.
    const firstMonday = dayOf(startOfWeek(yearStart * DAY) + WEEK)
    for (let monday = firstMonday; monday < yearEnd - 1; monday += 7) unitStarts.push(monday)
  }
  return unitStarts.map((firstDay, i) => ({ firstDay, endDay: unitStarts[i + 1] ?? yearEnd }))
}

/** The fields of the page's period record that the engine reads. */
interface PeriodLength {
  readonly peiod: number
  /** 0 for ticks and seconds. */
  readonly millisecond: number
}

const barsPerBatch = 500

/**
 * Returns the start of a day that is about 500 bars before `time`, or after it if `direction` isn't 0. The day limits a
 * request for one batch of bars.
 */
export function getEndTimeByPeriod(panel: _PanelParam, time: number, period: PeriodLength, direction = 0): number {
  const { ori_array: tradingWeek, utc } = panel.trading_session
  const lengths = tradingWeek.flat().map(({ open, close }) => timeToMinutes(close) - timeToMinutes(open))
  const weekMinutes = lengths.reduce((sum, length) => sum + length, 0)
  const weekDays = tradingWeek.filter((sessions) => sessions.length > 0).length
  const barMinutes = period.millisecond / MINUTE
  // Bars of hour periods are never longer than a session.
  const tradedMinutes = period.peiod === peiodUnitType.hour ? Math.min(barMinutes, Math.max(...lengths, 0)) : barMinutes
  const batchDays = weekMinutes > 0 ? Math.floor(((tradedMinutes * barsPerBatch) / weekMinutes) * weekDays) + 1 : 1

  const startDay = dayOf(time + utc * HOUR)
  const dayAt = (distance: number) => (direction === 0 ? startDay - distance : startDay + distance)
  const hasNoTrading = !tradingWeek[weekdayOf(dayAt(batchDays))]?.length
  return dayAt(batchDays <= 2 && hasNoTrading ? 4 : batchDays) * DAY - utc * HOUR
}

/** Types of requests for bars that the service assembles from shorter ones. */
const requestType = { seconds: 1, withinDay: 2, days: 3 } as const

interface CustomKlineRequest {
  startTime: number
  endTime: number
  /** The slots of the bars, newest first. */
  timeRange: TimeRange[]
  type: number
}

/**
 * Creates a request for one batch of bars of a custom period before `time`, or after it if `direction` isn't 0. The
 * times in the request are in seconds.
 */
export function getCustomIntervalKlineParams(
  time: number,
  panel: _PanelParam,
  period: PeriodLength,
  direction = 0,
): CustomKlineRequest {
  const farEnd = Math.max(0, getEndTimeByPeriod(panel, time, period, direction))
  const [start, end] = direction === 0 ? [farEnd, time] : [time, farEnd]
  const slots = getLongXstandTradingTime5Future(start, end, panel).map(
    ([from, to]): TimeRange => [from / 1000, to / 1000],
  )
  let type: number = requestType.days
  if (period.peiod === peiodUnitType.second) type = requestType.seconds
  else if (period.peiod < peiodUnitType.day) type = requestType.withinDay
  return {
    startTime: slots.length > 0 ? slots[0][0] : start / 1000,
    endTime: slots.length > 0 ? slots[slots.length - 1][1] : end / 1000,
    timeRange: slots.reverse(),
    type,
  }
}
