import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { quotesApi } from '../net/quotesApi'
import { useChartStore } from './chart'
import { useMainStore } from './main'

test('the server’s settings replace those of the device, but none that the user has changed while they were asked for', async () => {
  setActivePinia(createPinia())
  const chart = useChartStore()
  useMainStore().uid = '7'
  vi.spyOn(quotesApi, 'getUseChartConfig').mockImplementation(async () => {
    chart.modifyChartSetting({ kLineTime: 2 })
    chart.collectDrawList = [7]
    return { kLineTime: 1, ohlcDisplay: 3, indicator: [208], drawTool: [6] }
  })
  const post = vi.spyOn(quotesApi, 'postUserChartConfig').mockResolvedValue()
  await chart.getUserCollect()
  expect(chart.setting).toMatchObject({ kLineTime: 2, ohlcDisplay: 3 })
  expect([chart.collectIndexList, chart.collectDrawList]).toEqual([[208], [7]])
  expect(post).toHaveBeenCalledExactlyOnceWith({ drawTool: [7] })
})
