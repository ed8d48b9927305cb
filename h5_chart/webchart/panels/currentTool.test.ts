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

test('another tool, or giving up, drops the drawing in progress and its picture', () => {
  const panel = addPanel('main', [], { continuousDraw: true })
  const messages = vi.fn()
  webChart_registerMsgHandler('test', messages)
  const begin = () => {
    engine._curDrawingObj = createNewDrawingObj(T.SLASH, panel)
    engine._displayCtx?.fillRect(0, 0, 20, 20)
    return engine._curDrawingObj
  }
  const state = () => [
    engine._curDrawingToolType,
    engine._curDrawingObj,
    engine._displayCtx?.getImageData(5, 5, 1, 1).data[3],
  ]
  begin()
  webChart_SetCurrentToolType(T.MEASURE)
  expect(state()).toEqual([T.MEASURE, null, 0])
  expect(messages.mock.calls).toEqual([[webChart_msgType.CLICK_BLANK_SPACE, '1']])

  const drawObj = begin()
  webChartCancelCurDrawing(drawOverType.OTHER)
  expect(state()).toEqual([T.CROSSHAIR, null, 0])
  expect(panel.continuousDraw).toBe(false)
  expect(messages).toHaveBeenCalledWith(webChart_msgType.TOOL_DRAW_OVER, { drawObj, drawOverType: 3 })
})

test('a touch unselects everything but what a finger holds, and leaves the text editor open', () => {
  const panel = addPanel('main')
  const [held, other] = [T.SLASH, T.TEXT].map((type) => createNewDrawingObj(type, panel))
  for (const obj of [held, other]) {
    Object.assign(obj, { status: webChart_DrawObjStatus.be_selected, points: [{ x: 0, y: 0, ing: 1 }] })
  }
  _drawObjArray.push(held, other)
  engine._curEditDrawObj = held
  const messages = vi.fn()
  webChart_registerMsgHandler('test', messages)
  const editor = document.createElement('textarea')
  editor.className = 'edit-div-layer'
  webChartUnselectedAll({ targetTouches: [{ target: editor }] })
  engine._curEditDrawObj = null
  expect(messages).not.toHaveBeenCalled()
  expect([held, other].map(({ status, points }) => [status, points[0].ing])).toEqual([
    [webChart_DrawObjStatus.be_selected, 1],
    [webChart_DrawObjStatus.normal, 0],
  ])
})
