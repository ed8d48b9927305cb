/*
 * Mounts the preference sheet for the chart height and drives its range input as a finger would,
 * with several input events and then one change event. The store's panel name matches an engine
 * panel, because without an open chart the setting would be applied with no undo step to cancel.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeAll, expect, test } from 'vitest'
import { createApp, nextTick } from 'vue'
import { webChart_CreatePanelParam, webchart_history_center } from '../../webchart/engine'
import { startChartPage } from '../../webchart/testing/chartPage'
import { clearCharts } from '../../webchart/testing/fixtures'
import { useChartStore } from '../stores/chart'
import { clearSheets } from '../testing/settingSheet'
import '../app.css'
import preferenceSheet from './preferenceSheet.vue'

beforeAll(() => {
  startChartPage()
})
afterEach(() => {
  clearSheets()
  clearCharts()
})

test('dragging the slider for the chart height over several values applies only the last one, as one undo step', async () => {
  setActivePinia(createPinia())
  const chart = useChartStore()
  webChart_CreatePanelParam('main', { stock: { symbolId: 'S' }, period: 'H1' })
  chart.panelData.panelName = 'main'
  const app = createApp(preferenceSheet, { show: true, name: 'chartHeightLevel' })
  app.mount(document.createElement('div'))
  await nextTick()
  await nextTick()
  const slider = document.querySelector<HTMLInputElement>('.van-popup input[type=range]')!
  const getPictureName = () => document.querySelector('.van-popup')?.innerHTML.match(/chartHeight_\d/)?.[0]
  expect([slider.min, slider.max, slider.value]).toEqual(['1', '6', '4'])

  // While the slider moves, only the sheet follows: at 6 it shows the picture chartHeight_6, but
  // the store still holds 4 until the change event.
  for (const level of ['5', '6']) {
    slider.value = level
    slider.dispatchEvent(new Event('input', { bubbles: true }))
  }
  await nextTick()
  expect([getPictureName(), chart.setting.chartHeightLevel]).toEqual(['chartHeight_6', 4])
  slider.dispatchEvent(new Event('change', { bubbles: true }))
  await nextTick()
  expect(chart.setting.chartHeightLevel).toBe(6)

  // One undo must lead from 6 straight back to 4. If 5 had been recorded on the way, the undo
  // would stop there.
  webchart_history_center.cancel('main')
  await nextTick()
  expect([slider.value, chart.setting.chartHeightLevel]).toEqual(['4', 4])
  app.unmount()
})
