import { afterEach, beforeAll, beforeEach, test, vi } from 'vitest'
import type { _PanelParam } from '../state/records'
import { clearCharts, makeBars } from '../testing/fixtures'
import { addPaintedPanel } from '../testing/paintedPanel'
import { comparePicture } from '../testing/picture'
import '../kline/candlesticks'
import '../kline/tickLine'
import { webChart_refresh_now } from './frameLoop'

const newest = Date.UTC(2024, 0, 10, 12)

beforeAll(() => document.fonts.ready)
beforeEach(() => {
  vi.stubGlobal('devicePixelRatio', 3)
  vi.useFakeTimers({ toFake: ['Date'], now: newest + 1_234_000 })
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
  clearCharts()
})

const lines = { buyPriceLine_visibility: true, sellPriceLine_visibility: true }

test.each([
  ['candles with their axes', 'candles', {}, {}],
  ['price lines with the countdown', 'priceLines', lines, { c: 103, buy: 98.5, sell: 110.25 }],
  ['a tick chart', 'tickLine', { period: 'Tick' }, {}],
])('%s', async (_case, picture, data, prices) => {
  const bars = makeBars(300, newest).map((bar) => ({ ...bar, buy: bar.c - 1, sell: bar.c + 1 }))
  const panel: _PanelParam = addPaintedPanel('main', bars, { cur_utc: 0, height: 260, ...data })
  Object.assign(panel._newPrice_obj, prices)
  // The first redraw may find that the axis is too narrow for its labels.
  webChart_refresh_now(panel)
  webChart_refresh_now(panel)
  await comparePicture(panel.offscreenCanvas, picture)
})
