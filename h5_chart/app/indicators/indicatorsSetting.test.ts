import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import {
  _webchart_obj_copy,
  createIndicator,
  type DrawObj,
  panelPointsMap,
  webChart_CreatePanelParam,
  webChart_IndexOptions,
  webChart_IndexOptionsDefault,
  webChart_NewIndexType,
  webChart_ToolType,
  webchart_history_center,
} from '../../webchart/engine'
import '../../webchart/index/all'
import { startChartPage } from '../../webchart/testing/chartPage'
import { clearCharts, makeBars } from '../../webchart/testing/fixtures'
import '../app.css'
import { switchLanguage } from '../locales/translator'
import { clearSheets, openSettings, sheetButton } from '../testing/settingSheet'
import { indicatorCatalogue } from './catalogue'
import indicatorsSetting from './indicatorsSetting.vue'

beforeAll(() => {
  startChartPage()
})
beforeEach(() => setActivePinia(createPinia()))
afterEach(() => {
  vi.useRealTimers()
  switchLanguage('en')
  clearSheets()
  webchart_history_center.cleanAll()
  clearCharts()
})

const open = (data: DrawObj) => openSettings(indicatorsSetting, data)
async function tap(name: string): Promise<void> {
  sheetButton(name).click()
  await nextTick()
  await nextTick()
}

/** Types into the first field; an indicator without parameters opens with its colours. */
async function change(): Promise<void> {
  const field = document.querySelector<HTMLInputElement>('.van-popup input')
  if (field) {
    field.value = '7'
    field.dispatchEvent(new Event('input'))
    field.dispatchEvent(new Event('change'))
    await nextTick()
    return
  }
  await tap('Customize')
  await tap('#4caf50')
}

const offered = indicatorCatalogue().filter(({ isComing }) => !isComing)

test('the picker calls nothing a coming one but what is planned', () => {
  const coming = indicatorCatalogue().filter(({ isComing }) => isComing)
  expect(coming.filter(({ type }) => webChart_IndexOptions[type].batch === undefined)).toEqual([])
})

test.each(offered)('the settings of $indicatorsName are tried, dropped, kept and undone', async ({ type }) => {
  const panel = webChart_CreatePanelParam('main', { stock: { symbolId: 'S' }, period: 'H1' })
  panelPointsMap.main = makeBars(200)
  const indicator = createIndicator(type)
  webChart_NewIndexType(indicator, panel, true, false)
  const before = _webchart_obj_copy(indicator.strandOption, true)

  await open(indicator)
  expect(document.querySelector('.van-popup')?.textContent).not.toContain('chart.')
  await change()
  expect(indicator.strandOption).not.toEqual(before)
  await tap('Close')
  expect(indicator.strandOption).toEqual(before)

  await open(indicator)
  await change()
  const changed = _webchart_obj_copy(indicator.strandOption, true)
  await tap('Save')
  expect(changed).not.toEqual(before)
  expect([indicator.strandOption, webChart_IndexOptions[type]]).toEqual([changed, changed])
  webchart_history_center.cancel('main')
  expect(indicator.strandOption).toEqual(before)
})

test.each([
  ['2026-01-15', '', 5.5, 5.5, 'UTC +05:30'],
  ['2026-01-15', 'America/New_York', -5, -5, 'UTC -05:00'],
  ['2026-07-15', 'America/New_York', -5, -4, 'UTC -04:00'],
])(
  'on %s the hours of a session are those of the exchange, %j, until another zone is chosen; closing the sheet leaves that open',
  async (day, timezone, utc, offset, label) => {
    vi.useFakeTimers({ now: Date.parse(day), toFake: ['Date'] })
    const panel = webChart_CreatePanelParam('main', { stock: { symbolId: 'S' }, period: 'H1' })
    Object.assign(panel.trading_session, { timezone, utc })
    panelPointsMap.main = makeBars(200)
    const indicator = createIndicator(webChart_ToolType.INDEX_PROFILES_SVP)
    webChart_NewIndexType(indicator, panel, true, false)
    await open(indicator)
    expect([indicator.strandOption.utc, document.querySelector('.van-popup')?.textContent]).toEqual([
      offset,
      expect.stringContaining(label),
    ])
    await tap('Close')
    expect(indicator.strandOption.utc).toBe('')
  },
)

test('a profile is anchored to a calendar day, which Chinese tells from a day that is counted', async () => {
  await switchLanguage('cn')
  const panel = webChart_CreatePanelParam('main', { stock: { symbolId: 'S' }, period: 'H1' })
  panelPointsMap.main = makeBars(200)
  const indicator = createIndicator(webChart_ToolType.INDEX_PROFILES_AAVP)
  indicator.strandOption.timeType = 2
  webChart_NewIndexType(indicator, panel, true, false)
  await open(indicator)
  expect(document.querySelector('.van-popup .chosen')?.textContent).toBe('日')
})

test.each([
  [webChart_ToolType.INDEX_CANDLE, 3, 3],
  [webChart_ToolType.INDEX_CHART_ALL_STYLE, 3, 3],
  [webChart_ToolType.INDEX_CHART_ALL_STYLE, 0, 18],
])(
  'all patterns (%i) with %i types: without any left, Save gives back those that were chosen before, or else all',
  async (type, chosen, kept) => {
    const panel = webChart_CreatePanelParam('main', { stock: { symbolId: 'S' }, period: 'H1' })
    panelPointsMap.main = makeBars(200)
    const indicator = createIndicator(type)
    webChart_NewIndexType(indicator, panel, true, false)
    const types = ({ strandOption }: Pick<DrawObj, 'strandOption'>) => strandOption.option[0].value
    const all = types({ strandOption: webChart_IndexOptionsDefault()[type] })
    indicator.strandOption.option[0].value = all.slice(0, chosen)
    await open(indicator)
    for (const tag of document.querySelectorAll<HTMLElement>('.van-popup .remove')) tag.click()
    expect(types(indicator)).toEqual([])
    await tap('Save')
    expect([types(indicator), types(createIndicator(type))]).toEqual([all.slice(0, kept), all.slice(0, kept)])
  },
)

test('a layout brings its own size of rows, also when it is chosen again', async () => {
  const panel = webChart_CreatePanelParam('main', { stock: { symbolId: 'S' }, period: 'H1' })
  panelPointsMap.main = makeBars(200)
  const indicator = createIndicator(webChart_ToolType.INDEX_PROFILES_VRVP)
  webChart_NewIndexType(indicator, panel, true, false)
  await open(indicator)
  const choose = async (name: string) => {
    document.querySelector<HTMLElement>('.van-popup [role=combobox]')?.click()
    await nextTick()
    Array.from(document.querySelectorAll<HTMLElement>('[role=option]'))
      .find(({ textContent }) => textContent?.includes(name))
      ?.click()
    await nextTick()
    return [indicator.strandOption.layout, indicator.strandOption.rowCount]
  }
  expect(await choose('Number of Rows')).toEqual([0, 100])
  expect(await choose('Price per Row')).toEqual([1, 24])
})
