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

/** Progress of the search for the end of a line. */
interface LineEndSearch {
  /** Start of the bar at which the line ends, or at which the search continues. */
  readonly t: number
  readonly isEndFound: boolean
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
  const previousSearch = searches.get(lineKey)
  if (previousSearch?.isEndFound) return findBarIndexByTime(bars, previousSearch.t)

  const nextIndex = previousSearch ? findBarIndexByTime(bars, previousSearch.t) : startIdx
  const endIndex = findXIdxByPrice(price, bars, nextIndex)
  if (endIndex > 0) {
    searches.set(lineKey, { t: bars[endIndex].t, isEndFound: true })
    return endIndex
  }
  // No closed bar ends the line. The next search begins with the bar that is now the newest one.
  searches.set(lineKey, { t: bars[0].t, isEndFound: false })
  return undefined
}
