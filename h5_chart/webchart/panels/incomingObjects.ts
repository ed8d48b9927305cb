/**
 * Updates the current chart when another device has changed it. Objects that are the same on both devices keep their
 * record, unless an indicator was deleted or moved. Selected objects stay selected.
 */

import { selectAgain, webChartUnselectedAll } from '../objects/selection'
import { isSameObject } from '../objects/transientState'
import {
  webChart_GetAllDrawIndexFromPanel,
  webChart_GetObjByName,
  webChart_GetPanelParamByName,
} from '../state/lookups'
import type { DrawObj } from '../state/records'
import { webChart_DrawObjStatus } from '../vocabulary/enumerations'
import { isPlacedAsIndicator, webChart_ToolType } from '../vocabulary/toolTypes'
import { deleteUserObjects, removeObject } from './deletion'
import { sortSubPanels, webChart_LayoutPanel } from './layout'
import { webChart_InitDraw } from './restoreObjects'

type ObjectsByName = ReadonlyMap<string, DrawObj>

/**
 * Replaces the objects of a chart by those of the incoming chart. Returns whether anything has changed.
 *
 * `syncedObjects` are the objects of the last synced version. If the other device hasn't changed an object since, the
 * local one stays, with the settings that an open sheet previews on it.
 */
export function applyIncomingObjects(
  mainPanelName: string,
  incomingObjects: ObjectsByName,
  syncedObjects?: ObjectsByName,
): boolean {
  // The volume bars at the bottom follow the panel's `volume_visibility`.
  const localObjects = webChart_GetAllDrawIndexFromPanel(mainPanelName).filter(
    ({ type }) => type !== webChart_ToolType.INDEX_TURNOVER_VOLUMES_IN_BOTTOM,
  )
  const unchangedNames = new Set<string>()
  const objectsToRemove: DrawObj[] = []
  for (const obj of localObjects) {
    const incoming = incomingObjects.get(obj.name)
    const isUnchanged = incoming && isSameAsAny(incoming, obj, syncedObjects?.get(obj.name))
    if (isUnchanged) unchangedNames.add(obj.name)
    else objectsToRemove.push(obj)
  }
  const incomingObjectList = [...incomingObjects.values()]
  const objectsToAdd = incomingObjectList.filter(({ name }) => !unchangedNames.has(name))
  if (objectsToRemove.length + objectsToAdd.length === 0) return false

  // Panels and price axes belong to indicators. If an indicator was deleted or moved, all panels and
  // objects are created again.
  const mustReplaceAll = objectsToRemove.some(
    (obj) => isPlacedAsIndicator(obj) && !isInSamePanel(obj, incomingObjects.get(obj.name)),
  )
  const replacedObjects = mustReplaceAll ? localObjects : objectsToRemove
  const selectedObjects = replacedObjects.filter(({ status }) => status === webChart_DrawObjStatus.be_selected)
  // Closes the page's edit bar, which would otherwise change a removed drawing.
  if (selectedObjects.length > 0) webChartUnselectedAll()
  if (mustReplaceAll) {
    deleteUserObjects(mainPanelName, { isUndoable: false, isReported: false })
    webChart_InitDraw(incomingObjectList, mainPanelName, true)
  } else {
    for (const obj of objectsToRemove) removeObject(obj)
    addObjects(mainPanelName, objectsToAdd, incomingObjectList)
  }
  for (const { name } of selectedObjects) {
    const obj = webChart_GetObjByName(name)
    if (obj) selectAgain(obj)
  }
  return true
}

const isSameAsAny = (incoming: DrawObj, ...versions: (DrawObj | undefined)[]): boolean =>
  versions.some((version) => version && isSameObject(version, incoming))

const isInSamePanel = (obj: DrawObj, incoming: DrawObj | undefined): boolean =>
  incoming?.draw_where === obj.draw_where && incoming.y_control === obj.y_control

/** Adds objects to a chart. New sub-panels get the order that they have in the incoming chart. */
function addObjects(mainPanelName: string, objects: readonly DrawObj[], incomingObjects: readonly DrawObj[]): void {
  const needsNewPanel = (obj: DrawObj) => isPlacedAsIndicator(obj) && !webChart_GetPanelParamByName(obj.draw_where)
  const hasNewPanel = objects.some(needsNewPanel)
  webChart_InitDraw(objects, mainPanelName, true)
  const mainPanel = webChart_GetPanelParamByName(mainPanelName)
  if (!mainPanel || !hasNewPanel) return
  const panelNames = incomingObjects.map(({ draw_where }) => draw_where)
  sortSubPanels(mainPanel, panelNames)
  webChart_LayoutPanel(mainPanel, true)
}
