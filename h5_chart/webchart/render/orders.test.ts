/*
 * Checks how orders are stored, selected for a chart and painted. The order lists, the replay mode
 * and the full-screen mode are shared module state, so each test sets what it needs and the
 * cleanup resets it. Updating the orders also repaints the charts on their symbols, so modes and
 * colours must be set before the update that should show their effect.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { engine } from '../state/engine'
import { chart_order_list, chart_order_review_list } from '../state/orderLists'
import type { OrderRecord } from '../state/records'
import { webChart_FrameParam } from '../state/themes'
import { addPanel, clearCharts, makeBars } from '../testing/fixtures'
import { fullScreenMode, webChartPanelType } from '../vocabulary/enumerations'
import {
  delete_all_order_list,
  getList,
  update_chart_order_list,
  update_chart_review_order_list,
  webchart_drawOrderInPanel_instance,
} from './orders'
import { webChart_RedrawPanel } from './panelRedraw'

/**
 * An open order on the symbol of `addChart`, without a take profit. Status 5 counts as open, 9 as
 * closed.
 */
const order = (values: Partial<OrderRecord> = {}): OrderRecord => ({
  orderId: 1024,
  symbolId: '7',
  orderType: 0,
  orderStatus: 5,
  ticket: 0.01,
  realOpenPrice: 101,
  stopLoss: 100,
  ...values,
})

const addChart = () => addPanel('main', makeBars(100), { stock: { symbolId: '7' } })

afterEach(() => {
  engine.webChart_ReplayMode = 0
  engine._chartFullScreen = fullScreenMode.NONE
  delete_all_order_list()
  delete_all_order_list(true)
  clearCharts()
  vi.restoreAllMocks()
})

test('a changed order keeps its position in the list', () => {
  update_chart_order_list([order(), order({ orderId: 5 })])
  // The id is now a string, yet it must match the number 1024 and replace that order instead of
  // adding a third.
  update_chart_order_list([order({ orderId: '1024', orderStatus: 9 })])
  expect(chart_order_list.map(({ orderId, orderStatus }) => [orderId, orderStatus])).toEqual([
    ['1024', 9],
    [5, 5],
  ])
})

test('live orders are ignored during a replay', () => {
  update_chart_order_list([order()])
  engine.webChart_ReplayMode = 1
  update_chart_order_list([order({ orderId: 6 })])
  update_chart_review_order_list([order({ orderId: 7 })])
  expect([chart_order_list.length, chart_order_review_list.length]).toEqual([1, 1])
})

test('getList returns the open or closed orders on the symbol of a chart, and during a replay only those of the replay', () => {
  const panel = addChart()
  update_chart_order_list([order(), order({ orderId: 2, orderStatus: 9 }), order({ orderId: 3, symbolId: '8' })])
  const ids = (isHistory?: boolean) => getList(panel, isHistory).map(({ orderId }) => orderId)
  expect([ids(), ids(true)]).toEqual([[1024], [2]])
  update_chart_order_list([order({ orderStatus: 9 })])
  expect([ids(), ids(true)]).toEqual([[], [1024, 2]])
  // The replay has its own list, which is empty here, so the closed live orders disappear.
  engine.webChart_ReplayMode = 2
  expect(ids(true)).toEqual([])
})

test('an open order has a labelled line for each price that is set, but only on the main panel and in full screen', () => {
  const panel = addChart()
  update_chart_order_list([order({ takeProfit: 0 })])
  const ctx = panel.offscreenCanvas.getContext('2d')!
  const fillText = vi.spyOn(ctx, 'fillText')
  // Labels of order lines start with `#`, which separates them from other texts painted on the
  // canvas.
  const labels = () => fillText.mock.calls.map(([text]) => text).filter((text) => text.startsWith('#'))
  webChart_RedrawPanel(panel)
  expect(labels()).toEqual([])
  engine._chartFullScreen = fullScreenMode.VERTICAL
  webChart_RedrawPanel(panel)
  // A take profit of 0 counts as not set, so there is no TP label.
  expect(labels()).toEqual(['#1024 Buy 0.01', '#1024 SL'])
  fillText.mockClear()
  // Calling `draw` directly bypasses the redraw, so only the panel type can suppress the labels
  // here.
  webchart_drawOrderInPanel_instance.draw(ctx, { ...panel, panel_type: webChartPanelType.w_child })
  expect(labels()).toEqual([])
})

test('an invalid colour from the settings is never inserted into an icon', () => {
  const panel = addChart()
  const [bar] = makeBars(100)
  const sources: string[] = []
  // Icons are cached by their coloured SVG, so `src` is set only for an icon that no earlier test
  // has requested.
  vi.spyOn(HTMLImageElement.prototype, 'src', 'set').mockImplementation((text) => sources.push(text))
  const originalColour = webChart_FrameParam.candlestick_rise_color
  webChart_FrameParam.candlestick_rise_color = '"/><script>'
  panel._history_trade_visibility = true
  engine._chartFullScreen = fullScreenMode.VERTICAL
  update_chart_order_list([
    order({ orderStatus: 9, realClosePrice: 102, openTime: bar.t - 36_000_000, closeTime: bar.t }),
  ])
  // Restored before the assertions, so that a failure can't leave the invalid colour to later
  // tests.
  webChart_FrameParam.candlestick_rise_color = originalColour
  expect(sources.length).toBeGreaterThan(0)
  // URL encoding leaves letters unchanged, so the word would still be found in an encoded source.
  expect(sources.join()).not.toContain('script')
})
