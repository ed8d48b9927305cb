/** Deletes chart objects, sub-panels and whole charts, with the data that was computed for them. */

import { reportChangeSoon } from '../history/changeHook'
import { HISTORY_EVENTS, type RemovedObject, type RemovedObjects, webchart_history_center } from '../history/log'
import { _webchart_obj_copy } from '../objects/drawObj'
import { webChart_ClearIndexData } from '../objects/indicatorResults'
import { webChartUnselectedAll } from '../objects/selection'
import { webchart_clearToolDrawData } from '../objects/toolCache'
import { webChart_refresh_now } from '../render/frameLoop'
import { _drawObjArray, engine, parentBoxInfoMap, webChartPanelArray } from '../state/engine'
import {
  extraAxisPanelsOf,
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
import { isDrawType, isKLineDrawObj, isKLineEvent, isSuperposition, webChart_ToolType } from '../vocabulary/toolTypes'
import { webChart_ClearPointsInPanel } from './clearing'
import { webChart_LayoutPanel } from './layout'
import { copyPriceScale } from './priceScales'
import { webChart_GetPanelSyncInfo } from './storedPanel'

/** Deletes one object of any type. If `isUndoable` is false, the caller has to report the change to the page. */
export function webChart_DeleteGraph({ name }: Pick<DrawObj, 'name'>, isUndoable = true): void {
  const obj = webChart_GetObjByName(name)
  if (obj && isUndoable) {
    const drawObj = _webchart_obj_copy(obj, true)
    webchart_history_center.set(obj.belong, name, HISTORY_EVENTS.REMOVE, { drawObj, recode: true })
  }
  if (obj) removeObject(obj)
  engine.need_refresh = true
  // The page drops its selected object, as after a tap on a blank space. The 3 only shows which code has sent this.
  webChart_sendMsg(webChart_msgType.CLICK_BLANK_SPACE, '3')
}

/** Deletes an object without an undo step. The caller has to report the change to the page. */
export const deleteWithoutUndo = (obj: DrawObj): void => webChart_DeleteGraph(obj, false)

/** Removes an object and its computed data. Doesn't redraw the chart, and doesn't record the removal for undo. */
export function removeObject(obj: DrawObj): void {
  if (obj === engine._curEditDrawObj) services.cancelDrawingDrag()
  _drawObjArray.splice(_drawObjArray.indexOf(obj), 1)
  const isCandlePattern = obj.type >= webChart_ToolType.INDEX_CANDLE && obj.type <= webChart_ToolType.INDEX_CANDLE_GAP
  // The page may be showing an introduction to the pattern.
  if (isCandlePattern) services.hideIntroduce()
  webChart_ClearIndexData(obj)
  webchart_clearToolDrawData(obj)
}

/** Returns a copy of an object for the undo log, with the settings of its sub-panel. */
function copyForUndo(obj: DrawObj): RemovedObject {
  const drawObj = _webchart_obj_copy(obj, true)
  const panel = webChart_GetPanelParamByName(obj.draw_where || obj.belong)
  const isOnSubPanel = panel && panel.panel_type !== webChartPanelType.main
  if (!isOnSubPanel) return { drawObj }
  const panelConfig = { ...webChart_GetPanelSyncInfo(panel.name, panel), ...copyPriceScale(panel) }
  return { drawObj, panelConfig }
}

/** Returns everything that the user has put on a chart: drawings, indicators and overlaid symbols. */
const getUserObjects = (mainPanelName: string): DrawObj[] => [
  ...webChart_GetAllDrawIndexFromPanel(mainPanelName),
  ..._drawObjArray.filter((obj) => isSuperposition(obj) && obj.belong === mainPanelName),
]

/** Values of `deleteKind`. Hosts pass these numbers. */
const onlyDrawings = 1
const onlyIndicators = 2

interface DeletionOptions {
  /** `onlyDrawings` or `onlyIndicators`. By default, both are deleted. */
  kind?: number
  /** Keeps the drawings of other symbols on the main panel. They are hidden while this symbol is displayed. */
  symbolId?: string
  isUndoable: boolean
  /** Whether the change is reported to the page. */
  isReported: boolean
}

function findObjectsToDelete(mainPanelName: string, { kind, symbolId }: DeletionOptions): DrawObj[] {
  return getUserObjects(mainPanelName).filter((obj) => {
    // The chart's own volume bars stay.
    if (obj.type === webChart_ToolType.INDEX_TURNOVER_VOLUMES_IN_BOTTOM) return false
    // The sub-panels are deleted, too, unless only drawings are. So nothing on them stays.
    const isOnSubPanel = obj.belong !== mainPanelName
    if (isOnSubPanel && kind !== onlyDrawings) return true

    if (!isDrawType(obj)) return kind !== onlyDrawings
    const isOfSymbol = symbolId === undefined || obj.symbolId === symbolId
    return isOfSymbol && kind !== onlyIndicators
  })
}

/**
 * Deletes the drawings of a chart, or its indicators and overlaid symbols, or both. Deleting the indicators also
 * removes the sub-panels, with all drawings on them. Returns copies of the deleted objects.
 */
export function deleteUserObjects(mainPanelName: string, options: DeletionOptions): RemovedObjects {
  const { kind, isUndoable, isReported } = options
  const record: RemovedObjects = { removed: [], type: kind, noSync: !isReported }
  const mainPanel = webChart_GetPanelParamByName(mainPanelName)
  if (!mainPanel || _drawObjArray.length === 0) return record

  const objects = findObjectsToDelete(mainPanelName, options)
  record.removed = objects.map(copyForUndo)
  // Closes the page's edit bar, which would otherwise change a deleted drawing.
  if (objects.some(isDrawType)) webChartUnselectedAll()
  for (const obj of objects) removeObject(obj)
  if (isUndoable) webchart_history_center.set(mainPanelName, undefined, HISTORY_EVENTS.REMOVE_ALL, record)
  if (kind !== onlyDrawings) {
    for (const panel of mainPanel.child) removePanel(panel)
    mainPanel.child = []
    webChart_LayoutPanel(mainPanel, true)
  }
  webChart_refresh_now(mainPanel)
  if (isReported) reportChangeSoon()
  return record
}

/**
 * Like `deleteUserObjects`, for hosts and the page. Without `returnsRemoved` or `reportRecord`, the deletion can't be
 * undone. With `noSync`, it isn't reported to the page.
 */
export function webChart_DeleteDrawIndex(
  mainPanelName: string,
  deleteKind?: number,
  noSync = false,
  returnsRemoved = true,
  reportRecord = true,
  symbolId?: string,
): { record: RemovedObjects } {
  const isUndoable = returnsRemoved && reportRecord
  const record = deleteUserObjects(mainPanelName, { kind: deleteKind, symbolId, isUndoable, isReported: !noSync })
  return { record: returnsRemoved ? record : { ...record, removed: [] } }
}

function removePanel(panel: _PanelParam): void {
  panel.canvasWrap.remove()
  // Frees the memory of the canvases at once. An iPhone would free it later, and it paints nothing more when all
  // canvases together need some hundred MB.
  for (const canvas of [panel.offscreenCanvas, panel.parentBoxCoverCanvas]) if (canvas) canvas.width = 0
  webChartPanelArray.splice(webChartPanelArray.indexOf(panel), 1)
}

/** Deletes a sub-panel with everything in it. */
export function webChart_DeleteTargetPanel(panel: _PanelParam, isUndoable = false): void {
  const mainPanel = webChart_GetMainPanelByPanel(panel)
  const objects = _drawObjArray.filter((obj) => obj.draw_where === panel.name || obj.belong === panel.name)
  const removed = isUndoable ? objects.map(copyForUndo) : []
  for (const obj of objects) deleteWithoutUndo(obj)
  reportChangeSoon()
  if (isUndoable) {
    // Must come before the panel is removed, because the log finds the chart through the panel.
    webchart_history_center.set(panel.name, undefined, HISTORY_EVENTS.REMOVE_OTHER_WINDOW_INDEX_TYPE, { removed })
  }
  removePanel(panel)
  if (mainPanel) {
    mainPanel.child = mainPanel.child.filter((child) => child !== panel)
    webChart_LayoutPanel(mainPanel, true)
  }
}

/** Removes the additional price axes whose indicators have been deleted. Undo creates them again. */
function removeUnusedAxes(mainPanel: _PanelParam): void {
  const isUnused = (axis: _PanelParam) => !_drawObjArray.some((obj) => obj.y_control === axis.name)
  const unusedAxes = extraAxisPanelsOf(mainPanel).filter(isUnused)
  if (unusedAxes.length === 0) return
  for (const axis of unusedAxes) removePanel(axis)
  mainPanel.child = mainPanel.child.filter((child) => !unusedAxes.includes(child))
  webChart_LayoutPanel(mainPanel, true)
}

/** Deletes an indicator. If it has a sub-panel, deletes the sub-panel with everything in it. */
export function webchart_global_delete_indexObj(
  obj: Pick<DrawObj, 'draw_where'> & Partial<Pick<DrawObj, 'name'>>,
  isUndoable = true,
): void {
  const panel = webChart_GetPanelParamByName(obj.draw_where)
  if (!panel) return
  if (panel.panel_type !== webChartPanelType.main) {
    webChart_DeleteTargetPanel(panel, isUndoable)
    return
  }
  webChart_DeleteGraph({ name: obj.name ?? '' }, isUndoable)
  removeUnusedAxes(panel)
  reportChangeSoon()
  page.webChart_create_boundaryLine?.()
}

/** Deletes a chart. Its undo log stays, because the chart may be created again with the same name. */
export function webChart_DeletePanel(mainPanelName: string): void {
  const mainPanel = webChart_GetPanelParamByName(mainPanelName)
  if (!mainPanel) return
  webChart_ClearPointsInPanel(mainPanelName)
  const isBarsOrMarker = (obj: DrawObj) => isKLineDrawObj(obj) || isKLineEvent(obj)
  const barsAndMarkers = _drawObjArray.filter((obj) => obj.belong === mainPanelName && isBarsOrMarker(obj))
  for (const obj of [...getUserObjects(mainPanelName), ...barsAndMarkers]) deleteWithoutUndo(obj)
  for (const panel of [mainPanel, ...mainPanel.child]) removePanel(panel)
  parentBoxInfoMap[mainPanelName]?.el.remove()
  delete parentBoxInfoMap[mainPanelName]
}
