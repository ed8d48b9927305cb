/** Adds live ticks to the rows of a volume profile. The next response of the quotes service replaces the rows. */
import { relativeVolumes } from '../objects/valueArea'
import type { RangeProfile, VolumeRows } from '../state/volumeProfiles'
import { DecimalAdd, DecimalSub } from '../vocabulary/decimals'

/** A tick adds at most this number of rows, even if its price is further away from the existing ones. */
export const maxNewRows = 100

/** The fields of a volume profile that a tick changes. */
type LiveProfile = Partial<VolumeRows & Pick<RangeProfile, 'high' | 'low' | 'isNeedRequest'>>

/**
 * The price and the volume of a tick. The volume may be a string. Replay bars, which arrive
 * complete, have no tick volume.
 */
export interface LiveTick {
  readonly c: number
  readonly tickVol?: number | string
}

/**
 * Returns the index of the row that contains a price. `lowerEdges` are the lower edges of the rows. Returns -1 for a
 * price below all rows, and the number of rows for a price above them.
 */
export function rowIndexAt(lowerEdges: readonly number[], rowHeight: number, price: number): number {
  let from = 0
  let to = lowerEdges.length
  while (from < to) {
    const middle = (from + to) >> 1
    if (lowerEdges[middle] <= price) from = middle + 1
    else to = middle
  }
  // `from` is now the number of edges that aren't above the price.
  const row = from - 1
  if (row < 0) return -1
  const isHighestRow = row === lowerEdges.length - 1
  const isAbove = isHighestRow && price >= DecimalAdd(lowerEdges[row], rowHeight)
  return isAbove ? row + 1 : row
}

/**
 * Adds the volume of a tick to its row, and marks the profile for a new request. If the price is outside the existing
 * rows, first adds the missing rows up or down to this price.
 */
export function addTickToRows(profile: LiveProfile, rowHeight: number, { c, tickVol }: LiveTick): void {
  const { price, volume } = profile
  if (!price?.length || !volume) return
  profile.isNeedRequest = true

  const tickVolume = Number(tickVol)
  const isCountable = rowHeight > 0 && Number.isFinite(tickVolume) && Number.isFinite(c)
  if (!isCountable) return

  const row = rowIndexAt(price, rowHeight, c)
  // The outermost row is new in the first two cases, so it has no other volume. It gets the tick even if the price is
  // still outside.
  if (row < 0) {
    addRowsBelow(price, volume, rowHeight, c)
    volume[0] = tickVolume
    profile.low = price[0]
  } else if (row >= price.length) {
    addRowsAbove(price, volume, rowHeight, c)
    volume[volume.length - 1] = tickVolume
    // The lower edge of the highest row.
    profile.high = price[price.length - 1]
  } else {
    volume[row] = DecimalAdd(volume[row], tickVolume)
  }
  profile.volumeRate = relativeVolumes(volume)
}

/** Adds empty rows below the others, down to the row that contains `targetPrice`. */
function addRowsBelow(price: number[], volume: number[], rowHeight: number, targetPrice: number): void {
  for (let added = 0; added < maxNewRows && price[0] > targetPrice; added++) {
    price.unshift(DecimalSub(price[0], rowHeight))
    volume.unshift(0)
  }
}

/** Adds empty rows above the others, up to the row that contains `targetPrice`. */
function addRowsAbove(price: number[], volume: number[], rowHeight: number, targetPrice: number): void {
  // `rowIndexAt` returns the number of rows for any price above them.
  const isAboveRows = () => rowIndexAt(price, rowHeight, targetPrice) === price.length
  for (let added = 0; added < maxNewRows && isAboveRows(); added++) {
    price.push(DecimalAdd(price[price.length - 1], rowHeight))
    volume.push(0)
  }
}
