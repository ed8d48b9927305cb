/** Takes things off a chart, or a whole chart off the page, with all that was computed for them. */

import { noteChanged } from '../history/changeHook'
import { HISTORY_EVENTS, type RemovedObject, type RemovedObjects, webchart_history_center } from '../history/log'
import { _webchart_obj_copy } from '../objects/drawObj'
import { webChart_ClearIndexData } from '../objects/indicatorResults'
import { webChartUnselectedAll } from '../objects/selection'
import { webchart_clearToolDrawData } from '../objects/toolCache'
import { webChart_refresh_now } from '../render/frameLoop'
import { _drawObjArray, engine, parentBoxInfoMap, webChartPanelArray } from '../state/engine'
import {
  extraPriceAxes,
  webChart_GetAllDrawIndexFromPanel,
  webChart_GetMainPanelByPanel,
  webChart_GetObjByName,
  webChart_GetPanelParamByName,
} from '../state/lookups'
import { webChart_sendMsg } from '../state/messages'
import type { _PanelParam, DrawObj } from '../state/records'
import { services } from '../state/services'
import { webChart_msgType, webChartPanelType } from '../vocabulary/enumerations'
import { page } from '../vocabulary/page'
import {
  isDrawType,
  isKLineDrawObj,
  isKLineEvent,
  isPlacedAsIndicator,
  isSuperposition,
  webChart_ToolType,
} from '../vocabulary/toolTypes'
import { webChart_ClearPointsInPanel } from './clearing'
import { webChart_LayoutPanel } from './layout'
import { scaleOf } from './priceScales'
import { webChart_GetPanelSyncInfo } from './storedPanel'

/** Deletes one object of any kind. What makes no step is for the caller to name. */
export function webChart_DeleteGraph(obj: Pick<DrawObj, 'name'>, record = true): void {
  const found = webChart_GetObjByName(obj.name)
  if (found) {
    if (record) {
      const drawObj = _webchart_obj_copy(found, true)
      webchart_history_center.set(found.belong, found.name, HISTORY_EVENTS.REMOVE, { drawObj, recode: true })
    }
    removeObject(found)
  }
  engine.need_refresh = true
  webChart_sendMsg(webChart_msgType.CLICK_BLANK_SPACE, '3')
}

/** Takes an object off its chart, and nothing else. */
export function removeObject(obj: DrawObj): void {
  if (obj === engine._curEditDrawObj) services.letDrawingGo()
  _drawObjArray.splice(_drawObjArray.indexOf(obj), 1)
  if (obj.type >= webChart_ToolType.INDEX_CANDLE && obj.type <= webChart_ToolType.INDEX_CANDLE_GAP) {
    services.hideIntroduce()
  }
  webChart_ClearIndexData(obj)
  webchart_clearToolDrawData(obj)
}

/** A copy for the log, with the sub-panel that the object stands on. */
function copyOf(obj: DrawObj): RemovedObject {
  const drawObj = _webchart_obj_copy(obj, true)
  const panel = webChart_GetPanelParamByName(obj.draw_where || obj.belong)
  if (!panel || panel.panel_type === webChartPanelType.main) return { drawObj }
  return { drawObj, panelConfig: { ...webChart_GetPanelSyncInfo(panel.name, panel), ...scaleOf(panel) } }
}

/** All that somebody has put on a chart. */
const objectsOf = (mainPanelName: string): DrawObj[] => [
  ...webChart_GetAllDrawIndexFromPanel(mainPanelName),
  ..._drawObjArray.filter((obj) => isSuperposition(obj) && obj.belong === mainPanelName),
]

/**
 * Deletes all drawings (1), all indicators (2) or both of a chart. The panels below go with the indicators, and with them
 * the drawings that were made there. The chart's own volume bars stay, and with a symbol the drawings of all others, which
 * nobody sees beside it.
 */
export function webChart_DeleteDrawIndex(
  mainPanelName: string,
  type?: number,
  noSync = false,
  record = true,
  reportRecord = true,
  symbolId?: string,
): { record: RemovedObjects } {
  const result: RemovedObjects = { removed: [], type, noSync }
  const mainPanel = webChart_GetPanelParamByName(mainPanelName)
  if (!mainPanel || _drawObjArray.length === 0) return { record: result }

  const isOfOther = (obj: DrawObj) => symbolId !== undefined && isDrawType(obj) && obj.symbolId !== symbolId
  const goes = (obj: DrawObj) => {
    if (type === 1) return isDrawType(obj) && !isOfOther(obj)
    return obj.belong !== mainPanelName || (type === 2 ? isPlacedAsIndicator(obj) : !isOfOther(obj))
  }
  const objects = objectsOf(mainPanelName).filter(
    (obj) => obj.type !== webChart_ToolType.INDEX_TURNOVER_VOLUMES_IN_BOTTOM && goes(obj),
  )
  if (record) result.removed = objects.map(copyOf)
  // The bar of a selected one would change what isn't there any more.
  if (objects.some(isDrawType)) webChartUnselectedAll()
  for (const obj of objects) removeObject(obj)
  if (record && reportRecord) {
    webchart_history_center.set(mainPanelName, undefined, HISTORY_EVENTS.REMOVE_ALL, result)
  }
  if (type !== 1) {
    for (const panel of mainPanel.child) takeOffPage(panel)
    mainPanel.child = []
    webChart_LayoutPanel(mainPanel, true)
  }
  webChart_refresh_now(mainPanel)
  if (!noSync) noteChanged()
  return { record: result }
}

function takeOffPage(panel: _PanelParam): void {
  panel.canvasWrap.remove()
  // Until an iPhone tidies up, it counts them with those on the page, and beyond some hundred MB it paints nothing more.
  for (const canvas of [panel.offscreenCanvas, panel.parentBoxCoverCanvas]) if (canvas) canvas.width = 0
  webChartPanelArray.splice(webChartPanelArray.indexOf(panel), 1)
}

/** Deletes a sub-panel with everything in it. */
export function webChart_DeleteTargetPanel(panel: _PanelParam, record = false): void {
  const mainPanel = webChart_GetMainPanelByPanel(panel)
  const objects = _drawObjArray.filter((obj) => obj.draw_where === panel.name || obj.belong === panel.name)
  const removed = record ? objects.map(copyOf) : []
  for (const obj of objects) webChart_DeleteGraph(obj, false)
  noteChanged()
  if (record) {
    // The log finds the chart through the panel, so this comes before the panel goes.
    webchart_history_center.set(panel.name, undefined, HISTORY_EVENTS.REMOVE_OTHER_WINDOW_INDEX_TYPE, { removed })
  }
  takeOffPage(panel)
  if (mainPanel) {
    mainPanel.child = mainPanel.child.filter((child) => child !== panel)
    webChart_LayoutPanel(mainPanel, true)
  }
}

/** An additional price axis goes with its indicator; undo makes it again. */
function closeUnusedAxes(mainPanel: _PanelParam): void {
  const unused = extraPriceAxes(mainPanel).filter(({ name }) => !_drawObjArray.some((obj) => obj.y_control === name))
  if (unused.length === 0) return
  for (const axis of unused) takeOffPage(axis)
  mainPanel.child = mainPanel.child.filter((child) => !unused.includes(child))
  webChart_LayoutPanel(mainPanel, true)
}

/** Takes an indicator off its chart as the legend does: one below the chart goes with its panel and all that is on it. */
export function webchart_global_delete_indexObj(
  obj: Pick<DrawObj, 'draw_where'> & Partial<Pick<DrawObj, 'name'>>,
  record = true,
): void {
  const panel = webChart_GetPanelParamByName(obj.draw_where)
  if (!panel) return
  if (panel.panel_type !== webChartPanelType.main) {
    webChart_DeleteTargetPanel(panel, record)
    return
  }
  webChart_DeleteGraph({ name: obj.name ?? '' }, record)
  closeUnusedAxes(panel)
  noteChanged()
  page.webChart_create_boundaryLine?.()
}

/** Takes a whole chart off the page. Its operation log stays: the chart may come back under its name. */
export function webChart_DeletePanel(mainPanelName: string): void {
  const mainPanel = webChart_GetPanelParamByName(mainPanelName)
  if (!mainPanel) return
  webChart_ClearPointsInPanel(mainPanelName)
  const ownLayers = _drawObjArray.filter(
    (obj) => obj.belong === mainPanelName && (isKLineDrawObj(obj) || isKLineEvent(obj)),
  )
  for (const obj of [...objectsOf(mainPanelName), ...ownLayers]) {
    webChart_DeleteGraph(obj, false)
  }
  for (const panel of [mainPanel, ...mainPanel.child]) takeOffPage(panel)
  parentBoxInfoMap[mainPanelName]?.el.remove()
  delete parentBoxInfoMap[mainPanelName]
}
