/*
 * Checks what the page around the chart does to it: taps outside the chart, changes of the
 * full-screen mode, and the reading of cookies. The page is started once for all tests, and one
 * mock handler, registered with it, collects the messages of the chart. The tests compare these
 * messages with the tool and the drawing in `engine`, which the tests share, so the tool is set
 * back after each one.
 */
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
const onMessage = vi.fn<MsgHandler>()
beforeAll(() => {
  container = startChartPage()
  webChart_registerMsgHandler('test', onMessage)
})
beforeEach(() => {
  webChart_CreatePanelParam('A')
  // Comes after the panel is created, so that messages sent by its creation don't count. The
  // handler stays registered.
  onMessage.mockClear()
})
afterEach(() => {
  clearCharts()
  engine._curDrawingToolType = T.CROSSHAIR
})

/**
 * Reads the calls anew each time, so that a test can ask before and after a tap.
 */
const endMessages = () => onMessage.mock.calls.filter(([type]) => type === msg.TOOL_DRAW_OVER).map(([, data]) => data)

test.each([
  ['outside the chart', T.HORIZONTAL_LINE, true],
  ['outside the chart', T.MEASURE, true],
  ['outside the chart', T.ICON, false],
  ['outside the chart', T.ERASER, false],
  ['on the chart', T.HORIZONTAL_LINE, false],
])('a tap outside the chart ends most drawing tools: tap %s, tool %i, ends: %s', (where, tool, endsTool) => {
  engine._curDrawingToolType = tool
  const target = where === 'on the chart' ? container : document.body
  target.click()
  // No drawing has been begun here, so the message carries null.
  expect(endMessages()).toEqual(endsTool ? [{ drawObj: null, drawOverType: drawOverType.OTHER }] : [])
  expect(engine._curDrawingToolType).toBe(endsTool ? T.CROSSHAIR : tool)
})

test('a tool stays active after the tap on its button, and ends with the next tap outside the chart', async () => {
  const button = document.createElement('button')
  button.onclick = () => chooseTool(T.SLASH)
  document.body.append(button)
  // The click also bubbles from the button up to the page, as a tap outside the chart. It must not
  // end the tool that it has just chosen.
  button.click()
  expect([engine._curDrawingToolType, endMessages()]).toEqual([T.SLASH, []])
  // Lets the task of the first click end, as it does between two taps of a real finger.
  await new Promise((done) => setTimeout(done, 1))
  document.body.click()
  expect([engine._curDrawingToolType, endMessages().length]).toEqual([T.CROSSHAIR, 1])
  button.remove()
})

test('the chart fills the page in full screen, and returns to its place afterwards', async () => {
  webChart_GetPanelParamByName('A')!.y_axis.width = 52
  const turnButton = parentBoxInfoMap.A.el.querySelector<HTMLElement>('.toggle-full')!
  webChart_ToggleFullScreen(fullScreenMode.HORIZONTAL)
  // In horizontal full screen, the button keeps clear of the price axis: 52 + 10 = 62 px. In
  // vertical full screen below, it stands at 16 px.
  expect([...container.classList, turnButton.style.right]).toEqual(['chart-full', 'chart-full-h', '62px'])
  // The canvas may get its new height later than the container gets its classes, so the test polls
  // for it.
  await expect.poll(() => parentBoxInfoMap.A.el.querySelector('canvas')?.clientHeight).toBe(700)
  webChart_ToggleFullScreen(fullScreenMode.VERTICAL)
  expect([...container.classList, turnButton.style.right]).toEqual(['chart-full', 'chart-full-v', '16px'])
  webChart_ToggleFullScreen(fullScreenMode.NONE)
  expect([...container.classList]).toEqual([])
})

/** Switches on continuous drawing, and begins a brush stroke. */
function startBrushStroke() {
  const panel = webChart_GetPanelParamByName('A')!
  panel.continuousDraw = true
  const stroke = createNewDrawingObj(T.FREE_LINE_DRAWING, panel)
  // Sets the state directly, as if a finger were in the middle of a stroke, without playing any
  // touches.
  Object.assign(engine, { _curDrawingToolType: T.FREE_LINE_DRAWING, _curDrawingObj: stroke })
  return { panel, stroke }
}

test('the brush stays active when the phone is rotated', () => {
  const { stroke } = startBrushStroke()
  for (const mode of [fullScreenMode.VERTICAL, fullScreenMode.HORIZONTAL]) webChart_ToggleFullScreen(mode)
  expect([engine._curDrawingToolType, engine._curDrawingObj, endMessages()]).toEqual([T.FREE_LINE_DRAWING, stroke, []])
  // Comes after the checks, because leaving full screen would end the brush.
  webChart_ToggleFullScreen(fullScreenMode.NONE)
})

test('leaving full screen deactivates the brush, but not continuous drawing', () => {
  const { panel, stroke } = startBrushStroke()
  for (const mode of [fullScreenMode.HORIZONTAL, fullScreenMode.NONE]) webChart_ToggleFullScreen(mode)
  expect([engine._curDrawingToolType, engine._curDrawingObj]).toEqual([T.CROSSHAIR, null])
  // The message hands over the stroke that was still being drawn, whereas `engine` no longer holds
  // it.
  expect(endMessages()).toEqual([{ drawObj: stroke, drawOverType: drawOverType.OTHER }])
  expect(panel.continuousDraw).toBe(true)
})

test('getCookieValue finds a cookie only by its whole name', () => {
  vi.spyOn(document, 'cookie', 'get').mockReturnValue('id=7; other=a=b; empty=')
  // `d` must not match the end of `id`. Only the first equals sign separates name and value, so
  // `other` gives `a=b`. An empty value gives null, like a cookie that doesn't exist.
  expect(['other', 'id', 'd', 'empty'].map(getCookieValue)).toEqual(['a=b', '7', null, null])
})
