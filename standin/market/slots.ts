/**
 * Computes the time slots of the bars of a period. Slots of seconds, minutes and hours divide a trading day; slots of
 * days, weeks and months divide a calendar year. Each day, or year, begins with a new slot.
 */
import {
  adjacentTradingDay,
  dayMs,
  dayStartMinutes,
  type Hours,
  isTradingDay,
  sessionTimesOf,
  timestampOf,
  tradingSecondsOf,
  weekdayOf,
} from './hours'
import { ticksPerSecond } from './prices'

/** The services' codes for the units of a period. */
export const unit = { tick: -2, second: -1, minute: 0, hour: 1, day: 2, week: 3, month: 4 } as const
export type Unit = (typeof unit)[keyof typeof unit]

export interface Period {
  readonly unit: Unit
  readonly count: number
}

/**
 * The time of a bar: from tick `fromTick` (inclusive) of the first day to tick `toTick` (exclusive) of the last day.
 */
export interface Slot {
  readonly start: number
  readonly end: number
  readonly firstDay: number
  readonly lastDay: number
  readonly fromTick: number
  readonly toTick: number
}

/**
 * The slots of a day or a year, oldest first. `at` creates a slot only when it is needed, because a
 * day can have 172,800 slots.
 */
export interface Slots {
  readonly count: number
  at(i: number): Slot
}

const unitSeconds: Partial<Record<Unit, number>> = { [unit.second]: 1, [unit.minute]: 60, [unit.hour]: 3600 }
const standardUnitCounts: Partial<Record<Unit, readonly number[]>> = {
  [unit.second]: [1, 3, 5, 10, 15, 30, 45],
  [unit.minute]: [1, 5, 15, 30],
  [unit.hour]: [1, 4],
}

/**
 * Whether a period of seconds, minutes or hours is a standard one, which every user has. The bars of standard periods
 * end with each trading session. The bars of periods that users add continue after a break.
 */
const isStandard = ({ unit, count }: Period) => standardUnitCounts[unit]?.includes(count) ?? false

export const isIntraday = (period: Period) => period.unit < unit.day

export const tickCountOf = (hours: Hours, day: number) => tradingSecondsOf(hours, day) * ticksPerSecond

/** Returns the last entry that matches. Checks all entries, so the list should be short. */
const findLast = <T>(list: readonly T[], matches: (entry: T) => boolean) => list.filter(matches).at(-1)

/** Returns the time of a tick. It varies within the tick's half second, so that the ticks aren't evenly spaced. */
export function timeOfTick(hours: Hours, day: number, tick: number): number {
  const interval = 1000 / ticksPerSecond
  return startOfTick(hours, day, tick) + ((tick * 7919 + day * 104_729) % (interval - 1))
}

/** Returns the start of the half second to which a tick belongs. */
function startOfTick(hours: Hours, day: number, tick: number): number {
  const seconds = tick / ticksPerSecond
  const session = findLast(sessionTimesOf(hours, day), ({ secondsBefore }) => secondsBefore <= seconds)!
  return session.start + (seconds - session.secondsBefore) * 1000
}

/**
 * Returns the end of the previous tick's half second. For the first tick of a session, this is the close
 * of the previous session.
 */
const endOfPreviousTick = (hours: Hours, day: number, tick: number) =>
  startOfTick(hours, day, tick - 1) + 1000 / ticksPerSecond

/** Returns how many ticks of a day there have been up to `time`. */
export function tickCountAt(hours: Hours, day: number, time: number): number {
  const sessions = sessionTimesOf(hours, day)
  const session = findLast(sessions, ({ start }) => start <= time)
  if (!session) return 0
  const seconds = session.secondsBefore + (Math.min(time, session.end) - session.start) / 1000
  const tick = Math.floor(seconds * ticksPerSecond)
  return tick < tickCountOf(hours, day) && time < session.end && timeOfTick(hours, day, tick) <= time ? tick + 1 : tick
}

/** Returns the time slots of the bars that a period has in a trading day. */
export function slotsOfDay(hours: Hours, period: Period, day: number): Slots {
  const tickCount = tickCountOf(hours, day)
  if (period.unit === unit.tick) {
    return {
      count: tickCount,
      at(i) {
        const time = timeOfTick(hours, day, i)
        return { start: time, end: time, firstDay: day, lastDay: day, fromTick: i, toTick: i + 1 }
      },
    }
  }
  const units = unitsOfDay(hours, period.unit, day)
  const unitRanges = (isStandard(period) ? units.sessions : [{ firstUnit: 0, count: units.count }]).map((range) => ({
    ...range,
    firstSlot: 0,
  }))
  let slotCount = 0
  for (const range of unitRanges) {
    range.firstSlot = slotCount
    slotCount += Math.ceil(range.count / period.count)
  }
  return {
    count: slotCount,
    at(i) {
      const { firstUnit, count, firstSlot } = findLast(unitRanges, ({ firstSlot }) => firstSlot <= i)!
      const firstUnitOfSlot = firstUnit + (i - firstSlot) * period.count
      const fromTick = units.firstTickOf(firstUnitOfSlot)
      const toTick = units.firstTickOf(Math.min(firstUnitOfSlot + period.count, firstUnit + count))
      return {
        start: startOfTick(hours, day, fromTick),
        end: endOfPreviousTick(hours, day, toTick),
        firstDay: day,
        lastDay: day,
        fromTick,
        toTick,
      }
    },
  }
}

/**
 * Divides a trading day into the units of a period: ticks, seconds, minutes or hours. The last unit of a
 * session may be incomplete.
 */
function unitsOfDay(hours: Hours, periodUnit: Unit, day: number) {
  const ticksPerUnit = (unitSeconds[periodUnit] ?? 1 / ticksPerSecond) * ticksPerSecond
  const tickCount = tickCountOf(hours, day)
  const firstTicks = sessionTimesOf(hours, day).map(({ secondsBefore }) => secondsBefore * ticksPerSecond)
  let unitCount = 0
  const sessions = firstTicks.map((firstTick, i) => {
    const session = {
      firstTick,
      firstUnit: unitCount,
      count: Math.ceil(((firstTicks[i + 1] ?? tickCount) - firstTick) / ticksPerUnit),
    }
    unitCount += session.count
    return session
  })
  return {
    sessions,
    count: unitCount,
    /** Returns the first tick of a unit. After the last unit, returns the number of ticks of the day. */
    firstTickOf(unitIndex: number): number {
      if (unitIndex === unitCount) return tickCount
      const { firstTick, firstUnit } = findLast(sessions, ({ firstUnit }) => firstUnit <= unitIndex)!
      return firstTick + (unitIndex - firstUnit) * ticksPerUnit
    },
    /** Returns how many units (such as minutes) have begun before a tick. */
    unitsBegunBefore(tick: number): number {
      const session = findLast(sessions, ({ firstTick }) => firstTick < tick)
      return session ? session.firstUnit + Math.ceil((tick - session.firstTick) / ticksPerUnit) : 0
    },
  }
}

/**
 * Returns the time slots of the bars that a period of days, weeks or months has in a year. A week belongs
 * to the year of its Monday.
 */
export function slotsOfYear(hours: Hours, period: Period, year: number): Slots {
  const dayRanges: { beginDay: number; endDay: number }[] = []
  const firstDayOf = (month: number) => Date.UTC(year, month) / dayMs
  if (period.unit === unit.day) {
    const days: number[] = []
    for (let day = firstDayOf(0); day < firstDayOf(12); day++) if (isTradingDay(hours, day)) days.push(day)
    for (let i = 0; i < days.length; i += period.count) {
      dayRanges.push({ beginDay: days[i], endDay: days[Math.min(i + period.count, days.length) - 1] + 1 })
    }
  } else if (period.unit === unit.week) {
    const [weeksStart, weeksEnd] = [mondayOnOrAfter(firstDayOf(0)), mondayOnOrAfter(firstDayOf(12))]
    for (let day = weeksStart; day < weeksEnd; day += 7 * period.count) {
      dayRanges.push({ beginDay: day, endDay: Math.min(day + 7 * period.count, weeksEnd) })
    }
  } else {
    for (let month = 0; month < 12; month += period.count) {
      dayRanges.push({ beginDay: firstDayOf(month), endDay: firstDayOf(Math.min(month + period.count, 12)) })
    }
  }
  return {
    count: dayRanges.length,
    at(i) {
      const { beginDay, endDay } = dayRanges[i]
      const firstDay = adjacentTradingDay(hours, beginDay - 1, 1)
      const lastDay = adjacentTradingDay(hours, endDay)
      const start =
        period.unit === unit.day ? sessionTimesOf(hours, firstDay)[0].start : tradingDayStart(hours, beginDay)
      return {
        start,
        end: closeTimeOf(hours, lastDay),
        firstDay,
        lastDay,
        fromTick: 0,
        toTick: tickCountOf(hours, lastDay),
      }
    },
  }
}

/** How much of a bar has passed, in units of its period. */
export interface Progress {
  /** Number of units that have begun. */
  readonly unitCount: number
  /**
   * Time of the newest unit that has begun: its end for seconds, minutes and hours, its start
   * for days, weeks and months.
   */
  readonly lastUnitTime: number
}

export function progressOf(hours: Hours, period: Period, slot: Slot, today: number, ticksToday: number): Progress {
  if (isIntraday(period)) {
    const units = unitsOfDay(hours, period.unit, slot.firstDay)
    const begunCount = units.unitsBegunBefore(slot.firstDay === today ? Math.min(slot.toTick, ticksToday) : slot.toTick)
    return {
      unitCount: begunCount - units.unitsBegunBefore(slot.fromTick),
      lastUnitTime: endOfPreviousTick(hours, slot.firstDay, units.firstTickOf(begunCount)),
    }
  }
  const lastDay = Math.min(slot.lastDay, ticksToday > 0 ? today : adjacentTradingDay(hours, today))
  if (period.unit === unit.week) {
    const weeks = weekOf(lastDay) - weekOf(slot.firstDay)
    return { unitCount: weeks + 1, lastUnitTime: tradingDayStart(hours, lastDay - ((weekdayOf(lastDay) + 6) % 7)) }
  }
  const date = new Date(lastDay * dayMs)
  if (period.unit === unit.month) {
    const months = date.getUTCMonth() - new Date(slot.firstDay * dayMs).getUTCMonth()
    return { unitCount: months + 1, lastUnitTime: tradingDayStart(hours, lastDay - date.getUTCDate() + 1) }
  }
  let unitCount = 0
  for (let day = slot.firstDay; day <= lastDay; day++) if (isTradingDay(hours, day)) unitCount++
  return { unitCount, lastUnitTime: sessionTimesOf(hours, lastDay)[0].start }
}

/** Returns the number of weeks since Monday, 5 January 1970. */
const weekOf = (day: number) => Math.floor((day - 4) / 7)

/** Returns `day`, or the first Monday after it. */
const mondayOnOrAfter = (day: number) => day + ((8 - weekdayOf(day)) % 7)

/** Returns when a trading day begins, even if the market opens later or not at all. */
export const tradingDayStart = (hours: Hours, day: number) => timestampOf(hours.zone, day, dayStartMinutes(hours))

/**
 * Returns when a trading day closes. A close at midnight becomes the last second of the day, because midnight has
 * the date of the next day.
 */
function closeTimeOf(hours: Hours, day: number): number {
  const { end } = sessionTimesOf(hours, day).at(-1)!
  return hours.trade[weekdayOf(day)].at(-1)!.close === 2400 ? end - 1000 : end
}
