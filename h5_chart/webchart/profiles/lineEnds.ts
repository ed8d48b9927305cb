/**
 * Where a level of a profile ends that is drawn on to the right: at the first newer bar that trades through its price. The
 * histograms and the market profile ask for each of their lines, in every frame.
 */
import { findBarIndexByTime, seriesVersion } from '../bars/barStore'
import type { KLinePoint } from '../state/records'

export const tradesThrough = ({ h, l }: KLinePoint, price: number): boolean => h > price && l < price

/** From a bar towards the newest one, the first that trades through a price; without one 0, or -1 if `flag` asks for that. */
export function findXIdxByPrice(
  price: number,
  bars: readonly KLinePoint[],
  startIdx = bars.length - 1,
  flag = false,
): number {
  for (let i = startIdx; i >= 0; i--) if (bars[i] && tradesThrough(bars[i], price)) return i
  return flag ? -1 : 0
}

/** How far the search for the end of a line has come. */
interface Search {
  /** The start of the bar at which it goes on, or at which the line ends. */
  readonly t: number
  readonly hasEnded: boolean
}

const searches = new WeakMap<readonly KLinePoint[], { version: number; byLine: Map<string, Search> }>()
/** The lines of a live profile keep moving. */
const maxLines = 5000

function searchesIn(bars: readonly KLinePoint[]): Map<string, Search> {
  const version = seriesVersion(bars)
  let known = searches.get(bars)
  if (known?.version !== version || known.byLine.size >= maxLines) {
    known = { version, byLine: new Map() }
    searches.set(bars, known)
  }
  return known.byLine
}

/**
 * The bar at which a line that is drawn on to the right ends, because it trades through the line's price. The newest bar
 * ends none: it isn't closed. Lines ask in every frame, so each bar is looked at once.
 */
export function lineEndIndex(price: number, bars: readonly KLinePoint[], startIdx: number): number | undefined {
  if (!(startIdx > 0) || startIdx >= bars.length) return undefined
  const byLine = searchesIn(bars)
  const line = `${bars[startIdx].t},${price}`
  const known = byLine.get(line)
  const from = known ? findBarIndexByTime(bars, known.t) : startIdx
  if (known?.hasEnded) return from
  const index = findXIdxByPrice(price, bars, from)
  byLine.set(line, { t: bars[index].t, hasEnded: index > 0 })
  return index > 0 ? index : undefined
}
