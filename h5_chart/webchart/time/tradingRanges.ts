/**
 * The trading ranges of a period between two times, by the exchange's calendar: for requests of bars that the services
 * don't keep, and for volume profiles.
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

/** Start and end (exclusive), ms. */
export type TimeRange = [number, number]

/** The instant of a time of day on a date of the exchange. */
type ExchangeClock = (day: number, timeOfDay?: number) => number

const mostYears = 3000
const mostDays = 10_000

/** The ranges that overlap the window, oldest first. Days, weeks and months begin at the exchange's base offset. */
export function getLongXstandTradingTime5Future(
  start: number,
  end: number,
  panel: _PanelParam,
  period = panel.period,
): TimeRange[] {
  return rangesBetween(start, end, panel, period, baseClock(panel))
}

/** The same, with days that begin at midnight of the exchange's summer time. */
export function getLongXstandTradingTime5FutureWithVelmarsh(
  start: number,
  end: number,
  panel: _PanelParam,
  period = panel.period,
): TimeRange[] {
  return rangesBetween(start, end, panel, period, summerTimeClock(panel))
}

function baseClock({ trading_session: { utc } }: _PanelParam): ExchangeClock {
  return (day, timeOfDay = 0) => day * DAY + timeOfDay - utc * HOUR
}

function summerTimeClock(panel: _PanelParam): ExchangeClock {
  const { dst, timezone } = panel.trading_session
  const base = baseClock(panel)
  if (!dst || !timezone) return base
  if (timezone !== specialTimezone) return (day, timeOfDay = 0) => instantOf(timezone, day * DAY + timeOfDay)
  return (day, timeOfDay) => base(day, timeOfDay) - getVelmarshTimezoneOffset(base(day), panel) * HOUR
}

function rangesBetween(
  start: number,
  end: number,
  panel: _PanelParam,
  code: string,
  dayClock: ExchangeClock,
): TimeRange[] {
  const { type, n, v } = getPeriodDate(code)
  if (type === peiodUnitType.tick || v === 0) return []
  // A day early, since the exchange's date may lag behind that of its base offset.
  const firstDay = dayOf(start + panel.trading_session.utc * HOUR) - 1
  let ranges: Iterable<TimeRange>
  if (type < peiodUnitType.day) ranges = intradayRanges(firstDay, end, panel, v, type)
  else ranges = calendarRanges(firstDay, end, panel, n, type, type === peiodUnitType.day ? dayClock : baseClock(panel))
  return Array.from(ranges)
    .filter(([from, to]) => to > from && to > start && from < end)
    .sort((a, b) => a[0] - b[0])
}

/** Ranges run on over the breaks of a day, but never into the next. */
function* intradayRanges(
  firstDay: number,
  end: number,
  panel: _PanelParam,
  length: number,
  type: PeriodUnit,
): Generator<TimeRange> {
  const clock = summerTimeClock(panel)
  const unit = type === peiodUnitType.second ? SECOND : MINUTE
  for (let day = firstDay; day < firstDay + mostDays && clock(day) < end; day++) {
    const sessions = panel.trading_session.ori_array[weekdayOf(day)] ?? []
    const stretches = sessions.map(({ open, close }) => {
      const start = clock(day, timeToMinutes(open) * MINUTE)
      const finish = clock(day, timeToMinutes(close) * MINUTE)
      return { start, units: (finish - start) / unit, end: finish }
    })
    for (const { s, e } of groupUnits(stretches, unit, length / unit)) yield [s, e]
  }
}

/** Groups of days, weeks or months. Every year begins a new one. */
function* calendarRanges(
  firstDay: number,
  end: number,
  panel: _PanelParam,
  count: number,
  type: PeriodUnit,
  clock: ExchangeClock,
): Generator<TimeRange> {
  const firstYear = yearOf(firstDay * DAY)
  for (let year = firstYear; year < firstYear + mostYears && clock(dayOf(startOfYear(year))) < end; year++) {
    const units = unitsOfYear(year, type, panel)
    for (let i = 0; i < units.length; i += count) {
      yield [clock(units[i].from), clock(units[Math.min(i + count, units.length) - 1].to)]
    }
  }
}

/** The trading days, weeks or months of a year, as days; `to` is exclusive. */
function unitsOfYear(year: number, type: PeriodUnit, panel: _PanelParam): { from: number; to: number }[] {
  const [begin, end] = [dayOf(startOfYear(year)), dayOf(startOfYear(year + 1))]
  if (type === peiodUnitType.day) {
    return tradingDays(panel.trading_session.ori_array, begin, end).map((day) => ({ from: day, to: day + 1 }))
  }
  const starts = [begin]
  if (type === peiodUnitType.month) {
    for (let month = 1; month < 12; month++) starts.push(dayOf(startOfMonth(year * 12 + month)))
  } else {
    // A year begins with the days up to its first Monday after New Year; a last day of its own joins the week before.
    const firstMonday = dayOf(startOfWeek(begin * DAY) + WEEK)
    for (let monday = firstMonday; monday < end - 1; monday += 7) starts.push(monday)
  }
  return starts.map((from, i) => ({ from, to: starts[i + 1] ?? end }))
}

/** What the engine reads of the app's period entry. */
interface PeriodLength {
  readonly peiod: number
  /** 0 for ticks and seconds. */
  readonly millisecond: number
}

const barsPerPage = 500

/** The start of a day about a page of bars before `time`; after it, for a direction other than 0. */
export function getEndTimeByPeriod(panel: _PanelParam, time: number, period: PeriodLength, direction = 0): number {
  const { ori_array, utc } = panel.trading_session
  const lengths = ori_array.flat().map(({ open, close }) => timeToMinutes(close) - timeToMinutes(open))
  const weekMinutes = lengths.reduce((sum, length) => sum + length, 0)
  const days = ori_array.filter((sessions) => sessions.length > 0).length
  const barMinutes = period.millisecond / MINUTE
  // No bar of hours is longer than a session.
  const tradedMinutes = period.peiod === peiodUnitType.hour ? Math.min(barMinutes, Math.max(...lengths, 0)) : barMinutes
  const distance = weekMinutes > 0 ? Math.floor(((tradedMinutes * barsPerPage) / weekMinutes) * days) + 1 : 1

  const today = dayOf(time + utc * HOUR)
  const dayAt = (away: number) => (direction === 0 ? today - away : today + away)
  const hasNoTrading = !ori_array[weekdayOf(dayAt(distance))]?.length
  return dayAt(distance <= 2 && hasNoTrading ? 4 : distance) * DAY - utc * HOUR
}

/** Kinds of a request for bars that are put together from smaller ones. */
const requestType = { seconds: 1, withinDay: 2, days: 3 } as const

interface CustomKlineRequest {
  startTime: number
  endTime: number
  /** The slots of the bars, newest first. */
  timeRange: TimeRange[]
  type: number
}

/** A request for a page of bars of a custom period before `time`, or after it; times in seconds. */
export function getCustomIntervalKlineParams(
  time: number,
  panel: _PanelParam,
  period: PeriodLength,
  direction = 0,
): CustomKlineRequest {
  const far = Math.max(0, getEndTimeByPeriod(panel, time, period, direction))
  const [start, end] = direction === 0 ? [far, time] : [time, far]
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
