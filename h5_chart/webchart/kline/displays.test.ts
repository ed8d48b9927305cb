/*
 * Paints small charts in the different bar displays and checks single pixels of the panel's
 * offscreen canvas, then checks which points count as a touch on the bars. `chart` builds and
 * paints a panel, and `colourAt` turns a bar index, a price and a pixel offset into the name of a
 * colour. The imports without names run the modules that register the displays; without them, a
 * lookup by display type would find no renderer. Charts live in shared engine state, so they must
 * be cleared between tests.
 */
import { afterEach, beforeAll, describe, expect, test } from 'vitest'
import { panelScale } from '../axes/panelScale'
import { colorFrom16toRgba } from '../paint/colours'
import { _drawObjArray } from '../state/engine'
import type { _PanelParam, DrawObj, KLinePoint } from '../state/records'
import { clearCharts, makeBars } from '../testing/fixtures'
import { addPaintedPanel } from '../testing/paintedPanel'
import { webChart_KLineType as Kind } from '../vocabulary/enumerations'
import './area'
import './bars'
import './candlesticks'
import { webchart_kLine_draw_common } from './common'
import './line'
import './tickLine'
import { webChart_refresh_now } from '../render/frameLoop'

beforeAll(() => document.fonts.ready)
afterEach(clearCharts)

const colours = { rise: '#26A69A', fall: '#EF5350', last: '#f5a623', bid: '#0066ca', ask: '#eb3855' }
type Colour = keyof typeof colours | 'none'

/** Creates a chart with wide bars of the given prices, newest first, without a grid or price lines. */
function chart(bars: Partial<KLinePoint>[], data: Partial<_PanelParam> = {}) {
  // Fields that a test leaves out keep the value from `makeBars`, so the ticks below can do
  // without open, high and low.
  const all = makeBars(bars.length).map((bar, i) => ({ ...bar, ...bars[i] }))
  // Bodies reach 10 px to each side of the bar's centre. The offsets 7 and 5 in the tests
  // therefore miss the 1 px wick but still hit a body or dash.
  const widths = { wItem: 40, wItemRect: 20 }
  const hidden = { coodGrid_visibility: false, newPrice_visibility: false, kLine_finish_time_visibility: false }
  const panel = addPaintedPanel('main', all, { xOffset: -20, ...hidden, ...data })
  Object.assign(panel, widths)
  webChart_refresh_now(panel)
  webChart_refresh_now(panel)
  return panel
}

/**
 * Returns the colour of one pixel: horizontally at the centre of a bar, vertically at `price`,
 * then moved by (dx, dy) px.
 */
function colourAt(panel: _PanelParam, index: number, dx: number, price: number, dy = 0): Colour {
  const scale = panelScale(panel)
  // `getImageData` counts in canvas pixels and ignores the context's transform, so panel pixels
  // are scaled here: with a ratio of 2, x = 50 reads column 100.
  const [x, y] = [scale.x(index) + dx, scale.y(price) + dy].map((px) => px * devicePixelRatio)
  const { data } = panel.offscreenCanvas.getContext('2d')!.getImageData(x, y, 1, 1)
  // Half-covered pixels count as painted, because the edges of candles aren't aligned to device pixels.
  if (data[3] < 100) return 'none'
  const names = Object.keys(colours) as (keyof typeof colours)[]
  // Sums the differences of the colour channels. A pixel of (38, 166, 154) is 0 away from `rise`
  // and 201 + 83 + 74 = 358 from `fall`. Some name always wins, so an unlisted colour is reported
  // as its nearest neighbour.
  const distance = (name: keyof typeof colours) =>
    (colorFrom16toRgba(colours[name], 1, true) as number[]).reduce(
      (sum, value, i) => sum + Math.abs(value - data[i]),
      0,
    )
  return names.reduce((best, name) => (distance(name) < distance(best) ? name : best))
}

const rising = { o: 100, c: 108, h: 112, l: 96 }
const falling = { o: 108, c: 100, h: 112, l: 96 }
const flat = { o: 104, c: 104, h: 112, l: 96 }

test('a candle has a body, wicks, and the colour of a rising or falling price', () => {
  const panel = chart([rising, falling, flat])
  expect([colourAt(panel, 0, 7, 104), colourAt(panel, 1, 7, 104)]).toEqual(['rise', 'fall'])
  // The price 110 lies between the close of 108 and the high of 112, where only the wick is
  // painted; 113 is above the wick.
  expect([colourAt(panel, 0, 0, 110), colourAt(panel, 0, 7, 110), colourAt(panel, 0, 0, 113)]).toEqual([
    'rise',
    'none',
    'none',
  ])
  // Open and close are equal after rounding: the body is a line in the colour of falling bars.
  expect([colourAt(panel, 2, 7, 104), colourAt(panel, 2, 7, 104, 3), colourAt(panel, 2, 0, 100)]).toEqual([
    'fall',
    'none',
    'fall',
  ])
})

test('a bar has its open on the left and its close on the right', () => {
  const panel = chart([rising, falling], { k_line_type: Kind.BARCHART })
  const sides = (index: number, price: number) => [-5, 5].map((dx) => colourAt(panel, index, dx, price) !== 'none')
  expect([sides(0, 108), sides(0, 100), sides(1, 108), sides(1, 100)]).toEqual([
    [false, true],
    [true, false],
    [true, false],
    [false, true],
  ])
})

test('candles and bars without space for details are painted as vertical lines, even if all prices are equal', () => {
  for (const k_line_type of [Kind.CANDLESTICKS, Kind.BARCHART]) {
    const equal = { o: 104, c: 104, h: 104, l: 104 }
    const panel = chart([rising, equal], { k_line_type })
    // A width of 1 selects the branches without bodies and dashes. It must follow `chart`, which
    // sets 20.
    panel.wItemRect = 1
    webChart_refresh_now(panel)
    expect([colourAt(panel, 0, 0, 104), colourAt(panel, 0, 2, 104)]).toEqual(['rise', 'none'])
    expect(colourAt(panel, 1, 0, 104, 0.5)).toBe('fall')
    // `afterEach` runs only after the whole loop, and both charts use the panel name `main`.
    clearCharts()
  }
})

test('the fill of the area display fades below its line', () => {
  const panel = chart([rising, rising, rising], { k_line_type: Kind.AREACHART })
  // Reads alpha directly, because the fill's opacity is at most 0.3, about 77 of 255, which
  // `colourAt` would report as `none`.
  const alphaAt = (price: number) => {
    const { x, y } = panelScale(panel)
    const ctx = panel.offscreenCanvas.getContext('2d')!
    return ctx.getImageData(x(1) * devicePixelRatio, y(price) * devicePixelRatio, 1, 1).data[3]
  }
  expect(alphaAt(108)).toBe(255)
  expect(alphaAt(110)).toBe(0)
  expect(alphaAt(106)).toBeGreaterThan(alphaAt(100))
  expect(alphaAt(100)).toBeGreaterThan(0)
})

describe('tick chart', () => {
  // The middle tick has no bid. The pixel at its centre must still show the bid colour at 103, so
  // the line has to connect its neighbours.
  const ticks = [
    { c: 104, buy: 103, sell: 105 },
    { c: 104, buy: 0, sell: 105 },
    { c: 104, buy: 103, sell: 105 },
  ]
  test('a tick chart shows the last price, the bid and the ask instead of candles, and skips missing prices', () => {
    const panel = chart(ticks, { period: 'Tick', k_line_type: Kind.CANDLESTICKS })
    expect([104, 103, 105].map((price) => colourAt(panel, 1, 0, price))).toEqual(['last', 'bid', 'ask'])
    panel.tickBuyPriceLine_visibility = false
    webChart_refresh_now(panel)
    expect(colourAt(panel, 1, 0, 103)).toBe('none')
  })
})

describe('hit tests of bar displays', () => {
  const hits = (panel: _PanelParam, index: number, price: number, dx: number, dy: number) => {
    const series = _drawObjArray.find((obj) => obj.belong === panel.name) as DrawObj
    const { x, y } = panelScale(panel)
    return webchart_kLine_draw_common.isMouseIn(x(index) + dx, y(price) + dy, series, panel)
  }

  // With bars 40 px apart, an offset of 20 lies midway between two points, so the line case tests
  // a segment.
  test.each([
    ['candle', Kind.CANDLESTICKS, 112, [10, 0], [10.1, 0]],
    ['bar', Kind.BARCHART, 96, [-10, 0], [0, 0.1]],
    ['line', Kind.LINECHART, 108, [20, 5], [20, 5.1]],
    ['area', Kind.AREACHART, 108, [4.5, 4.5], [0, -5.1]],
  ])('a touch hits a %s up to its edge', (_name, k_line_type, price, inside, outside) => {
    const panel = chart([rising, rising, rising], { k_line_type })
    expect(hits(panel, 1, price, inside[0], inside[1])).toBe(true)
    expect(hits(panel, 1, price, outside[0], outside[1])).toBe(false)
    expect(_drawObjArray[0].edit_status).toBe('move')
  })

  test('a touch hits a line of a tick chart even if the line is hidden', () => {
    // The price 97 is midway between the bid of 90 and the last price of 104, away from every
    // line.
    const panel = chart([{ c: 104, buy: 90, sell: 120 }], { period: 'Tick', tickBuyPriceLine_visibility: false })
    expect([hits(panel, 0, 90, 0, 0), hits(panel, 0, 97, 0, 0)]).toEqual([true, false])
  })
})
