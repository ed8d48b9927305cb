/*
 * Tests when the list of saved charts may say that a search has found nothing. The charts are
 * stored with only the id of their symbol, and the test holds back the answers with the symbol
 * codes, so that it can check the list after each one.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeAll, expect, test, vi } from 'vitest'
import { createApp, nextTick } from 'vue'
import { startChartPage } from '../../webchart/testing/chartPage'
import { clearCharts } from '../../webchart/testing/fixtures'
import { tradeApi } from '../net/tradeApi'
import type { Stock } from '../records'
import { useChartStore } from '../stores/chart'
import chartList from './chartList.vue'

beforeAll(() => {
  startChartPage()
})
afterEach(() => {
  vi.restoreAllMocks()
  localStorage.clear()
  clearCharts()
})

test('the message that no saved chart matches the search appears only after the symbol codes of all charts have loaded', async () => {
  setActivePinia(createPinia())
  const chart = useChartStore()
  const respond: Record<string, (terms: Stock | undefined) => void> = {}
  // Each request stays pending until the test calls the function that is kept here under the
  // symbol's id.
  vi.spyOn(tradeApi, 'getTradeSymbol').mockImplementation(
    ({ symbolId }) => new Promise((resolve) => (respond[String(symbolId)] = resolve)),
  )
  const record = (symbolId: string) => ({ name: symbolId, panelInfo: { stock: { symbolId } }, drawList: [] })
  localStorage.setItem('localChartList', JSON.stringify(['1', '2'].map(record)))
  await chart.loadUserCharts()
  const container = document.createElement('div')
  const app = createApp(chartList, { keywords: 'eur' })
  app.mount(container)
  const resultState = async () => {
    // The timeout lets pending promise callbacks run first; the tick then lets Vue render their
    // result.
    await new Promise((done) => setTimeout(done))
    await nextTick()
    return [container.querySelectorAll('.found').length, Boolean(container.querySelector('.empty'))]
  }
  expect(await resultState(), 'both charts may match').toEqual([2, false])
  // XAUUSD doesn't contain "eur", so this chart drops out, while the other may still match.
  respond[1]({ symbolCode: 'XAUUSD' })
  expect(await resultState()).toEqual([1, false])
  // Without a symbol the chart can't match either, and no answer is pending any more, so the
  // message appears.
  respond[2](undefined)
  expect(await resultState()).toEqual([0, true])
  chart.chartSync = undefined
  expect(await resultState(), 'the server may have other charts').toEqual([0, false])
  app.unmount()
})
