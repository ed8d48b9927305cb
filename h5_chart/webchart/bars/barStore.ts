/**
 * The bars of every chart, newest first, so that a bar's place in its series is its x index. What draws, measures or
 * computes reads them here: by index, by time, or as the visible range.
 */
import { panelPointsMap, panelSuperpositionPointsMap } from '../state/engine'
import { webChart_GetMainPanelByPanel, webChart_GetPanelParamByName } from '../state/lookups'
import { plotWidth } from '../state/plot'
import type { _PanelParam, DrawObj, KLinePoint, VisibleBar } from '../state/records'
import { getPeriodDate } from '../time/periodCodes'
import { peiodUnitType, webChart_KLineType } from '../vocabulary/enumerations'
import { isSuperposition } from '../vocabulary/toolTypes'
import { emptyRange, type ValueRange, widenRange } from './valueRange'

/** The series of a main panel, registered empty on first use. */
export function webChart_GetPanelPoints(name: string): KLinePoint[] {
  panelPointsMap[name] ??= []
  return panelPointsMap[name]
}

/** The series of a symbol laid over a main panel, registered empty on first use. */
export function webChart_GetSuperpositionPoints(panelName: string, symbolId: string): KLinePoint[] {
  panelSuperpositionPointsMap[panelName] ??= {}
  panelSuperpositionPointsMap[panelName][symbolId] ??= []
  return panelSuperpositionPointsMap[panelName][symbolId]
}

/** The bars that a panel of any kind is drawn against: those of its main panel. */
export function barsOfPanel(panel: _PanelParam): readonly KLinePoint[] {
  return panelPointsMap[webChart_GetMainPanelByPanel(panel)?.name ?? ''] ?? []
}

const versions = new WeakMap<readonly KLinePoint[], number>()

/** Counts the pages merged into a series. Between them only its newest bar changes, and new ones open in front of it. */
export const seriesVersion = (bars: readonly KLinePoint[]): number => versions.get(bars) ?? 0

export function countMergedPage(bars: readonly KLinePoint[]): void {
  versions.set(bars, seriesVersion(bars) + 1)
}

export const isTickPeriod = (period: string): boolean => getPeriodDate(period).type === peiodUnitType.tick

/** A bar from its array form: t, te, h, o, l, c, v, a, cha, char, lastVol, lastTurnOver, type. */
export function getPointObj(data: readonly number[]): KLinePoint {
  const [t, te, h, o, l, c, v, a, cha, char, lastVol, lastTurnOver, type] = data
  return { t, te, h, o, l, c, v, a, cha, char, lastVol, lastTurnOver, type }
}

/** Change against the previous close, and its ratio; without a previous bar there is no ratio. */
export function changeSince(previousClose: number | undefined, price: number): Pick<KLinePoint, 'cha' | 'char'> {
  const cha = price - (previousClose ?? 0)
  return { cha, char: previousClose ? cha / previousClose : 0 }
}

export function getElement(idx: number, panel: _PanelParam): KLinePoint | undefined {
  return barsOfPanel(panel)[idx]
}

/** The newest bar that starts at `time` or before it; the length of the series when all start later. */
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

/** The x index of the right-most visible slot; negative while future slots show. */
export function getFirstElementIdx(panel: _PanelParam): number {
  return Math.trunc(panel.xOffset / panel.wItem) || 0
}

/** The x index of the left-most visible slot. */
export function getLastElementIdx(panel: _PanelParam): number {
  const index = (plotWidth(panel) + panel.wItem / 2 + panel.xOffset) / panel.wItem
  return index >= 0 ? Math.floor(index) : Math.ceil(index) - 1
}

export function getElementsFrom(panelName: string, begin: number, end: number): KLinePoint[] {
  return panelPointsMap[panelName]?.slice(Math.max(begin, 0), Math.max(end, 0)) ?? []
}

/** Widens a range by the prices of a bar; in the Tick period, which paints quotes, by its ask and bid. */
export function widenRangeByBar(range: ValueRange, bar: KLinePoint, isTick: boolean): void {
  if (isTick) {
    // The feed writes 0 for a quote that it doesn't have; such a tick shows by its price alone.
    widenRange(range, bar.sell || bar.c)
    widenRange(range, bar.buy || bar.c)
    return
  }
  widenRange(range, bar.h)
  widenRange(range, bar.l)
  widenRange(range, bar.o)
  widenRange(range, bar.c)
}

/** The bars from `beginIdx` through `endIdx` with their price range; those of a second symbol when `drawObj` is its overlay. */
export function getElementArrayByIndex(
  panel: _PanelParam,
  beginIdx: number,
  endIdx: number,
  drawObj?: DrawObj,
): { array: VisibleBar[]; yMax: number; yMin: number } {
  const bars =
    drawObj && isSuperposition(drawObj)
      ? webChart_GetSuperpositionPoints(drawObj.belong ?? '', drawObj.stock?.symbolId ?? '')
      : (panelPointsMap[panel.name] ?? [])
  const isTick = isTickPeriod(panel.period)
  const range = emptyRange()
  const array: VisibleBar[] = []
  for (let x = Math.max(beginIdx, 0); x <= endIdx && x < bars.length; x++) {
    array.push({ e: bars[x], x })
    widenRangeByBar(range, bars[x], isTick)
  }
  return { array, yMax: range.max, yMin: range.min }
}

/** The bars at the right and left edge of the view; one is absent when the view ends where no bars are. */
export function webChart_GetDataAtBothEnds(
  panelName: string,
): { right: KLinePoint | undefined; left: KLinePoint | undefined } | undefined {
  const panel = webChart_GetPanelParamByName(panelName)
  const bars = panelPointsMap[panelName]
  if (!panel || !bars?.length) return undefined
  return {
    right: bars[Math.max(panel.first_element_idx, 0)],
    left: bars[Math.min(panel.last_element_idx, bars.length - 1)],
  }
}

/** How a panel shows its bars: the Tick period has a display of its own, whatever the user chose for the others. */
export function webChart_GetPanelParamKLineTypeByPanelName(
  panelName: string,
  panel: _PanelParam | undefined = webChart_GetPanelParamByName(panelName),
): number {
  if (!panel) return webChart_KLineType.CANDLESTICKS
  return isTickPeriod(panel.period) ? webChart_KLineType.TICKLINECHART : panel.k_line_type
}
