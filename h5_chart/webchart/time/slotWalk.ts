/**
 * Computes the trading slots after a bar, for the future part of the time axis. There is one function for each kind of
 * period. All of them calculate with wall times, the local times of one zone.
 */
import type { TimeSlot, TradingWeek } from '../state/records'
import { absoluteMonthOf, dayOf, startOfMonth, startOfYear, weekdayOf, yearOf } from './dates'
import { DAY, MINUTE, SECOND, WEEK } from './lengths'
import { timeToMinutes } from './sessions'
import { groupEnds, groupUnits } from './slotGroups'
import { wallTime } from './zoneOffsets'

export interface SlotRequest {
  /** The bar before the first slot. */
  readonly lastBar: { readonly t: number; readonly te: number }
  readonly zone: string
  /** Converts a wall time to an instant. Takes into account that summer time may change the offset of `zone`. */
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

/**
 * Returns slots of seconds, minutes or hours. With `spansBreaks`, a slot continues after a break within the day, but
 * never on the next day. The last slot of a day ends at the close, even if it is incomplete.
 */
export function intradaySlots(request: SlotRequest, unitMs: number, spansBreaks: boolean): TimeSlot[] {
  const { lastBar, zone, tradingWeek, unitsPerSlot, slotCount } = request
  const slots: TimeSlot[] = []
  if (!hasSessions(tradingWeek)) return slots

  // Slots begin at a whole minute, or at a whole second in periods of seconds, even if the last bar ends in between.
  const precision = unitMs === SECOND ? SECOND : MINUTE
  const firstStart = lastBar.te - (lastBar.te % precision)
  const firstDay = dayOf(wallTime(zone, lastBar.te))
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
 * Returns the sessions of a day, without the time before `firstStart`. A session before this time gets an end before its
 * start, and `groupUnits` ignores it.
 */
function tradingIntervals({ tradingWeek, toInstant }: SlotRequest, day: number, firstStart: number): TimeSlot[] {
  return sessionsOf(tradingWeek, day).map(({ open, close }) => ({
    s: Math.max(toInstant(wallTimeOn(day, open)), firstStart),
    e: toInstant(wallTimeOn(day, close)),
  }))
}

/**
 * Returns slots of one or more trading days, from the first opening to the last close. Each
 * year begins with a new slot.
 */
export function daySlots({ lastBar, zone, toInstant, tradingWeek, unitsPerSlot, slotCount }: SlotRequest): TimeSlot[] {
  const slots: TimeSlot[] = []
  if (!hasSessions(tradingWeek)) return slots

  // A bar that ends at midnight belongs to the previous day.
  let day = dayOf(wallTime(zone, lastBar.te) - SECOND) + 1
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
 * Returns slots of one or more weeks. They start on the same weekday and at the same time as `lastBar`. A week belongs
 * to the year in which it starts, and each year begins with a new slot.
 */
export function weekSlots({ lastBar, zone, toInstant, unitsPerSlot: slotWeeks, slotCount }: SlotRequest): TimeSlot[] {
  const lastStart = wallTime(zone, lastBar.t)
  const lastEnd = wallTime(zone, lastBar.te)
  const weekDuration = durationOfLastWeek(lastStart, lastEnd)
  const slots: TimeSlot[] = []
  let slotStart = nextWeekSlot(lastStart, slotWeeks)
  while (slots.length < slotCount) {
    const nextStart = nextWeekSlot(slotStart, slotWeeks)
    const lastWeekStart = nextStart - WEEK
    slots.push({ s: toInstant(slotStart), e: toInstant(lastWeekStart + weekDuration) })
    slotStart = nextStart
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
 * Returns slots of one or more months. A slot starts at the same time of day as `lastBar`, and ends with the last
 * millisecond of its last month. Each year begins with a new slot.
 */
export function monthSlots({ lastBar, zone, toInstant, unitsPerSlot: slotMonths, slotCount }: SlotRequest): TimeSlot[] {
  const lastStart = wallTime(zone, lastBar.t)
  // Almost a day later, because a bar of February starts on 31 January in a zone west of the exchange.
  const lastMonth = absoluteMonthOf(lastStart + DAY - 1)
  // 8 hours for a bar that starts on 1 February at 08:00, and -4 hours for 31 January at 20:00.
  const startOffset = (lastStart - startOfMonth(lastMonth)) % DAY
  // Slots that start before the calendar month also end before its end.
  const endOffset = Math.min(startOffset, 0)
  const slots: TimeSlot[] = []
  let month = nextMonthSlot(lastMonth, slotMonths)
  while (slots.length < slotCount) {
    const nextMonth = nextMonthSlot(month, slotMonths)
    const lastMs = startOfMonth(nextMonth) + endOffset - 1
    slots.push({ s: toInstant(startOfMonth(month) + startOffset), e: toInstant(lastMs) })
    month = nextMonth
  }
  return slots
}

/** Returns the first month of the next slot: `slotMonths` months later, or January of the next year. */
function nextMonthSlot(month: number, slotMonths: number): number {
  // Months are counted over all years, and each January is a multiple of 12.
  const nextJanuary = month - (month % 12) + 12
  return Math.min(month + slotMonths, nextJanuary)
}
