import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { kLineRenderers } from '../objects/kinds'
import { engine, parentBoxInfoMap } from '../state/engine'
import type { _PanelParam } from '../state/records'
import { clearCharts, makeBars } from '../testing/fixtures'
import { addPaintedPanel } from '../testing/paintedPanel'
import { webChart_KLineType } from '../vocabulary/enumerations'
import { page } from '../vocabulary/page'

// The frame loop starts when its module loads. This mock stops it, so that the tests run each frame themselves.
const requestFrame = vi.hoisted(() => vi.spyOn(window, 'requestAnimationFrame').mockReturnValue(0))
const { drawAnimation, webChart_refresh_now } = await import('./frameLoop')

const paintedPanels: string[] = []
kLineRenderers.register([webChart_KLineType.CANDLESTICKS], {
  draw: (_ctx, panel) => paintedPanels.push(panel.name),
  isMouseIn: () => false,
})

function addBox(panel: _PanelParam, zIndex: number): void {
  parentBoxInfoMap[panel.name] = { el: document.createElement('div'), zIndex, panelName: panel.name, noDataType: 0 }
}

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
  runFrameAfter(1000)
  paintedPanels.length = 0
})
afterEach(() => {
  clearCharts()
  Object.assign(engine, { need_refresh: false, is_mouse_draging: false, _curEditDrawObj: null })
  page.webchartEmojiGifRender = undefined
})

test('the frame loop redraws only the current chart, and at most every 25 ms', () => {
  engine.need_refresh = true
  runFrameAfter(25)
  expect(paintedPanels).toEqual(['front'])
  engine.need_refresh = true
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
  engine._curEditDrawObj = { type: 9 } as typeof engine._curEditDrawObj
  runFrameAfter(25)
  expect(paintedPanels).toHaveLength(2)
})

test('an error during a redraw is reported, and stops neither the frame loop nor the animated stickers', () => {
  const animateStickers = vi.fn()
  page.webchartEmojiGifRender = animateStickers
  parentBoxInfoMap.broken = { el: document.createElement('div'), zIndex: 3, panelName: 'front', noDataType: 0 }
  const failingPaint = vi.spyOn(paintedPanels, 'push').mockImplementation(() => {
    throw new Error('broken painter')
  })
  engine.need_refresh = true
  requestFrame.mockClear()
  expect(() => runFrameAfter(25)).toThrow('broken painter')
  expect(requestFrame).toHaveBeenCalledWith(drawAnimation)
  expect(animateStickers).toHaveBeenCalledOnce()
  failingPaint.mockRestore()
  runFrameAfter(25)
  expect(paintedPanels).toEqual([])
  expect(animateStickers).toHaveBeenCalledTimes(2)
})
