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

test('no search says that there is no such chart before it is known what the charts are called', async () => {
  setActivePinia(createPinia())
  const chart = useChartStore()
  const answers: Record<string, (terms: Stock | undefined) => void> = {}
  vi.spyOn(tradeApi, 'getTradeSymbol').mockImplementation(
    ({ symbolId }) => new Promise((resolve) => (answers[String(symbolId)] = resolve)),
  )
  const record = (symbolId: string) => ({ name: symbolId, panelInfo: { stock: { symbolId } }, drawList: [] })
  localStorage.setItem('localChartList', JSON.stringify(['1', '2'].map(record)))
  await chart.loadUserCharts()
  const place = document.createElement('div')
  const app = createApp(chartList, { keywords: 'eur' })
  app.mount(place)
  const shown = async () => {
    await new Promise((done) => setTimeout(done))
    await nextTick()
    return [place.querySelectorAll('.found').length, Boolean(place.querySelector('.empty'))]
  }
  expect(await shown(), 'any of them may be the one').toEqual([2, false])
  answers[1]({ symbolCode: 'XAUUSD' })
  expect(await shown()).toEqual([1, false])
  answers[2](undefined)
  expect(await shown()).toEqual([0, true])
  chart.chartSync = undefined
  expect(await shown(), 'the server may have more').toEqual([0, false])
  app.unmount()
})
