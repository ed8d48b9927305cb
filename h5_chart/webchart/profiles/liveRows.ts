/** Live ticks in the rows of a volume profile, until the service's next answer replaces them. */
import { sharesOf } from '../objects/valueArea'
import type { VolumeRows } from '../state/volumeProfiles'
import { DecimalAdd, DecimalSub } from '../vocabulary/decimals'

/** A tick that came far away from the rows doesn't fill the way to them. */
export const maxNewRows = 100

interface LiveProfile extends Partial<VolumeRows> {
  high?: number
  low?: number
  isNeedRequest?: boolean
}

/** A tick's volume may be a text; the whole bars of a replay have none. */
export interface LiveTick {
  readonly c: number
  readonly tickVol?: number | string
}

/** The row that a price lies in; -1 below all rows, their number above them. `step` is the height of a row. */
export function rowAt(prices: readonly number[], step: number, price: number): number {
  let [from, to] = [0, prices.length]
  while (from < to) {
    const middle = (from + to) >> 1
    if (prices[middle] <= price) from = middle + 1
    else to = middle
  }
  const isAbove = from === prices.length && from > 0 && price >= DecimalAdd(prices[from - 1], step)
  return isAbove ? from : from - 1
}

/** Counts a tick in its row, with new rows up or down to it, and marks the profile as due for the service's figures. */
export function foldTick(profile: LiveProfile, step: number, { c, tickVol }: LiveTick): void {
  const { price, volume } = profile
  if (!price?.length || !volume) return
  profile.isNeedRequest = true
  const size = Number(tickVol)
  if (!(step > 0) || !Number.isFinite(size) || !Number.isFinite(c)) return
  const row = rowAt(price, step, c)
  if (row >= 0 && row < price.length) {
    volume[row] = DecimalAdd(volume[row], size)
  } else if (row < 0) {
    for (let added = 0; added < maxNewRows && price[0] > c; added++) {
      price.unshift(DecimalSub(price[0], step))
      volume.unshift(0)
    }
    volume[0] = size
    profile.low = price[0]
  } else {
    for (let added = 0; added < maxNewRows && rowAt(price, step, c) === price.length; added++) {
      price.push(DecimalAdd(price[price.length - 1], step))
      volume.push(0)
    }
    volume[volume.length - 1] = size
    profile.high = price[price.length - 1]
  }
  profile.volumeRate = sharesOf(volume)
}
