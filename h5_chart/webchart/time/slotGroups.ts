/** Combines trading time or trading days into slots of a period. */
import type { TimeSlot } from '../state/records'

/**
 * Divides trading time into slots of `unitsPerSlot` units of one second, minute or hour. `intervals` are times without a
 * break. A slot continues after a break. The last slot may have fewer units, and the last unit of an interval may be
 * shorter than the others.
 */
export function* groupUnits(intervals: readonly TimeSlot[], unitMs: number, unitsPerSlot: number): Generator<TimeSlot> {
  let slot: TimeSlot | undefined
  let missingUnits = unitsPerSlot
  for (const { s: start, e: end } of intervals) {
    const unitCount = Math.ceil((end - start) / unitMs)
    let usedUnits = 0
    while (usedUnits < unitCount) {
      slot ??= { s: start + usedUnits * unitMs, e: end }
      const addedUnits = Math.min(missingUnits, unitCount - usedUnits)
      usedUnits += addedUnits
      missingUnits -= addedUnits
      slot.e = Math.min(start + usedUnits * unitMs, end)
      if (missingUnits === 0) {
        yield slot
        slot = undefined
        missingUnits = unitsPerSlot
      }
    }
  }
  if (slot) yield slot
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
