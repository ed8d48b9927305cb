/** The tool that the next touch works with, and giving up a drawing before it is finished. */
import { webChartUnselectedAll } from '../objects/selection'
import { webChart_refresh_now } from '../render/frameLoop'
import { clearDisplayCanvas } from '../state/canvas'
import { engine, webChartPanelArray } from '../state/engine'
import { webChart_sendMsg } from '../state/messages'
import { services } from '../state/services'
import { type DrawOverType, drawOverType, webChart_msgType, webChartPanelType } from '../vocabulary/enumerations'
import { webChart_ToolType } from '../vocabulary/toolTypes'

let lastChoice: number | undefined

/**
 * Without a tool, the pointer comes back. A drawing in progress is dropped, and nothing stays selected: the bar of the last
 * drawing would take the taps that are meant for the next one.
 */
export function webChart_SetCurrentToolType(type?: number): void {
  lastChoice = type
  services.letDrawingGo()
  webChartUnselectedAll()
  if (type && type >= webChart_ToolType.HORIZONTAL_LINE && services.lateKinds) {
    // Its code is still on its way: the tool is chosen when that has come, unless another choice has been made by then.
    services.lateKinds().then(() => lastChoice === type && webChart_SetCurrentToolType(type))
    return
  }
  engine._curDrawingToolType = type || engine._prevToolType
  if (type !== webChart_ToolType.ICON) engine._webchart_icon_model_item_select_options = null
  engine._curDrawingObj = null
  clearDisplayCanvas()
}

/** Whether the tap that is under way has chosen the tool. */
let isJustChosen = false

/** Chooses a tool from a button. The tap goes on to the window, where a tap beside the chart ends the tool in hand. */
export function chooseTool(type?: number): void {
  webChart_SetCurrentToolType(type)
  isJustChosen = true
  setTimeout(() => {
    isJustChosen = false
  })
}

/** A tap beside the chart: the tool that draws is put away. An icon waits for its place on the chart. */
export function leaveTool(): void {
  const { HORIZONTAL_LINE, ICON, MEASURE } = webChart_ToolType
  const tool = engine._curDrawingToolType
  const draws = (tool >= HORIZONTAL_LINE && tool < ICON) || tool === MEASURE
  if (draws && !isJustChosen) webChartCancelCurDrawing(drawOverType.OTHER)
}

export function webChartCancelCurDrawing(reason: DrawOverType): void {
  const mainPanel = webChartPanelArray.find((panel) => panel.panel_type === webChartPanelType.main)
  if (mainPanel) {
    mainPanel.continuousDraw = false
    if (engine._curDrawingObj) webChart_refresh_now(mainPanel)
  }
  putToolAway(reason)
}

/** Whether the next tool will stay in hand, too, is as it was. */
export function putToolAway(reason: DrawOverType): void {
  webChart_sendMsg(webChart_msgType.TOOL_DRAW_OVER, { drawObj: engine._curDrawingObj, drawOverType: reason })
  webChart_SetCurrentToolType()
}

/** Fingers have no cursor: part of the engine's vocabulary, without effect on touch screens. */
export function webchart_set_cursor(_cursor?: string | number): void {}
