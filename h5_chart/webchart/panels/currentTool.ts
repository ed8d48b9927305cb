/** Selects the active tool, and cancels drawings in progress. */
import { webChartUnselectedAll } from '../objects/selection'
import { webChart_refresh_now } from '../render/frameLoop'
import { clearDisplayCanvas } from '../state/canvas'
import { engine, webChartPanelArray } from '../state/engine'
import { webChart_sendMsg } from '../state/messages'
import { services } from '../state/services'
import { type DrawOverType, drawOverType, webChart_msgType, webChartPanelType } from '../vocabulary/enumerations'
import { webChart_ToolType } from '../vocabulary/toolTypes'

let requestedType: number | undefined

/**
 * Activates a tool, and cancels the drawing in progress. Without `type`, activates the previous pointer tool again.
 *
 * Also clears the selection. Otherwise, the page's edit bar for the selected drawing would receive taps that are
 * meant for the next drawing.
 */
export function webChart_SetCurrentToolType(type?: number): void {
  requestedType = type
  services.cancelDrawingDrag()
  webChartUnselectedAll()
  if (type && type >= webChart_ToolType.HORIZONTAL_LINE && services.loadLazyModules) {
    // The code of these tools is still loading.
    services.loadLazyModules().then(() => {
      // `services.loadLazyModules` is undefined now, so this call activates the tool.
      if (requestedType === type) webChart_SetCurrentToolType(type)
    })
    return
  }
  engine._curDrawingToolType = type || engine._prevToolType
  if (type !== webChart_ToolType.ICON) engine._webchart_icon_model_item_select_options = null
  engine._curDrawingObj = null
  clearDisplayCanvas()
}

let isChosenByCurrentTap = false

/**
 * Activates a tool when the user taps its button. The window receives the same tap afterwards, and must not treat it as
 * a tap beside the chart, which deactivates the tool.
 */
export function chooseTool(type?: number): void {
  webChart_SetCurrentToolType(type)
  isChosenByCurrentTap = true
  setTimeout(() => {
    isChosenByCurrentTap = false
  })
}

/**
 * Deactivates a drawing tool after a tap beside the chart. Does nothing if this tap has just chosen the tool. The icon
 * tool and the zoom box stay active until they are used.
 */
export function deactivateDrawingTool(): void {
  const { HORIZONTAL_LINE, ICON, MEASURE } = webChart_ToolType
  const tool = engine._curDrawingToolType
  const isDrawingTool = (tool >= HORIZONTAL_LINE && tool < ICON) || tool === MEASURE
  if (isDrawingTool && !isChosenByCurrentTap) webChartCancelCurDrawing(drawOverType.OTHER)
}

/** Cancels the drawing in progress, ends continuous drawing, and deactivates the tool. */
export function webChartCancelCurDrawing(reason: DrawOverType): void {
  const mainPanel = webChartPanelArray.find((panel) => panel.panel_type === webChartPanelType.main)
  if (mainPanel) {
    mainPanel.continuousDraw = false
    if (engine._curDrawingObj) webChart_refresh_now(mainPanel)
  }
  // This also removes the drawing in progress.
  deactivateTool(reason)
}

/** Deactivates the tool. Unlike `webChartCancelCurDrawing`, doesn't end continuous drawing. */
export function deactivateTool(reason: DrawOverType): void {
  webChart_sendMsg(webChart_msgType.TOOL_DRAW_OVER, { drawObj: engine._curDrawingObj, drawOverType: reason })
  webChart_SetCurrentToolType()
}

/** Does nothing, because touch screens have no cursor. Hosts may call it. */
export function webchart_set_cursor(_cursor?: string | number): void {}
