/** Chooses the gesture of one finger by the active tool and by what lies under the finger. */
import { findTouchedObject, setHoveredObject } from '../objects/hitTest'
import { indexModules } from '../objects/kinds'
import { clearSelection, selectObject, webChartUnselectedAll } from '../objects/selection'
import { isReplacingBars } from '../panels/overlays'
import { clearDisplayCanvas } from '../state/canvas'
import { _drawObjArray, engine } from '../state/engine'
import { webChart_sendMsg } from '../state/messages'
import type { _PanelParam, DrawObj } from '../state/records'
import { canStartDrawing, isDrawingToolActive } from '../tools/shared/lifeCycle'
import {
  fullScreenMode,
  type WorkAreaType,
  webChart_DrawObjStatus,
  webChart_msgType,
  webChartWorkAreaType,
} from '../vocabulary/enumerations'
import { toolInfoOf } from '../vocabulary/toolFacts'
import { isDrawType, isKLineEvent, webChart_ToolType } from '../vocabulary/toolTypes'
import { ChartDrag } from './chartDrag'
import { DrawingDrag } from './drawingDrag'
import { DrawingTouch } from './drawingTouch'
import { webChart_DeleteEraserInDrawObj } from './eraser'
import { type ChartTouch, type Gesture, idleGesture } from './gesture'
import { PriceAxisDrag } from './priceAxisDrag'
import { TapOrDrag } from './tapOrDrag'

/**
 * Starts the gesture of a finger that has come down on `panel`. A finger that has stopped a coasting chart selects and
 * drags no object, so that a swipe flings the chart on.
 */
export function startGesture(touch: ChartTouch, panel: _PanelParam, hasStoppedCoasting: boolean): Gesture {
  const { offsetX, offsetY, area } = touch
  removeMeasurement()
  const isLoading = isReplacingBars(panel)
  const hitObject = isDrawingToolActive() || isLoading ? null : findTouchedObject(offsetX, offsetY, panel)
  closeEventDialog(hitObject, touch, panel)

  const isDrawing = engine._curDrawingObj || canStartDrawing(panel, offsetX, offsetY)
  if (isDrawing && !isLoading) {
    webChartUnselectedAll({ targetTouches: touch.fingers })
    return new DrawingTouch(panel, touch)
  }

  const chartDrag = createDragGesture(area, touch, panel)
  const dragWithoutTap = new TapOrDrag(touch, chartDrag, () => {})
  if (isLoading) return dragWithoutTap

  // Forgets the event marker of an earlier tap. The click after this touch would open it again.
  engine._prev_selected_drawobj = null
  const isErasing = engine._curDrawingToolType === webChart_ToolType.ERASER
  if (isErasing) webChart_DeleteEraserInDrawObj(offsetX, offsetY, panel)
  if (isErasing || hasStoppedCoasting) return dragWithoutTap
  if (hitObject && isDraggable(hitObject, panel)) return startDrawingDrag(hitObject, touch, panel)

  // A tap that hides the crosshair selects nothing.
  const tapTarget = engine.showCrossLine ? null : hitObject
  return new TapOrDrag(touch, chartDrag, () => selectTappedObject(tapTarget, touch))
}

/**
 * Whether the object is a drawing that a finger may drag. Outside full screen, only a selected drawing can be dragged,
 * because a finger anywhere on the chart may be scrolling the page.
 */
function isDraggable(obj: DrawObj, { draw_edit_lock }: _PanelParam): boolean {
  if (!isDrawType(obj) || draw_edit_lock || obj.lock) return false
  return engine._chartFullScreen !== fullScreenMode.NONE || obj.status === webChart_DrawObjStatus.be_selected
}

function createDragGesture(area: WorkAreaType, touch: ChartTouch, panel: _PanelParam): Gesture {
  if (area === webChartWorkAreaType.Y_AREA) return new PriceAxisDrag(panel, touch)
  return area === webChartWorkAreaType.X_AREA ? idleGesture : new ChartDrag(panel, touch)
}

/** Removes the measurement, which is visible only until the next touch. */
function removeMeasurement(): void {
  const index = _drawObjArray.findIndex(({ type }) => type === webChart_ToolType.MEASURE)
  if (index >= 0) _drawObjArray.splice(index, 1)
  clearDisplayCanvas()
}

/**
 * Closes the dialog of the open event. If the finger is on the marker of that event, the click that follows must not
 * open the event again, so `close` gets the position of the finger.
 */
function closeEventDialog(hitObject: DrawObj | null, { offsetX, offsetY }: ChartTouch, panel: _PanelParam): void {
  const eventModule = indexModules.find(webChart_ToolType.KLINE_EVENT)
  if (hitObject && isKLineEvent(hitObject)) {
    eventModule?.close?.(panel, hitObject, offsetX - panel.x, offsetY - panel.y)
  } else {
    eventModule?.close?.(panel)
  }
}

/** Starts the drag of a drawing. The drawing follows once the finger has moved too far for a tap. */
function startDrawingDrag(drawing: DrawObj, touch: ChartTouch, panel: _PanelParam): Gesture {
  // A tap opens the editor only if the drawing is already selected. Undo or another tool may have
  // deselected it since the last tap.
  const selectedObjects = _drawObjArray.filter(({ status }) => status === webChart_DrawObjStatus.be_selected)
  const tapOpensEditor = selectedObjects.includes(drawing) && toolInfoOf(drawing).hasEditor === true
  highlightHitObject(drawing, touch)
  return new DrawingDrag(drawing, panel, touch, tapOpensEditor, selectedObjects)
}

/** Selects the tapped object, or nothing. An event marker isn't selected: it opens with the click that follows. */
function selectTappedObject(hitObject: DrawObj | null, touch: ChartTouch): void {
  if (!hitObject) {
    clearSelection({ targetTouches: touch.fingers })
    return
  }
  highlightHitObject(hitObject, touch)
  if (!isKLineEvent(hitObject)) selectObject(hitObject)
}

/** Deselects all objects, shows the handles of the one that was hit, and reports a hit drawing to the page. */
function highlightHitObject(hitObject: DrawObj, { fingers }: ChartTouch): void {
  webChartUnselectedAll({ targetTouches: fingers })
  setHoveredObject(hitObject)
  if (!isDrawType(hitObject)) return
  engine._prevClickedDrawObjName = hitObject.name
  webChart_sendMsg(webChart_msgType.TOUCH_DRAW_OBJ, hitObject)
}
