/**
 * Computes the trading slots after a bar, for the future part of the time axis. There is one function for each kind of
 * period. All of them calculate with wall times, the local times of one zone.
 */
import type { TimeSlot, TradingWeek } from '../state/records'
import { absoluteMonthOf, dayOf, startOfMonth, startOfYear, weekdayOf, yearOf } from './dates'
import { DAY, MINUTE, SECOND, WEEK } from './lengths'
import { timeToMinutes } from './sessions'
import { groupEnds, groupUnits } from './slotGroups'

export interface SlotRequest {
  /** The instant at which the bar before the first slot ends. */
  readonly barEnd: number
  /** The wall times at which this bar starts and ends. */
  readonly wallStart: number
  readonly wallEnd: number
  /** Converts a wall time to an instant. */
  readonly toInstant: (wallMs: number) => number
  /** Empty for symbols without trading hours. */
  readonly tradingWeek: TradingWeek
  /** Number of units (seconds, minutes, hours, days, weeks or months) in a slot. */
  readonly unitsPerSlot: number
  /** Number of slots to compute. Daily slots are always computed up to the end of a year, so there may be more. */
  readonly slotCount: number
}

/** Ends the search if the trading hours contain no time, for example if each session closes when it opens. */
const maxIntradayDays = 5000

const sessionsOf = (tradingWeek: TradingWeek, day: number) => tradingWeek[weekdayOf(day)] ?? []
const hasSessions = (tradingWeek: TradingWeek) => tradingWeek.some((sessions) => sessions.length > 0)
/** Returns the wall time of an HHMM time on a day. */
const wallTimeOn = (day: number, hhmm: number) => day * DAY + timeToMinutes(hhmm) * MINUTE

/** Returns the sessions of a day in wall times. */
export const sessionTimes = (tradingWeek: TradingWeek, day: number): TimeSlot[] =>
  sessionsOf(tradingWeek, day).map(({ open, close }) => ({ s: wallTimeOn(day, open), e: wallTimeOn(day, close) }))

/**
 * Returns slots of seconds, minutes or hours. With `spansBreaks`, a slot continues after a break within the day, but
 * never on the next day. The last slot of a day ends at the close, even if it is incomplete.
 */
export function intradaySlots(request: SlotRequest, unitMs: number, spansBreaks: boolean): TimeSlot[] {
  const { barEnd, wallEnd, tradingWeek, unitsPerSlot, slotCount } = request
  const slots: TimeSlot[] = []
  if (!hasSessions(tradingWeek)) return slots

  // Slots begin at a whole minute, or at a whole second in periods of seconds, even if the last bar ends in between.
  const precision = unitMs === SECOND ? SECOND : MINUTE
  const firstStart = barEnd - (barEnd % precision)
  const firstDay = dayOf(wallEnd)
  for (let day = firstDay; day < firstDay + maxIntradayDays; day++) {
    const sessions = tradingIntervals(request, day, firstStart)
    for (const slot of slotsOfDay(sessions, unitMs, unitsPerSlot, spansBreaks)) {
      slots.push(slot)
      if (slots.length === slotCount) return slots
    }
  }
  return slots
}

function* slotsOfDay(sessions: TimeSlot[], unitMs: number, unitsPerSlot: number, spansBreaks: boolean) {
  if (spansBreaks) yield* groupUnits(sessions, unitMs, unitsPerSlot)
  else for (const session of sessions) yield* groupUnits([session], unitMs, unitsPerSlot)
}

/**
 * Returns the sessions of a day, without the time before `firstStart`. A session before this time gets an end before
 * its start, and `groupUnits` ignores it.
 */
function tradingIntervals({ tradingWeek, toInstant }: SlotRequest, day: number, firstStart: number): TimeSlot[] {
  return sessionTimes(tradingWeek, day).map(({ s, e }) => ({
    s: Math.max(toInstant(s), firstStart),
    e: toInstant(e),
  }))
}

/**
 * Returns slots of one or more trading days, from the first opening to the last close. Each year begins with a new
 * slot. Always completes the year of the last slot, so there may be more than `slotCount`.
 */
export function daySlots({ wallEnd, toInstant, tradingWeek, unitsPerSlot, slotCount }: SlotRequest): TimeSlot[] {
  const slots: TimeSlot[] = []
  if (!hasSessions(tradingWeek)) return slots

  // A bar that ends at midnight belongs to the previous day.
  let day = dayOf(wallEnd - SECOND) + 1
  // The day is NaN in a time zone that the browser doesn't know.
  while (slots.length < slotCount && !Number.isNaN(day)) {
    const newYearsDay = firstDayOfNextYear(day)
    const remainingDays = tradingDays(tradingWeek, day, newYearsDay)
    for (const { first, last } of groupEnds(remainingDays, unitsPerSlot)) {
      slots.push({ s: toInstant(firstOpening(tradingWeek, first)), e: toInstant(lastClose(tradingWeek, last)) })
    }
    day = newYearsDay
  }
  return slots
}

const firstDayOfNextYear = (day: number): number => dayOf(startOfYear(yearOf(day * DAY) + 1))

/** Returns the days from `firstDay` to `endDay` (exclusive) on which the symbol is traded. */
export function tradingDays(tradingWeek: TradingWeek, firstDay: number, endDay: number): number[] {
  const days: number[] = []
  for (let day = firstDay; day < endDay; day++) {
    if (sessionsOf(tradingWeek, day).length > 0) days.push(day)
  }
  return days
}

/** Returns the wall time of the first opening on a trading day. */
const firstOpening = (tradingWeek: TradingWeek, day: number) => wallTimeOn(day, sessionsOf(tradingWeek, day)[0].open)

/** Returns the wall time of the last close on a trading day. For a close at midnight, this is the second before. */
function lastClose(tradingWeek: TradingWeek, day: number): number {
  const sessions = sessionsOf(tradingWeek, day)
  const { close } = sessions[sessions.length - 1]
  return close === 2400 ? (day + 1) * DAY - SECOND : wallTimeOn(day, close)
}

/**
 * Returns slots of one or more weeks. They start on the same weekday and at the same time as the bar before them. A
 * week belongs to the year in which it starts, and each year begins with a new slot.
 */
export function weekSlots(request: SlotRequest): TimeSlot[] {
  const { wallStart, wallEnd, toInstant, unitsPerSlot: slotWeeks, slotCount } = request
  const weekDuration = durationOfLastWeek(wallStart, wallEnd)
  const slots: TimeSlot[] = []
  let start = nextWeekSlot(wallStart, slotWeeks)
  while (slots.length < slotCount) {
    const nextStart = nextWeekSlot(start, slotWeeks)
    // A slot ends in its last week, which may be shorter than 7 days.
    const end = nextStart - WEEK + weekDuration
    slots.push({ s: toInstant(start), e: toInstant(end) })
    start = nextStart
  }
  return slots
}

/** Returns the duration of the last week in a slot of one or more weeks. It ends on Sunday or at the last close. */
function durationOfLastWeek(slotStart: number, slotEnd: number): number {
  const timeAfterWholeWeeks = (slotEnd - slotStart) % WEEK
  // 0 if the week lasts until the next one begins.
  return timeAfterWholeWeeks || WEEK
}

/** Returns the start of the next slot: `slotWeeks` weeks later, or in the first week of the next year. */
function nextWeekSlot(slotStart: number, slotWeeks: number): number {
  const nextYearStart = startOfYear(yearOf(slotStart) + 1)
  const weeksToNextYear = Math.ceil((nextYearStart - slotStart) / WEEK)
  return slotStart + Math.min(slotWeeks, weeksToNextYear) * WEEK
}

/**
 * Returns slots of one or more months. A slot starts at the same time of day as the bar before the slots, and ends with
 * the last millisecond of its last month. Each year begins with a new slot.
 */
export function monthSlots({ wallStart, toInstant, unitsPerSlot: slotMonths, slotCount }: SlotRequest): TimeSlot[] {
  // In a zone west of the exchange, months start on the day before: February on 31 January, for example at 20:00. All
  // slots then start 4 hours before their calendar month.
  const barMonth = absoluteMonthOf(wallStart + DAY - 1)
  const startOffset = (wallStart - startOfMonth(barMonth)) % DAY
  const slots: TimeSlot[] = []
  let month = nextMonthSlot(barMonth, slotMonths)
  while (slots.length < slotCount) {
    const start = startOfMonth(month) + startOffset
    month = nextMonthSlot(month, slotMonths)
    const nextStart = startOfMonth(month) + startOffset
    const end = Math.min(startOfMonth(month), nextStart)
    slots.push({ s: toInstant(start), e: toInstant(end - 1) })
  }
  return slots
}

/** Returns the first month of the next slot: `slotMonths` months later, or January of the next year. */
function nextMonthSlot(month: number, slotMonths: number): number {
  // Months are counted over all years, and each January is a multiple of 12.
  const nextJanuary = month - (month % 12) + 12
  return Math.min(month + slotMonths, nextJanuary)
}
