/** Brings the open chart in line with what another device has made of it. What hasn't changed stays as it is, selected or not. */

import { selectObject, webChartUnselectedAll } from '../objects/selection'
import { isSameObject } from '../objects/transientState'
import {
  webChart_GetAllDrawIndexFromPanel,
  webChart_GetObjByName,
  webChart_GetPanelParamByName,
} from '../state/lookups'
import type { DrawObj } from '../state/records'
import { webChart_DrawObjStatus } from '../vocabulary/enumerations'
import { isPlacedAsIndicator, webChart_ToolType } from '../vocabulary/toolTypes'
import { removeObject, webChart_DeleteDrawIndex } from './deletion'
import { stackPanels, webChart_LayoutPanel } from './layout'
import { webChart_InitDraw } from './restoreObjects'

/** By their names. */
type Objects = ReadonlyMap<string, DrawObj>

/**
 * `before` is what both devices had: what the other one has left as it was keeps what an open sheet is trying on it here. Tells
 * whether anything has changed.
 */
export function takeArrivedObjects(mainPanelName: string, objects: Objects, before?: Objects): boolean {
  const arrived = [...objects.values()]
  const shown = webChart_GetAllDrawIndexFromPanel(mainPanelName).filter(
    ({ type }) => type !== webChart_ToolType.INDEX_TURNOVER_VOLUMES_IN_BOTTOM,
  )
  const staying = new Set<string>()
  const leaving: DrawObj[] = []
  for (const obj of shown) {
    const other = objects.get(obj.name)
    if (other && [obj, before?.get(obj.name)].some((own) => own && isSameObject(own, other))) staying.add(obj.name)
    else leaving.push(obj)
  }
  const coming = arrived.filter(({ name }) => !staying.has(name))
  if (leaving.length + coming.length === 0) return false

  const selected = leaving.filter(({ status }) => status === webChart_DrawObjStatus.be_selected)
  // The page's bar for a selected drawing would change one that isn't there any more.
  if (selected.length > 0) webChartUnselectedAll()
  const hasPlace = ({ name, draw_where, y_control }: DrawObj) => {
    const other = objects.get(name)
    return other?.draw_where === draw_where && other.y_control === y_control
  }
  // Panels and price axes come and go with their indicators.
  if (leaving.some((obj) => isPlacedAsIndicator(obj) && !hasPlace(obj))) {
    webChart_DeleteDrawIndex(mainPanelName, undefined, true, false, false)
    webChart_InitDraw(arrived, mainPanelName, true)
  } else {
    for (const obj of leaving) removeObject(obj)
    const mainPanel = webChart_GetPanelParamByName(mainPanelName)
    const isNew = (obj: DrawObj) => isPlacedAsIndicator(obj) && !webChart_GetPanelParamByName(obj.draw_where)
    const hasNewPanel = coming.some(isNew)
    webChart_InitDraw(coming, mainPanelName, true)
    if (mainPanel && hasNewPanel) {
      const order = arrived.map(({ draw_where }) => draw_where)
      stackPanels(mainPanel, order)
      webChart_LayoutPanel(mainPanel, true)
    }
  }
  for (const { name } of selected) {
    const obj = webChart_GetObjByName(name)
    if (obj) selectObject(obj)
  }
  return true
}
