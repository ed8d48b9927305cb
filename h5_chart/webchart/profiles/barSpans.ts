/** Where the bars of a stretch of time lie on a chart, how high they reach, and which bar trades through a price. */
import { getYaxisValue } from '../axes/priceScale'
import { getXValueByIdx, webChart_getXInPanelByTimeStamp } from '../axes/viewport'
import { findBarIndexByTime, getElement, seriesVersion } from '../bars/barStore'
import { panelPointsMap } from '../state/engine'
import type { _PanelParam, DrawObj, KLinePoint, Point } from '../state/records'

interface TimeSpan {
  /** ms */
  readonly startTime: number
  readonly endTime: number
  /** The bar that holds `endTime` is no longer part of it. */
  readonly exceptEnd?: boolean
}

/** Bar indices, the oldest one first; not a number where the time axis doesn't reach. */
export interface BarSpan {
  startXIdx: number
  endXIdx: number
}

export interface HighLow extends BarSpan {
  /** Whether the span could be placed. */
  state: boolean
  high: number
  low: number
  startTime: number
  endTime: number
}

/** The bars of a stretch of time, by binary search alone. One that begins in a break begins with the first bar after it. */
export function barSpan(panel: _PanelParam, { startTime, endTime, exceptEnd = false }: TimeSpan): BarSpan {
  const indexOf = (time: number) => Number(webChart_getXInPanelByTimeStamp(time, panel, true))
  const start = indexOf(startTime)
  const bar = getElement(start, panel)
  const isOver = bar !== undefined && bar.t < startTime && bar.te <= startTime
  return {
    startXIdx: Math.max(isOver ? start - 1 : start, 0),
    endXIdx: Math.max(indexOf(endTime) + (exceptEnd ? 1 : 0), 0),
  }
}

/** The extremes of the bars between two indices, both included. */
export function extremesOf(bars: readonly KLinePoint[], newest: number, oldest: number): { high: number; low: number } {
  let [high, low] = [Number.NEGATIVE_INFINITY, Number.POSITIVE_INFINITY]
  for (let i = newest; i <= oldest && i < bars.length; i++) {
    high = Math.max(high, bars[i].h)
    low = Math.min(low, bars[i].l)
  }
  return { high, low }
}

/** Bars and extremes of a stretch of time. One that begins before the oldest bar is placed only with `forceDraw`. */
export function getHighLow(
  { belong = '' }: Pick<DrawObj, 'belong'>,
  panelParam: _PanelParam,
  { forceDraw = false, ...span }: TimeSpan & { readonly forceDraw?: boolean },
): HighLow | { state: false } {
  const bars = panelPointsMap[belong] ?? []
  const isLoaded = bars.length > 0 && bars[bars.length - 1].t <= span.startTime
  if (!isLoaded && !forceDraw) return { state: false }
  const { startTime, endTime } = span
  const { startXIdx, endXIdx } = barSpan(panelParam, span)
  const state = Number.isFinite(endXIdx) && Number.isFinite(startTime)
  return { state, ...extremesOf(bars, endXIdx, startXIdx), startXIdx, endXIdx, startTime, endTime }
}

/** A bar's and a price's place on a panel. */
export function getPoint(
  idx: number,
  yPrice: number,
  panelParam: _PanelParam,
): Point & { xIdx: number; yPrice: number } {
  return { x: getXValueByIdx(idx, panelParam), xIdx: idx, yPrice, y: getYaxisValue(yPrice, panelParam) }
}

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
