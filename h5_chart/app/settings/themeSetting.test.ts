/*
 * Checks how colours and presets chosen in the theme sheet reach the engine's panel, when the
 * chart is repainted, and which undo steps result. Each test opens the sheet on a new panel,
 * clicks buttons by their label or colour, and then reads the theme from the panel itself. Undo
 * goes through the engine's history, so the sheet has to follow changes that it didn't make.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeAll, expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import {
  createNewDrawingObj,
  handleChangeWebchartTheme,
  panelPointsMap,
  webChart_CreatePanelParam,
  webChart_registerMsgHandler,
  webchart_history_center,
  webchart_kLine_theme_options,
} from '../../webchart/engine'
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

/**
 * Opens the sheet at its page for custom colours and returns the panel whose theme it edits. The
 * store's handler is registered with the engine before the sheet opens, so that the store hears of
 * changes to the panel.
 */
async function openSheet() {
  setActivePinia(createPinia())
  const panel = webChart_CreatePanelParam('main', { stock: { symbolId: 'S' }, period: 'H1' })
  panelPointsMap.main = makeBars(50)
  useChartStore().panelData.panelName = 'main'
  webChart_registerMsgHandler('chartDetail', useChartStore().notifyPanelChange)
  await openSettings(themeSetting, createNewDrawingObj(0))
  sheetButton('Customize').click()
  await nextTick()
  await nextTick()
  return panel
}

test('the chart shows changed colours with the next frame, not at once after each change', async () => {
  const panel = await openSheet()
  const clearRect = vi.spyOn(panel.offscreenCanvas.getContext('2d')!, 'clearRect')
  const colours = ['#f44336', '#4caf50', '#ffffff']
  for (const colour of colours) sheetButton(colour).click()
  // The three clicks run in one task, so no frame can come between them. A call at this point
  // could only come from a repaint within a click.
  expect(clearRect).not.toHaveBeenCalled()
  await expect.poll(() => clearRect.mock.calls.length).toBeGreaterThan(0)
  expect(panel._themeOption.type).toBe('')
})

test('choosing another theme and then the previous one again leaves no undo step', async () => {
  const panel = await openSheet()
  const { label, backgroundColor } = panel._themeOption
  const countSteps = () => webchart_history_center.data.main?.h.length ?? 0
  document.querySelector<HTMLElement>('.van-popup button.row')?.click()
  await nextTick()
  const [, dark] = webchart_kLine_theme_options()
  // The steps are counted relative to this number, so the test doesn't depend on what the history
  // contains after opening the sheet.
  const initialCount = countSteps()
  sheetButton(dark.label).click()
  await nextTick()
  expect([panel._themeOption.backgroundColor !== backgroundColor, countSteps() - initialCount]).toEqual([true, 1])
  // Returning to the first theme must take the count from 1 back to 0: the existing step
  // disappears instead of a second one being added.
  sheetButton(label).click()
  expect([panel._themeOption.backgroundColor, countSteps() - initialCount]).toEqual([backgroundColor, 0])
})

test('after dark mode has replaced the user’s theme, he can choose the dark theme that he sees', async () => {
  const panel = await openSheet()
  // The theme is set directly on the panel, without the sheet, and dark mode then replaces it. The
  // store is told by hand before the list of themes opens.
  Object.assign(panel, { _themeOption: webchart_kLine_theme_options(2) })
  handleChangeWebchartTheme(true, true)
  useChartStore().notifyPanelChange()
  document.querySelector<HTMLElement>('.van-popup button.row')?.click()
  await nextTick()
  sheetButton(panel._themeOption.label).click()
  // The click must count as a choice although the colours already look the same. Afterwards no
  // replaced theme is remembered, so the dark one is the user's own.
  expect([panel._themeOption.type, panel._themeOption.replacedTheme]).toEqual([4, undefined])
  handleChangeWebchartTheme(false, true)
})

test('undo reverts the changes of the open theme sheet, and the next colour is applied to the restored theme', async () => {
  const panel = await openSheet()
  const { backgroundColor, label } = panel._themeOption
  const showsPresetName = () => document.querySelector('.van-popup')?.textContent?.includes(label)
  for (const colour of ['#f44336', '#4caf50']) sheetButton(colour).click()
  await nextTick()
  expect([panel._themeOption.backgroundColor, showsPresetName()]).toEqual(['#4caf50ff', false])
  // Both colours belong to one undo step, so a single undo skips #f44336 and restores the preset
  // along with its name.
  webchart_history_center.cancel('main')
  await nextTick()
  expect([panel._themeOption.backgroundColor, showsPresetName()]).toEqual([backgroundColor, true])

  // Changes a colour without the sheet. After that, the theme isn't a preset any more.
  panel._themeOption = { ...panel._themeOption, type: '', axisColor: '#123456' }
  // The sheet must build on the panel's present theme, not on a copy from when it was opened, or
  // the new axis colour would be lost. The undo below likewise takes back the background alone.
  sheetButton('#f44336').click()
  expect(panel._themeOption).toMatchObject({ backgroundColor: '#f44336ff', axisColor: '#123456' })
  webchart_history_center.cancel('main')
  expect(panel._themeOption).toMatchObject({ backgroundColor, axisColor: '#123456' })
})
