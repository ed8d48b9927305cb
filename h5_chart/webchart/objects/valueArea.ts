/** Computes the value area of volume profiles, and the bar lengths of their rows. */
import type { DrawObj } from '../state/records'
import { rangeProfileOf, type ValueArea } from '../state/volumeProfiles'

/** Returns the volume of each row as a fraction of the largest one. */
export function relativeVolumes(rowVolumes: readonly number[]): number[] {
  const largestVolume = rowVolumes.reduce((max, rowVolume) => Math.max(max, rowVolume), 0)
  return rowVolumes.map((rowVolume) => (largestVolume > 0 ? rowVolume / largestVolume : 0))
}

/** Whether a row lies in the value area. */
export const isInValueArea = (row: number, { beforeSize, afterSize }: ValueArea): boolean =>
  row > beforeSize && row < afterSize

/** The value area may contain this fraction of the total volume more than the user's percentage. */
const toleratedFraction = 0.02

/**
 * Returns the value area of a profile: the rows around the busiest one that together have about `volumnPoint` percent
 * of the volume.
 *
 * The area grows row by row, towards the neighbour with more volume, and ends before it exceeds its maximum. Of two
 * equal neighbours, the one with the lower price comes first. With `setSize`, only the first `setSize` rows count.
 */
export function calcPocHandle(
  profile: { readonly volume?: readonly number[] },
  volumnPoint: number,
  setSize?: number,
): ValueArea | undefined {
  const rows = setSize ? profile.volume?.slice(0, setSize) : profile.volume
  if (!rows?.length) return undefined

  const largestVolume = rows.reduce((max, volume) => Math.max(max, volume))
  const totalVolume = rows.reduce((sum, volume) => sum + volume)
  // With 70 percent, the area may contain up to 72 percent of the volume.
  const maxVolume = (volumnPoint * 0.01 + toleratedFraction) * totalVolume

  // Despite their names, these are row indexes: the busiest row, and the rows next to the area, below and above it.
  const midSize = rows.indexOf(largestVolume)
  let beforeSize = midSize - 1
  let afterSize = midSize + 1
  let areaVolume = largestVolume
  while (areaVolume < maxVolume && (beforeSize >= 0 || afterSize < rows.length)) {
    const volumeBelow = volumeOfRow(rows, beforeSize)
    const volumeAbove = volumeOfRow(rows, afterSize)
    const nextVolume = Math.max(volumeBelow, volumeAbove)
    if (areaVolume + nextVolume > maxVolume) break

    areaVolume += nextVolume
    // Always moves towards an existing row, so that the loop ends.
    const growsDown = beforeSize >= 0 && volumeBelow >= volumeAbove
    if (growsDown) beforeSize--
    else afterSize++
  }
  return { beforeSize, afterSize, midSize }
}

/**
 * Returns the volume of a row. A service may respond with null for a row without volume. A row outside of the profile
 * counts as minus infinity, not as 0, because volumes can be negative: the deltas of a footprint.
 */
const volumeOfRow = (rows: readonly number[], row: number): number =>
  row in rows ? (rows[row] ?? 0) : Number.NEGATIVE_INFINITY

/** Stores the value area of a profile drawing in its data. Does nothing if the data has no volumes yet. */
export function calcPoc(drawObj: DrawObj): void {
  const profile = rangeProfileOf(drawObj)
  if (profile) Object.assign(profile, calcPocHandle(profile, drawObj.volumnPoint))
}
