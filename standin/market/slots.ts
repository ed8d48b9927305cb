/**
 * Which bars a period has: the time slots of seconds, minutes and hours within a trading day, and of days, weeks and
 * months within a calendar year. A day, and a year, always begins a new slot.
 */
import {
  dateChange,
  dayLength,
  type Hours,
  instantOf,
  isTradingDay,
  neighbour,
  openTimesOf,
  secondsOf,
  weekdayOf,
} from './hours'
import { ticksPerSecond } from './prices'

/** The services' numbers for the units of a period. */
export const unit = { tick: -2, second: -1, minute: 0, hour: 1, day: 2, week: 3, month: 4 } as const
export type Unit = (typeof unit)[keyof typeof unit]

export interface Period {
  readonly unit: Unit
  readonly count: number
}

/** Trading time from a tick of one day up to, but without, a tick of the same or a later day. */
export interface Slot {
  readonly start: number
  readonly end: number
  readonly firstDay: number
  readonly lastDay: number
  readonly from: number
  readonly to: number
}

/** The slots of one day or one year, oldest first. Made one by one, since a day has up to 172,800. */
export interface Slots {
  readonly count: number
  at(i: number): Slot
}

const secondsIn: Partial<Record<Unit, number>> = { [unit.second]: 1, [unit.minute]: 60, [unit.hour]: 3600 }
const countsByUnit: Partial<Record<Unit, readonly number[]>> = {
  [unit.second]: [1, 3, 5, 10, 15, 30, 45],
  [unit.minute]: [1, 5, 15, 30],
  [unit.hour]: [1, 4],
}

/** A period that every user has. Its bars end with each session; those of a user's own period run on after a break. */
const isStandard = ({ unit, count }: Period) => countsByUnit[unit]?.includes(count) ?? false

export const isWithinDay = (period: Period) => period.unit < unit.day

export const ticksOf = (hours: Hours, day: number) => secondsOf(hours, day) * ticksPerSecond

/** The last entry of a short list that fits. */
const lastWhere = <T>(list: readonly T[], fits: (entry: T) => boolean) => list.filter(fits).at(-1)

/** When a tick happens: somewhere in its half of a second, so that ticks don't come like clockwork. */
export function tickTime(hours: Hours, day: number, tick: number): number {
  const space = 1000 / ticksPerSecond
  return startOf(hours, day, tick) + ((tick * 7919 + day * 104_729) % (space - 1))
}

function startOf(hours: Hours, day: number, tick: number): number {
  const seconds = tick / ticksPerSecond
  const session = lastWhere(openTimesOf(hours, day), ({ before }) => before <= seconds)!
  return session.start + (seconds - session.before) * 1000
}

/** The end of the time that leads up to a tick: a session's close, not the next one's open. */
const endOf = (hours: Hours, day: number, tick: number) => startOf(hours, day, tick - 1) + 1000 / ticksPerSecond

/** The ticks that a day has had at `time`. */
export function ticksUntil(hours: Hours, day: number, time: number): number {
  const sessions = openTimesOf(hours, day)
  const session = lastWhere(sessions, ({ start }) => start <= time)
  if (!session) return 0
  const seconds = session.before + (Math.min(time, session.end) - session.start) / 1000
  const tick = Math.floor(seconds * ticksPerSecond)
  return tick < ticksOf(hours, day) && time < session.end && tickTime(hours, day, tick) <= time ? tick + 1 : tick
}

/** The slots of a period within a trading day. */
export function slotsOfDay(hours: Hours, period: Period, day: number): Slots {
  const ticks = ticksOf(hours, day)
  if (period.unit === unit.tick) {
    return {
      count: ticks,
      at(i) {
        const time = tickTime(hours, day, i)
        return { start: time, end: time, firstDay: day, lastDay: day, from: i, to: i + 1 }
      },
    }
  }
  const units = unitsOfDay(hours, period.unit, day)
  const stretches = (isStandard(period) ? units.sessions : [{ first: 0, count: units.count }]).map((stretch) => ({
    ...stretch,
    firstSlot: 0,
  }))
  let count = 0
  for (const stretch of stretches) {
    stretch.firstSlot = count
    count += Math.ceil(stretch.count / period.count)
  }
  return {
    count,
    at(i) {
      const { first, count, firstSlot } = lastWhere(stretches, ({ firstSlot }) => firstSlot <= i)!
      const begin = first + (i - firstSlot) * period.count
      const from = units.tickAt(begin)
      const to = units.tickAt(Math.min(begin + period.count, first + count))
      return { start: startOf(hours, day, from), end: endOf(hours, day, to), firstDay: day, lastDay: day, from, to }
    },
  }
}

/** The seconds, minutes or hours in which a day is traded. One ends with its session, full or not. */
function unitsOfDay(hours: Hours, code: Unit, day: number) {
  const size = (secondsIn[code] ?? 1 / ticksPerSecond) * ticksPerSecond
  const ticks = ticksOf(hours, day)
  const starts = openTimesOf(hours, day).map(({ before }) => before * ticksPerSecond)
  let count = 0
  const sessions = starts.map((from, i) => {
    const session = { from, first: count, count: Math.ceil(((starts[i + 1] ?? ticks) - from) / size) }
    count += session.count
    return session
  })
  return {
    sessions,
    count,
    /** The first tick of a unit; after the last one, how many ticks the day has. */
    tickAt(unit: number): number {
      if (unit === count) return ticks
      const { from, first } = lastWhere(sessions, ({ first }) => first <= unit)!
      return from + (unit - first) * size
    },
    /** How many units have begun before a tick. */
    begunBefore(tick: number): number {
      const session = lastWhere(sessions, ({ from }) => from < tick)
      return session ? session.first + Math.ceil((tick - session.from) / size) : 0
    },
  }
}

/** The slots of days, weeks or months within a year. A week belongs to the year of its Monday. */
export function slotsOfYear(hours: Hours, period: Period, year: number): Slots {
  const groups: { begin: number; end: number }[] = []
  const firstOf = (month: number) => Date.UTC(year, month) / dayLength
  if (period.unit === unit.day) {
    const days: number[] = []
    for (let day = firstOf(0); day < firstOf(12); day++) if (isTradingDay(hours, day)) days.push(day)
    for (let i = 0; i < days.length; i += period.count) {
      groups.push({ begin: days[i], end: days[Math.min(i + period.count, days.length) - 1] + 1 })
    }
  } else if (period.unit === unit.week) {
    const [first, next] = [firstMonday(firstOf(0)), firstMonday(firstOf(12))]
    for (let day = first; day < next; day += 7 * period.count) {
      groups.push({ begin: day, end: Math.min(day + 7 * period.count, next) })
    }
  } else {
    for (let month = 0; month < 12; month += period.count) {
      groups.push({ begin: firstOf(month), end: firstOf(Math.min(month + period.count, 12)) })
    }
  }
  return {
    count: groups.length,
    at(i) {
      const { begin, end } = groups[i]
      const firstDay = neighbour(hours, begin - 1, 1)
      const lastDay = neighbour(hours, end)
      const start = period.unit === unit.day ? openTimesOf(hours, firstDay)[0].start : dateStart(hours, begin)
      return { start, end: closeOf(hours, lastDay), firstDay, lastDay, from: 0, to: ticksOf(hours, lastDay) }
    },
  }
}

/** How far a bar of several units has come. */
export interface Progress {
  /** Units it has had so far, the running one included. */
  readonly units: number
  /** The last of them: its end within a day, its start for days, weeks and months. */
  readonly lastUnit: number
}

export function progressOf(hours: Hours, period: Period, slot: Slot, today: number, ticksToday: number): Progress {
  if (isWithinDay(period)) {
    const units = unitsOfDay(hours, period.unit, slot.firstDay)
    const begun = units.begunBefore(slot.firstDay === today ? Math.min(slot.to, ticksToday) : slot.to)
    return {
      units: begun - units.begunBefore(slot.from),
      lastUnit: endOf(hours, slot.firstDay, units.tickAt(begun)),
    }
  }
  const last = Math.min(slot.lastDay, ticksToday > 0 ? today : neighbour(hours, today))
  if (period.unit === unit.week) {
    const weeks = weekOf(last) - weekOf(slot.firstDay)
    return { units: weeks + 1, lastUnit: dateStart(hours, last - ((weekdayOf(last) + 6) % 7)) }
  }
  const date = new Date(last * dayLength)
  if (period.unit === unit.month) {
    const months = date.getUTCMonth() - new Date(slot.firstDay * dayLength).getUTCMonth()
    return { units: months + 1, lastUnit: dateStart(hours, last - date.getUTCDate() + 1) }
  }
  let units = 0
  for (let day = slot.firstDay; day <= last; day++) if (isTradingDay(hours, day)) units++
  return { units, lastUnit: openTimesOf(hours, last)[0].start }
}

/** 5 January 1970 was a Monday. */
const weekOf = (day: number) => Math.floor((day - 4) / 7)

const firstMonday = (day: number) => day + ((8 - weekdayOf(day)) % 7)

/** The instant at which a trading date begins, whether or not the market is open then. */
export const dateStart = (hours: Hours, day: number) => instantOf(hours.zone, day, dateChange(hours))

/** A day's close. One at midnight counts as the last second of the day, so that it names that day and not the next. */
function closeOf(hours: Hours, day: number): number {
  const { end } = openTimesOf(hours, day).at(-1)!
  return hours.trade[weekdayOf(day)].at(-1)!.close === 2400 ? end - 1000 : end
}
