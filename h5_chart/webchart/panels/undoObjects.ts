/** How adding, changing and deleting what lies on a chart is undone and repeated. */
import { bothWays, HISTORY_EVENTS, type RemovedObjects, removedNames, webchart_history_center } from '../history/log'
import { _webchart_obj_copy, convertPanelIdxPrice2PanelXy } from '../objects/drawObj'
import { selectObject, webChartUnselectedAll } from '../objects/selection'
import { webChart_GetObjByName, webChart_GetPanelParamByName } from '../state/lookups'
import type { _PanelParam, DrawObj } from '../state/records'
import { page } from '../vocabulary/page'
import { isIndexType, isPlacedAsIndicator } from '../vocabulary/toolTypes'
import { putObjectFields } from './assignFields'
import { removeObject, webChart_DeleteGraph, webchart_global_delete_indexObj } from './deletion'
import { createAssistPanel } from './layout'
import { putScaleBack } from './priceScales'
import { restoreObject } from './restoreObjects'

const { methods } = webchart_history_center
const copy = <Value>(value: Value): Value => _webchart_obj_copy(value, true)

/** Once the log has redrawn the chart. */
const placeLegendLater = (panel: _PanelParam): void => {
  setTimeout(() => page.webChart_create_boundaryLine?.(panel))
}

const deleteObject = (obj: DrawObj): void => {
  if (isPlacedAsIndicator(obj)) webchart_global_delete_indexObj(obj, false)
  else webChart_DeleteGraph(obj, false)
}

/** What has come onto the chart since, from another device above all, belongs to no step and stays. */
export function deleteObjects(names: readonly string[]): void {
  for (const name of names) {
    const obj = webChart_GetObjByName(name)
    if (obj) deleteObject(obj)
  }
}

/** Another device may have brought it back already. */
function restoreOnce(obj: DrawObj, mainPanel: _PanelParam): void {
  const there = webChart_GetObjByName(obj.name)
  if (there) removeObject(there)
  restoreObject(obj, mainPanel)
}

/** Drawings come back selected. One whose panel has been closed since has nowhere to go. */
function putBack(obj: DrawObj, mainPanel: _PanelParam, panel: _PanelParam | undefined): void {
  if (isPlacedAsIndicator(obj)) {
    restoreOnce(obj, mainPanel)
    placeLegendLater(mainPanel)
    return
  }
  if (!panel) return
  restoreOnce(obj, mainPanel)
  convertPanelIdxPrice2PanelXy(obj, panel)
  webChartUnselectedAll()
  selectObject(obj)
}

methods[HISTORY_EVENTS.CHANGE] = bothWays(({ objectName, mainPanel, panel, changes, periodListChange }, side) => {
  const obj = webChart_GetObjByName(objectName ?? '')
  if (!obj) return
  putObjectFields(obj, changes?.[side], periodListChange?.[side])
  if (isIndexType(obj)) placeLegendLater(panel ?? mainPanel)
})

/** An object that is undone returns as it was when it went; undone deletions may have put another record in its place. */
const asItIsNow = (obj: DrawObj): DrawObj => webChart_GetObjByName(obj.name) ?? obj

methods[HISTORY_EVENTS.ADD_TOOL] = {
  undo: ({ changes }) => {
    changes.drawObj = asItIsNow(changes.drawObj)
    deleteObject(changes.drawObj)
  },
  redo: ({ changes, mainPanel, panel }) => putBack(changes.drawObj, mainPanel, panel),
}

methods[HISTORY_EVENTS.ADD_INDEX_TYPE] = {
  undo: ({ changes }) => {
    changes.indexObj = asItIsNow(changes.indexObj)
    deleteObject(changes.indexObj)
  },
  redo: ({ changes, mainPanel, panel }) => putBack(changes.indexObj, mainPanel, panel),
}

methods[HISTORY_EVENTS.REMOVE] = {
  undo: ({ changes: { drawObj }, mainPanel, panel }) => putBack(copy(drawObj), mainPanel, panel),
  redo: ({ changes: { drawObj } }) => deleteObject(drawObj),
}

/** Brings back many objects at once, with the panels that went with them. */
export function putAllBack({ removed }: RemovedObjects, mainPanel: _PanelParam): void {
  for (const { drawObj, panelConfig } of removed) {
    restoreOnce(copy(drawObj), mainPanel)
    const panel = webChart_GetPanelParamByName(panelConfig?.name)
    if (panel && panelConfig) putScaleBack(panel, panelConfig)
  }
  placeLegendLater(mainPanel)
}

methods[HISTORY_EVENTS.REMOVE_ALL] = {
  undo: ({ changes, mainPanel }) => putAllBack(changes, mainPanel),
  redo: ({ changes }) => deleteObjects(removedNames(changes)),
}

methods[HISTORY_EVENTS.REMOVE_OTHER_WINDOW_INDEX_TYPE] = {
  undo: ({ changes, mainPanel }) => putAllBack(changes, mainPanel),
  redo: ({ belong }) => webchart_global_delete_indexObj({ draw_where: belong }, false),
}

methods[HISTORY_EVENTS.TO_ONLY_WINDOW] = {
  undo: ({ objectName, mainPanel }) => {
    const obj = webChart_GetObjByName(objectName ?? '')
    if (!obj) return
    webchart_global_delete_indexObj(obj, false)
    obj.draw_where = mainPanel.name
    obj.y_control = mainPanel.name
    restoreObject(obj, mainPanel)
    placeLegendLater(mainPanel)
  },
  redo: ({ objectName, mainPanel }) => {
    const obj = webChart_GetObjByName(objectName ?? '')
    if (!obj) return
    obj.draw_where = ''
    createAssistPanel(obj, mainPanel)
  },
}
