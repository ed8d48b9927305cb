import { createPinia, setActivePinia } from 'pinia'
import { afterEach, expect, test, vi } from 'vitest'
import { createApp, h, nextTick } from 'vue'
import type { TradingSession } from '../../webchart/state/records'
import { addPanel, clearCharts } from '../../webchart/testing/fixtures'
import { deviceOffset } from '../format/dates'
import { useChartStore } from '../stores/chart'
import { clearSheets, sheetButton } from '../testing/settingSheet'
import '../app.css'
import timePicker from './timePicker.vue'

let unmount = () => {}
afterEach(() => {
  unmount()
  clearSheets()
  clearCharts()
  vi.useRealTimers()
})

async function open(time: number) {
  const finish = vi.fn()
  const app = createApp(() => h(timePicker, { show: true, title: 'Jump', time, onFinish: finish }))
  app.mount(document.createElement('div'))
  unmount = () => app.unmount()
  await nextTick()
  await nextTick()
  return finish
}

test('a late hour of yesterday becomes now by the clock of the chart’s zone when today is chosen', async () => {
  setActivePinia(createPinia())
  const now = new Date(2026, 2, 18, 14, 20, 5)
  vi.useFakeTimers({ now, toFake: ['Date'] })
  useChartStore().curUtc = { label: '', value: deviceOffset() + 3 }
  const finish = await open(new Date(2026, 2, 17, 23, 30).getTime())
  const today = [...document.querySelectorAll<HTMLElement>('.van-picker-column__item')].find(
    ({ textContent }) => textContent === '18',
  )!
  today.click()
  await expect.poll(() => today.className).toContain('selected')
  sheetButton('Done').click()
  expect(finish).toHaveBeenCalledWith(now.getTime() + 3 * 3_600_000, undefined)
})

test.each([-11, 0, 14])('a date is that of a daily bar, whatever the hour on a chart at UTC %i', async (zone) => {
  setActivePinia(createPinia())
  const session = { timezone: 'Asia/Shanghai' } as TradingSession
  addPanel('main', [], { trading_session: session })
  const chart = useChartStore()
  chart.panelData.panelName = 'main'
  chart.curUtc = { label: '', value: zone }
  chart.setPeriod('D1')
  const endOfDay = Date.parse('2026-03-18T23:59:59.999+08:00')
  for (const hour of [0, 23]) {
    const clock = new Date(2026, 2, 18, hour, 30).getTime()
    const finish = await open(clock)
    sheetButton('Done').click()
    expect(finish).toHaveBeenCalledWith(clock, endOfDay)
    unmount()
    clearSheets()
  }
})
