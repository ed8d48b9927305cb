/** Stepping by bars of a period on the calendar of a zone, the device's own without one. */
import { addMonths, dayOf, monthOf, startOfMonth } from './dates'
import { DAY, HOUR, MINUTE, SECOND } from './lengths'
import type { PeriodDate } from './periodCodes'
import { instantOf, wallTime } from './zoneOffsets'

const fixedLengths = { milliseconds: 1, second: SECOND, minute: MINUTE, hour: HOUR } as const

/** The time `count` bars later, or earlier for a negative count. Days and months keep the time on the clock. */
export function addPeriods(time: number, count: number, { u, n, luxonType }: PeriodDate, zone?: string): number {
  const steps = count * n
  if (luxonType === 'month') return instantOf(zone, addMonths(wallTime(zone, time), steps))
  if (luxonType === 'day') return instantOf(zone, wallTime(zone, time) + steps * (u === 'W' ? 7 : 1) * DAY)
  return time + steps * fixedLengths[luxonType]
}

/** The start of the calendar unit that holds a time; of the day for weeks. */
export function startOfUnit(time: number, { luxonType }: PeriodDate, zone?: string): number {
  const wall = wallTime(zone, time)
  if (luxonType === 'month') return instantOf(zone, startOfMonth(monthOf(wall)))
  if (luxonType === 'day') return instantOf(zone, dayOf(wall) * DAY)
  return time - (wall % fixedLengths[luxonType])
}
