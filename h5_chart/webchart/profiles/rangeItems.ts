/** Updates the ranges of a volume profile that starts again with every session or period. */
import type { ProfileRangeItem } from '../state/volumeProfiles'
import { DecimalAdd, DecimalDiv, DecimalMul } from '../vocabulary/decimals'
import type { LiveTick } from './liveRows'

/**
 * Returns the new ranges. A range that starts at the same time as a previous one keeps its rows. If its end has
 * changed, the rows are requested again.
 */
export function reuseRows(previousRanges: readonly ProfileRangeItem[], ranges: readonly ProfileRangeItem[]) {
  const previousByStart = new Map(previousRanges.map((range) => [range.t, range]))
  return ranges.map((range) => {
    const previous = previousByStart.get(range.t)
    if (!previous) return range
    // Changes the existing record instead of replacing it, because a pending response may refer to it.
    if (previous.te !== range.te) Object.assign(previous, { te: range.te, isNeedRequest: true })
    return previous
  })
}

/** Adds the first row to a range that a tick has opened. The row is aligned with the rows of the previous range. */
export function addFirstRow(range: ProfileRangeItem, previousRange: ProfileRangeItem, { c, tickVol }: LiveTick): void {
  const { price = [], priceOffset = 0 } = previousRange
  const lowestPrice = price[0]
  if (lowestPrice === undefined || !(priceOffset > 0)) return

  // Distance from `lowestPrice` to the price of the tick, in rows.
  const distance = DecimalDiv(c - lowestPrice, priceOffset)
  const rowAtPrice = Math.floor(distance)
  // A price on the edge between two rows belongs to the row that is closer to `lowestPrice`. Above it, that is the
  // lower of the two.
  const isOnEdgeAbove = distance > 0 && distance === rowAtPrice
  const rowOffset = isOnEdgeAbove ? rowAtPrice - 1 : rowAtPrice
  const rowPrice = DecimalAdd(lowestPrice, DecimalMul(rowOffset, priceOffset))
  Object.assign(range, {
    price: [rowPrice],
    volume: [Number(tickVol) || 0],
    volumeRate: [1],
    priceOffset,
    // Until the first response, the background covers the height of one row, beginning at the price of the tick.
    low: c,
    high: DecimalAdd(c, priceOffset),
  })
}
