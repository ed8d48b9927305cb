import { createPinia, setActivePinia } from 'pinia'
import { afterEach, expect, test, vi } from 'vitest'
import { createApp, h, nextTick } from 'vue'
import { deviceOffset } from '../format/dates'
import { useChartStore } from '../stores/chart'
import { clearSheets, sheetButton } from '../testing/settingSheet'
import '../app.css'
import timePicker from './timePicker.vue'

afterEach(() => {
  clearSheets()
  vi.useRealTimers()
})

test('a late hour of yesterday becomes now by the clock of the chart’s zone when today is chosen', async () => {
  setActivePinia(createPinia())
  const now = new Date(2026, 2, 18, 14, 20, 5)
  vi.useFakeTimers({ now, toFake: ['Date'] })
  useChartStore().curUtc = { label: '', value: deviceOffset() + 3 }
  const finish = vi.fn()
  const time = new Date(2026, 2, 17, 23, 30).getTime()
  const app = createApp(() => h(timePicker, { show: true, title: 'Jump', time, onFinish: finish }))
  app.mount(document.createElement('div'))
  await nextTick()
  await nextTick()
  const today = [...document.querySelectorAll<HTMLElement>('.van-picker-column__item')].find(
    ({ textContent }) => textContent === '18',
  )!
  today.click()
  await expect.poll(() => today.className).toContain('selected')
  sheetButton('Done').click()
  expect(finish).toHaveBeenCalledWith(now.getTime() + 3 * 3_600_000)
  app.unmount()
})
