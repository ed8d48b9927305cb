/*
 * Opens symbols on a live page whose faked clock starts at a fixed time, and checks the chart
 * right after the opening or once loaded bars have arrived. The stock store first gets the symbol
 * and its price, then the controller builds the panel from that store. Both tests share the page
 * and its stores, so each opening resets the panel data first.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { chooseTool, engine, loadLazyModules, panelPointsMap, webChart_ToolType as T } from '../../webchart/engine'
import { clearCharts } from '../../webchart/testing/fixtures'
import type { Stock } from '../records'
import { currentPanel, useChartStore } from '../stores/chart'
import { useVarietyStore } from '../stores/variety'
import { startLivePage } from '../testing/livePage'

const now = Date.UTC(2026, 2, 18, 14, 20)
let controller: ReturnType<typeof startLivePage>['controller']

beforeAll(async () => {
  await loadLazyModules()
  controller = startLivePage(now).controller
})
afterAll(() => {
  clearCharts()
  vi.restoreAllMocks()
  vi.useRealTimers()
})

function open(price: Partial<Stock>): void {
  useChartStore().resetPanelData()
  useVarietyStore().updateStock({ symbolId: '5701', ...price }, { isChange: true })
  controller.createPanelParam()
}

test.each([
  ['with a price', { close: '7', time: now / 1000 }],
  ['without a price', {}],
])('a drawing tool stays selected when the first bars of a symbol %s arrive', async (_, price) => {
  open(price)
  // 100 ms is before the second layout at 300 ms, so the tool must outlast that layout as well as
  // the arrival of the bars.
  await vi.advanceTimersByTimeAsync(100)
  chooseTool(T.HORIZONTAL_LINE)
  await vi.advanceTimersByTimeAsync(5000)
  expect(panelPointsMap[currentPanel()!.name].length).toBeGreaterThan(1)
  expect(engine._curDrawingToolType).toBe(T.HORIZONTAL_LINE)
})

test.each([
  ['the host passes', () => open({ close: '7', time: now / 1000 })],
  [
    'a tick brought before a sign-out',
    () => {
      open({ close: '7', time: now / 1000 - 60 })
      // The tick states its time in ms, the host in seconds; both must end as the same ms.
      useVarietyStore().updateStock({ symbolId: '5701', close: '8', time: now }, { isTick: true })
      useChartStore().resetPanelData()
      controller.createPanelParam('M5')
    },
  ],
])('the first bar of a new chart has the time of the latest price, which %s', (_, openChart) => {
  openChart()
  expect(panelPointsMap[currentPanel()!.name]).toMatchObject([{ t: now, te: now }])
})
