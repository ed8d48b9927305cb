/** Puts an indicator on a chart: among the bars, over them on a price axis of its own, or in a panel below. */

import { noteChanged } from '../history/changeHook'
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

/** A new indicator, not yet on a chart, with the settings last saved for its kind. */
export function createIndicator(type: number): DrawObj {
  return { ...createNewDrawingObj(type), strandOption: _webchart_obj_copy(webChart_IndexOptions[type], true) }
}

export function webChart_NewIndexType(obj: DrawObj, mainPanel: _PanelParam, noSync = false, recode = true): void {
  const { name, hide_type } = mainPanel
  if (hide_type === drawHideType.INDEX || hide_type === drawHideType.ALL) {
    webChart_SetGraphHidden(name, drawHideType.NONE)
  }
  obj.belong = name
  if (drawInMainIndexList.includes(obj.type)) {
    obj.draw_where = name
    obj.y_control = name
  }
  webChart_CalcIndexData(obj, mainPanel)
  openPanelsOfIndicator(obj, mainPanel)
  _drawObjArray.push(obj)
  webChart_refresh_now(mainPanel)
  if (!noSync) noteChanged()
  if (recode) {
    const indexObj = _webchart_obj_copy(obj, true)
    webchart_history_center.set(name, obj.name, HISTORY_EVENTS.ADD_INDEX_TYPE, { indexObj })
  }
  page.webChart_create_boundaryLine?.(mainPanel)
}

/** Makes the panel or the price axis that an indicator needs and doesn't find, under the name that it remembers. */
export function openPanelsOfIndicator(obj: DrawObj, mainPanel: _PanelParam): void {
  if (!webChart_GetPanelParamByName(obj.draw_where)) createAssistPanel(obj, mainPanel)
  else if (!webChart_GetPanelParamByName(obj.y_control)) createYAxisPanel(obj, mainPanel)
}
