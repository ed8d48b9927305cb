import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { engine } from '../state/engine'
import type { _PanelParam } from '../state/records'
import { services } from '../state/services'
import { clearCharts, makeBars } from '../testing/fixtures'
import { addPaintedPanel } from '../testing/paintedPanel'
import { webChart_RedrawPanel } from './panelRedraw'
import { formatFinishTime } from './priceLines'

const now = Date.UTC(2024, 0, 10, 12, 30)
let panel: _PanelParam

/** What waits for the next frame: the countdown's loop goes on from test to test. */
const frames: FrameRequestCallback[] = []
function showFrame(time: number): void {
  for (const step of frames.splice(0)) step(time)
}

beforeAll(() => {
  vi.spyOn(window, 'requestAnimationFrame').mockImplementation((step) => frames.push(step))
})
beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'], now })
  panel = addPaintedPanel('main', makeBars(100))
  panel.x_stand_array = [{ s: now, e: now + 59_999 }]
  panel._newPrice_obj = { c: 101.25, buy: 101.5, sell: 101.75 }
})
afterEach(() => {
  vi.useRealTimers()
  clearCharts()
  engine.webChart_ReplayMode = 0
  engine.clockLag = 0
  engine.hasOldPrice = false
})

test.each([
  [59_999, '00:59'],
  [3_600_000, '01:00:00'],
  [90_061_000, '1d 1h'],
  [1000, '00:01'],
  [999, null],
])('with %s ms left the countdown reads %s', (left, text) => {
  panel.x_stand_array = [{ s: now, e: now + left }]
  expect(formatFinishTime(panel)).toBe(text)
  vi.setSystemTime(now - 150_000)
  engine.clockLag = 150_000
  expect(formatFinishTime(panel), 'on a phone whose clock is behind').toBe(text)
})

/** Tag texts, without the labels of the grid rows. */
function tags(): string[] {
  const write = vi.spyOn(panel.offscreenCanvas.getContext('2d')!, 'fillText')
  webChart_RedrawPanel(panel)
  const known = ['101.25', '101.50', '101.75', '00:59']
  const texts = write.mock.calls.map(([text]) => text).filter((text) => known.includes(text))
  write.mockRestore()
  return texts
}

test('each price has its own switch, and the last one a countdown below it', () => {
  webChart_RedrawPanel(panel)
  expect(tags()).toEqual(['101.25', '00:59'])
  Object.assign(panel, { buyPriceLine_visibility: true, sellPriceLine_visibility: true, newPrice_visibility: false })
  expect(tags()).toEqual(['101.50', '101.75', '00:59'])
  panel._newPrice_obj = { c: 101.25, buy: 0, sell: 101.75 }
  engine.webChart_ReplayMode = 1
  expect(tags()).toEqual(['101.75'])
})

test('prices that are no longer live lose their colour, lines and tags', () => {
  const colours = () => {
    webChart_RedrawPanel(panel)
    const ctx = panel.offscreenCanvas.getContext('2d')!
    const { data } = ctx.getImageData(0, 0, ctx.canvas.width, ctx.canvas.height)
    const seen = new Set(new Uint32Array(data.buffer))
    // Blue, red and amber, as a canvas keeps them.
    return [0xffca6600, 0xff5538eb, 0xff23a6f5].map((colour) => seen.has(colour))
  }
  Object.assign(panel, { buyPriceLine_visibility: true, sellPriceLine_visibility: true })
  expect(colours()).toEqual([true, true, true])
  engine.hasOldPrice = true
  expect(colours()).toEqual([false, false, false])
})

test('a price below the plot has neither line nor tag', () => {
  webChart_RedrawPanel(panel)
  panel._newPrice_obj = { c: 0.01 }
  expect(tags()).toEqual([])
})

test('the countdown redraws its chart once a second, until it has run out', () => {
  const { refreshNow } = services
  const refresh = vi.fn((chart?: _PanelParam) => webChart_RedrawPanel(chart))
  services.refreshNow = refresh
  webChart_RedrawPanel(panel)
  for (const time of [1000, 1016, 1983, 2000, 2999, 3001]) showFrame(time)
  expect(refresh.mock.calls).toEqual([[panel], [panel], [panel]])
  vi.setSystemTime(now + 60_000)
  webChart_RedrawPanel(panel)
  showFrame(4000)
  expect(refresh).toHaveBeenCalledTimes(3)
  expect(frames).toEqual([])
  services.refreshNow = refreshNow
})
