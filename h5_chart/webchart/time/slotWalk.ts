/**
 * Computes the trading slots after a bar, for the future part of the time axis. There is one function for each kind of
 * period. All of them calculate with wall times, the local times of one zone.
 */
import type { SessionHours, TimeSlot } from '../state/records'
import { absoluteMonthOf, dayOf, startOfMonth, startOfYear, weekdayOf, yearOf } from './dates'
import { DAY, MINUTE, SECOND, WEEK } from './lengths'
import { timeToMinutes } from './sessions'
import { groupUnits, type TradingInterval } from './slotGroups'
import { wallTime } from './zoneOffsets'

export interface SlotRequest {
  /** The bar before the first slot. */
  readonly lastBar: { readonly t: number; readonly te: number }
  readonly zone: string
  /** Converts a wall time to an instant. Takes into account that summer time may change the offset of `zone`. */
  readonly instantOf: (wallMs: number) => number
  /** Sessions by weekday, beginning with Sunday. An empty list for symbols without trading hours. */
  readonly tradingWeek: readonly (readonly SessionHours[])[]
  /** Number of units (seconds, minutes, hours, days, weeks or months) in a slot. */
  readonly unitsPerSlot: number
  /** Number of slots to compute. Daily slots are always computed up to the end of a year, so there may be more. */
  readonly slotCount: number
}

const maxIntradayDays = 5000

const sessionsOf = (tradingWeek: SlotRequest['tradingWeek'], day: number) => tradingWeek[weekdayOf(day)] ?? []
const hasSessions = (tradingWeek: SlotRequest['tradingWeek']) => tradingWeek.some((sessions) => sessions.length > 0)
const hhmmToMs = (hhmm: number) => timeToMinutes(hhmm) * MINUTE

/**
 * Returns slots of seconds, minutes or hours. With `spansBreaks`, a slot continues after a break within the day, but
 * never on the next day. The last slot of a day ends at the close, even if it is incomplete.
 */
export function intradaySlots(request: SlotRequest, unitMs: number, spansBreaks: boolean): TimeSlot[] {
  const { lastBar, zone, instantOf, tradingWeek, unitsPerSlot, slotCount } = request
  const slots: TimeSlot[] = []
  if (!hasSessions(tradingWeek)) return slots
  const firstStart = lastBar.te - (lastBar.te % (unitMs === SECOND ? SECOND : MINUTE))
  const firstDay = dayOf(wallTime(zone, lastBar.te))

  const toInterval = (day: number, session: SessionHours): TradingInterval => {
    const closeTime = instantOf(day * DAY + hhmmToMs(session.close))
    const start = Math.max(instantOf(day * DAY + hhmmToMs(session.open)), firstStart)
    return { start, unitCount: Math.ceil((closeTime - start) / unitMs), end: closeTime }
  }

  for (let day = firstDay; day < firstDay + maxIntradayDays; day++) {
    const intervals = sessionsOf(tradingWeek, day).map((session) => toInterval(day, session))
    for (const group of spansBreaks ? [intervals] : intervals.map((interval) => [interval])) {
      for (const slot of groupUnits(group, unitMs, unitsPerSlot)) {
        slots.push(slot)
        if (slots.length === slotCount) return slots
      }
    }
  }
  return slots
}

/**
 * Returns slots of one or more trading days, from the first opening to the last close. Each
 * year begins with a new slot.
 */
export function daySlots({ lastBar, zone, instantOf, tradingWeek, unitsPerSlot, slotCount }: SlotRequest): TimeSlot[] {
  const slots: TimeSlot[] = []
  if (!hasSessions(tradingWeek)) return slots
  // A bar that ends at midnight belongs to the previous day.
  let day = dayOf(wallTime(zone, lastBar.te) - SECOND) + 1
  // The day is NaN in a time zone that the browser doesn't know.
  while (slots.length < slotCount && !Number.isNaN(day)) {
    const nextYearStart = dayOf(startOfYear(yearOf(day * DAY) + 1))
    const days = tradingDays(tradingWeek, day, nextYearStart)
    for (let i = 0; i < days.length; i += unitsPerSlot) {
      const lastDay = days[Math.min(i + unitsPerSlot, days.length) - 1]
      const { open } = sessionsOf(tradingWeek, days[i])[0]
      const { close } = sessionsOf(tradingWeek, lastDay).slice(-1)[0]
      slots.push({
        s: instantOf(days[i] * DAY + hhmmToMs(open)),
        e: instantOf(lastDay * DAY + (close === 2400 ? DAY - SECOND : hhmmToMs(close))),
      })
    }
    day = nextYearStart
  }
  return slots
}

/** Returns the days from `firstDay` to `endDay` (exclusive) on which the symbol is traded. */
export function tradingDays(tradingWeek: SlotRequest['tradingWeek'], firstDay: number, endDay: number): number[] {
  const days: number[] = []
  for (let day = firstDay; day < endDay; day++) if (sessionsOf(tradingWeek, day).length > 0) days.push(day)
  return days
}

/**
 * Returns slots of one or more weeks. They start on the same weekday and at the same time as `lastBar`. A week belongs
 * to the year in which it starts, and each year begins with a new slot.
 */
export function weekSlots({ lastBar, zone, instantOf, unitsPerSlot: slotWeeks, slotCount }: SlotRequest): TimeSlot[] {
  const start = wallTime(zone, lastBar.t)
  /**
   * A slot can span several weeks. This is the duration of its last week, which ends on Sunday or at the last close.
   */
  const lastWeekMs = (wallTime(zone, lastBar.te) - start) % WEEK || WEEK
  const nextSlotStart = (slotStart: number) => {
    const newYear = startOfYear(yearOf(slotStart) + 1)
    const firstWeekStart = newYear + ((((slotStart - newYear) % WEEK) + WEEK) % WEEK)
    return Math.min(slotStart + slotWeeks * WEEK, firstWeekStart)
  }
  const slots: TimeSlot[] = []
  for (let slotStart = nextSlotStart(start); slots.length < slotCount; slotStart = nextSlotStart(slotStart)) {
    slots.push({ s: instantOf(slotStart), e: instantOf(nextSlotStart(slotStart) - WEEK + lastWeekMs) })
  }
  return slots
}

/**
 * Returns slots of one or more months. A slot starts at the same time of day as `lastBar`, and ends with the last
 * millisecond of its last month. Each year begins with a new slot.
 */
export function monthSlots({ lastBar, zone, instantOf, unitsPerSlot: slotMonths, slotCount }: SlotRequest): TimeSlot[] {
  const start = wallTime(zone, lastBar.t)
  // In a time zone west of the exchange, the exchange's month starts on the last day of the previous month.
  const month = absoluteMonthOf(start + DAY - 1)
  const timeInDay = (start - startOfMonth(month)) % DAY
  const nextSlotMonth = (startMonth: number) => Math.min(startMonth + slotMonths, startMonth - (startMonth % 12) + 12)
  const slots: TimeSlot[] = []
  for (let startMonth = nextSlotMonth(month); slots.length < slotCount; startMonth = nextSlotMonth(startMonth)) {
    slots.push({
      s: instantOf(startOfMonth(startMonth) + timeInDay),
      e: instantOf(startOfMonth(nextSlotMonth(startMonth)) + Math.min(timeInDay, 0) - 1),
    })
  }
  return slots
}
