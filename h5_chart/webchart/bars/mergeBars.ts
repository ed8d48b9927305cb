/**
 * Merges batches of loaded bars into a series, newest first. The time that this takes depends on the size of the
 * batch, not of the series.
 */
import type { KLinePoint } from '../state/records'
import { findBarIndexByTime } from './barStore'

/**
 * Merges a batch of bars into `bars`. If two bars begin at the same time, a bar of an older batch (`isOlder`) is
 * dropped, but a bar of a newer batch replaces the existing one. With `keepAll`, both bars are kept, as for ticks.
 */
export function mergeBars(bars: KLinePoint[], batch: readonly KLinePoint[], isOlder: boolean, keepAll: boolean): void {
  // Both lists are sorted from new to old.
  const added = sortBars(batch, keepAll)
  const newestTime = added[0].t
  const oldestTime = added[added.length - 1].t
  // The first bar that isn't newer than the batch. The batch is inserted here.
  const index = findBarIndexByTime(bars, newestTime)
  let overlapCount = 0
  while (bars[index + overlapCount]?.t >= oldestTime) overlapCount++

  const overlapped = bars.splice(index, overlapCount)
  // Of two bars that begin at the same time, `sortBars` keeps the first.
  const merged = isOlder ? [...overlapped, ...added] : [...added, ...overlapped]
  insertBars(bars, index, sortBars(merged, keepAll))
}

/**
 * Returns the bars from new to old. Of several bars that begin at the same time, only the first is kept, unless
 * `keepAll` is set. Returns the same array if it is already sorted.
 */
function sortBars(bars: readonly KLinePoint[], keepAll: boolean): readonly KLinePoint[] {
  const isSorted = bars.every((bar, i) => i === 0 || bars[i - 1].t > bar.t)
  if (isSorted) return bars
  const sorted = [...bars].sort((a, b) => b.t - a.t)
  if (keepAll) return sorted
  return sorted.filter((bar, i) => i === 0 || sorted[i - 1].t !== bar.t)
}

/** Inserts bars in several portions, as the number of arguments of a call is limited. Begins with the last portion. */
function insertBars(bars: KLinePoint[], index: number, addedBars: readonly KLinePoint[]): void {
  const portionSize = 10_000
  for (let end = addedBars.length; end > 0; end -= portionSize) {
    const portion = addedBars.slice(Math.max(end - portionSize, 0), end)
    bars.splice(index, 0, ...portion)
  }
}
