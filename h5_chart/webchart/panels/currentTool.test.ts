/*
 * Checks how an unfinished drawing is dropped and how objects lose their selection. The state
 * under test is shared in `engine`: the current tool, the drawing in progress, the drawing being
 * dragged and the display canvas. The tests set these fields directly instead of simulating mouse
 * input, and a registered message handler records what the page would be told.
 */
import { afterEach, beforeAll, expect, test, vi } from 'vitest'
import { createNewDrawingObj } from '../objects/drawObj'
import { webChartUnselectedAll } from '../objects/selection'
import { _drawObjArray, engine } from '../state/engine'
import { webChart_registerMsgHandler } from '../state/messages'
import { startChartPage } from '../testing/chartPage'
import { addPanel, clearCharts } from '../testing/fixtures'
import { drawOverType, webChart_DrawObjStatus, webChart_msgType } from '../vocabulary/enumerations'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { webChart_SetCurrentToolType, webChartCancelCurDrawing } from './currentTool'

beforeAll(() => {
  startChartPage()
})
afterEach(clearCharts)

test('selecting another tool or cancelling removes the drawing in progress, and clears its canvas', () => {
  const panel = addPanel('main', [], { continuousDraw: true })
  const onMessage = vi.fn()
  webChart_registerMsgHandler('test', onMessage)
  // The filled square takes the place of the unfinished drawing on the display canvas.
  const beginDrawing = () => {
    engine._curDrawingObj = createNewDrawingObj(T.SLASH, panel)
    engine._displayCtx?.fillRect(0, 0, 20, 20)
    return engine._curDrawingObj
  }
  // The last value is the opacity of a pixel inside the square: 0 once the canvas has been
  // cleared.
  const state = () => [
    engine._curDrawingToolType,
    engine._curDrawingObj,
    engine._displayCtx?.getImageData(5, 5, 1, 1).data[3],
  ]
  beginDrawing()
  webChart_SetCurrentToolType(T.MEASURE)
  expect(state()).toEqual([T.MEASURE, null, 0])
  // Selecting another tool doesn't report TOOL_DRAW_OVER here, whereas cancelling below does, with
  // the reason OTHER, which is 3.
  expect(onMessage.mock.calls).toEqual([[webChart_msgType.CLICK_BLANK_SPACE, '1']])

  const drawObj = beginDrawing()
  webChartCancelCurDrawing(drawOverType.OTHER)
  expect(state()).toEqual([T.CROSSHAIR, null, 0])
  expect(panel.continuousDraw).toBe(false)
  expect(onMessage).toHaveBeenCalledWith(webChart_msgType.TOOL_DRAW_OVER, { drawObj, drawOverType: 3 })
})

test('webChartUnselectedAll keeps a dragged drawing selected, and a touch in the text editor doesn’t close the editor', () => {
  const panel = addPanel('main')
  const [dragged, text] = [T.SLASH, T.TEXT].map((type) => createNewDrawingObj(type, panel))
  for (const obj of [dragged, text]) {
    Object.assign(obj, { status: webChart_DrawObjStatus.be_selected, points: [{ x: 0, y: 0, ing: 1 }] })
  }
  _drawObjArray.push(dragged, text)
  // Marks the first drawing as the one being dragged, which exempts it from losing its selection.
  engine._curEditDrawObj = dragged
  const onMessage = vi.fn()
  webChart_registerMsgHandler('test', onMessage)
  const editor = document.createElement('textarea')
  editor.className = 'edit-div-layer'
  webChartUnselectedAll({ targetTouches: [{ target: editor }] })
  // Reset before the expectations, so that a failing one doesn't leave a drag behind in the shared
  // state.
  engine._curEditDrawObj = null
  expect(onMessage).not.toHaveBeenCalled()
  expect([dragged, text].map(({ status, points }) => [status, points[0].ing])).toEqual([
    [webChart_DrawObjStatus.be_selected, 1],
    [webChart_DrawObjStatus.normal, 0],
  ])
})
