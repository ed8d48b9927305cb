/**
 * Gives access to the bars of all charts: by index, by time, or in the visible range. Series begin with the newest bar,
 * so the index of a bar is also the index of its slot on the time axis.
 */
import { createNameMap, panelPointsMap, panelSuperpositionPointsMap } from '../state/engine'
import { webChart_GetMainPanelByPanel, webChart_GetPanelParamByName } from '../state/lookups'
import { plotWidth } from '../state/plot'
import type { _PanelParam, DrawObj, KLinePoint, VisibleBar } from '../state/records'
import { getPeriodDate } from '../time/periodCodes'
import { peiodUnitType, webChart_KLineType } from '../vocabulary/enumerations'
import { isSuperposition } from '../vocabulary/toolTypes'
import { emptyRange, includeInRange, type ValueRange } from './valueRange'

/** Returns the series of a main panel. Creates an empty series on first use. */
export function webChart_GetPanelPoints(name: string): KLinePoint[] {
  panelPointsMap[name] ??= []
  return panelPointsMap[name]
}

/** Returns the series of an overlaid symbol. Creates an empty series on first use. */
export function webChart_GetSuperpositionPoints(panelName: string, symbolId: string): KLinePoint[] {
  panelSuperpositionPointsMap[panelName] ??= createNameMap()
  panelSuperpositionPointsMap[panelName][symbolId] ??= []
  return panelSuperpositionPointsMap[panelName][symbolId]
}

/** Returns the bars of the chart that a panel belongs to. Sub-panels have no bars of their own. */
export function barsOfPanel(panel: _PanelParam): readonly KLinePoint[] {
  return panelPointsMap[webChart_GetMainPanelByPanel(panel)?.name ?? ''] ?? []
}

const seriesVersions = new WeakMap<readonly KLinePoint[], number>()

/**
 * Returns how many batches of bars have been merged into a series. While this number stays the same, only the newest
 * bar changes, and new bars are only added in front of it.
 */
export const seriesVersion = (bars: readonly KLinePoint[]): number => seriesVersions.get(bars) ?? 0

export function increaseSeriesVersion(bars: readonly KLinePoint[]): void {
  seriesVersions.set(bars, seriesVersion(bars) + 1)
}

export const isTickPeriod = (period: string): boolean => getPeriodDate(period).type === peiodUnitType.tick

/** Converts a bar from its array form: t, te, h, o, l, c, v, a, cha, char, lastVol, lastTurnOver, type. */
export function getPointObj(data: readonly number[]): KLinePoint {
  const [t, te, h, o, l, c, v, a, cha, char, lastVol, lastTurnOver, type] = data
  return { t, te, h, o, l, c, v, a, cha, char, lastVol, lastTurnOver, type }
}

/**
 * Returns the price change since the previous close, as a difference and as a ratio. The ratio is 0 without a previous
 * close.
 */
export function changeSince(previousClose: number | undefined, price: number): Pick<KLinePoint, 'cha' | 'char'> {
  const cha = price - (previousClose ?? 0)
  return { cha, char: previousClose ? cha / previousClose : 0 }
}

export function getElement(idx: number, panel: _PanelParam): KLinePoint | undefined {
  return barsOfPanel(panel)[idx]
}

/**
 * Returns the index of the newest bar that begins at `time` or earlier, or the length of the series if all bars begin
 * later.
 */
export function findBarIndexByTime(bars: readonly KLinePoint[], time: number): number {
  let from = 0
  let to = bars.length
  while (from < to) {
    const middle = (from + to) >> 1
    if (bars[middle].t <= time) to = middle
    else from = middle + 1
  }
  return from
}

/** Returns the index of the rightmost visible slot. It is negative while future slots are visible. */
export function getFirstElementIdx(panel: _PanelParam): number {
  // `|| 0` replaces -0, and NaN.
  return Math.trunc(panel.xOffset / panel.wItem) || 0
}

/** Returns the index of the leftmost visible slot. */
export function getLastElementIdx(panel: _PanelParam): number {
  // Distance from the right border of slot 0 to the left edge of the plot, in slots.
  const index = (plotWidth(panel) + panel.wItem / 2 + panel.xOffset) / panel.wItem
  if (index >= 0) return Math.floor(index)
  // Only future slots are visible. If the edge is exactly between two of them, this is the one on the right.
  return Math.ceil(index) - 1
}

/** Returns the bars from `beginIndex` to `endIndex` (exclusive). Future slots, with negative indices, have no bars. */
export function getElementsFrom(panelName: string, beginIndex: number, endIndex: number): KLinePoint[] {
  return panelPointsMap[panelName]?.slice(Math.max(beginIndex, 0), Math.max(endIndex, 0)) ?? []
}

/**
 * Widens a range to include the prices of a bar. With `isTick`, it includes the ask and bid price instead, which the
 * Tick period shows.
 */
export function widenRangeByBar(range: ValueRange, bar: KLinePoint, isTick: boolean): void {
  if (isTick) {
    // The price feed sends 0 for a missing quote. The price of the tick is then used instead.
    includeInRange(range, bar.sell || bar.c)
    includeInRange(range, bar.buy || bar.c)
    return
  }
  includeInRange(range, bar.h)
  includeInRange(range, bar.l)
  includeInRange(range, bar.o)
  includeInRange(range, bar.c)
}

/**
 * Returns the bars from `beginIdx` to `endIdx`, inclusive, and their price range. If `drawObj` is an overlaid symbol,
 * the bars are those of this symbol. Without bars, `yMax` is less than `yMin`. Hosts may check for these values.
 */
export function getElementArrayByIndex(
  panel: _PanelParam,
  beginIdx: number,
  endIdx: number,
  drawObj?: DrawObj,
): { array: VisibleBar[]; yMax: number; yMin: number } {
  const bars = drawObj && isSuperposition(drawObj) ? overlaidBarsOf(drawObj) : (panelPointsMap[panel.name] ?? [])
  const isTick = isTickPeriod(panel.period)
  const firstIndex = Math.max(beginIdx, 0)
  const lastIndex = Math.min(endIdx, bars.length - 1)
  const range = emptyRange()
  const array: VisibleBar[] = []
  for (let x = firstIndex; x <= lastIndex; x++) {
    const bar = bars[x]
    array.push({ e: bar, x })
    widenRangeByBar(range, bar, isTick)
  }
  if (array.length === 0) return { array, yMax: -99_999_999_999, yMin: 999_999_999_999 }
  return { array, yMax: range.max, yMin: range.min }
}

const overlaidBarsOf = ({ belong, stock }: DrawObj): readonly KLinePoint[] =>
  webChart_GetSuperpositionPoints(belong ?? '', stock?.symbolId ?? '')

/**
 * Returns the bars at the right and left edge of the visible range, or the bars nearest to these edges. One of them is
 * undefined if no bar is visible.
 */
export function webChart_GetDataAtBothEnds(
  panelName: string,
): { right: KLinePoint | undefined; left: KLinePoint | undefined } | undefined {
  const panel = webChart_GetPanelParamByName(panelName)
  const bars = panelPointsMap[panelName]
  if (!panel || !bars?.length) return undefined
  // Index 0 is the newest bar, so the lowest visible index is on the right. Future slots have negative indices.
  return {
    right: bars[Math.max(panel.first_element_idx, 0)],
    left: bars[Math.min(panel.last_element_idx, bars.length - 1)],
  }
}

/**
 * Returns the bar display of a panel. The Tick period always has its own display, whatever the user has chosen for the
 * other periods.
 */
export function webChart_GetPanelParamKLineTypeByPanelName(
  panelName: string,
  panel: _PanelParam | undefined = webChart_GetPanelParamByName(panelName),
): number {
  if (!panel) return webChart_KLineType.CANDLESTICKS
  return isTickPeriod(panel.period) ? webChart_KLineType.TICKLINECHART : panel.k_line_type
}
