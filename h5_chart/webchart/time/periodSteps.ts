/** Adds periods to a time. Days and months follow the calendar of a time zone, by default the device's. */
import { absoluteMonthOf, addMonths, dayOf, startOfMonth } from './dates'
import { DAY, HOUR, MINUTE, SECOND } from './lengths'
import type { PeriodDate } from './periodCodes'
import { instantOf, wallTime } from './zoneOffsets'

const unitMs = { milliseconds: 1, second: SECOND, minute: MINUTE, hour: HOUR } as const

/** Returns the time `count` bars later, or earlier if `count` is negative. Days and months keep the time of day. */
export function addPeriods(time: number, count: number, { u: unit, n, luxonType }: PeriodDate, zone?: string): number {
  const unitCount = count * n
  if (luxonType === 'month') return instantOf(zone, addMonths(wallTime(zone, time), unitCount))
  if (luxonType === 'day') {
    const dayCount = unit === 'W' ? unitCount * 7 : unitCount
    return instantOf(zone, wallTime(zone, time) + dayCount * DAY)
  }
  return time + unitCount * unitMs[luxonType]
}

/** Returns the start of the second, minute, hour, day or month that contains `time`. */
export function startOfUnit(time: number, { luxonType }: PeriodDate, zone?: string): number {
  const wallMs = wallTime(zone, time)
  if (luxonType === 'month') return instantOf(zone, startOfMonth(absoluteMonthOf(wallMs)))
  // Periods of days and of weeks.
  if (luxonType === 'day') return instantOf(zone, dayOf(wallMs) * DAY)
  return time - (wallMs % unitMs[luxonType])
}
