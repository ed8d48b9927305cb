/**
 * The trading slots that follow a bar, as the x axis continues with them: a function for each unit of a period. All of it
 * is arithmetic on the wall times of one zone.
 */
import type { SessionHours, TimeSlot } from '../state/records'
import { dayOf, monthOf, startOfMonth, startOfYear, weekdayOf, yearOf } from './dates'
import { DAY, MINUTE, SECOND, WEEK } from './lengths'
import { timeToMinutes } from './sessions'
import { groupUnits, type Stretch } from './slotGroups'
import { wallTime } from './zoneOffsets'

export interface SlotWalk {
  /** The bar after which the walk begins. */
  readonly after: { readonly t: number; readonly te: number }
  readonly zone: string
  /** When a wall time of the zone comes: a zone made for a market may have another offset by then. */
  readonly instantOf: (wall: number) => number
  /** Day lists, Sunday first; an empty list for a symbol without hours. */
  readonly week: readonly (readonly SessionHours[])[]
  /** Seconds, minutes, hours, days, weeks or months in a slot. */
  readonly count: number
  /** Slots to make. Days finish their year. */
  readonly wanted: number
}

const longestIntradayWalk = 5000

const sessionsOf = (week: SlotWalk['week'], day: number) => week[weekdayOf(day)] ?? []
const hasSessions = (week: SlotWalk['week']) => week.some((sessions) => sessions.length > 0)
const timeOfDay = (time: number) => timeToMinutes(time) * MINUTE

/**
 * Seconds, minutes and hours. No slot spans two days; one that `spansBreaks` runs on over the breaks within a day. The last
 * one ends at the close, full or not.
 */
export function intradaySlots(walk: SlotWalk, unit: number, spansBreaks: boolean): TimeSlot[] {
  const { after, zone, instantOf, week, count, wanted } = walk
  const slots: TimeSlot[] = []
  if (!hasSessions(week)) return slots
  const begin = after.te - (after.te % (unit === SECOND ? SECOND : MINUTE))
  const firstDay = dayOf(wallTime(zone, after.te))

  const stretchOf = (day: number, session: SessionHours): Stretch => {
    const close = instantOf(day * DAY + timeOfDay(session.close))
    const start = Math.max(instantOf(day * DAY + timeOfDay(session.open)), begin)
    return { start, units: Math.ceil((close - start) / unit), end: close }
  }

  for (let day = firstDay; day < firstDay + longestIntradayWalk; day++) {
    const stretches = sessionsOf(week, day).map((session) => stretchOf(day, session))
    for (const group of spansBreaks ? [stretches] : stretches.map((stretch) => [stretch])) {
      for (const slot of groupUnits(group, unit, count)) {
        slots.push(slot)
        if (slots.length === wanted) return slots
      }
    }
  }
  return slots
}

/** Trading days, from the first opening to the last close. Every year begins a new slot. */
export function daySlots({ after, zone, instantOf, week, count, wanted }: SlotWalk): TimeSlot[] {
  const slots: TimeSlot[] = []
  if (!hasSessions(week)) return slots
  // A bar that ends at midnight belongs to the day before.
  let day = dayOf(wallTime(zone, after.te) - SECOND) + 1
  // In a zone that the platform doesn't know there are no dates.
  while (slots.length < wanted && !Number.isNaN(day)) {
    const nextYear = dayOf(startOfYear(yearOf(day * DAY) + 1))
    const days = tradingDays(week, day, nextYear)
    for (let i = 0; i < days.length; i += count) {
      const last = days[Math.min(i + count, days.length) - 1]
      const { open } = sessionsOf(week, days[i])[0]
      const { close } = sessionsOf(week, last).slice(-1)[0]
      slots.push({
        s: instantOf(days[i] * DAY + timeOfDay(open)),
        e: instantOf(last * DAY + (close === 2400 ? DAY - SECOND : timeOfDay(close))),
      })
    }
    day = nextYear
  }
  return slots
}

/** The days from `from` up to `to` on which there is trading. */
export function tradingDays(week: SlotWalk['week'], from: number, to: number): number[] {
  const days: number[] = []
  for (let day = from; day < to; day++) if (sessionsOf(week, day).length > 0) days.push(day)
  return days
}

/** Weeks, on the weekday and at the time of the bar. A week belongs to the year in which it begins, and every year begins a new slot. */
export function weekSlots({ after, zone, instantOf, count, wanted }: SlotWalk): TimeSlot[] {
  const start = wallTime(zone, after.t)
  /** How long the last week of a slot lasts: to its Sunday, or to its last close. */
  const lastWeek = (wallTime(zone, after.te) - start) % WEEK || WEEK
  const next = (from: number) => {
    const newYear = startOfYear(yearOf(from) + 1)
    const firstOfNewYear = newYear + ((((from - newYear) % WEEK) + WEEK) % WEEK)
    return Math.min(from + count * WEEK, firstOfNewYear)
  }
  const slots: TimeSlot[] = []
  for (let from = next(start); slots.length < wanted; from = next(from)) {
    slots.push({ s: instantOf(from), e: instantOf(next(from) - WEEK + lastWeek) })
  }
  return slots
}

/** Months, at the bar's time of day, up to the last millisecond of the last one. Every year begins a new slot. */
export function monthSlots({ after, zone, instantOf, count, wanted }: SlotWalk): TimeSlot[] {
  const start = wallTime(zone, after.t)
  // Seen from further west, an exchange's month begins on the last day of the month before.
  const month = monthOf(start + DAY - 1)
  const time = (start - startOfMonth(month)) % DAY
  const next = (from: number) => Math.min(from + count, from - (from % 12) + 12)
  const slots: TimeSlot[] = []
  for (let from = next(month); slots.length < wanted; from = next(from)) {
    slots.push({
      s: instantOf(startOfMonth(from) + time),
      e: instantOf(startOfMonth(next(from)) + Math.min(time, 0) - 1),
    })
  }
  return slots
}
