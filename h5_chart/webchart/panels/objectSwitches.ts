/**
 * Hides the objects of a chart until the chart is closed, or locks its drawings. Each drawing is saved with its lock.
 */
import { reportChangeSoon } from '../history/changeHook'
import { webChartUnselectedAll } from '../objects/selection'
import { engine } from '../state/engine'
import { webChart_GetAllDrawIndexFromPanel, webChart_GetPanelParamByName } from '../state/lookups'
import { webChart_sendMsg } from '../state/messages'
import { services } from '../state/services'
import { type DrawHideType, webChart_msgType } from '../vocabulary/enumerations'
import { isDrawType } from '../vocabulary/toolTypes'

export function webChart_SetGraphHidden(mainPanelName: string, hideType: DrawHideType): void {
  const mainPanel = webChart_GetPanelParamByName(mainPanelName)
  if (!mainPanel) return
  services.cancelDrawingDrag()
  for (const panel of [mainPanel, ...mainPanel.child]) panel.hide_type = hideType
  webChartUnselectedAll()
  // The page drops its selected object, as after a tap on a blank space. The 2 only shows which code has sent this.
  webChart_sendMsg(webChart_msgType.CLICK_BLANK_SPACE, '2')
  webChart_sendMsg(webChart_msgType.PANEL_HIDE_CHANGE, mainPanel)
  engine.need_refresh = true
}

/** Locks or unlocks all drawings of a chart, including drawings that were locked one by one. */
export function webChart_SetEditLock(mainPanelName: string, isLocked: boolean): void {
  const mainPanel = webChart_GetPanelParamByName(mainPanelName)
  if (!mainPanel) return
  services.cancelDrawingDrag()
  for (const panel of [mainPanel, ...mainPanel.child]) panel.draw_edit_lock = isLocked
  const drawings = webChart_GetAllDrawIndexFromPanel(mainPanelName).filter(isDrawType)
  // Unlike `draw_edit_lock`, the lock of a single drawing is saved.
  for (const obj of drawings) obj.lock = isLocked
  reportChangeSoon()
  webChart_sendMsg(webChart_msgType.PANEL_LOCK_CHANGE, mainPanel)
  engine.need_refresh = true
}
