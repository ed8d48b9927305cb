/** Divides trading time into slots of a period. */
import type { TimeSlot } from '../state/records'

/** Trading time without a break. Its length is counted in units of one second, minute or hour. */
export interface TradingInterval {
  readonly start: number
  readonly unitCount: number
  /** End of the interval and of its last unit, which may be shorter than the others. */
  readonly end: number
}

/**
 * Divides trading time into slots of `count` units. A slot continues after a break. The last slot may have fewer units.
 */
export function* groupUnits(intervals: readonly TradingInterval[], unitMs: number, count: number): Generator<TimeSlot> {
  let slot: TimeSlot | undefined
  let missingUnits = count
  for (const { start, unitCount, end } of intervals) {
    for (let usedUnits = 0; usedUnits < unitCount; ) {
      slot ??= { s: start + usedUnits * unitMs, e: end }
      const addedUnits = Math.min(missingUnits, unitCount - usedUnits)
      usedUnits += addedUnits
      missingUnits -= addedUnits
      slot.e = usedUnits === unitCount ? end : start + usedUnits * unitMs
      if (missingUnits > 0) continue
      yield slot
      slot = undefined
      missingUnits = count
    }
  }
  if (slot) yield slot
}
