/*
 * Opens the footprint settings on a chart panel, taps through them as a user would, and compares
 * the options in use with those that would be synced. A preview may change only the former until
 * the sheet is closed. The tests share the document and the charts, so both are cleared after each
 * test.
 */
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

/**
 * The first tick lets the tap's change render, the second what follows from that change.
 */
const tap = async (name: string) => {
  sheetButton(name).click()
  await nextTick()
  await nextTick()
}

// The change from the other device is `showBoard: false`, and the user's own is `showPOC: false`.
// Both buttons must keep the first; only "Save" keeps the second.
test.each([
  ['Save', { showPOC: false, showBoard: false }],
  ['Close', { showPOC: true, showBoard: false }],
])(
  'the "%s" button of the footprint settings keeps a change that has arrived from another device',
  async (buttonName, expectedOptions) => {
    setActivePinia(createPinia())
    const panel = webChart_CreatePanelParam('main', { _volume_foot_option: defaultFootprint() })
    const chart = useChartStore()
    chart.panelData.panelName = 'main'
    await openSettings(footPrintSetting, createNewDrawingObj(0))
    await tap('Style')
    await tap('POC')
    const getSavedOptions = () => webChart_GetPanelSyncInfo('main')?._volume_foot_option
    // The preview shows on the panel, but isn't in the data to be synced yet.
    expect([panel._volume_foot_option, getSavedOptions()]).toMatchObject([{ showPOC: false }, { showPOC: true }])

    // Stands in for the other device: the options object is replaced as a whole, with `showPOC`
    // back at its default. The open sheet has to apply its preview again on top.
    panel._volume_foot_option = { ...defaultFootprint(), showBoard: false }
    chart.notifyPanelChange()
    await nextTick()
    expect(panel._volume_foot_option, 'with the previewed change').toMatchObject({ showPOC: false, showBoard: false })
    await tap(buttonName)
    expect([panel._volume_foot_option, getSavedOptions()]).toMatchObject([expectedOptions, expectedOptions])
  },
)

test('the footprint settings open with the tab that was open last', async () => {
  setActivePinia(createPinia())
  const openAndReadText = async () => {
    await openSettings(footPrintSetting, createNewDrawingObj(0))
    return document.querySelector('.van-popup')?.textContent
  }
  await openAndReadText()
  await tap('Style')
  expect(await openAndReadText()).toContain('POC')
  await tap('Parameters')
  // The reverse direction, so that a sheet which simply opens with the style tab each time would
  // fail.
  expect(await openAndReadText()).not.toContain('POC')
})
