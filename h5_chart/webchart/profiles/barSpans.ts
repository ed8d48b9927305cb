/** Which bars belong to a stretch of time, and how high they reach: every profile places its ranges on the chart with it. */
import { getYaxisValue } from '../axes/priceScale'
import { getXValueByIdx, webChart_getXInPanelByTimeStamp } from '../axes/viewport'
import { getElement } from '../bars/barStore'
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

/** Whether prices reach into those that a panel shows. */
export const isInSight = (high: number, low: number, panel: _PanelParam): boolean =>
  getYaxisValue(high, panel) < panel.height && getYaxisValue(low, panel) > 0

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
