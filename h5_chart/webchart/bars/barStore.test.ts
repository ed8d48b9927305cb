/*
 * Checks the lookups of bars by time, by index and by visible range. `addPanel` registers a chart
 * and its bars under a name, and the functions then find them through the panel or that name.
 * Several tests reuse the name 'p', so the charts are cleared after each test.
 */
import { afterEach, expect, test } from 'vitest'
import { addPanel, clearCharts, makeBars } from '../testing/fixtures'
import { webChart_KLineType, webChartPanelType } from '../vocabulary/enumerations'
import {
  findBarIndexByTime,
  getElement,
  getElementArrayByIndex,
  getElementsFrom,
  getFirstElementIdx,
  getLastElementIdx,
  webChart_GetDataAtBothEnds,
  webChart_GetPanelParamKLineTypeByPanelName,
} from './barStore'

afterEach(clearCharts)

test('finds the newest bar that begins at a given time or earlier', () => {
  const bars = makeBars(101)
  // A weekend without bars, and two ticks in the same millisecond.
  for (const bar of bars.slice(40)) bar.t -= 172_800_000
  // Of two bars with equal times, the search must return the newer one, at index 70, as
  // `findIndex` does.
  bars[71].t = bars[70].t
  const times = bars.flatMap((bar) => [bar.t - 1, bar.t, bar.t + 1])
  for (const time of times) {
    // For a time before the oldest bar, `findIndex` returns -1, while the binary search ends at
    // the series length, 101.
    const expected = bars.findIndex((bar) => bar.t <= time)
    expect(findBarIndexByTime(bars, time)).toBe(expected < 0 ? bars.length : expected)
  }
  expect(findBarIndexByTime([], 1)).toBe(0)
})

// An offset of -4 px is less than a slot, so the division truncates to -0. `toEqual` tells -0 from
// 0, so this row needs the `|| 0`.
test.each([
  { xOffset: -40, first: -5, last: 43 },
  { xOffset: -400, first: -54, last: -5 },
  { xOffset: -4, first: 0, last: 48 },
  { xOffset: 80, first: 10, last: 59 },
])('a chart that is scrolled to $xOffset px shows the slots from $first to $last', ({ xOffset, first, last }) => {
  const panel = addPanel('p', [], { width: 400, xOffset })
  expect([getFirstElementIdx(panel), getLastElementIdx(panel)]).toEqual([first, last])
})

test('visible bars are returned with their price range', () => {
  const bars = makeBars(10)
  const panel = addPanel('p', bars)
  const visible = getElementArrayByIndex(panel, -3, 4)
  expect(visible.array.map(({ e, x }) => [e, x])).toEqual(bars.slice(0, 5).map((bar, x) => [bar, x]))
  expect(visible.yMax).toBe(Math.max(...bars.slice(0, 5).map((bar) => bar.h)))
  expect(getElementArrayByIndex(panel, 20, 30)).toEqual({ array: [], yMax: -99_999_999_999, yMin: 999_999_999_999 })
})

test('the price range of visible bars includes only bid and ask prices in the Tick period', () => {
  const bars = makeBars(10)
  const panel = addPanel('p', bars, { period: 'Tick' })
  Object.assign(bars[0], { c: 900, sell: 51, buy: 49 })
  // Both quotes fall back to the close of 50, which is within 49 to 51. Counted as a price, the 0
  // would become `yMin`.
  Object.assign(bars[1], { c: 50, sell: 0, buy: undefined })
  expect(getElementArrayByIndex(panel, 0, 1), 'a missing quote doesn’t count as a price of 0').toMatchObject({
    yMax: 51,
    yMin: 49,
  })
})

test('bars are found by their index, and a sub-panel uses the bars of its chart', () => {
  const bars = makeBars(10)
  const panel = addPanel('p', bars, { first_element_idx: -5, last_element_idx: 43 })
  const child = addPanel('child', [], { panel_type: webChartPanelType.w_child, belong: 'p' })
  expect([getElement(3, child), getElement(-1, panel), getElement(10, panel)]).toEqual([bars[3], undefined, undefined])
  expect(getElementsFrom('p', -4, 2)).toEqual(bars.slice(0, 2))
  // Without the limit of 0 for the end, `slice(0, -2)` would return eight bars.
  expect(getElementsFrom('p', -4, -2)).toEqual([])
  expect(webChart_GetDataAtBothEnds('p')).toEqual({ right: bars[0], left: bars[9] })
  // This lookup uses the panel’s own name, unlike `getElement`, which goes to the main panel
  // first.
  expect(webChart_GetDataAtBothEnds('child')).toBeUndefined()
})

test('the Tick period has its own bar display', () => {
  const panel = addPanel('p', [], { period: 'Tick' })
  expect(webChart_GetPanelParamKLineTypeByPanelName('p')).toBe(webChart_KLineType.TICKLINECHART)
  panel.period = 'M5'
  expect(webChart_GetPanelParamKLineTypeByPanelName('p')).toBe(webChart_KLineType.CANDLESTICKS)
  expect(webChart_GetPanelParamKLineTypeByPanelName('none')).toBe(webChart_KLineType.CANDLESTICKS)
})
