import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { createNewDrawingObj } from '../objects/drawObj'
import { webChart_CreatePanelParam } from '../panels/boxes'
import { chooseTool } from '../panels/currentTool'
import { webChart_ToggleFullScreen } from '../panels/fullScreen'
import { engine, parentBoxInfoMap } from '../state/engine'
import { webChart_GetPanelParamByName } from '../state/lookups'
import { type MsgHandler, webChart_registerMsgHandler } from '../state/messages'
import { startChartPage } from '../testing/chartPage'
import { clearCharts } from '../testing/fixtures'
import { drawOverType, fullScreenMode, webChart_msgType as msg } from '../vocabulary/enumerations'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { getCookieValue } from './start'

let container: HTMLElement
const app = vi.fn<MsgHandler>()
beforeAll(() => {
  container = startChartPage()
  webChart_registerMsgHandler('test', app)
})
beforeEach(() => {
  webChart_CreatePanelParam('A')
  app.mockClear()
})
afterEach(() => {
  clearCharts()
  engine._curDrawingToolType = T.CROSSHAIR
})

const drawingEnded = () => app.mock.calls.filter(([type]) => type === msg.TOOL_DRAW_OVER).map(([, data]) => data)

test.each([
  ['outside the chart', T.HORIZONTAL_LINE, true],
  ['outside the chart', T.MEASURE, true],
  ['outside the chart', T.ICON, false],
  ['outside the chart', T.ERASER, false],
  ['on the chart', T.HORIZONTAL_LINE, false],
])('a tap %s with tool %i: ends drawing %s', (where, tool, ends) => {
  engine._curDrawingToolType = tool
  const target = where === 'on the chart' ? container : document.body
  target.click()
  expect(drawingEnded()).toEqual(ends ? [{ drawObj: null, drawOverType: drawOverType.OTHER }] : [])
  expect(engine._curDrawingToolType).toBe(ends ? T.CROSSHAIR : tool)
})

test('a tool chosen by a tap on a button outlives that tap, and ends with the next one beside the chart', async () => {
  const button = document.createElement('button')
  button.onclick = () => chooseTool(T.SLASH)
  document.body.append(button)
  button.click()
  expect([engine._curDrawingToolType, drawingEnded()]).toEqual([T.SLASH, []])
  await new Promise((done) => setTimeout(done, 1))
  document.body.click()
  expect([engine._curDrawingToolType, drawingEnded().length]).toEqual([T.CROSSHAIR, 1])
  button.remove()
})

test('full screen fills the page and lays the panels out anew; the way back restores the height', async () => {
  webChart_GetPanelParamByName('A')!.y_axis.width = 52
  const turnButton = parentBoxInfoMap.A.el.querySelector<HTMLElement>('.toggle-full')!
  webChart_ToggleFullScreen(fullScreenMode.HORIZONTAL)
  expect([...container.classList, turnButton.style.right]).toEqual(['chart-full', 'chart-full-h', '62px'])
  await expect.poll(() => parentBoxInfoMap.A.el.querySelector('canvas')?.clientHeight).toBe(700)
  webChart_ToggleFullScreen(fullScreenMode.VERTICAL)
  expect([...container.classList, turnButton.style.right]).toEqual(['chart-full', 'chart-full-v', '16px'])
  webChart_ToggleFullScreen(fullScreenMode.NONE)
  expect([...container.classList]).toEqual([])
})

test('a turned phone leaves the pen in hand, and the small view puts it away with the stroke under way, but not the mode', () => {
  const panel = webChart_GetPanelParamByName('A')!
  panel.continuousDraw = true
  const stroke = createNewDrawingObj(T.FREE_LINE_DRAWING, panel)
  Object.assign(engine, { _curDrawingToolType: T.FREE_LINE_DRAWING, _curDrawingObj: stroke })
  for (const mode of [fullScreenMode.VERTICAL, fullScreenMode.HORIZONTAL]) webChart_ToggleFullScreen(mode)
  expect([engine._curDrawingToolType, engine._curDrawingObj, drawingEnded()]).toEqual([T.FREE_LINE_DRAWING, stroke, []])
  webChart_ToggleFullScreen(fullScreenMode.NONE)
  expect([engine._curDrawingToolType, engine._curDrawingObj]).toEqual([T.CROSSHAIR, null])
  expect(drawingEnded()).toEqual([{ drawObj: stroke, drawOverType: drawOverType.OTHER }])
  expect(panel.continuousDraw).toBe(true)
})

test('a cookie is found by its whole name', () => {
  vi.spyOn(document, 'cookie', 'get').mockReturnValue('id=7; other=a=b; empty=')
  expect(['other', 'id', 'd', 'empty'].map(getCookieValue)).toEqual(['a=b', '7', null, null])
})
