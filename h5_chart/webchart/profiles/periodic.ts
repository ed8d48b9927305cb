/**
 * The periods of the periodic volume profile: runs of so many bars, counted from the first bar of each calendar year. The
 * indicator splits its bars here, and opens a period when a live bar begins one.
 */
import type { KLinePoint } from '../state/records'
import type { ProfileRangeItem } from '../state/volumeProfiles'
import { DecimalAdd, DecimalDiv, DecimalMul } from '../vocabulary/decimals'
import type { LiveTick } from './liveRows'

/**
 * Newest first, like the bars. `before` is the number of bars that the oldest one's year had before it; `yearEnd` tells
 * when the year of a time is over.
 */
export function splitIntoPeriods(
  bars: readonly KLinePoint[],
  length: number,
  before: number,
  yearEnd: (time: number) => number,
): ProfileRangeItem[] {
  const periods: ProfileRangeItem[] = []
  let position = before
  let end = bars.length > 0 ? yearEnd(bars[bars.length - 1].t) : 0
  for (let i = bars.length - 1; i >= 0; i--) {
    const { t, te } = bars[i]
    if (t >= end) {
      position = 0
      end = yearEnd(t)
    }
    if (periods.length === 0 || position % length === 0) periods.push({ t, te, isNeedRequest: true })
    else periods[periods.length - 1].te = te
    position++
  }
  return periods.reverse()
}

/** Periods that were there before keep their rows. One that has other bars now is due again. */
export function keepRows(held: readonly ProfileRangeItem[], periods: readonly ProfileRangeItem[]): ProfileRangeItem[] {
  const heldByStart = new Map(held.map((period) => [period.t, period]))
  return periods.map((period) => {
    const known = heldByStart.get(period.t)
    if (!known) return period
    // An answer under way finds the same record.
    return known.te === period.te ? known : Object.assign(known, period)
  })
}

/** The first row of a period that a tick opens, in line with the rows of the one before. */
export function openRow(period: ProfileRangeItem, before: ProfileRangeItem, { c, tickVol }: LiveTick): void {
  const { price: [lowest] = [], priceOffset = 0 } = before
  if (lowest === undefined || !(priceOffset > 0)) return
  const steps = DecimalDiv(c - lowest, priceOffset)
  // A price that comes up to a bound still belongs to the row below it.
  const row = steps > 0 ? Math.ceil(steps) - 1 : Math.floor(steps)
  Object.assign(period, {
    price: [DecimalAdd(lowest, DecimalMul(row, priceOffset))],
    volume: [Number(tickVol) || 0],
    volumeRate: [1],
    priceOffset,
    low: c,
    high: DecimalAdd(c, priceOffset),
  })
}
