/*
 * Checks when the frame loop redraws charts and when it requests another frame. The mocked
 * animation frames never fire, so the tests call `drawAnimation` with timestamps from their own
 * clock. A renderer that records panel names shows which charts were redrawn, and in what order.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { kLineRenderers } from '../objects/kinds'
import { engine, parentBoxInfoMap } from '../state/engine'
import type { _PanelParam } from '../state/records'
import { clearCharts, makeBars } from '../testing/fixtures'
import { addPaintedPanel } from '../testing/paintedPanel'
import { webChart_KLineType } from '../vocabulary/enumerations'

// With this mock, the tests run each frame themselves.
const requestFrame = vi.hoisted(() => vi.spyOn(window, 'requestAnimationFrame').mockReturnValue(0))
/**
 * Loading the module already requests a frame, so the mock has to be in place before this import.
 */
const { drawAnimation, webChart_refresh_now } = await import('./frameLoop')

const paintedPanels: string[] = []
kLineRenderers.register([webChart_KLineType.CANDLESTICKS], {
  draw: (_ctx, panel) => paintedPanels.push(panel.name),
  isMouseIn: () => false,
})

function addBox(panel: _PanelParam, zIndex: number): void {
  parentBoxInfoMap[panel.name] = { el: document.createElement('div'), zIndex, panelName: panel.name, noDataType: 0 }
}

/**
 * Isn't reset between tests, because the loop also keeps its last timestamp.
 */
let frameTime = 1_000_000
const runFrameAfter = (ms: number) => {
  frameTime += ms
  drawAnimation(frameTime)
}

beforeEach(() => {
  for (const [name, zIndex] of [
    ['back', 1],
    ['front', 2],
  ] as const)
    addBox(addPaintedPanel(name, makeBars(50)), zIndex)
  // Ends a frame request that is still pending from loading or an earlier test, and restarts the
  // 25 ms interval at the current `frameTime`.
  runFrameAfter(1000)
  paintedPanels.length = 0
})
afterEach(() => {
  clearCharts()
  Object.assign(engine, { need_refresh: false, is_mouse_draging: false, _curEditDrawObj: null })
})

test('the frame loop redraws only the current chart, and at most every 25 ms', () => {
  engine.need_refresh = true
  runFrameAfter(25)
  expect(paintedPanels).toEqual(['front'])
  engine.need_refresh = true
  // Only 10 ms after the last redraw, so the request stays pending. The next frame, after 10 + 15
  // = 25 ms, is just late enough.
  runFrameAfter(10)
  expect(paintedPanels).toEqual(['front'])
  runFrameAfter(15)
  expect(paintedPanels).toEqual(['front', 'front'])
  runFrameAfter(25)
  expect(paintedPanels).toHaveLength(2)
  webChart_refresh_now()
  expect(paintedPanels.slice(2)).toEqual(['back', 'front'])
})

test('the frame loop redraws continuously while the chart is scrolled, but not while a drawing is dragged', () => {
  engine.is_mouse_draging = true
  runFrameAfter(25)
  runFrameAfter(25)
  expect(paintedPanels).toHaveLength(2)
  // While a drawing is edited, a drag doesn't count as scrolling, so without `need_refresh`
  // nothing is redrawn.
  engine._curEditDrawObj = { type: 9 } as typeof engine._curEditDrawObj
  runFrameAfter(25)
  expect(paintedPanels).toHaveLength(2)
})

test('the frame loop requests frames only until the chart is painted, and the finger pauses', () => {
  requestFrame.mockClear()
  engine.need_refresh = true
  engine.need_refresh = true
  expect(requestFrame).toHaveBeenCalledTimes(1)
  runFrameAfter(25)
  expect(requestFrame).toHaveBeenCalledTimes(1)

  engine.need_refresh = true
  // Setting the flag made the second request. This early frame leaves the flag set, and so makes
  // the third.
  runFrameAfter(10)
  expect(requestFrame, 'after a frame that came too early for a redraw').toHaveBeenCalledTimes(3)
  engine.is_mouse_draging = true
  runFrameAfter(15)
  expect(requestFrame).toHaveBeenCalledTimes(4)
  engine.is_mouse_draging = false
  runFrameAfter(25)
  expect(requestFrame).toHaveBeenCalledTimes(4)
})

test('an error during a redraw is reported, and doesn’t stop later ones', () => {
  parentBoxInfoMap.broken = { el: document.createElement('div'), zIndex: 3, panelName: 'front', noDataType: 0 }
  const failingPaint = vi.spyOn(paintedPanels, 'push').mockImplementation(() => {
    throw new Error('broken painter')
  })
  engine.need_refresh = true
  expect(() => runFrameAfter(25)).toThrow('broken painter')
  failingPaint.mockRestore()
  requestFrame.mockClear()
  // The failed redraw had already cleared the flag and the pending request, so setting the flag
  // must request a new frame.
  engine.need_refresh = true
  expect(requestFrame).toHaveBeenCalledWith(drawAnimation)
  runFrameAfter(25)
  expect(paintedPanels).toEqual(['front'])
})
