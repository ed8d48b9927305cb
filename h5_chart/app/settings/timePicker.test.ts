/*
 * Opens the time picker, confirms it with its button and checks the two arguments that it passes
 * on finishing: the chosen clock time and, on a daily chart, the end of the chosen day at the
 * exchange. Clock times are built with the device's own time zone, so the expectations hold
 * wherever the tests run.
 */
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

async function openPicker(time: number) {
  const onFinish = vi.fn()
  const app = createApp(() => h(timePicker, { show: true, title: 'Jump', time, onFinish }))
  app.mount(document.createElement('div'))
  unmount = () => app.unmount()
  await nextTick()
  await nextTick()
  return onFinish
}

test('if the user changes the date to today, a time in the future becomes the current time in the chart’s time zone', async () => {
  setActivePinia(createPinia())
  const now = new Date(2026, 2, 18, 14, 20, 5)
  // Only Date is faked. The real timers keep running, which polling for the selected item relies
  // on.
  vi.useFakeTimers({ now, toFake: ['Date'] })
  useChartStore().curUtc = { label: '', value: deviceOffset() + 3 }
  const onFinish = await openPicker(new Date(2026, 2, 17, 23, 30).getTime())
  const todayItem = [...document.querySelectorAll<HTMLElement>('.van-picker-column__item')].find(
    ({ textContent }) => textContent === '18',
  )!
  todayItem.click()
  await expect.poll(() => todayItem.className).toContain('selected')
  sheetButton('Done').click()
  // Moving from the 17th to the 18th gives 23:30, which is still to come. The chart's clock is
  // three hours ahead of the device, so 14:20:05 becomes 17:20:05.
  expect(onFinish).toHaveBeenCalledWith(now.getTime() + 3 * 3_600_000, undefined)
})

test.each([-11, 0, 14])(
  'the date that the user picks on a daily chart means the end of that day at the exchange, even if the chart shows UTC %i',
  async (offset) => {
    setActivePinia(createPinia())
    const session = { timezone: 'Asia/Shanghai' } as TradingSession
    addPanel('main', [], { trading_session: session })
    const chart = useChartStore()
    chart.panelData.panelName = 'main'
    chart.curUtc = { label: '', value: offset }
    chart.setPeriod('D1')
    const endOfDay = Date.parse('2026-03-18T23:59:59.999+08:00')
    // Half an hour from midnight on either side, converting by the chart's offset would hit the
    // wrong day: 23:30 at UTC-11 is already 18:30 on the 19th in Shanghai.
    for (const hour of [0, 23]) {
      const chosenClock = new Date(2026, 2, 18, hour, 30).getTime()
      const onFinish = await openPicker(chosenClock)
      sheetButton('Done').click()
      expect(onFinish).toHaveBeenCalledWith(chosenClock, endOfDay)
      // The next pass opens its own picker, so this one must go first or its button could be found
      // instead.
      unmount()
      clearSheets()
    }
  },
)
