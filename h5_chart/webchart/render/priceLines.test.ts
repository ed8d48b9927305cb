/*
 * Repaints a panel and checks its price lines, axis tags and bar countdown by the texts or pixels
 * that reach its canvas. Each test starts with a single time slot that ends 59,999 ms after a
 * frozen clock, so the countdown stays at "00:59" until a test changes the slot or the clock.
 * Replay mode, clock lag and staleness are fields of the shared `engine`, so they are reset after
 * each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { engine } from '../state/engine'
import type { _PanelParam } from '../state/records'
import { webChart_FrameParam } from '../state/themes'
import { clearCharts, makeBars } from '../testing/fixtures'
import { addPaintedPanel } from '../testing/paintedPanel'
import { webChart_RedrawPanel } from './panelRedraw'
import { drawNewPriceList, formatFinishTime } from './priceLines'

const now = Date.UTC(2024, 0, 10, 12, 30)
let panel: _PanelParam

beforeEach(() => {
  // Freezes only `Date`. Timers stay real here; the countdown test fakes them as well, to step
  // through time.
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
  engine.isPriceStale = false
})

// 90,061,000 ms is a day, an hour, a minute and a second, but from one day up only days and hours
// are shown. 999 ms is less than a second, which gives null.
test.each([
  [59_999, '00:59'],
  [3_600_000, '01:00:00'],
  [90_061_000, '1d 1h'],
  [1000, '00:01'],
  [999, null],
])('with %s ms remaining, the countdown shows %s', (remaining, text) => {
  panel.x_stand_array = [{ s: now, e: now + remaining }]
  expect(formatFinishTime(panel)).toBe(text)
  vi.setSystemTime(now - 150_000)
  // The lag is subtracted from the remaining time, which cancels the 150 s by which the clock was
  // set back.
  engine.clockLag = 150_000
  expect(formatFinishTime(panel), 'on a phone whose clock is behind').toBe(text)
})

/** Redraws the panel, and returns the texts of its price tags. Labels of the grid are left out. */
function paintedTags(): string[] {
  const fillText = vi.spyOn(panel.offscreenCanvas.getContext('2d')!, 'fillText')
  webChart_RedrawPanel(panel)
  const tagTexts = ['101.25', '101.50', '101.75', '00:59']
  const texts = fillText.mock.calls.map(([text]) => text).filter((text) => tagTexts.includes(text))
  fillText.mockRestore()
  return texts
}

test('each price line can be switched on or off, and the countdown is hidden during a replay', () => {
  webChart_RedrawPanel(panel)
  expect(paintedTags()).toEqual(['101.25', '00:59'])
  Object.assign(panel, { buyPriceLine_visibility: true, sellPriceLine_visibility: true, newPrice_visibility: false })
  expect(paintedTags()).toEqual(['101.50', '101.75', '00:59'])
  // A price of 0 counts as missing, so the bid loses its tag. The last price is still switched
  // off, and without a countdown its tag has nothing to show.
  panel._newPrice_obj = { c: 101.25, buy: 0, sell: 101.75 }
  engine.webChart_ReplayMode = 1
  expect(paintedTags()).toEqual(['101.75'])
})

test('the lines and tags of stale prices lose their colours', () => {
  const colours = () => {
    webChart_RedrawPanel(panel)
    const ctx = panel.offscreenCanvas.getContext('2d')!
    const { data } = ctx.getImageData(0, 0, ctx.canvas.width, ctx.canvas.height)
    const paintedColours = new Set(new Uint32Array(data.buffer))
    // Blue, red and amber as 32-bit pixels of a canvas.
    return [0xffca6600, 0xff5538eb, 0xff23a6f5].map((colour) => paintedColours.has(colour))
  }
  Object.assign(panel, { buyPriceLine_visibility: true, sellPriceLine_visibility: true })
  expect(colours()).toEqual([true, true, true])
  engine.isPriceStale = true
  expect(colours()).toEqual([false, false, false])
})

test('a host can paint the price lines of a chart that was saved without their styles', () => {
  webChart_RedrawPanel(panel)
  Object.assign(panel, { _closePrice_line: undefined })
  drawNewPriceList(panel.offscreenCanvas.getContext('2d')!, panel)
  expect(panel._closePrice_line).toEqual(webChart_FrameParam.closePrice_line)
})

test('a price below the plot area has neither a line nor a tag', () => {
  webChart_RedrawPanel(panel)
  panel._newPrice_obj = { c: 0.01 }
  // The countdown is missing too, because it belongs to the tag of the last price.
  expect(paintedTags()).toEqual([])
})

test('the countdown requests a redraw each time that it changes, until the bar ends', () => {
  vi.useFakeTimers({ now })
  const countRequests = (duration: number, redraw = () => webChart_RedrawPanel(panel)) => {
    let requestCount = 0
    for (let ms = 0; ms < duration; ms += 100) {
      vi.advanceTimersByTime(100)
      if (!engine.need_refresh) continue
      requestCount += 1
      engine.need_refresh = false
      redraw()
    }
    return requestCount
  }
  panel.x_stand_array = [{ s: now, e: now + 10_500 }]
  webChart_RedrawPanel(panel)
  engine.need_refresh = false
  // With 10.5 s left, "00:10" is painted. The text then changes just after 0.5, 1.5 and 2.5 s.
  expect(countRequests(3000)).toBe(3)
  const failToRedraw = () => {}
  expect(countRequests(2000, failToRedraw)).toBe(2)
  // 5.5 s are left. Four requests count down from "00:04" to "00:01", and the fifth removes the
  // countdown when less than a second remains.
  expect(countRequests(60_000)).toBe(5)

  panel.x_stand_array = [{ s: now, e: Date.now() + 30 * 3_600_000 }]
  webChart_RedrawPanel(panel)
  expect(countRequests(60_000), 'with "1d 6h", then "1d 5h"').toBe(1)
})
