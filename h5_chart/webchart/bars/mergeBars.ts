/**
 * Merges batches of loaded bars into a series, newest first. The time that this takes depends on the size of the
 * batch, not of the series.
 */
import type { KLinePoint } from '../state/records'
import { findBarIndexByTime } from './barStore'

/**
 * Merges a batch of bars into `bars`. If two bars begin at the same time, a bar of an older batch (`isOlder`) is
 * dropped, but a bar of a newer batch replaces the existing one. With `keepRepeated`, both bars are kept, as for ticks.
 */
export function mergeBars(
  bars: KLinePoint[],
  batch: readonly KLinePoint[],
  isOlder: boolean,
  keepRepeated: boolean,
): void {
  const added = sortBars(batch, keepRepeated)
  const begin = findBarIndexByTime(bars, added[0].t)
  const end = findBarIndexByTime(bars, added[added.length - 1].t - 1)
  const overlapped = bars.splice(begin, end - begin)
  if (overlapped.length === 0) insertBars(bars, begin, added)
  else insertBars(bars, begin, sortBars(isOlder ? [...overlapped, ...added] : [...added, ...overlapped], keepRepeated))
}

/**
 * Returns the bars from new to old. Of several bars that begin at the same time, only the first is kept, unless
 * `keepRepeated` is set. Returns the same array if it is already sorted.
 */
function sortBars(bars: readonly KLinePoint[], keepRepeated: boolean): readonly KLinePoint[] {
  if (bars.every((bar, i) => i === 0 || bars[i - 1].t > bar.t)) return bars
  const sorted = [...bars].sort((a, b) => b.t - a.t)
  return keepRepeated ? sorted : sorted.filter((bar, i) => i === 0 || sorted[i - 1].t !== bar.t)
}

/** Inserts bars in several portions, as the number of arguments of a call is limited. */
function insertBars(bars: KLinePoint[], index: number, addedBars: readonly KLinePoint[]): void {
  const portionSize = 10_000
  for (let end = addedBars.length; end > 0; end -= portionSize) {
    bars.splice(index, 0, ...addedBars.slice(Math.max(end - portionSize, 0), end))
  }
}
