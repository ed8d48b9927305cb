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

test('finds the newest bar that starts at a time or before it', () => {
  const bars = makeBars(101)
  // A gap of a weekend, and two ticks of one millisecond.
  for (const bar of bars.slice(40)) bar.t -= 172_800_000
  bars[71].t = bars[70].t
  const times = bars.flatMap((bar) => [bar.t - 1, bar.t, bar.t + 1])
  for (const time of times) {
    const first = bars.findIndex((bar) => bar.t <= time)
    expect(findBarIndexByTime(bars, time)).toBe(first < 0 ? bars.length : first)
  }
  expect(findBarIndexByTime([], 1)).toBe(0)
})

test.each([
  { xOffset: -40, first: -5, last: 43 },
  { xOffset: -400, first: -54, last: -5 },
  { xOffset: -4, first: 0, last: 48 },
  { xOffset: 80, first: 10, last: 59 },
])('scrolled to $xOffset px the slots from $first to $last show', ({ xOffset, first, last }) => {
  const panel = addPanel('p', [], { width: 400, xOffset })
  expect([getFirstElementIdx(panel), getLastElementIdx(panel)]).toEqual([first, last])
})

test('gives the bars of a range with their prices; ticks count by their quotes', () => {
  const bars = makeBars(10)
  const panel = addPanel('p', bars)
  const visible = getElementArrayByIndex(panel, -3, 4)
  expect(visible.array.map(({ e, x }) => [e, x])).toEqual(bars.slice(0, 5).map((bar, x) => [bar, x]))
  expect(visible.yMax).toBe(Math.max(...bars.slice(0, 5).map((bar) => bar.h)))
  expect(getElementArrayByIndex(panel, 20, 30)).toEqual({ array: [], yMax: -99_999_999_999, yMin: 999_999_999_999 })

  panel.period = 'Tick'
  Object.assign(bars[0], { c: 900, sell: 51, buy: 49 })
  Object.assign(bars[1], { c: 50, sell: 0, buy: undefined })
  expect(getElementArrayByIndex(panel, 0, 1), 'a missing quote is no price of 0').toMatchObject({ yMax: 51, yMin: 49 })
})

test('reads bars by index, for sub-panels those of their chart', () => {
  const bars = makeBars(10)
  const panel = addPanel('p', bars, { first_element_idx: -5, last_element_idx: 43 })
  const child = addPanel('child', [], { panel_type: webChartPanelType.w_child, belong: 'p' })
  expect([getElement(3, child), getElement(-1, panel), getElement(10, panel)]).toEqual([bars[3], undefined, undefined])
  expect(getElementsFrom('p', -4, 2)).toEqual(bars.slice(0, 2))
  expect(getElementsFrom('p', -4, -2)).toEqual([])
  expect(webChart_GetDataAtBothEnds('p')).toEqual({ right: bars[0], left: bars[9] })
  expect(webChart_GetDataAtBothEnds('child')).toBeUndefined()
})

test('a Tick chart has its own display', () => {
  const panel = addPanel('p', [], { period: 'Tick' })
  expect(webChart_GetPanelParamKLineTypeByPanelName('p')).toBe(webChart_KLineType.TICKLINECHART)
  panel.period = 'M5'
  expect(webChart_GetPanelParamKLineTypeByPanelName('p')).toBe(webChart_KLineType.CANDLESTICKS)
  expect(webChart_GetPanelParamKLineTypeByPanelName('none')).toBe(webChart_KLineType.CANDLESTICKS)
})
