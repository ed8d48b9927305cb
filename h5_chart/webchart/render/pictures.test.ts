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

function chart(data: Partial<_PanelParam>, prices = {}): _PanelParam {
  const bars = makeBars(300, newest).map((bar) => ({ ...bar, buy: bar.c - 1, sell: bar.c + 1 }))
  const panel = addPaintedPanel('main', bars, { cur_utc: 0, height: 260, ...data })
  Object.assign(panel._newPrice_obj, prices)
  // The first redraw may find that the axis is too narrow for its labels.
  webChart_refresh_now(panel)
  webChart_refresh_now(panel)
  return panel
}

test.each([
  ['candles with their axes', 'candles', {}, {}],
  ['price lines with the countdown', 'priceLines', lines, { c: 103, buy: 98.5, sell: 110.25 }],
  ['a tick chart', 'tickLine', { period: 'Tick' }, {}],
])('%s', async (_case, picture, data, prices) => {
  await comparePicture(chart(data, prices).offscreenCanvas, picture)
})

test('the crosshair with its tips', async () => {
  const panel = chart({})
  const cover = document.createElement('canvas')
  Object.assign(cover.style, { position: 'absolute', width: '390px', height: '260px' })
  document.body.append(cover)
  panel.parentBoxCoverCanvas = cover
  _drawCrossLine(panel, 180, 90)
  // As the page shows it: over the chart.
  const { width, height } = panel.offscreenCanvas
  const both = Object.assign(document.createElement('canvas'), { width, height })
  for (const layer of [panel.offscreenCanvas, cover]) both.getContext('2d')?.drawImage(layer, 0, 0, width, height)
  await comparePicture(both, 'crosshair')
})
