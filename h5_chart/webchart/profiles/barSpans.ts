/**
 * Finds the bars of a time range, and their highest and lowest price. Volume profiles place their ranges on the
 * chart with these functions.
 */
import { getYaxisValue } from '../axes/priceScale'
import { getXValueByIdx, webChart_getXInPanelByTimeStamp } from '../axes/viewport'
import { getElement } from '../bars/barStore'
import { panelPointsMap } from '../state/engine'
import type { _PanelParam, DrawObj, KLinePoint } from '../state/records'

interface TimeSpan {
  /** In ms. */
  readonly startTime: number
  readonly endTime: number
  /** Excludes the bar that contains `endTime`. */
  readonly exceptEnd?: boolean
}

/**
 * Indexes of the oldest and the newest bar of a time range. An index is NaN if the time axis doesn't reach that far.
 */
export interface BarSpan {
  startXIdx: number
  endXIdx: number
}

interface HighLow extends BarSpan {
  /** Whether the time range could be found on the time axis. */
  state: boolean
  high: number
  low: number
  startTime: number
  endTime: number
}

/**
 * Returns the bars of a time range. If the range starts while the market is closed, it begins with the next bar. Uses
 * only binary searches.
 */
export function findBarSpan(panel: _PanelParam, { startTime, endTime, exceptEnd = false }: TimeSpan): BarSpan {
  // NaN if the time axis doesn't reach that far.
  const findBarIndex = (time: number) => Number(webChart_getXInPanelByTimeStamp(time, panel, true))
  const startIndex = findBarIndex(startTime)
  const endIndex = findBarIndex(endTime)
  const startBar = getElement(startIndex, panel)
  // Whether the market is closed at `startTime`. Compares `t`, too, because a bar of the Tick period may begin and end
  // at this time, and belongs to the range then.
  const hasEnded = startBar !== undefined && startBar.t < startTime && startBar.te <= startTime
  // Indexes count back from the newest bar: the next bar has a lower index, the previous one a higher index.
  const oldestIndex = hasEnded ? startIndex - 1 : startIndex
  const newestIndex = exceptEnd ? endIndex + 1 : endIndex
  // Slots in the future have negative indexes, but no bars.
  return { startXIdx: Math.max(oldestIndex, 0), endXIdx: Math.max(newestIndex, 0) }
}

/** Returns the left edge and the width of a range of bars in px. */
export function getSpanPosition({ startXIdx, endXIdx }: BarSpan, panel: _PanelParam) {
  const left = getXValueByIdx(startXIdx, panel) - panel.wItem / 2
  return { left, width: (startXIdx - endXIdx + 1) * panel.wItem }
}

/** Returns the highest and the lowest price of the bars from `newestIndex` to `oldestIndex`, both included. */
export function findHighAndLow(bars: readonly KLinePoint[], newestIndex: number, oldestIndex: number) {
  let high = Number.NEGATIVE_INFINITY
  let low = Number.POSITIVE_INFINITY
  for (let i = newestIndex; i <= oldestIndex && i < bars.length; i++) {
    high = Math.max(high, bars[i].h)
    low = Math.min(low, bars[i].l)
  }
  return { high, low }
}

/** Whether a panel shows any price between `low` and `high`. */
export const isPriceRangeVisible = (high: number, low: number, panel: _PanelParam): boolean =>
  getYaxisValue(high, panel) < panel.height && getYaxisValue(low, panel) > 0

/**
 * Returns the bars of a time range with their highest and lowest price. `state` is false if the range isn't on the time
 * axis. Returns only `state: false` if the range starts before the oldest loaded bar. With `forceDraw`, it may start
 * earlier.
 */
export function getHighLow(
  { belong = '' }: Pick<DrawObj, 'belong'>,
  panelParam: _PanelParam,
  { forceDraw = false, ...timeSpan }: TimeSpan & { readonly forceDraw?: boolean },
): HighLow | { state: false } {
  const { startTime, endTime } = timeSpan
  const bars = panelPointsMap[belong] ?? []
  const isLoaded = bars.length > 0 && bars[bars.length - 1].t <= startTime
  if (!isLoaded && !forceDraw) return { state: false }

  const { startXIdx, endXIdx } = findBarSpan(panelParam, timeSpan)
  // The end is the newest bar, which has the lower index.
  const { high, low } = findHighAndLow(bars, endXIdx, startXIdx)
  // `endXIdx` is NaN if the time axis doesn't reach the end of the range.
  const isOnTimeAxis = Number.isFinite(startTime) && Number.isFinite(endXIdx)
  return { state: isOnTimeAxis, high, low, startXIdx, endXIdx, startTime, endTime }
}

/** Returns the position of a bar and a price in a panel. */
export function getPoint(barIndex: number, yPrice: number, panelParam: _PanelParam) {
  return { x: getXValueByIdx(barIndex, panelParam), xIdx: barIndex, yPrice, y: getYaxisValue(yPrice, panelParam) }
}
