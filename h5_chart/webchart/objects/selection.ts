/**
 * What is selected: a tap and the legend select, and everything loses it with the next tap, with a tool that is taken in
 * hand, and whenever objects are hidden or their bars go. It stays while the chart moves.
 */
import { _drawObjArray, engine } from '../state/engine'
import { webChart_sendMsg } from '../state/messages'
import type { DrawObj } from '../state/records'
import { webChart_DrawObjStatus, webChart_msgType } from '../vocabulary/enumerations'
import { isDrawType } from '../vocabulary/toolTypes'

interface TouchPlaces {
  readonly targetTouches?: ArrayLike<{ readonly target: EventTarget | null }>
}

const isInTextEditor = ({ target }: { readonly target: EventTarget | null }): boolean =>
  target instanceof Element && target.closest('.edit-div-layer') !== null

/** The drawing that a finger holds stays as it is. A touch on the open text editor doesn't close it. */
export function webChartUnselectedAll({ targetTouches = [] }: TouchPlaces = {}): void {
  engine._prev_selected_drawobj = null
  if (!Array.from(targetTouches).some(isInTextEditor)) webChart_sendMsg(webChart_msgType.CLICK_BLANK_SPACE, '1')
  for (const obj of _drawObjArray) {
    if (obj === engine._curEditDrawObj || obj.status === webChart_DrawObjStatus.normal) continue
    obj.status = webChart_DrawObjStatus.normal
    if (isDrawType(obj)) for (const point of obj.points) point.ing = 0
  }
  engine.need_refresh = true
}

/** A finger was on an empty place. */
export function selectNothing(touch?: TouchPlaces): void {
  webChartUnselectedAll(touch)
  engine._prevClickedDrawObjName = null
  webChart_sendMsg(webChart_msgType.CLICK_BLANK_SPACE, '5')
}

/** Tells the page once the touch has had all its effects. On a busy phone the next one may have ended the selection by then. */
export function tellSelectedLater(obj: DrawObj): void {
  setTimeout(() => {
    if (obj.status === webChart_DrawObjStatus.be_selected) {
      webChart_sendMsg(webChart_msgType.TOOL_DRAW_OBJ_SELECTED, obj)
    }
  })
}

/** Selects an object beside what is selected already, and tells the page. */
export function selectObject(obj: DrawObj): void {
  obj.status = webChart_DrawObjStatus.be_selected
  for (const point of obj.points) point.ing = 1
  webChart_sendMsg(webChart_msgType.TOOL_DRAW_OBJ_SELECTED, obj)
}
