/**
 * Adds indicators to a chart: over the bars (on the price axis of the bars, or on an additional
 * one), or in a sub-panel.
 */

import { reportChangeSoon } from '../history/changeHook'
import { HISTORY_EVENTS, webchart_history_center } from '../history/log'
import { _webchart_obj_copy, createNewDrawingObj } from '../objects/drawObj'
import { webChart_CalcIndexData } from '../objects/indicatorResults'
import { webChart_refresh_now } from '../render/frameLoop'
import { _drawObjArray } from '../state/engine'
import { webChart_GetPanelParamByName } from '../state/lookups'
import type { _PanelParam, DrawObj } from '../state/records'
import { drawHideType } from '../vocabulary/enumerations'
import { webChart_IndexOptions } from '../vocabulary/indexOptions'
import { page } from '../vocabulary/page'
import { drawInMainIndexList } from '../vocabulary/toolTypes'
import { createAssistPanel, createYAxisPanel } from './layout'
import { webChart_SetGraphHidden } from './objectSwitches'

/** Creates an indicator with the settings that the user last saved for its type. Doesn't add it to a chart. */
export function createIndicator(type: number): DrawObj {
  return { ...createNewDrawingObj(type), strandOption: _webchart_obj_copy(webChart_IndexOptions[type], true) }
}

/** Adds an indicator to a chart. Shows the indicators of the chart again if they are hidden. */
export function webChart_NewIndexType(obj: DrawObj, mainPanel: _PanelParam, noSync = false, isUndoable = true): void {
  const { name, hide_type } = mainPanel
  if (hide_type === drawHideType.INDEX || hide_type === drawHideType.ALL) {
    webChart_SetGraphHidden(name, drawHideType.NONE)
  }
  obj.belong = name
  // For all other types, `createMissingPanels` creates a sub-panel.
  if (drawInMainIndexList.includes(obj.type)) {
    obj.draw_where = name
    obj.y_control = name
  }
  webChart_CalcIndexData(obj, mainPanel)
  createMissingPanels(obj, mainPanel)
  _drawObjArray.push(obj)
  webChart_refresh_now(mainPanel)
  if (!noSync) reportChangeSoon()
  if (isUndoable) {
    const indexObj = _webchart_obj_copy(obj, true)
    webchart_history_center.set(name, obj.name, HISTORY_EVENTS.ADD_INDEX_TYPE, { indexObj })
  }
  page.webChart_create_boundaryLine?.(mainPanel)
}

/** Creates the sub-panel or the price axis to which an indicator refers by name, if it doesn't exist. */
export function createMissingPanels(obj: DrawObj, mainPanel: _PanelParam): void {
  if (!webChart_GetPanelParamByName(obj.draw_where)) createAssistPanel(obj, mainPanel)
  else if (!webChart_GetPanelParamByName(obj.y_control)) createYAxisPanel(obj, mainPanel)
}
