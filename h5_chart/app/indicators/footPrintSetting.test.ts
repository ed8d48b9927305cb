import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeAll, expect, test } from 'vitest'
import { nextTick } from 'vue'
import {
  createNewDrawingObj,
  defaultFootprint,
  webChart_CreatePanelParam,
  webChart_GetPanelSyncInfo,
} from '../../webchart/engine'
import { startChartPage } from '../../webchart/testing/chartPage'
import { clearCharts } from '../../webchart/testing/fixtures'
import '../app.css'
import { useChartStore } from '../stores/chart'
import { clearSheets, openSettings, sheetButton } from '../testing/settingSheet'
import footPrintSetting from './footPrintSetting.vue'

beforeAll(() => {
  startChartPage()
})
afterEach(() => {
  clearSheets()
  clearCharts()
})

const tap = async (name: string) => {
  sheetButton(name).click()
  await nextTick()
  await nextTick()
}

test.each([
  ['Save', { showPOC: false, showBoard: false }],
  ['Close', { showPOC: true, showBoard: false }],
])('what another device sets under the open sheet stays after "%s"', async (end, kept) => {
  setActivePinia(createPinia())
  const panel = webChart_CreatePanelParam('main', { _volume_foot_option: defaultFootprint() })
  const chart = useChartStore()
  chart.panelData.panelName = 'main'
  await openSettings(footPrintSetting, createNewDrawingObj(0))
  await tap('Style')
  await tap('POC')
  const saved = () => webChart_GetPanelSyncInfo('main')?._volume_foot_option
  expect([panel._volume_foot_option, saved()]).toMatchObject([{ showPOC: false }, { showPOC: true }])

  panel._volume_foot_option = { ...defaultFootprint(), showBoard: false }
  chart.notePanel()
  await nextTick()
  expect(panel._volume_foot_option, 'with what is tried here').toMatchObject({ showPOC: false, showBoard: false })
  await tap(end)
  expect([panel._volume_foot_option, saved()]).toMatchObject([kept, kept])
})

test('the sheet opens where it was left', async () => {
  setActivePinia(createPinia())
  const shown = async () => {
    await openSettings(footPrintSetting, createNewDrawingObj(0))
    return document.querySelector('.van-popup')?.textContent
  }
  await shown()
  await tap('Style')
  expect(await shown()).toContain('POC')
  await tap('Parameters')
  expect(await shown()).not.toContain('POC')
})
