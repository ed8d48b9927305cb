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

/** The slots that begin in an interval. The distance between their starts is the duration of the period. */
export interface IntervalSlots {
  /** The start of the first slot. */
  readonly start: number
  readonly count: number
}

/**
 * Returns when and how many slots of `groupUnits` begin in each interval, without creating these slots. A week can have
 * 600,000 of them.
 */
export function countSlotsByInterval(
  intervals: readonly TimeSlot[],
  unitMs: number,
  unitsPerSlot: number,
): IntervalSlots[] {
  // The last slot of the previous interval continues for this number of units.
  let missingUnits = 0
  return intervals.map((interval) => {
    const start = interval.s + missingUnits * unitMs
    const remainingUnits = Math.ceil((interval.e - start) / unitMs)
    const count = Math.max(Math.ceil(remainingUnits / unitsPerSlot), 0)
    missingUnits = count * unitsPerSlot - remainingUnits
    return { start, count }
  })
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
