/** Combines trading time or trading days into slots of a period. */
import type { TimeSlot } from '../state/records'

/**
 * Divides trading time into slots of `unitsPerSlot` units of one second, minute or hour. `intervals` are times without
 * a break. A slot continues after a break. The last slot may have fewer units, and the last unit of an interval may be
 * shorter than the others.
 */
export function* groupUnits(intervals: readonly TimeSlot[], unitMs: number, unitsPerSlot: number): Generator<TimeSlot> {
  /** The slot that still needs `missingUnits`. It may have begun before the break. */
  let openSlot: TimeSlot | undefined
  let missingUnits = unitsPerSlot
  for (const interval of intervals) {
    let time = interval.s
    while (time < interval.e) {
      const remainingUnits = Math.ceil((interval.e - time) / unitMs)
      const units = Math.min(missingUnits, remainingUnits)
      const unitsEnd = time + units * unitMs
      openSlot = { s: openSlot?.s ?? time, e: Math.min(unitsEnd, interval.e) }
      missingUnits -= units

      if (missingUnits === 0) {
        yield openSlot
        openSlot = undefined
        missingUnits = unitsPerSlot
      }
      time = unitsEnd
    }
  }
  if (openSlot) yield openSlot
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
