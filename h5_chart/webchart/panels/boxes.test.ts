/*
 * Checks how `webChart_CreatePanelParam` sets up a panel, its box and its canvas, and how the
 * buttons in the box behave. The tests need a real page, because they read computed styles and
 * canvas sizes and send touches and clicks. The page is started once, and each test creates its
 * own panels in it. `inBox` then finds elements by the name of the main panel.
 */
import { afterEach, beforeAll, expect, test, vi } from 'vitest'
import { engine, parentBoxInfoMap, webChartPanelArray } from '../state/engine'
import { webChart_registerMsgHandler } from '../state/messages'
import { startChartPage } from '../testing/chartPage'
import { clearCharts } from '../testing/fixtures'
import { fullScreenMode, webChart_msgType as msg, webChartPanelType } from '../vocabulary/enumerations'
import { webChart_CreatePanelParam } from './boxes'

let container: HTMLElement
beforeAll(() => {
  container = startChartPage()
})
// The full-screen mode is a field of the shared `engine`, so it's reset here for the next test.
afterEach(() => {
  clearCharts()
  engine._chartFullScreen = fullScreenMode.NONE
})

const inBox = (name: string, selector: string) => parentBoxInfoMap[name].el.querySelector<HTMLElement>(selector)!

test('a new panel has the given fields, and default values for all others', () => {
  const panel = webChart_CreatePanelParam('A', { period: 'M5', cur_utc: 3 })
  expect(panel).toMatchObject({ rateLevel: 20, wItem: 7.4, wItemRect: 5, xOffset: -40, period: 'M5', cur_utc: 3 })
  expect(panel).toMatchObject({ width: 390, height: 300, panel_type: webChartPanelType.main })
  // The canvas is measured in device pixels: with a pixel ratio of 2, a width of 390 gives 780.
  expect(panel.offscreenCanvas.width).toBe(Math.round(390 * devicePixelRatio))
})

test('the display canvas has the size of the chart again after the chart was hidden', async () => {
  webChart_CreatePanelParam('A')
  const { style } = container.parentElement!
  const width = () => engine._displayCanvas?.width
  for (const [display, expectedWidth] of [
    ['', Math.round(390 * devicePixelRatio)],
    ['none', 0],
    ['', Math.round(390 * devicePixelRatio)],
  ] as const) {
    style.display = display
    // Polls, because the canvas may get its new size only some time after the style has changed.
    // The last round also leaves the container visible for later tests.
    await expect.poll(width).toBe(expectedWidth)
  }
})

test('a new panel has the bar widths of its zoom level, and an automatic price scale, whatever was saved', () => {
  const saved = webChart_CreatePanelParam('A')
  saved.y_axis.fixed = false
  // `wItem` contradicts `rateLevel` on purpose: the zoom level must win, so 12.8 is expected and
  // not 3.
  const data = { rateLevel: 35, wItem: 3, yOffset: 30, y_axis: saved.y_axis, _load_one_line_time_s: 5 }
  const panel = webChart_CreatePanelParam('B', data)
  expect(panel).toMatchObject({ wItem: 12.8, wItemRect: 9, yOffset: 0, y_axis: { fixed: true } })
  expect(panel._load_one_line_time_s).toBeUndefined()
  expect(saved.y_axis.fixed).toBe(false)
  // Of these fields, `data` contains only `y_axis`. For the others, this checks that two panels
  // don't share the objects of their default values.
  for (const field of ['child', 'zoomInList', 'kLineEvent', 'x_axis', 'y_axis', '_themeOption'] as const)
    expect(panel[field]).not.toBe(saved[field])
})

test('a new main panel gets a box in front of the others, and a sub-panel is added to the box of its main panel', () => {
  webChart_CreatePanelParam('A')
  webChart_CreatePanelParam('B')
  const sub = webChart_CreatePanelParam('A_1', { panel_type: webChartPanelType.w_child, belong: 'A' })
  const boxes = [...container.querySelectorAll('.web-chart-box')]
  expect(boxes.map((box) => [box.getAttribute('data-name'), box.classList.contains('active')])).toEqual([
    ['A', false],
    ['B', true],
  ])
  expect([parentBoxInfoMap.A.zIndex, parentBoxInfoMap.B.zIndex]).toEqual([1, 2])
  expect(inBox('A', '.web-chart-canvas-item-wrap[data-key="A_1"]')).toBe(sub.canvasWrap)
  // Creating a sub-panel puts its canvas into the box, but doesn't enter it in this list.
  expect(webChartPanelArray[0].child).toEqual([])
})

test.each([
  [fullScreenMode.VERTICAL, fullScreenMode.HORIZONTAL],
  [fullScreenMode.HORIZONTAL, fullScreenMode.VERTICAL],
  [fullScreenMode.NONE, fullScreenMode.NONE],
])(
  'the full-screen button in mode %i asks the page for mode %i, and the chart receives no touch',
  (mode, expectedMode) => {
    webChart_CreatePanelParam('A')
    const onMessage = vi.fn()
    const onTouch = vi.fn()
    webChart_registerMsgHandler('test', onMessage)
    container.addEventListener('touchstart', onTouch, { once: true })
    // The button reads the mode when it's clicked, so the mode can be set after the panel was
    // created.
    engine._chartFullScreen = mode
    // Without `bubbles`, the touch would never reach the container, and the check below would
    // prove nothing.
    inBox('A', '.toggle-full').dispatchEvent(new TouchEvent('touchstart', { bubbles: true }))
    inBox('A', '.toggle-full').click()
    expect(onMessage).toHaveBeenCalledWith(msg.TOGGLE_FULL_SCREEN, expectedMode)
    expect(onTouch).not.toHaveBeenCalled()
    webChart_registerMsgHandler('test')
  },
)

test('the button on the price axis makes a manually set scale automatic again', () => {
  const panel = webChart_CreatePanelParam('A')
  Object.assign(panel, { yOffset: 20, yOffset_prev: 20, _y_scale_ratio: 3 })
  panel.y_axis.fixed = false
  const button = inBox('A', '.reset')
  expect(getComputedStyle(button).display).toBe('none')
  // Shows the button by hand, so that the last check can pass only if the click hides it again.
  button.style.display = 'flex'
  button.click()
  expect(panel).toMatchObject({ yOffset: 0, yOffset_prev: 0, _y_scale_ratio: 1, y_axis: { fixed: true } })
  expect(getComputedStyle(button).display).toBe('none')
})
