/** The ranges of a profile that begins anew with every session or period: what they keep, and how a live one begins. */
import type { ProfileRangeItem } from '../state/volumeProfiles'
import { DecimalAdd, DecimalDiv, DecimalMul } from '../vocabulary/decimals'
import type { LiveTick } from './liveRows'

/** Ranges that were there before keep their rows. One that has other bars now is due again. */
export function keepRows(held: readonly ProfileRangeItem[], ranges: readonly ProfileRangeItem[]): ProfileRangeItem[] {
  const heldByStart = new Map(held.map((range) => [range.t, range]))
  return ranges.map((range) => {
    const known = heldByStart.get(range.t)
    if (!known) return range
    // An answer under way finds the same record.
    return known.te === range.te ? known : Object.assign(known, range)
  })
}

/** The first row of a range that a tick opens, in line with the rows of the one before. */
export function openRow(range: ProfileRangeItem, before: ProfileRangeItem, { c, tickVol }: LiveTick): void {
  const { price: [lowest] = [], priceOffset = 0 } = before
  if (lowest === undefined || !(priceOffset > 0)) return
  const steps = DecimalDiv(c - lowest, priceOffset)
  // A price that comes up to a bound still belongs to the row below it.
  const row = steps > 0 ? Math.ceil(steps) - 1 : Math.floor(steps)
  Object.assign(range, {
    price: [DecimalAdd(lowest, DecimalMul(row, priceOffset))],
    volume: [Number(tickVol) || 0],
    volumeRate: [1],
    priceOffset,
    low: c,
    high: DecimalAdd(c, priceOffset),
  })
}
