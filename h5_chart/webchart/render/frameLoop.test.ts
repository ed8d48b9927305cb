import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { kLineRenderers } from '../objects/kinds'
import { engine, parentBoxInfoMap } from '../state/engine'
import type { _PanelParam } from '../state/records'
import { clearCharts, makeBars } from '../testing/fixtures'
import { addPaintedPanel } from '../testing/paintedPanel'
import { webChart_KLineType } from '../vocabulary/enumerations'
import { page } from '../vocabulary/page'

// The loop starts when its module loads; here every frame is asked for by hand.
const nextFrame = vi.hoisted(() => vi.spyOn(window, 'requestAnimationFrame').mockReturnValue(0))
const { drawAnimation, webChart_refresh_now } = await import('./frameLoop')

const painted: string[] = []
kLineRenderers.register([webChart_KLineType.CANDLESTICKS], {
  draw: (_ctx, panel) => painted.push(panel.name),
  isMouseIn: () => false,
})

function addBox(panel: _PanelParam, zIndex: number): void {
  parentBoxInfoMap[panel.name] = { el: document.createElement('div'), zIndex, panelName: panel.name, noDataType: 0 }
}

let now = 1_000_000
const frameAfter = (ms: number) => {
  now += ms
  drawAnimation(now)
}

beforeEach(() => {
  for (const [name, zIndex] of [
    ['back', 1],
    ['front', 2],
  ] as const)
    addBox(addPaintedPanel(name, makeBars(50)), zIndex)
  frameAfter(1000)
  painted.length = 0
})
afterEach(() => {
  clearCharts()
  Object.assign(engine, { need_refresh: false, is_mouse_draging: false, _curEditDrawObj: null })
  page.webchartEmojiGifRender = undefined
})

test('draws the chart in front on request, at most every 25 ms', () => {
  engine.need_refresh = true
  frameAfter(25)
  expect(painted).toEqual(['front'])
  engine.need_refresh = true
  frameAfter(10)
  expect(painted).toEqual(['front'])
  frameAfter(15)
  expect(painted).toEqual(['front', 'front'])
  frameAfter(25)
  expect(painted).toHaveLength(2)
  webChart_refresh_now()
  expect(painted.slice(2)).toEqual(['back', 'front'])
})

test('follows a drag of the chart, but not that of a drawing', () => {
  engine.is_mouse_draging = true
  frameAfter(25)
  frameAfter(25)
  expect(painted).toHaveLength(2)
  engine._curEditDrawObj = { type: 9 } as typeof engine._curEditDrawObj
  frameAfter(25)
  expect(painted).toHaveLength(2)
})

test('a redraw that fails is reported and stops neither the loop nor the stickers', () => {
  const stickers = vi.fn()
  page.webchartEmojiGifRender = stickers
  parentBoxInfoMap.broken = { el: document.createElement('div'), zIndex: 3, panelName: 'front', noDataType: 0 }
  const broken = vi.spyOn(painted, 'push').mockImplementation(() => {
    throw new Error('broken painter')
  })
  engine.need_refresh = true
  nextFrame.mockClear()
  expect(() => frameAfter(25)).toThrow('broken painter')
  expect(nextFrame).toHaveBeenCalledWith(drawAnimation)
  expect(stickers).toHaveBeenCalledOnce()
  broken.mockRestore()
  frameAfter(25)
  expect(painted).toEqual([])
  expect(stickers).toHaveBeenCalledTimes(2)
})
