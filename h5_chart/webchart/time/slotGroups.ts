/** Combines trading time or trading days into slots of a period. */
import type { TimeSlot } from '../state/records'

/**
 * Divides trading time into slots of `unitsPerSlot` units of one second, minute or hour. `intervals` are times without
 * a break. A slot continues after a break. The last slot may have fewer units, and the last unit of an interval may be
 * shorter than the others.
 */
export function* groupUnits(intervals: readonly TimeSlot[], unitMs: number, unitsPerSlot: number): Generator<TimeSlot> {
  const openIntervals = intervals.filter(({ s, e }) => s < e)
  const totalUnits = openIntervals.reduce((sum, interval) => sum + countUnits(interval, unitMs), 0)
  for (let first = 0; first < totalUnits; first += unitsPerSlot) {
    // `first` and `last` are indices in the units of all intervals.
    const last = Math.min(first + unitsPerSlot, totalUnits) - 1
    yield { s: findUnit(openIntervals, unitMs, first).s, e: findUnit(openIntervals, unitMs, last).e }
  }
}

const countUnits = ({ s, e }: TimeSlot, unitMs: number): number => Math.ceil((e - s) / unitMs)

/** Returns the start and end of a unit. `index` counts the units of all intervals. */
function findUnit(intervals: readonly TimeSlot[], unitMs: number, index: number): TimeSlot {
  let remaining = index
  for (const interval of intervals) {
    const unitCount = countUnits(interval, unitMs)
    if (remaining < unitCount) {
      const start = interval.s + remaining * unitMs
      return { s: start, e: Math.min(start + unitMs, interval.e) }
    }
    remaining -= unitCount
  }
  throw new RangeError(`There is no unit ${index}`)
}

/**
 * Divides days, weeks or months into groups of `count`, and returns the first and the last one of each group. The last
 * group may be smaller.
 */
export function groupEnds<Unit>(units: readonly Unit[], count: number): { first: Unit; last: Unit }[] {
  const groups: { first: Unit; last: Unit }[] = []
  for (let start = 0; start < units.length; start += count) {
    const end = Math.min(start + count, units.length)
    groups.push({ first: units[start], last: units[end - 1] })
  }
  return groups
}
