/**
 * Computes the trading time ranges of a period between two times, in the exchange's time zone. Market profiles use
 * these ranges. Hosts can use them to request bars of custom periods, which the services don't store.
 */
import type { _PanelParam, TimeSlot, TradingWeek } from '../state/records'
import { type PeriodUnit, peiodUnitType, specialTimezone } from '../vocabulary/enumerations'
import { dayOf, startOfMonth, startOfWeek, startOfYear, weekdayOf, yearOf } from './dates'
import { DAY, HOUR, MINUTE, SECOND } from './lengths'
import { getPeriodDate, type PeriodDate } from './periodCodes'
import { timeToMinutes } from './sessions'
import { groupEnds, groupUnits } from './slotGroups'
import { tradingDays } from './slotWalk'
import { instantOf } from './zoneOffsets'
import { getVelmarshTimezoneOffset } from './zones'

/** Start and end in ms. The end is exclusive. */
export type TimeRange = [number, number]

/** Converts a day and a time of day at the exchange to an instant. */
type TimeConverter = (day: number, timeOfDay?: number) => number

/** Limits for an `end` that is infinite or much too late. */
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
  return slotsBetween(start, end, panel, period, winterTimeConverter(panel)).map(toTimeRange)
}

/** Like `getLongXstandTradingTime5Future`, but in summer, days begin at midnight of the exchange's summer time. */
export function getLongXstandTradingTime5FutureWithVelmarsh(
  start: number,
  end: number,
  panel: _PanelParam,
  period = panel.period,
): TimeRange[] {
  return slotsBetween(start, end, panel, period, summerTimeConverter(panel)).map(toTimeRange)
}

const toTimeRange = ({ s, e }: TimeSlot): TimeRange => [s, e]

function winterTimeConverter({ trading_session: { utc } }: _PanelParam): TimeConverter {
  return (day, timeOfDay = 0) => day * DAY + timeOfDay - utc * HOUR
}

function summerTimeConverter(panel: _PanelParam): TimeConverter {
  const { dst, timezone } = panel.trading_session
  const toWinterInstant = winterTimeConverter(panel)
  if (!dst || !timezone) return toWinterInstant
  if (timezone === specialTimezone) {
    // Browsers don't know the summer time of the server's own zone.
    return (day, timeOfDay) => {
      const summerHours = getVelmarshTimezoneOffset(toWinterInstant(day), panel)
      return toWinterInstant(day, timeOfDay) - summerHours * HOUR
    }
  }
  return (day, timeOfDay = 0) => instantOf(timezone, day * DAY + timeOfDay)
}

/** The slots to compute: those of `period` from the day `firstDay` to the time `end`. */
interface SlotsRequest {
  readonly firstDay: number
  readonly end: number
  readonly period: PeriodDate
  readonly tradingWeek: TradingWeek
  readonly toInstant: TimeConverter
}

/**
 * Returns the slots that overlap the time from `start` to `end`, oldest first. `dayConverter` determines when the slots
 * of daily periods begin and end.
 */
function slotsBetween(
  start: number,
  end: number,
  panel: _PanelParam,
  periodCode: string,
  dayConverter: TimeConverter,
): TimeSlot[] {
  const period = getPeriodDate(periodCode)
  if (period.type === peiodUnitType.tick || period.v === 0) return []
  const { ori_array: tradingWeek, utc } = panel.trading_session
  // A day earlier, to be safe. The filter below removes slots that aren't needed.
  const firstDay = dayOf(start + utc * HOUR) - 1
  const isIntraday = period.type < peiodUnitType.day
  let toInstant = dayConverter
  // Periods below one day always follow summer time, and those above never do.
  if (isIntraday) toInstant = summerTimeConverter(panel)
  if (period.type > peiodUnitType.day) toInstant = winterTimeConverter(panel)
  const request = { firstDay, end, period, tradingWeek, toInstant }
  const slots = isIntraday ? intradaySlots(request) : calendarSlots(request)
  return Array.from(slots)
    .filter(({ s, e }) => e > s && e > start && s < end)
    .sort((a, b) => a.s - b.s)
}

/**
 * Yields slots for periods in seconds, minutes or hours. If trading pauses within a day, a slot continues after the
 * break, but never on the next day.
 */
function* intradaySlots({ firstDay, end, period, tradingWeek, toInstant }: SlotsRequest): Generator<TimeSlot> {
  // Hours are counted in minutes.
  const unitMs = period.type === peiodUnitType.second ? SECOND : MINUTE
  const unitsPerSlot = period.v / unitMs
  for (let day = firstDay; day < firstDay + maxDays && toInstant(day) < end; day++) {
    const sessions = tradingWeek[weekdayOf(day)] ?? []
    const intervals = sessions.map(({ open, close }) => ({
      s: toInstant(day, timeToMinutes(open) * MINUTE),
      e: toInstant(day, timeToMinutes(close) * MINUTE),
    }))
    yield* groupUnits(intervals, unitMs, unitsPerSlot)
  }
}

/**
 * Yields slots of one or more days, weeks or months. Each year begins with a new slot. `firstDay` only selects the
 * first year, so earlier slots of that year are included.
 */
function* calendarSlots({ firstDay, end, period, tradingWeek, toInstant }: SlotsRequest): Generator<TimeSlot> {
  const firstYear = yearOf(firstDay * DAY)
  for (let year = firstYear; year < firstYear + maxYears; year++) {
    const newYearsDay = dayOf(startOfYear(year))
    const isNeeded = toInstant(newYearsDay) < end
    if (!isNeeded) return
    const units = unitsOfYear(year, period.type, tradingWeek)
    for (const { first, last } of groupEnds(units, period.n)) {
      yield { s: toInstant(first.firstDay), e: toInstant(last.endDay) }
    }
  }
}

/** Returns the trading days, weeks or months of a year as ranges of days. `endDay` is exclusive. */
function unitsOfYear(year: number, type: PeriodUnit, tradingWeek: TradingWeek): { firstDay: number; endDay: number }[] {
  const yearStart = dayOf(startOfYear(year))
  const yearEnd = dayOf(startOfYear(year + 1))
  if (type === peiodUnitType.day) {
    return tradingDays(tradingWeek, yearStart, yearEnd).map((day) => ({ firstDay: day, endDay: day + 1 }))
  }
  const unitStarts = type === peiodUnitType.month ? monthStarts(year) : weekStarts(yearStart, yearEnd)
  return unitStarts.map((firstDay, i) => ({ firstDay, endDay: unitStarts[i + 1] ?? yearEnd }))
}

const monthStarts = (year: number): number[] =>
  Array.from({ length: 12 }, (_, month) => dayOf(startOfMonth(year * 12 + month)))

/** Returns the first day of each week of a year. The first week begins on 1 January, all others on a Monday. */
function weekStarts(newYearsDay: number, nextNewYearsDay: number): number[] {
  const starts = [newYearsDay]
  const firstMonday = dayOf(startOfWeek(newYearsDay * DAY)) + 7
  const newYearsEve = nextNewYearsDay - 1
  // A Monday on 31 December doesn't begin a new week.
  for (let monday = firstMonday; monday < newYearsEve; monday += 7) starts.push(monday)
  return starts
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
  const startDay = dayOf(time + utc * HOUR)
  const sign = direction === 0 ? -1 : 1

  const batchDays = daysPerBatch(tradingWeek, period)
  let limitDay = startDay + sign * batchDays
  const hasTrading = tradingWeek[weekdayOf(limitDay)]?.length > 0
  // One or two days may end within a weekend, and contain no bars. Four days are longer than a weekend.
  if (batchDays <= 2 && !hasTrading) limitDay = startDay + sign * 4
  return limitDay * DAY - utc * HOUR
}

/** Returns the number of trading days that contain about 500 bars, or 1 for symbols without trading hours. */
function daysPerBatch(tradingWeek: TradingWeek, period: PeriodLength): number {
  const sessionMinutes = tradingWeek.flat().map(({ open, close }) => timeToMinutes(close) - timeToMinutes(open))
  const weekMinutes = sessionMinutes.reduce((sum, minutes) => sum + minutes, 0)
  const hasTrading = weekMinutes > 0
  if (!hasTrading) return 1

  let barMinutes = period.millisecond / MINUTE
  // Bars of hour periods are never longer than a session.
  if (period.peiod === peiodUnitType.hour) barMinutes = Math.min(barMinutes, Math.max(...sessionMinutes))
  const weeksPerBatch = (barMinutes * barsPerBatch) / weekMinutes
  const tradingDaysPerWeek = tradingWeek.filter((sessions) => sessions.length > 0).length
  return Math.floor(weeksPerBatch * tradingDaysPerWeek) + 1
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
 * Creates a request for one batch of bars of the panel's period, which is a custom one, before `time`, or after it if
 * `direction` isn't 0. `period` is the page's record of the same period. The times in the request are in seconds.
 */
export function getCustomIntervalKlineParams(
  time: number,
  panel: _PanelParam,
  period: PeriodLength,
  direction = 0,
): CustomKlineRequest {
  const farEnd = Math.max(0, getEndTimeByPeriod(panel, time, period, direction))
  const isOlderBatch = direction === 0
  const start = isOlderBatch ? farEnd : time
  const end = isOlderBatch ? time : farEnd
  const slots = slotsBetween(start, end, panel, panel.period, winterTimeConverter(panel))
  const oldestSlot = slots.at(0)
  const newestSlot = slots.at(-1)
  return {
    startTime: (oldestSlot?.s ?? start) / SECOND,
    endTime: (newestSlot?.e ?? end) / SECOND,
    timeRange: slots.map(({ s, e }): TimeRange => [s / SECOND, e / SECOND]).reverse(),
    type: requestTypeOf(period.peiod),
  }
}

function requestTypeOf(periodUnit: number): number {
  if (periodUnit === peiodUnitType.second) return requestType.seconds
  return periodUnit < peiodUnitType.day ? requestType.withinDay : requestType.days
}
