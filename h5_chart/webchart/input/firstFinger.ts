/** What one finger begins where it comes down: a step of a new drawing, the hold on one, the eraser, or a drag of the chart. */
import { getCurExistMouseSelectedDrawObj, judgeIsMouseInSomeDrawObj } from '../objects/hitTest'
import { indexModules } from '../objects/kinds'
import { selectObject } from '../objects/selection'
import { clearDisplayCanvas } from '../state/canvas'
import { _drawObjArray, engine } from '../state/engine'
import { webChart_sendMsg } from '../state/messages'
import type { _PanelParam, DrawObj } from '../state/records'
import { factsOf } from '../state/toolFacts'
import { beginsDrawing } from '../tools/lifeCycle'
import { webChart_msgType, webChartWorkAreaType } from '../vocabulary/enumerations'
import { isDrawType, isIndexType, isKLineEvent, webChart_ToolType } from '../vocabulary/toolTypes'
import { ChartDrag } from './chartDrag'
import { DrawingTouch } from './drawingTouch'
import { webChart_DeleteEraserInDrawObj } from './eraser'
import { type ChartTouch, type Gesture, idle } from './gesture'
import { HeldDrawing } from './heldDrawing'
import { PriceAxisDrag } from './priceAxisDrag'

export function beginGesture(touch: ChartTouch, panel: _PanelParam): Gesture {
  const { offsetX: x, offsetY: y, area } = touch
  removeMeasure()
  const isPointer = engine._curDrawingToolType < webChart_ToolType.HORIZONTAL_LINE
  if (isPointer) judgeIsMouseInSomeDrawObj(x, y, panel)
  const touched = getCurExistMouseSelectedDrawObj(panel)
  closeOpenEvent(touched, touch, panel)
  if (engine._curDrawingObj || beginsDrawing(panel, x, y)) return new DrawingTouch(panel, touch)

  const held = takeObject(touched, touch, panel)
  if (held) return held
  if (area === webChartWorkAreaType.Y_AREA) return new PriceAxisDrag(panel, touch)
  return area === webChartWorkAreaType.X_AREA ? idle : new ChartDrag(panel, touch)
}

/** A measure shows until the next touch. */
function removeMeasure(): void {
  const index = _drawObjArray.findIndex(({ type }) => type === webChart_ToolType.MEASURE)
  if (index >= 0) _drawObjArray.splice(index, 1)
  clearDisplayCanvas()
}

/** A finger on the marker of the open event only closes it; the layer must know, or the tap would open it again. */
function closeOpenEvent(touched: DrawObj | null, { offsetX, offsetY }: ChartTouch, panel: _PanelParam): void {
  const events = indexModules.find(webChart_ToolType.KLINE_EVENT)
  if (touched && isKLineEvent(touched)) events?.close?.(panel, touched, offsetX - panel.x, offsetY - panel.y)
  else events?.close?.(panel)
}

/** Does what the tool does to the touched object. Only a drawing that may be moved stays in the finger's hold. */
function takeObject(touched: DrawObj | null, touch: ChartTouch, panel: _PanelParam): Gesture | undefined {
  if (engine._curDrawingToolType === webChart_ToolType.ERASER) {
    webChart_DeleteEraserInDrawObj(touch.offsetX, touch.offsetY, panel)
  } else if (!touched) {
    engine._prevClickedDrawObjName = null
    webChart_sendMsg(webChart_msgType.CLICK_BLANK_SPACE, '5')
  } else if (isIndexType(touched)) {
    selectObject(touched)
  } else if (isDrawType(touched)) {
    const isTouchedAgain = touched.name === engine._prevClickedDrawObjName
    engine._prevClickedDrawObjName = touched.name
    webChart_sendMsg(webChart_msgType.TOUCH_DRAW_OBJ, touched)
    if (!panel.draw_edit_lock && !touched.lock) {
      return new HeldDrawing(touched, panel, touch, isTouchedAgain && factsOf(touched).hasEditor === true)
    }
    selectObject(touched)
  }
  return undefined
}
