/*
 * Opens the settings sheet for indicators on a chart with generated bars, operates it through the
 * DOM, and checks what reaches the indicator's `strandOption`. One test runs for each available
 * indicator and covers preview, close, save and undo; the others cover single settings such as
 * session hours, levels, pattern types and row layouts. Saving also changes the options from which
 * later indicators of the type are created, so state can carry over from one case to the next.
 */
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
// One test fakes the date and another switches to Chinese. Both are undone here, so that they are
// reset even if the test fails.
afterEach(() => {
  vi.useRealTimers()
  switchLanguage('en')
  clearSheets()
  webchart_history_center.cleanAll()
  clearCharts()
})

const open = (data: DrawObj) => openSettings(indicatorsSetting, data)
/**
 * Waits two ticks, so that a change which itself triggers another update is rendered as well.
 */
async function tap(name: string): Promise<void> {
  sheetButton(name).click()
  await nextTick()
  await nextTick()
}

/** Changes a setting: types into the first field, or chooses a colour if the indicator has no parameters. */
async function changeSetting(): Promise<void> {
  const field = document.querySelector<HTMLInputElement>('.van-popup input')
  if (field) {
    // Setting `value` from code fires no events, so those that typing and leaving the field would
    // cause are sent by hand.
    field.value = '7'
    field.dispatchEvent(new Event('input'))
    field.dispatchEvent(new Event('change'))
    await nextTick()
    return
  }
  await tap('Customize')
  await tap('#4caf50')
}

/**
 * Computed while the file loads, because `test.each` needs its cases before the hooks run. The
 * import of `index/all` must stay: an indicator whose module isn't registered counts as coming
 * soon and would silently get no test.
 */
const availableIndicators = indicatorCatalogue().filter(({ isComingSoon }) => !isComingSoon)

test('the picker marks only planned indicators as coming soon', () => {
  const comingSoon = indicatorCatalogue().filter(({ isComingSoon }) => isComingSoon)
  // An entry is coming soon if it has a `batch` or lacks a module. One without a `batch` in this
  // list therefore has no module, and the failure names it.
  expect(comingSoon.filter(({ type }) => webChart_IndexOptions[type].batch === undefined)).toEqual([])
})

test.each(availableIndicators)(
  'the settings of $indicatorsName are previewed, discarded by "Close", kept by "Save", and restored by undo',
  async ({ type }) => {
    const panel = webChart_CreatePanelParam('main', { stock: { symbolId: 'S' }, period: 'H1' })
    panelPointsMap.main = makeBars(200)
    const indicator = createIndicator(type)
    webChart_NewIndexType(indicator, panel, true, false)
    // A copy is needed, because the sheet changes the indicator's options while it is open.
    const initialOptions = _webchart_obj_copy(indicator.strandOption, true)

    await open(indicator)
    // Text that contains "chart." would be a translation key that has no translation.
    expect(document.querySelector('.van-popup')?.textContent).not.toContain('chart.')
    await changeSetting()
    expect(indicator.strandOption).not.toEqual(initialOptions)
    await tap('Close')
    expect(indicator.strandOption).toEqual(initialOptions)

    await open(indicator)
    await changeSetting()
    const changedOptions = _webchart_obj_copy(indicator.strandOption, true)
    await tap('Save')
    // Guards the comparisons below: if the change had no effect, they would pass without proving
    // anything.
    expect(changedOptions).not.toEqual(initialOptions)
    // "Save" must also store the options for the type, so that the next indicator of this type
    // starts with them.
    expect([indicator.strandOption, webChart_IndexOptions[type]]).toEqual([changedOptions, changedOptions])
    webchart_history_center.cancel('main')
    expect(indicator.strandOption).toEqual(initialOptions)
  },
)

// `winterOffset` is the offset stored for the exchange. Without a time zone it is used as it is:
// 5.5 gives +05:30. With New York's zone the date decides: -5 in January, but -4 in July because
// of daylight saving time.
test.each([
  ['2026-01-15', '', 5.5, 5.5, 'UTC +05:30'],
  ['2026-01-15', 'America/New_York', -5, -5, 'UTC -05:00'],
  ['2026-07-15', 'America/New_York', -5, -4, 'UTC -04:00'],
])(
  'the session hours of a volume profile default to the time zone of the exchange, and "Close" discards the default: %s, time zone %j',
  async (day, timezone, winterOffset, expectedOffset, expectedLabel) => {
    // Only `Date` is faked. Real timers keep running, so waiting for the sheet still works.
    vi.useFakeTimers({ now: Date.parse(day), toFake: ['Date'] })
    const panel = webChart_CreatePanelParam('main', { stock: { symbolId: 'S' }, period: 'H1' })
    Object.assign(panel.trading_session, { timezone, utc: winterOffset })
    panelPointsMap.main = makeBars(200)
    const indicator = createIndicator(webChart_ToolType.INDEX_PROFILES_SVP)
    webChart_NewIndexType(indicator, panel, true, false)
    await open(indicator)
    expect([indicator.strandOption.utc, document.querySelector('.van-popup')?.textContent]).toEqual([
      expectedOffset,
      expect.stringContaining(expectedLabel),
    ])
    await tap('Close')
    expect(indicator.strandOption.utc).toBe('')
  },
)

test('a level between 0 and 1 can be changed if prices have only one decimal', async () => {
  const panel = webChart_CreatePanelParam('main', { stock: { symbolId: 'S' }, period: 'H1' })
  // With one decimal, a level rounded or cut to the precision of prices could not stay 0.85.
  panel.y_axis.precision = 1
  const indicator = createIndicator(webChart_ToolType.INDEX_SHOCK_DEM)
  webChart_NewIndexType(indicator, panel, true, false)
  await open(indicator)
  await tap('Levels')
  const field = document.querySelector<HTMLInputElement>('.van-popup input')!
  field.value = '0.85'
  field.dispatchEvent(new Event('input'))
  field.dispatchEvent(new Event('change'))
  // The value must also survive leaving the field, when it is settled.
  field.dispatchEvent(new Event('blur'))
  await tap('Save')
  expect(indicator.strandOption.horizontals[0].value).toBe('0.85')
})

test('in Chinese, the anchor period "day" of a profile has the word for a calendar day, not that for a number of days', async () => {
  await switchLanguage('cn')
  const panel = webChart_CreatePanelParam('main', { stock: { symbolId: 'S' }, period: 'H1' })
  panelPointsMap.main = makeBars(200)
  const indicator = createIndicator(webChart_ToolType.INDEX_PROFILES_AAVP)
  // Set before the sheet opens, so that the matching button is already marked as chosen.
  indicator.strandOption.timeType = 2
  webChart_NewIndexType(indicator, panel, true, false)
  await open(indicator)
  expect(document.querySelector('.van-popup .chosen')?.textContent).toBe('日')
})

// The last two columns are the number of types before and after. Starting with 3, the same 3 come
// back; starting with 0, there is nothing to restore and all 18 are set.
test.each([
  [webChart_ToolType.INDEX_CANDLE, 3, 3],
  [webChart_ToolType.INDEX_CHART_ALL_STYLE, 3, 3],
  [webChart_ToolType.INDEX_CHART_ALL_STYLE, 0, 18],
])(
  'saving indicator %i without pattern types restores its previous %i types, or all types if it had none',
  async (type, initialCount, expectedCount) => {
    const panel = webChart_CreatePanelParam('main', { stock: { symbolId: 'S' }, period: 'H1' })
    panelPointsMap.main = makeBars(200)
    const indicator = createIndicator(type)
    webChart_NewIndexType(indicator, panel, true, false)
    const getTypes = ({ strandOption }: Pick<DrawObj, 'strandOption'>) => strandOption.option[0].value
    // Taken from the defaults rather than from a new indicator, because the previous case has
    // saved a shortened list for the same type.
    const allTypes = getTypes({ strandOption: webChart_IndexOptionsDefault()[type] })
    indicator.strandOption.option[0].value = allTypes.slice(0, initialCount)
    await open(indicator)
    // The list from `querySelectorAll` is static, so tags that disappear during the loop don't
    // make it skip others.
    for (const tag of document.querySelectorAll<HTMLElement>('.van-popup .remove')) tag.click()
    expect(getTypes(indicator)).toEqual([])
    await tap('Save')
    // Both the edited indicator and a newly created one must have the restored types.
    expect([getTypes(indicator), getTypes(createIndicator(type))]).toEqual([
      allTypes.slice(0, expectedCount),
      allTypes.slice(0, expectedCount),
    ])
  },
)

test('choosing a row layout for a volume profile sets the default number or height of its rows, even if this layout is already chosen', async () => {
  const panel = webChart_CreatePanelParam('main', { stock: { symbolId: 'S' }, period: 'H1' })
  panelPointsMap.main = makeBars(200)
  const indicator = createIndicator(webChart_ToolType.INDEX_PROFILES_VRVP)
  webChart_NewIndexType(indicator, panel, true, false)
  await open(indicator)
  // Picks a row layout by part of its name and returns the layout with the row figure that it has
  // set. If no option matches, nothing is clicked and the old values come back.
  const choose = async (name: string) => {
    document.querySelector<HTMLElement>('.van-popup [role=combobox]')?.click()
    await nextTick()
    Array.from(document.querySelectorAll<HTMLElement>('[role=option]'))
      .find(({ textContent }) => textContent?.includes(name))
      ?.click()
    await nextTick()
    return [indicator.strandOption.layout, indicator.strandOption.rowCount]
  }
  // In layout 0 `rowCount` is the number of rows, here 100; in layout 1 it is the height of a row,
  // here 24. The figure must change together with the layout.
  expect(await choose('Number of Rows')).toEqual([0, 100])
  expect(await choose('Price per Row')).toEqual([1, 24])
})
