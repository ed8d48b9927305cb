/**
 * The results of indicators: computed over a window of bars around the view, kept in `indexDataMap`, and computed anew
 * when the view comes near the window's ends, when bars arrive, or when the settings change. Drawings that compute data
 * from the bars are brought up to date here too.
 */

import { _drawObjArray, indexDataMap, objSelAssistMap, panelPointsMap } from '../state/engine'
import { webChart_GetAllDrawIndexFromPanel, webChart_GetPanelParamByName } from '../state/lookups'
import type { _PanelParam, DrawObj } from '../state/records'
import { services } from '../state/services'
import { drawHideType } from '../vocabulary/enumerations'
import { isDrawType, isIndexType, isKLineEvent, webChart_ToolType as T } from '../vocabulary/toolTypes'
import { guarded } from './guard'
import { drawToolModules, indexModules, kLineRenderers } from './kinds'
import { checkPeriodVisible } from './periodVisibility'

/** The window of bars that an indicator computes: `width` is that of the canvas in device pixels, taken as a count of bars. */
export const shock_cache_data_begin = (firstIndex: number, width: number): number =>
  Math.max(firstIndex - Math.max(4000, Math.ceil(1.5 * width)), 0)
export const shock_cache_data_end = (begin: number, width: number): number => begin + Math.max(10_000, 4 * width)

export const parseFloatDigits = (value: number, digits = 5): number => Number(value.toFixed(digits))

interface Computed {
  readonly name: string
  readonly belong?: string
}

/** Computes when `force` says so, or when the results no longer reach a canvas width of bars beyond the view. */
function calcWhenNeeded(
  { name, belong = '' }: Computed,
  panel: _PanelParam,
  force: boolean,
  calc: (firstIndex: number, width: number) => void,
): void {
  const barCount = panelPointsMap[belong]?.length ?? 0
  if (barCount === 0) return
  const first = Math.max(panel.first_element_idx, 0)
  const { width } = panel.offscreenCanvas
  const { begin = Number.POSITIVE_INFINITY, end = Number.NEGATIVE_INFINITY } = indexDataMap[name] ?? {}
  const reachesNewest = begin <= Math.max(first - width, 0)
  const reachesOldest = end >= Math.min(panel.last_element_idx + width, barCount)
  if (!force && reachesNewest && reachesOldest) return
  delete objSelAssistMap[name]
  calc(first, width)
}

export function webChart_CalcIndexData(obj: DrawObj, panel: _PanelParam, force = false): void {
  const module = indexModules.find(obj.type)
  if (module?.calc) calcWhenNeeded(obj, panel, force, (firstIndex, width) => module.calc?.(obj, firstIndex, width))
}

/** Every indicator and event layer of a chart, and what its bar display computes. */
export function webChart_CalcAllIndexData(mainPanelName: string, force = false): void {
  const panel = webChart_GetPanelParamByName(mainPanelName)
  if (!panel) return
  for (const obj of _drawObjArray) {
    if (obj.belong !== mainPanelName || !(isIndexType(obj) || isKLineEvent(obj))) continue
    guarded(obj, () => webChart_CalcIndexData(obj, panel, force))
  }
  const display = kLineRenderers.find(panel.k_line_type)?.results?.(panel)
  if (!display) return
  const computed = { name: display.name, belong: mainPanelName }
  guarded(panel, () => calcWhenNeeded(computed, panel, force, (first, width) => display.calc(first, width)))
}

/** Every drawing of a chart that computes data from the bars; called after each page of them. */
export function webChart_CalcAllDrawObj(mainPanelName: string): void {
  const panel = webChart_GetPanelParamByName(mainPanelName)
  if (!panel) return
  for (const obj of webChart_GetAllDrawIndexFromPanel(mainPanelName)) {
    if (isDrawType(obj)) guarded(obj, () => drawToolModules.find(obj.type)?.reCalc?.(obj, panel))
  }
  services.refreshNow(panel)
}

export function webChart_CalcDrawObj(obj: DrawObj, panel: _PanelParam): void {
  drawToolModules.find(obj.type)?.reCalc?.(obj, panel)
  services.redrawPanel(panel)
}

/** Forgets what an indicator has computed. Its next calculation starts afresh. */
export function webChart_ClearIndexData(obj: DrawObj): void {
  if (!isIndexType(obj) && !isKLineEvent(obj)) return
  const data = indexDataMap[obj.name]
  if (data?.indexFileName) indexModules.find(obj.type)?.destroyed?.(obj)
  data?.destroyed?.(obj)
  delete objSelAssistMap[obj.name]
  delete indexDataMap[obj.name]
}

/** Whether an indicator is painted in a panel. The chart's own volume bars stay when indicators are hidden. */
export function isIndexNeedDraw(obj: DrawObj, panel: _PanelParam): boolean {
  const isHidden = panel.hide_type === drawHideType.INDEX || panel.hide_type === drawHideType.ALL
  if (isHidden && obj.type !== T.INDEX_TURNOVER_VOLUMES_IN_BOTTOM) return false
  return checkPeriodVisible(obj, panel) && (obj.draw_where || obj.belong) === panel.name
}
