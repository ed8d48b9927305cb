/**
 * Finds the ends of extended lines. A volume profile or market profile can extend a line, such as its point of control,
 * to the right. There, the line ends at the first bar that trades through its price.
 */
import { findBarIndexByTime, seriesVersion } from '../bars/barStore'
import type { KLinePoint } from '../state/records'

export const tradesThrough = ({ h, l }: KLinePoint, price: number): boolean => h > price && l < price

/**
 * Returns the index of the first bar that trades through a price, from `startIdx` on towards the newest bar. Without
 * such a bar, returns 0, or -1 with `minusOneIfNone`.
 */
export function findXIdxByPrice(
  price: number,
  bars: readonly KLinePoint[],
  startIdx = bars.length - 1,
  minusOneIfNone = false,
) {
  for (let i = startIdx; i >= 0; i--) {
    const bar = bars[i]
    if (bar && tradesThrough(bar, price)) return i
  }
  return minusOneIfNone ? -1 : 0
}

/** The result of the search for the end of a line. It has one of these two fields. */
interface LineEndSearch {
  /** Start time of the bar that ends the line. */
  readonly endTime?: number
  /** Start time of the bar with which the next search begins, if no bar ends the line yet. */
  readonly nextTime?: number
}

const searchesBySeries = new WeakMap<readonly KLinePoint[], { version: number; byLine: Map<string, LineEndSearch> }>()
/** The cache is cleared at this size, because the lines of a live profile keep moving and would fill it. */
const maxCachedLines = 5000

/**
 * Returns the searches in a series of bars, by line. All searches start again after a batch of bars
 * was merged into the series.
 */
function lineEndSearchesOf(bars: readonly KLinePoint[]): Map<string, LineEndSearch> {
  const version = seriesVersion(bars)
  let cached = searchesBySeries.get(bars)
  if (cached?.version !== version || cached.byLine.size >= maxCachedLines) {
    cached = { version, byLine: new Map() }
    searchesBySeries.set(bars, cached)
  }
  return cached.byLine
}

/**
 * Returns the index of the bar that ends an extended line, or undefined if no bar does yet. The newest bar never ends a
 * line, because it isn't closed.
 *
 * Called for every line in every frame, so each search continues where the previous one stopped.
 */
export function lineEndIndex(price: number, bars: readonly KLinePoint[], startIdx: number): number | undefined {
  // Index 0 is the newest bar.
  if (!(startIdx > 0) || startIdx >= bars.length) return undefined

  const searches = lineEndSearchesOf(bars)
  const lineKey = `${bars[startIdx].t},${price}`
  const { endTime, nextTime } = searches.get(lineKey) ?? {}
  if (endTime !== undefined) return findBarIndexByTime(bars, endTime)

  const searchStart = nextTime === undefined ? startIdx : findBarIndexByTime(bars, nextTime)
  const endIndex = findXIdxByPrice(price, bars, searchStart)
  if (endIndex > 0) {
    searches.set(lineKey, { endTime: bars[endIndex].t })
    return endIndex
  }
  // No closed bar ends the line. The next search begins with the bar that is now the newest one.
  searches.set(lineKey, { nextTime: bars[0].t })
  return undefined
}
