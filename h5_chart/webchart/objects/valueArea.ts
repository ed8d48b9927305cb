/** What a volume profile tells of its rows: their share of the largest one, and the value area around the busiest price. */
import type { DrawObj } from '../state/records'
import { rangeProfileOf, type ValueArea } from '../state/volumeProfiles'

/** Each row's volume as a share of the largest one. */
export function sharesOf(volume: readonly number[]): number[] {
  const largest = volume.reduce((max, size) => Math.max(max, size), 0)
  return volume.map((size) => (largest > 0 ? size / largest : 0))
}

/** The area reaches a little further than the percentage that the user sets. */
const allowance = 0.02

/**
 * The area grows from the busiest row, a row at a time, towards the busier neighbour, and ends before it holds too much.
 * Between equal rows the lower price goes first. With `setSize` only that many rows count.
 */
export function calcPocHandle(
  data: { readonly volume?: readonly number[] },
  volumnPoint: number,
  setSize?: number,
): ValueArea | undefined {
  const rows = setSize ? data.volume?.slice(0, setSize) : data.volume
  if (!rows?.length) return undefined
  const largest = rows.reduce((max, volume) => Math.max(max, volume))
  const wanted = (volumnPoint * 0.01 + allowance) * rows.reduce((sum, volume) => sum + volume)
  const midSize = rows.indexOf(largest)
  let [beforeSize, afterSize] = [midSize - 1, midSize + 1]
  let held = largest
  while (held < wanted && (beforeSize >= 0 || afterSize < rows.length)) {
    // Rows of a footprint's deltas may be negative: still, a row that is there goes before one that isn't.
    const next = Math.max(rows[beforeSize] ?? Number.NEGATIVE_INFINITY, rows[afterSize] ?? Number.NEGATIVE_INFINITY)
    if (held + next > wanted) break
    held += next
    if (rows[beforeSize] === next) beforeSize--
    else afterSize++
  }
  return { beforeSize, afterSize, midSize }
}

/** Puts the value area of a profile drawing into its data, once there are volumes. */
export function calcPoc(drawObj: DrawObj): void {
  const entry = rangeProfileOf(drawObj)
  if (entry) Object.assign(entry, calcPocHandle(entry, drawObj.volumnPoint))
}
