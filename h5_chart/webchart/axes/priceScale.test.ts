/*
 * Fits the price scale of a panel and checks what it then stores and converts. Apart from the test
 * with real bars, the tests that fit a scale pass a value range directly, which replaces the scan
 * of the visible bars. A fit has to come before any conversion, because `getYaxisValue` and
 * `getValueByY` read the lowest grid row that the fit has placed on the panel. Later calls on the
 * same panel then show when the scale is fitted again and when it is kept. The panels reuse the
 * name `p`, so the charts are cleared after each test.
 */
import { afterEach, expect, test } from 'vitest'
import { emptyRange, includeInRange } from '../bars/valueRange'
import type { _PanelParam } from '../state/records'
import { addPanel, clearCharts, makeBars } from '../testing/fixtures'
import { webChart_KLineType, webChartPanelType } from '../vocabulary/enumerations'
import {
  _reCalcCurDisplayParam,
  _reCalcCurDisplayParam_origin,
  _webchart_get_yaxis_blankspace,
  decimalsOf,
  getValueByY,
  getYaxisValue,
} from './priceScale'

afterEach(clearCharts)

const timeAxisHeight = 24
/** Adds a panel whose plot area is 280 px high: 8 grid cells of 35 px. */
const panelOf280 = (data: Partial<_PanelParam> = {}) => addPanel('p', [], { height: 280 + timeAxisHeight, ...data })

// Up to 560 px, a main panel gets a share of the full margins, rounded down: 276 / 560 * 170 is
// 83.8, which gives 83. At 76 px, the share would be 23, so the minimum of 32 applies. The
// footprint display adds 100 px, but only at the bottom.
test.each([
  { height: 280, data: {}, top: 85, bottom: 60 },
  { height: 276, data: {}, top: 83, bottom: 59 },
  { height: 76, data: {}, top: 32, bottom: 32 },
  { height: 700, data: {}, top: 170, bottom: 120 },
  { height: 700, data: { k_line_type: webChart_KLineType.VOLUMEFOOT }, top: 170, bottom: 220 },
  { height: 150, data: { panel_type: webChartPanelType.w_child }, top: 10, bottom: 10 },
  { height: 200, data: { panel_type: webChartPanelType.w_child }, top: 20, bottom: 20 },
])(
  'a plot area of $height px has $top px of free space above the prices and $bottom px below them',
  ({ height, data, top, bottom }) => {
    const panel = addPanel('p', [], { height: height + timeAxisHeight, ...data })
    expect(_webchart_get_yaxis_blankspace(panel)).toEqual({ topSpace: top, bottomSpace: bottom })
  },
)

// The values arrive in descending order, so both limits must come from them. A finite starting
// minimum of 1e12, for example, would stay in the range.
test('a range includes only its values, even if they are in trillions', () => {
  const range = emptyRange()
  for (const value of [7e12, 5e12]) includeInRange(range, value)
  expect(range).toEqual({ max: 7e12, min: 5e12 })
})

test('a price scale that was fitted to a range converts prices to y positions and back', () => {
  const panel = panelOf280()
  // Eight cells give a step of 1.25. The margins of 85 and 60 px add 85 / 35 * 1.25 = 3.036 at the
  // top and 2.143 at the bottom. The 15.179 between the new limits, divided by 8, is the final
  // price step.
  _reCalcCurDisplayParam(panel, { max: 110, min: 100 })
  expect(panel.y_axis).toMatchObject({ idx0_value: 113.036, idxBottom_value: 97.857 })
  expect(panel.vItemFixed).toBeCloseTo(1.8973214286, 9)
  expect(getYaxisValue(105, panel)).toBeCloseTo(148.23, 2)
  expect(getYaxisValue('105', panel)).toBe(getYaxisValue(105, panel))
  expect(getValueByY(140, panel)).toBe('105.45')
  expect(getValueByY(0, panel), 'the top edge has a price, too').toBe('113.04')
  expect(getValueByY(undefined, panel)).toBeNaN()
})

test.each([
  { shows: 'a range whose step has more decimals than the prices', max: 100.1, min: 100, top: 100.209, bottom: 99.966 },
  { shows: 'a range of a single price', max: 100, min: 100, top: 100.094, bottom: 99.973 },
  { shows: 'volumes', max: 900, min: 500, isVolumes: true, top: 1173.214, bottom: -192.857 },
  {
    shows: 'a range that the user has zoomed to twice its size',
    max: 110,
    min: 100,
    ratio: 2,
    top: 121.071,
    bottom: 90.714,
  },
])('the price scale adapts to the values in the panel: $shows', ({ max, min, isVolumes, ratio = 1, top, bottom }) => {
  const panel = panelOf280({ _y_scale_ratio: ratio })
  _reCalcCurDisplayParam(panel, { max, min }, isVolumes)
  expect(panel.y_axis).toMatchObject({ idx0_value: top, idxBottom_value: bottom })
})

test.each([
  [1.25, 2],
  [12, 0],
  [1e-7, 7],
  [1.5e-7, 8],
  [1e21, 0],
  [0.1 + 0.2, 17],
])('the number %d has %d decimals', (value, decimals) => {
  expect(decimalsOf(value)).toBe(decimals)
})

// The first fit sets `calc_value_finish`, and with `fixed` off nothing resets it. The second call
// therefore records the new highest and lowest price, but keeps the scale. Scrolling by 50 px is
// one whole cell of 35 px, which raises the bottom price by one step, and 15 px, which move the
// row from 280 to 295.
test('a price scale that the user has dragged follows vertical scrolling, but not new values', () => {
  const panel = panelOf280()
  _reCalcCurDisplayParam(panel, { max: 110, min: 100 })
  panel.y_axis.fixed = false
  panel.yOffset = 50
  _reCalcCurDisplayParam(panel, { max: 10, min: 5 })
  expect(panel).toMatchObject({ _yMaxPrice: 10, _yMinPrice: 5, _yCurBottomPixel: 295 })
  expect(panel._yCurBottomValue).toBeCloseTo(97.857 + panel.vItemFixed, 9)
  expect(getYaxisValue(105, panel)).toBeCloseTo(148.23 + 50, 2)
})

test('a price scale that the user has dragged keeps its highest and lowest price when the panel height changes, even after a height of 0', () => {
  const panel = panelOf280()
  _reCalcCurDisplayParam(panel, { max: 110, min: 100 })
  panel.y_axis.fixed = false
  Object.assign(panel, { yOffset: 50, yOffset_prev: 50 })
  _reCalcCurDisplayParam(panel, { max: 10, min: 5 })
  const [top, bottom] = [getValueByY(0, panel), getValueByY(280, panel)]
  // Each change multiplies `yOffset` and divides the price step by the height ratio: 700 px turn
  // 50 into 125. A height of 0 must be skipped, as the step would become infinite. The next ratio
  // is then 91 / 700, and back at 280 px the offset is 50 again.
  for (const height of [700, 0, 91, 280]) {
    panel.height = height + timeAxisHeight
    _reCalcCurDisplayParam(panel, { max: 10, min: 5 })
    if (height > 0) expect([getValueByY(0, panel), getValueByY(height, panel)]).toEqual([top, bottom])
  }
  expect(panel).toMatchObject({ yOffset: expect.closeTo(50, 9), yOffset_prev: expect.closeTo(50, 9) })
})

test('a panel without values to show keeps its price scale, even if that was never fitted to values', () => {
  const panel = panelOf280()
  _reCalcCurDisplayParam(panel, emptyRange())
  expect(Number(getValueByY(0, panel))).toBe(150)
  _reCalcCurDisplayParam(panel, { max: 110, min: 100 })
  // `fixed` asks for a new fit here, but an empty range has nothing to fit to, so the scale from
  // 100 to 110 stays.
  _reCalcCurDisplayParam(panel, emptyRange())
  expect(getValueByY(140, panel)).toBe('105.45')
})

test('the price scale adapts to the visible bars, including their bid and ask prices in the Tick period', () => {
  const bars = makeBars(200)
  bars[150].h = 1000
  bars[3].sell = 500
  const panel = addPanel('p', bars, { xOffset: 0 })
  _reCalcCurDisplayParam(panel)
  expect(panel._yMaxPrice).toBe(Math.max(...bars.slice(0, 48).map((bar) => bar.h)))
  // Moves bar 120 to the right edge of the plot, so that bar 150 comes into view. The ask of 500
  // in bar 3 has no effect until the period is Tick.
  panel.xOffset = 120 * panel.wItem
  _reCalcCurDisplayParam(panel)
  expect(panel._yMaxPrice).toBe(1000)
  Object.assign(panel, { xOffset: 0, period: 'Tick' })
  _reCalcCurDisplayParam(panel)
  expect(panel._yMaxPrice).toBe(500)
})

test('a price scale whose grid begins at the top edge leaves a tenth of the price range free above and below', () => {
  const panel = panelOf280({ height: 300 + timeAxisHeight })
  // 300 px hold eight whole cells. The margin of 1 widens the range to 99 to 111, and 12 / 8 gives
  // the step of 1.5.
  _reCalcCurDisplayParam_origin(panel, { max: 110, min: 100 })
  expect(panel).toMatchObject({ vItemFixed: 1.5, _yCurTopPixel: 8, _yCurTopValue: 111 })
})
