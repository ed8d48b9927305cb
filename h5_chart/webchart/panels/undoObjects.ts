/** Undo and redo for chart objects: adding, changing and deleting drawings and indicators. */
import { HISTORY_EVENTS, type RemovedObjects, removedNames, undoAndRedo, webchart_history_center } from '../history/log'
import { _webchart_obj_copy, convertPanelIdxPrice2PanelXy } from '../objects/drawObj'
import { selectObject, webChartUnselectedAll } from '../objects/selection'
import { webChart_GetObjByName, webChart_GetPanelParamByName } from '../state/lookups'
import type { _PanelParam, DrawObj } from '../state/records'
import { page } from '../vocabulary/page'
import { isIndexType, isPlacedAsIndicator } from '../vocabulary/toolTypes'
import { assignObjectFields } from './assignFields'
import { deleteWithoutUndo, removeObject, webchart_global_delete_indexObj } from './deletion'
import { createAssistPanel } from './layout'
import { restorePriceScale } from './priceScales'
import { restoreObject } from './restoreObjects'

const { methods } = webchart_history_center
const copy = <Value>(value: Value): Value => _webchart_obj_copy(value, true)

/** Lays out the legend after the undo log has redrawn the chart. */
const scheduleLegendLayout = (panel: _PanelParam): void => {
  setTimeout(() => page.webChart_create_boundaryLine?.(panel))
}

function deleteObject(obj: DrawObj): void {
  const isUndoable = false
  if (isPlacedAsIndicator(obj)) webchart_global_delete_indexObj(obj, isUndoable)
  else deleteWithoutUndo(obj)
}

/** Deletes the objects with these names. Objects that were added later stay, for example those from another device. */
export function deleteObjects(names: readonly string[]): void {
  for (const name of names) {
    const obj = webChart_GetObjByName(name)
    if (obj) deleteObject(obj)
  }
}

/** Restores an object. If it is already on the chart again, for example by a sync with another device, replaces it. */
function restoreWithoutDuplicate(obj: DrawObj, mainPanel: _PanelParam): void {
  const duplicate = webChart_GetObjByName(obj.name)
  if (duplicate) removeObject(duplicate)
  restoreObject(obj, mainPanel)
}

/**
 * Restores a removed object, and selects it if it is a drawing. A drawing whose panel has been closed isn't restored.
 */
function restoreRemovedObject(obj: DrawObj, mainPanel: _PanelParam, panel: _PanelParam | undefined): void {
  if (isPlacedAsIndicator(obj)) {
    restoreWithoutDuplicate(obj, mainPanel)
    scheduleLegendLayout(mainPanel)
    return
  }
  if (!panel) return
  restoreWithoutDuplicate(obj, mainPanel)
  convertPanelIdxPrice2PanelXy(obj, panel)
  webChartUnselectedAll()
  selectObject(obj)
}

methods[HISTORY_EVENTS.CHANGE] = undoAndRedo(({ objectName, mainPanel, panel, changes, periodListChange }, side) => {
  const obj = webChart_GetObjByName(objectName ?? '')
  if (!obj) return
  assignObjectFields(obj, changes?.[side], periodListChange?.[side])
  if (isIndexType(obj)) scheduleLegendLayout(panel ?? mainPanel)
})

/**
 * Returns the current record of an object, because an undo step may have replaced `obj` with a copy. Undo stores this
 * record before it deletes the object, so that redo can restore the object's last state.
 */
const getCurrentObject = (obj: DrawObj): DrawObj => webChart_GetObjByName(obj.name) ?? obj

methods[HISTORY_EVENTS.ADD_TOOL] = {
  undo: ({ changes }) => {
    changes.drawObj = getCurrentObject(changes.drawObj)
    deleteObject(changes.drawObj)
  },
  redo: ({ changes, mainPanel, panel }) => restoreRemovedObject(changes.drawObj, mainPanel, panel),
}

methods[HISTORY_EVENTS.ADD_INDEX_TYPE] = {
  undo: ({ changes }) => {
    changes.indexObj = getCurrentObject(changes.indexObj)
    deleteObject(changes.indexObj)
  },
  redo: ({ changes, mainPanel, panel }) => restoreRemovedObject(changes.indexObj, mainPanel, panel),
}

methods[HISTORY_EVENTS.REMOVE] = {
  undo: ({ changes: { drawObj }, mainPanel, panel }) => restoreRemovedObject(copy(drawObj), mainPanel, panel),
  redo: ({ changes: { drawObj } }) => deleteObject(drawObj),
}

/** Restores several removed objects, with their sub-panels and price scales. */
export function restoreAllRemoved({ removed }: RemovedObjects, mainPanel: _PanelParam): void {
  for (const { drawObj, panelConfig } of removed) {
    restoreWithoutDuplicate(copy(drawObj), mainPanel)
    const panel = webChart_GetPanelParamByName(panelConfig?.name)
    if (panel && panelConfig) restorePriceScale(panel, panelConfig)
  }
  scheduleLegendLayout(mainPanel)
}

methods[HISTORY_EVENTS.REMOVE_ALL] = {
  undo: ({ changes, mainPanel }) => restoreAllRemoved(changes, mainPanel),
  redo: ({ changes }) => deleteObjects(removedNames(changes)),
}

methods[HISTORY_EVENTS.REMOVE_OTHER_WINDOW_INDEX_TYPE] = {
  undo: ({ changes, mainPanel }) => restoreAllRemoved(changes, mainPanel),
  // `belong` is the name of the deleted sub-panel. Undo has created it again with this name.
  redo: ({ belong }) => webchart_global_delete_indexObj({ draw_where: belong }, false),
}

/** Moving an indicator from the main panel to a sub-panel of its own. */
methods[HISTORY_EVENTS.TO_ONLY_WINDOW] = {
  undo: ({ objectName, mainPanel }) => {
    const obj = webChart_GetObjByName(objectName ?? '')
    if (!obj) return
    // Deletes the sub-panel with the indicator, which is then added to the main panel.
    webchart_global_delete_indexObj(obj, false)
    obj.draw_where = mainPanel.name
    obj.y_control = mainPanel.name
    restoreObject(obj, mainPanel)
    scheduleLegendLayout(mainPanel)
  },
  redo: ({ objectName, mainPanel }) => {
    const obj = webChart_GetObjByName(objectName ?? '')
    if (!obj) return
    // Without a panel name, `createAssistPanel` chooses a new one.
    obj.draw_where = ''
    createAssistPanel(obj, mainPanel)
  },
}
