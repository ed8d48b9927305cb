/*
 * Checks the VWAP indicator from the outside, through its legend texts, history requests, hit test
 * and canvas output. `chartWith` puts the indicator on a painted panel and calculates it once, and
 * its `valuesAt` then reads the numbers back from the legend. The expected averages are computed
 * here from the bars by definition, so they don't depend on the step-by-step calculation of the
 * indicator. Bars are newest first throughout. A test that adds or changes bars afterwards has to
 * run `calc` again before it reads values.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { getYaxisValue } from '../axes/priceScale'
import { getXValueByIdx } from '../axes/viewport'
import { webChart_TryNeedMoreData } from '../objects/historyRequests'
import { createIndicator } from '../panels/addIndicator'
import { webChart_RedrawPanel } from '../render/panelRedraw'
import { _drawObjArray, indexDataMap } from '../state/engine'
import { webChart_registerMsgHandler } from '../state/messages'
import type { KLinePoint } from '../state/records'
import { clearCharts, volatileBars } from '../testing/fixtures'
import { addPaintedPanel } from '../testing/paintedPanel'
import { drawHideType, specialTimezone, webChart_msgType } from '../vocabulary/enumerations'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { index_profiles_vwap } from './profiles_vwap'
import { calculateStandardDeviation } from './shared/averages'

afterEach(() => {
  // The indicators are pushed to a list that is shared by all tests, so each test must leave it
  // empty for the next one.
  clearCharts()
  document.body.replaceChildren()
})

function chartWith(options: object = {}, period = 'H1', bars: KLinePoint[] = volatileBars(100), timezone = 'UTC') {
  const panel = addPaintedPanel('main', bars, { period })
  // The offset `utc` matters for the row with `specialTimezone`: 12:00 UTC is 14:00 there, which
  // makes 15 hourly bars since midnight.
  Object.assign(panel.trading_session, { timezone, utc: 2 })
  const obj = Object.assign(createIndicator(T.INDEX_PROFILES_VWAP), {
    belong: 'main',
    draw_where: 'main',
    y_control: 'main',
  })
  // The options must be set before `calc`, which reads the period from them.
  Object.assign(obj.strandOption, options)
  _drawObjArray.push(obj)
  index_profiles_vwap.calc?.(obj, 0, 390)
  const valuesAt = (index: number) => {
    index_profiles_vwap.calcCurrentMouseItem?.(obj, index, index)
    // The first text is the title. The rest are the average, then the upper and the lower line of
    // each visible band. A missing value becomes NaN.
    return (indexDataMap[obj.name]._top_left_TextArr ?? []).slice(1).map(({ text }) => Number(text))
  }
  return { panel, obj, bars, valuesAt }
}

const typicalPrice = ({ h, l, c }: KLinePoint) => (h + l + c) / 3

/** Returns the volume-weighted average price of some bars, computed by its definition. */
function averageOf(bars: readonly KLinePoint[]): number {
  // A bar without volume counts with a weight of 1.
  const weights = bars.map(({ v }) => v || 1)
  const total = (values: readonly number[]) => values.reduce((sum, value) => sum + value, 0)
  return total(bars.map((bar, i) => typicalPrice(bar) * weights[i])) / total(weights)
}

/** Each row has a time zone, and the number of its bars since midnight. The newest bar starts at 12:00 UTC. */
test.each([
  ['UTC', 13],
  ['America/New_York', 8],
  [specialTimezone, 15],
])(
  'each day in the time zone %s has its own VWAP, and bands at multiples of its standard deviation',
  (timezone, barsToday) => {
    const barsWithGaps = volatileBars(100).map((bar, i) => (i % 5 ? bar : { ...bar, v: 0 }))
    const { valuesAt, bars } = chartWith({}, 'H1', barsWithGaps, timezone)
    const closeTo = (value: number) => expect.closeTo(value, 2)
    // Covers the newest bar, a bar without volume, the first bar of today, and the last and first
    // bars of yesterday.
    for (const index of [0, 5, barsToday - 1, barsToday, barsToday + 23]) {
      const end = index < barsToday ? barsToday : barsToday + 24
      const day = bars.slice(index, end)
      const average = averageOf(day)
      // The deviation is that of the running averages since the start of the day, not that of the
      // prices.
      const deviation = calculateStandardDeviation(day.map((_, i) => averageOf(day.slice(i))))
      const bands = [1, -1, 2, -2, 3, -3].map((multiple) => closeTo(average + multiple * deviation))
      expect(valuesAt(index)).toEqual([closeTo(average), ...bands])
    }
  },
)

test('if the first bars of a visible month are missing, the chart requests them, and shows the VWAP of the month as soon as they are loaded', async () => {
  const onRequest = vi.fn()
  webChart_registerMsgHandler('test', (type) => type === webChart_msgType.HISTORY_DATA && onRequest())
  // The newest bar is from 10 January, the oldest one from December.
  const allBars = volatileBars(300)
  const { panel, obj, bars, valuesAt } = chartWith({ periodMode: 4 }, 'H1', allBars.slice(0, 200))
  // Bars 10 to 20 are loaded, so it is the incomplete month that causes the request.
  Object.assign(panel, { first_element_idx: 10, last_element_idx: 20, num_per_page: 100 })
  // Waits for the request that follows from the setup, so that `requestsHistory` counts only its
  // own.
  await expect.poll(() => onRequest.mock.calls.length).toBeGreaterThan(0)
  const requestsHistory = () => {
    onRequest.mockClear()
    webChart_TryNeedMoreData(panel)
    return onRequest.mock.calls.length > 0
  }
  expect([valuesAt(0)[0], requestsHistory()]).toEqual([Number.NaN, true])
  // A hidden indicator needs no history.
  panel.hide_type = drawHideType.INDEX
  expect(requestsHistory()).toBe(false)
  panel.hide_type = drawHideType.NONE

  bars.push(...allBars.slice(200))
  index_profiles_vwap.calc?.(obj, 0, 390)
  const closeTo = (value: number) => expect.closeTo(value, 2)
  // January has 9 full days and 13 hours so far: 9 * 24 + 13 = 229 bars, with the indexes 0 to
  // 228.
  expect([valuesAt(0)[0], requestsHistory()]).toEqual([closeTo(averageOf(allBars.slice(0, 229))), false])
  // Bar 229 is the last one of December, whose start isn't loaded yet.
  expect(valuesAt(229)[0]).toBeNaN()
  panel.last_element_idx = 229
  expect(requestsHistory()).toBe(true)
  // Marks the oldest bar of the market.
  bars[299].isFirst = true
  index_profiles_vwap.calc?.(obj, 0, 390)
  // With the market's oldest bar loaded, December counts as complete, although it starts in the
  // middle of the month.
  expect([valuesAt(229)[0], requestsHistory()]).toEqual([closeTo(averageOf(allBars.slice(229))), false])
  webChart_registerMsgHandler('test')
})

test('if each bar is a VWAP period of its own, the VWAP is the price of the bar, with bands some percent above and below', () => {
  const { valuesAt, bars } = chartWith({ computedType: 1 }, 'D1')
  const price = typicalPrice(bars[7])
  // The volume cancels out in a period of one bar. The bands are 1, 2 and 3 percent away, so an
  // average of 200 has its first lines at 202 and 198.
  const expected = [1, 1.01, 0.99, 1.02, 0.98, 1.03, 0.97].map((factor) => expect.closeTo(price * factor, 2))
  expect(valuesAt(7)).toEqual(expected)
})

test('hidden bands and lines of the VWAP have no values in the legend, and shifted lines can be hit where they are painted', () => {
  const { panel, obj, valuesAt } = chartWith({ shift: '2' })
  obj.strandOption.externLine[1].show = false
  obj.strandOption.lineList[1].show = false
  webChart_RedrawPanel(panel)
  // Of the seven values, the hidden band takes away two, and the hidden line one more.
  expect(valuesAt(4)).toHaveLength(4)
  const [average, upper] = valuesAt(4)
  const isHit = (slot: number, price: number) =>
    index_profiles_vwap.isMouseIn?.(getXValueByIdx(slot, panel), getYaxisValue(price, panel), obj, panel)
  // The legend goes by the bar, but the lines are painted two slots further to the future, so the
  // values of bar 4 are hit in slot 4 - 2 = 2.
  expect([isHit(2, average), isHit(2, upper), isHit(2, average - 20)]).toEqual([true, true, false])
})

test('the newest VWAP has a tag on the price axis, unless the tag is switched off', () => {
  const { panel, obj, valuesAt } = chartWith()
  const [average] = valuesAt(0)
  const fillText = vi.spyOn(CanvasRenderingContext2D.prototype, 'fillText')
  const isTagged = () => {
    fillText.mockClear()
    webChart_RedrawPanel(panel)
    return fillText.mock.calls.some(([text]) => text === average.toFixed(2))
  }
  // Must be evaluated before the option changes, because each call repaints the panel with the
  // current options.
  const wasTagged = isTagged()
  obj.strandOption.showPriceLabel = false
  expect([wasTagged, isTagged()]).toEqual([true, false])
  fillText.mockRestore()
})
