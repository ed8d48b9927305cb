/** Merges pages of bars into a series, newest first, at the cost of the page and not of the series. */
import type { KLinePoint } from '../state/records'
import { findBarIndexByTime } from './barStore'

/**
 * In place. Of two bars with one start the stored one wins over an older page, the page's over a stored one else; with
 * `keepRepeated`, as for ticks, both stay.
 */
export function mergeBars(
  bars: KLinePoint[],
  page: readonly KLinePoint[],
  isOlder: boolean,
  keepRepeated: boolean,
): void {
  const added = inOrder(page, keepRepeated)
  const begin = findBarIndexByTime(bars, added[0].t)
  const end = findBarIndexByTime(bars, added[added.length - 1].t - 1)
  const overlapped = bars.splice(begin, end - begin)
  if (overlapped.length === 0) insertBars(bars, begin, added)
  else insertBars(bars, begin, inOrder(isOlder ? [...overlapped, ...added] : [...added, ...overlapped], keepRepeated))
}

/** Newest first, and of several bars with one start the first. The list itself where it is so already. */
function inOrder(bars: readonly KLinePoint[], keepRepeated: boolean): readonly KLinePoint[] {
  if (bars.every((bar, i) => i === 0 || bars[i - 1].t > bar.t)) return bars
  const sorted = [...bars].sort((a, b) => b.t - a.t)
  return keepRepeated ? sorted : sorted.filter((bar, i) => i === 0 || sorted[i - 1].t !== bar.t)
}

/** In portions, since a call takes only so many arguments. */
function insertBars(bars: KLinePoint[], index: number, added: readonly KLinePoint[]): void {
  const portion = 10_000
  for (let end = added.length; end > 0; end -= portion) {
    bars.splice(index, 0, ...added.slice(Math.max(end - portion, 0), end))
  }
}
