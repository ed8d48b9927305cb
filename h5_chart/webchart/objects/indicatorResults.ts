/**
 * Computes the results of indicators and stores them in `indexDataMap`. Results cover a range of bars around the view.
 * They are computed again when the view comes near an end of this range, when bars arrive, and when settings change.
 * Drawings that compute data from the bars are updated here, too.
 */

import { _drawObjArray, indexDataMap, objSelAssistMap, panelPointsMap } from '../state/engine'
import { webChart_GetAllDrawIndexFromPanel, webChart_GetPanelParamByName } from '../state/lookups'
import type { _PanelParam, DrawObj } from '../state/records'
import { services } from '../state/services'
import { drawHideType } from '../vocabulary/enumerations'
import { isDrawType, isIndexType, isKLineEvent, webChart_ToolType as T } from '../vocabulary/toolTypes'
import { runGuarded } from './guard'
import { type DisplayCalculator, drawToolModules, indexModules, kLineRenderers } from './kinds'
import { checkPeriodVisible } from './periodVisibility'

/**
 * Returns the index of the newest bar to compute. It is at most 4000 bars newer than the view, or 1.5 bars for each
 * device pixel of the canvas's width, if that is more.
 */
export const shock_cache_data_begin = (firstIndex: number, canvasWidth: number): number =>
  Math.max(firstIndex - Math.max(4000, Math.ceil(1.5 * canvasWidth)), 0)
/** Returns the index after the oldest bar to compute. */
export const shock_cache_data_end = (begin: number, canvasWidth: number): number =>
  begin + Math.max(10_000, 4 * canvasWidth)

/** Rounds a value to a number of decimals. */
export const parseFloatDigits = (value: number, digits = 5): number => Number(value.toFixed(digits))

interface ResultOwner {
  readonly name: string
  readonly belong?: string
}

/**
 * Whether results must be computed: always with `force`, otherwise if they don't reach far enough beyond the view. On
 * each side, they must cover as many more bars as the canvas is wide in device pixels.
 */
function needsCalculation({ name, belong = '' }: ResultOwner, panel: _PanelParam, force: boolean): boolean {
  const barCount = panelPointsMap[belong]?.length ?? 0
  if (barCount === 0) return false
  const { begin, end } = indexDataMap[name] ?? {}
  if (force || begin === undefined || end === undefined) return true

  const spareBars = panel.offscreenCanvas.width
  // Indices count from the newest bar (0) to older ones.
  const newestNeeded = Math.max(firstVisibleIndex(panel) - spareBars, 0)
  const oldestNeeded = Math.min(panel.last_element_idx + spareBars, barCount)
  const isComplete = begin <= newestNeeded && end >= oldestNeeded
  return !isComplete
}

const firstVisibleIndex = (panel: _PanelParam): number => Math.max(panel.first_element_idx, 0)

export function webChart_CalcIndexData(obj: DrawObj, panel: _PanelParam, force = false): void {
  const indicatorModule = indexModules.find(obj.type)
  if (!indicatorModule?.calc || !needsCalculation(obj, panel, force)) return
  delete objSelAssistMap[obj.name]
  indicatorModule.calc(obj, firstVisibleIndex(panel), panel.offscreenCanvas.width)
}

/**
 * Updates the results of all indicators, event markers and the bar display of a chart. Without `force`, keeps results
 * that still reach far enough beyond the view.
 */
export function webChart_CalcAllIndexData(mainPanelName: string, force = false): void {
  const panel = webChart_GetPanelParamByName(mainPanelName)
  if (!panel) return
  for (const obj of _drawObjArray) {
    const hasResults = isIndexType(obj) || isKLineEvent(obj)
    if (hasResults && obj.belong === mainPanelName) runGuarded(obj, () => webChart_CalcIndexData(obj, panel, force))
  }
  const calculator = kLineRenderers.find(panel.k_line_type)?.calculator?.(panel)
  if (calculator) runGuarded(panel, () => calculateBarDisplay(calculator, panel, force))
}

function calculateBarDisplay(calculator: DisplayCalculator, panel: _PanelParam, force: boolean): void {
  const resultOwner = { name: calculator.name, belong: panel.name }
  if (!needsCalculation(resultOwner, panel, force)) return
  delete objSelAssistMap[calculator.name]
  calculator.calc(firstVisibleIndex(panel), panel.offscreenCanvas.width)
}

/** Updates all drawings of a chart that compute data from the bars. Call after each batch of bars. */
export function webChart_CalcAllDrawObj(mainPanelName: string): void {
  const panel = webChart_GetPanelParamByName(mainPanelName)
  if (!panel) return
  for (const obj of webChart_GetAllDrawIndexFromPanel(mainPanelName)) {
    if (isDrawType(obj)) runGuarded(obj, () => drawToolModules.find(obj.type)?.reCalc?.(obj, panel))
  }
  services.refreshNow(panel)
}

export function webChart_CalcDrawObj(obj: DrawObj, panel: _PanelParam): void {
  drawToolModules.find(obj.type)?.reCalc?.(obj, panel)
  services.redrawPanel(panel)
}

/** Deletes the results of an indicator or of the event markers. The next calculation starts from scratch. */
export function webChart_ClearIndexData(obj: DrawObj): void {
  if (!isIndexType(obj) && !isKLineEvent(obj)) return
  const data = indexDataMap[obj.name]
  // Chart patterns have a `destroyed` function in their module. Profiles store theirs with the results.
  const isChartPattern = Boolean(data?.indexFileName)
  if (isChartPattern) indexModules.find(obj.type)?.destroyed?.(obj)
  data?.destroyed?.(obj)
  delete objSelAssistMap[obj.name]
  delete indexDataMap[obj.name]
}

/** Whether an indicator is painted in a panel. The chart's own volume bars stay visible when indicators are hidden. */
export function isIndexNeedDraw(obj: DrawObj, panel: _PanelParam): boolean {
  const isHidden = panel.hide_type === drawHideType.INDEX || panel.hide_type === drawHideType.ALL
  if (isHidden && obj.type !== T.INDEX_TURNOVER_VOLUMES_IN_BOTTOM) return false
  return checkPeriodVisible(obj, panel) && (obj.draw_where || obj.belong) === panel.name
}
