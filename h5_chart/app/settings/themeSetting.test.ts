import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeAll, expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { createNewDrawingObj, panelPointsMap, webChart_CreatePanelParam } from '../../webchart/engine'
import { startChartPage } from '../../webchart/testing/chartPage'
import { clearCharts, makeBars } from '../../webchart/testing/fixtures'
import { useChartStore } from '../stores/chart'
import { clearSheets, openSettings, sheetButton } from '../testing/settingSheet'
import '../app.css'
import themeSetting from './themeSetting.vue'

beforeAll(() => {
  startChartPage()
})
afterEach(() => {
  clearSheets()
  clearCharts()
})

test('colours that change many times in a frame wait for it to be drawn', async () => {
  setActivePinia(createPinia())
  const panel = webChart_CreatePanelParam('main', { stock: { symbolId: 'S' }, period: 'H1' })
  panelPointsMap.main = makeBars(50)
  useChartStore().panelData.panelName = 'main'
  await openSettings(themeSetting, createNewDrawingObj(0))
  sheetButton('Customize').click()
  await nextTick()
  await nextTick()
  const redraw = vi.spyOn(panel.offscreenCanvas.getContext('2d')!, 'clearRect')
  const colours = ['#f44336', '#4caf50', '#ffffff']
  for (const colour of colours) sheetButton(colour).click()
  expect(redraw).not.toHaveBeenCalled()
  await vi.waitFor(() => expect(redraw).toHaveBeenCalled())
  expect(panel._themeOption.type).toBe('')
})
