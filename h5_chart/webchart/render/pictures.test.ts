/*
 * Paints charts from generated bars and compares the canvases with stored reference pictures. The
 * clock, the pixel ratio and the fonts are settled before a chart is painted, because each of them
 * can change the pixels. The bar displays are imported only for their side effects.
 */
import { afterEach, beforeAll, beforeEach, test, vi } from 'vitest'
import type { _PanelParam } from '../state/records'
import { clearCharts, makeBars } from '../testing/fixtures'
import { addPaintedPanel } from '../testing/paintedPanel'
import { comparePicture } from '../testing/picture'
import '../kline/candlesticks'
import '../kline/tickLine'
import { _drawCrossLine } from './crosshair'
import { webChart_refresh_now } from './frameLoop'

const newest = Date.UTC(2024, 0, 10, 12)

// Text painted before the fonts have loaded would appear in a fallback font.
beforeAll(() => document.fonts.ready)
beforeEach(() => {
  vi.stubGlobal('devicePixelRatio', 3)
  // The time stands still at 20 minutes and 34 seconds after the newest bar's time, so the
  // countdown is the same in each run. Only `Date` is replaced, so real timers keep working for
  // the asynchronous comparison.
  vi.useFakeTimers({ toFake: ['Date'], now: newest + 1_234_000 })
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
  clearCharts()
})

const lines = { buyPriceLine_visibility: true, sellPriceLine_visibility: true }

function addChart(data: Partial<_PanelParam>, prices = {}): _PanelParam {
  const bars = makeBars(300, newest).map((bar) => ({ ...bar, buy: bar.c - 1, sell: bar.c + 1 }))
  const panel = addPaintedPanel('main', bars, { cur_utc: 0, height: 260, ...data })
  // Must precede the redraws, which paint the price lines from this object.
  Object.assign(panel._newPrice_obj, prices)
  // The first redraw may find that the price axis is too narrow. The second one then paints the
  // chart for the new width.
  webChart_refresh_now(panel)
  webChart_refresh_now(panel)
  return panel
}

test.each([
  ['candles and axes', 'candles', {}, {}],
  ['price lines and a countdown', 'priceLines', lines, { c: 103, buy: 98.5, sell: 110.25 }],
  ['ticks', 'tickLine', { period: 'Tick' }, {}],
])('a chart with %s looks like its reference picture', async (_case, picture, data, prices) => {
  await comparePicture(addChart(data, prices).offscreenCanvas, picture)
})

test('the crosshair looks like its reference picture', async () => {
  const panel = addChart({})
  const cover = document.createElement('canvas')
  Object.assign(cover.style, { position: 'absolute', width: '390px', height: '260px' })
  // An element has a layout size only while it is in the document.
  document.body.append(cover)
  panel.parentBoxCoverCanvas = cover
  _drawCrossLine(panel, 180, 90)
  // Copies the chart and the cover canvas over it into one picture, as the user sees them.
  const { width, height } = panel.offscreenCanvas
  // Has the size of the chart's bitmap, and both layers are scaled to it, so they line up even if
  // their bitmaps differ in size.
  const combined = Object.assign(document.createElement('canvas'), { width, height })
  for (const layer of [panel.offscreenCanvas, cover]) combined.getContext('2d')?.drawImage(layer, 0, 0, width, height)
  await comparePicture(combined, 'crosshair')
})
