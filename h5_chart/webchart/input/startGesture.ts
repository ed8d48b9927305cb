/** What one finger begins where it comes down: a step of a new drawing, the hold on one, the eraser, a drag of the chart, or a tap. */
import { markTouched, objectUnderFinger } from '../objects/hitTest'
import { indexModules } from '../objects/kinds'
import { selectNothing, selectObject, webChartUnselectedAll } from '../objects/selection'
import { isFaded } from '../panels/overlays'
import { clearDisplayCanvas } from '../state/canvas'
import { _drawObjArray, engine } from '../state/engine'
import { webChart_sendMsg } from '../state/messages'
import type { _PanelParam, DrawObj } from '../state/records'
import { beginsDrawing } from '../tools/shared/lifeCycle'
import {
  fullScreenMode,
  type WorkAreaType,
  webChart_DrawObjStatus,
  webChart_msgType,
  webChartWorkAreaType,
} from '../vocabulary/enumerations'
import { factsOf } from '../vocabulary/toolFacts'
import { isDrawType, isKLineEvent, webChart_ToolType } from '../vocabulary/toolTypes'
import { ChartDrag } from './chartDrag'
import { HeldDrawing } from './drawingDrag'
import { DrawingTouch } from './drawingTouch'
import { webChart_DeleteEraserInDrawObj } from './eraser'
import { type ChartTouch, type Gesture, idle } from './gesture'
import { PriceAxisDrag } from './priceAxisDrag'
import { ChartFinger } from './tapOrDrag'

/** With `stopsChart`, the finger has come down on a chart that was coasting: it stops it, or flicks it on, and takes nothing along. */
export function beginGesture(touch: ChartTouch, panel: _PanelParam, stopsChart: boolean): Gesture {
  const { offsetX: x, offsetY: y, area } = touch
  removeMeasure()
  const hasFaded = isFaded(panel)
  const drag = () => dragFrom(area, touch, panel)
  const tool = engine._curDrawingToolType
  const isPointer = tool < webChart_ToolType.HORIZONTAL_LINE
  const touched = isPointer && !hasFaded ? objectUnderFinger(x, y, panel) : null
  closeOpenEvent(touched, touch, panel)
  if (hasFaded) return new ChartFinger(touch, drag(), () => {})
  if (engine._curDrawingObj || beginsDrawing(panel, x, y)) {
    webChartUnselectedAll({ targetTouches: touch.fingers })
    return new DrawingTouch(panel, touch)
  }

  const isEraser = tool === webChart_ToolType.ERASER
  if (isEraser) webChart_DeleteEraserInDrawObj(x, y, panel)
  else if (touched && !stopsChart && isDrawType(touched) && isMovable(touched, panel)) {
    return hold(touched, touch, panel)
  }
  // Whoever taps the crosshair away doesn't look for a line under it.
  const wanted = engine.showCrossLine ? null : touched
  // A click must not find what an earlier tap has touched.
  engine._prev_selected_drawobj = null
  return new ChartFinger(touch, drag(), () => isEraser || stopsChart || tap(wanted, touch))
}

/** In the small view, a thumb that scrolls the page comes down anywhere: only a drawing that a tap has selected goes along. */
function isMovable({ lock, status }: DrawObj, { draw_edit_lock }: _PanelParam): boolean {
  if (draw_edit_lock || lock) return false
  return engine._chartFullScreen !== fullScreenMode.NONE || status === webChart_DrawObjStatus.be_selected
}

function dragFrom(area: WorkAreaType, touch: ChartTouch, panel: _PanelParam): Gesture {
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

/** A drawing that may be moved is in the hand from here on, and goes with the finger once that has gone farther than in a tap. */
function hold(drawing: DrawObj, touch: ChartTouch, panel: _PanelParam): Gesture {
  // Another tool or undo may have ended its selection since: the first tap selects it anew.
  const selected = _drawObjArray.filter(({ status }) => status === webChart_DrawObjStatus.be_selected)
  const opensEditor = selected.includes(drawing) && factsOf(drawing).hasEditor === true
  turnTo(drawing, touch)
  return new HeldDrawing(drawing, panel, touch, opensEditor, selected)
}

/** Selects what can't be dragged, or nothing. A tap on an event marker goes on as a click. */
function tap(touched: DrawObj | null, touch: ChartTouch): void {
  if (!touched) {
    selectNothing({ targetTouches: touch.fingers })
    return
  }
  turnTo(touched, touch)
  if (!isKLineEvent(touched)) selectObject(touched)
}

function turnTo(touched: DrawObj, { fingers }: ChartTouch): void {
  webChartUnselectedAll({ targetTouches: fingers })
  markTouched(touched)
  if (!isDrawType(touched)) return
  engine._prevClickedDrawObjName = touched.name
  webChart_sendMsg(webChart_msgType.TOUCH_DRAW_OBJ, touched)
}
