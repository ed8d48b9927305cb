/** Cuts trading time into the slots of a period, from the lengths of the stretches alone. */
import type { TimeSlot } from '../state/records'

/** Trading time without a break, counted in base units (seconds, minutes or hours). */
export interface Stretch {
  readonly start: number
  readonly units: number
  /** Where the last unit ends; it may be shorter or longer than the others. */
  readonly end: number
}

/** Slots of `count` units each. They run on from one stretch to the next; the last one takes what is left. */
export function* groupUnits(stretches: readonly Stretch[], unit: number, count: number): Generator<TimeSlot> {
  let slot: TimeSlot | undefined
  let missing = count
  for (const { start, units, end } of stretches) {
    for (let done = 0; done < units; ) {
      slot ??= { s: start + done * unit, e: end }
      const taken = Math.min(missing, units - done)
      done += taken
      missing -= taken
      slot.e = done === units ? end : start + done * unit
      if (missing > 0) continue
      yield slot
      slot = undefined
      missing = count
    }
  }
  if (slot) yield slot
}
