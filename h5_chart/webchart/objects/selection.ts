/**
 * Selects chart objects, and clears the selection. Objects are selected by a tap or in the legend. The selection ends
 * with the next tap, when a drawing tool is chosen, and when objects are hidden or their bars are removed. It stays
 * while the chart is scrolled.
 */
import { _drawObjArray, engine } from '../state/engine'
import { webChart_sendMsg } from '../state/messages'
import type { DrawObj } from '../state/records'
import { webChart_DrawObjStatus, webChart_msgType } from '../vocabulary/enumerations'
import { isDrawType } from '../vocabulary/toolTypes'

interface TouchTargets {
  readonly targetTouches?: ArrayLike<{ readonly target: EventTarget | null }>
}

const isInTextEditor = ({ target }: { readonly target: EventTarget | null }): boolean =>
  target instanceof Element && target.closest('.edit-div-layer') !== null

/**
 * Clears the selection, but doesn't change the status of a drawing that is being dragged. A touch inside the open text
 * editor doesn't close the editor.
 */
export function webChartUnselectedAll({ targetTouches = [] }: TouchTargets = {}): void {
  engine._prev_selected_drawobj = null
  // The 1 only shows which code has sent this message.
  if (!Array.from(targetTouches).some(isInTextEditor)) webChart_sendMsg(webChart_msgType.CLICK_BLANK_SPACE, '1')
  for (const obj of _drawObjArray) {
    if (obj === engine._curEditDrawObj || obj.status === webChart_DrawObjStatus.normal) continue
    obj.status = webChart_DrawObjStatus.normal
    if (isDrawType(obj)) {
      // Hides the handles.
      for (const point of obj.points) point.ing = 0
    }
  }
  engine.need_refresh = true
}

/** Clears the selection after a touch that selects nothing. */
export function clearSelection(touch?: TouchTargets): void {
  webChartUnselectedAll(touch)
  engine._prevClickedDrawObjName = null
  // The 5 only shows which code has sent this message.
  webChart_sendMsg(webChart_msgType.CLICK_BLANK_SPACE, '5')
}

/**
 * Notifies the page of a selected object after all handlers of the touch have run. On a slow device, the next touch may
 * have ended the selection by then, and the page isn't notified.
 */
export function notifySelectedLater(obj: DrawObj): void {
  setTimeout(() => {
    if (obj.status === webChart_DrawObjStatus.be_selected) {
      webChart_sendMsg(webChart_msgType.TOOL_DRAW_OBJ_SELECTED, obj)
    }
  })
}

/** Adds an object to the selection, and notifies the page. */
export function selectObject(obj: DrawObj): void {
  obj.status = webChart_DrawObjStatus.be_selected
  for (const point of obj.points) point.ing = 1
  webChart_sendMsg(webChart_msgType.TOOL_DRAW_OBJ_SELECTED, obj)
}

/** Selects an object again after `webChartUnselectedAll`. The page first gets the message that a touch would send. */
export function selectAgain(obj: DrawObj): void {
  if (isDrawType(obj)) webChart_sendMsg(webChart_msgType.TOUCH_DRAW_OBJ, obj)
  selectObject(obj)
}
