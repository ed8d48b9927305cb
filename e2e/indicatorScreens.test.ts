/** Tests the indicator picker: adding and removing indicators, changing their settings, and ordering the favourites. */
import { beforeEach, expect, test } from 'vitest'
import { ChartPage, gold } from './chartPage'
import type { ChartWindow } from './chartWindow'
import { browser, setUpFixtures, standin } from './fixtures'
import { TouchInput } from './gestures'

declare const window: ChartWindow

let chart: ChartPage

setUpFixtures()
// Each test starts on a new page with the picker open. The helpers below are constants, but this
// callback runs only after the module has been evaluated, so it can use them.
beforeEach(async () => {
  chart = await ChartPage.open(browser, standin, { query: { fullType: '1' } })
  await chart.waitForBars()
  await button('Indicators').tap()
  await rows().first().waitFor()
})

/**
 * Needs the exact name, because by default a part of it is enough, and 'MA' would also find
 * 'MACD'.
 */
const button = (name: string) => chart.page.getByRole('button', { name, exact: true })
/** The rows of the picker, without the copy that a row has while it is dragged. */
const rows = () => chart.page.locator('.side-row:not(.sortable-fallback)')
/**
 * Joins the lines of a row with single spaces, so a name and the settings below it become 'MACD
 * MACD(12,26,9)'.
 */
const rowTexts = async () => (await rows().allInnerTexts()).map((text) => text.trim().replace(/\s+/g, ' '))
const row = (name: string) => rows().filter({ has: button(name) })
const favouriteTypes = async () => (await chart.storeState<{ collectIndexList: number[] }>('chart')).collectIndexList

/** Returns the types of the indicators on the chart, without the volumes at its bottom. */
const indicatorTypes = (): Promise<number[]> =>
  chart.page.evaluate(() => {
    const { _drawObjArray, isIndexType } = window
    // Returning an empty array drops an entry, so the types 404 and 307 give [307].
    return _drawObjArray.filter(isIndexType).flatMap(({ type }) => (type === 404 ? [] : type))
  })
const [movingAverage, macd, atr] = [208, 307, 300]

/**
 * Opens the picker again at a tab. Something must have closed it before, such as a tap that added
 * an indicator, since the wait for its rows to disappear would otherwise time out.
 */
async function reopenPicker(tab: string): Promise<void> {
  await rows().first().waitFor({ state: 'detached' })
  await button('Indicators').tap()
  await button(tab).tap()
}

test('indicators can be found by name, added with a tap, and removed one by one or all at once', async () => {
  const searchField = chart.page.getByPlaceholder('Search')
  // The spaces around the word must be ignored, and the word occurs only in the long name of MACD,
  // not in the text of its row.
  await searchField.fill(' divergence ')
  expect(await rowTexts()).toEqual(['MACD'])
  await button('MACD').tap()
  await expect.poll(indicatorTypes).toEqual([macd])

  await reopenPicker('Trend Indicators')
  await button('MA').tap()
  await reopenPicker('Added')
  const averageButton = button('MA MA(10, SMA)')
  expect(await rowTexts()).toEqual(['MACD MACD(12,26,9)', 'MA MA(10, SMA)'])
  // A tap on an added indicator adds another one of its type.
  await averageButton.tap()
  await expect.poll(indicatorTypes).toEqual([macd, movingAverage, movingAverage])

  // Each row shows the settings of its indicator.
  await reopenPicker('Added')
  // The average that was added last is in the last row. Its settings open in a sheet above the
  // picker, hence the last sheet below.
  await rows().last().getByRole('button', { name: 'Edit' }).tap()
  await chart.page.getByText('Moving Average', { exact: true }).waitFor()
  await chart.page.locator('.sheet').last().locator('input').first().fill('50')
  await button('Save').tap()
  await button('MA MA(50, SMA)').waitFor()
  // The other average must still have its period of 10, so an edit affects one indicator and not
  // its whole type.
  await averageButton.waitFor()
  await row('MACD MACD(12,26,9)').getByRole('button', { name: 'Remove Indicator' }).tap()
  await expect.poll(indicatorTypes).toEqual([movingAverage, movingAverage])
  // Calls undo or redo in the page's log, which is kept under the name of a panel.
  const callUndoLog = (action: 'cancel' | 'redo') =>
    chart.page.evaluate((functionName) => {
      const { webchart_history_center: log, webChartPanelArray } = window
      log[functionName](webChartPanelArray[0].name)
    }, action)
  await callUndoLog('cancel')
  expect(await indicatorTypes(), 'undo restores the indicator and its panel').toContain(macd)
  await callUndoLog('redo')
  expect(await indicatorTypes()).toEqual([movingAverage, movingAverage])
  await button('Remove All').tap()
  await button('Delete').tap()
  await expect.poll(indicatorTypes).toEqual([])
  await chart.page.getByText('No data').waitFor()
})

test('the picker shows the settings of an added indicator once the chart has bars', async () => {
  await button('MA').tap()
  await chart.choosePeriod('M5')
  await chart.waitUntilLoaded()
  // The promise below runs its callback at once, so this placeholder is replaced by the real
  // release function before any request is held.
  let sendRequest = () => {}
  const maySend = new Promise<void>((done) => {
    sendRequest = done
  })
  // Holds the requests for bars until the test releases them, which keeps the chart empty while
  // the picker is checked.
  await chart.page.route(/postOrvKline/, async (route) => {
    await maySend
    await route.continue()
  })
  await chart.openSymbol(gold)
  await reopenPicker('Added')
  expect(await rowTexts()).toEqual(['MA'])
  sendRequest()
  // The row must gain its settings while the picker stays open, without being opened again.
  await button('MA MA(10, SMA)').waitFor()
})

test('favourite indicators can be added and dragged into another order, and those of unknown types keep their position', async () => {
  const unknownType = 999
  await chart.page.evaluate(
    (types) => {
      // Writes the favourites straight into the Pinia store, because the picker offers no way to
      // add an unknown type. `Object` only loosens the type for the access to Vue's internals.
      const { $pinia } = Object(document.querySelector('#app')).__vue_app__.config.globalProperties
      $pinia.state.value.chart.collectIndexList = types
    },
    [movingAverage, unknownType, macd],
  )
  await row('ATR').getByRole('button', { name: 'Favorites' }).tap()
  await button('My Favorites').tap()
  expect(await rowTexts()).toEqual(['MA', 'MACD', 'ATR'])

  const touch = await TouchInput.create(chart.page)
  const centreOf = async (name: string) => {
    const box = await row(name).boundingBox()
    if (!box) throw new Error(`${name} isn't visible.`)
    return { x: box.x + 40, y: box.y + box.height / 2 }
  }
  const from = await centreOf('MA')
  const to = await centreOf('ATR')
  touch.press(from)
  // The drag begins once the page marks the row as held, so the finger must not move earlier.
  await chart.page.locator('.held').waitFor()
  // Ends 10 pixels below the middle of the last row, so that the dragged row moves past it.
  await touch.move([from], [{ x: to.x, y: to.y + 10 }], 300)
  await expect.poll(rowTexts).toEqual(['MACD', 'ATR', 'MA'])
  await touch.release()
  // The store held 208, 999, 307 and 300. The visible types take the first, third and fourth place
  // in their new order 307, 300, 208, while 999 stays second.
  await expect.poll(favouriteTypes).toEqual([macd, unknownType, atr, movingAverage])
  expect(await rowTexts()).toEqual(['MACD', 'ATR', 'MA'])
  await expect
    .poll(() => chart.page.evaluate(() => JSON.parse(localStorage.getItem('collectIndexList') ?? '[]')))
    .toEqual([macd, unknownType, atr, movingAverage])
  // Dragging a row must not add its indicator.
  expect(await indicatorTypes()).toEqual([])
})

test('a chart has at most 64 indicators, and the picker greys out those that the tick chart can’t show', async () => {
  await chart.page.evaluate((type) => {
    const panel = window.webChart_GetPanelParamByName(Object.keys(window.panelPointsMap)[0])!
    const count = window.webChart_GetAllDrawIndexFromPanel(panel.name).filter(window.isIndexType).length
    // Fills the chart up to 63 indicators, so that the picker can add exactly one more. With 3
    // present, the loop adds 60.
    for (let i = count; i < 63; i++) window.webChart_NewIndexType(window.createIndicator(type), panel)
  }, movingAverage)
  // The limit also counts the volumes at the bottom, which `indicatorTypes` leaves out. The test
  // therefore compares with this count instead of 64.
  const initialCount = (await indicatorTypes()).length
  await button('MA').tap()
  await expect.poll(async () => (await indicatorTypes()).length).toBe(initialCount + 1)
  await reopenPicker('All')
  await button('MA').tap()
  await chart.page.getByText('You can only add 64').waitFor()
  expect((await indicatorTypes()).length).toBe(initialCount + 1)

  await chart.choosePeriod('Tick')
  await expect.poll(() => row('ATR').getAttribute('class')).toContain('off')
  expect(await row('MACD').getAttribute('class')).not.toContain('off')
})

test('changed settings of an indicator are previewed on the chart, discarded with “Close”, kept with “Save”, and can be undone', async () => {
  const averagePeriod = () =>
    chart.page.evaluate((type) => {
      const { _drawObjArray } = window
      return _drawObjArray.find((obj) => obj.type === type)?.strandOption.option[0].value
    }, movingAverage)
  const legendText = (text: string) => chart.page.locator('.legend').getByText(text)
  const periodField = () => chart.page.locator('.sheet').last().locator('input').first()

  await button('MA').tap()
  await reopenPicker('Added')
  await button('Edit').tap()
  await chart.page.getByText('Moving Average', { exact: true }).waitFor()
  // An empty field and 0 aren't valid periods, so the field returns to 10 when it loses the focus.
  // 30 is accepted.
  for (const [typed, accepted] of [
    ['', '10'],
    ['0', '10'],
    ['30', '30'],
  ]) {
    await periodField().fill(typed)
    await periodField().blur()
    await expect.poll(() => periodField().inputValue()).toBe(accepted)
  }
  // The chart already uses the new period although nothing has been saved. Closing the settings
  // must then bring back 10.
  await expect.poll(averagePeriod).toBe('30')
  await button('Close').last().tap()
  await expect.poll(averagePeriod).toBe('10')
  // The first tap closed the settings, and this one closes the picker below them, so that the
  // legend can be tapped.
  await button('Close').last().tap()
  await rows().first().waitFor({ state: 'detached' })

  await legendText('MA(10').tap()
  await chart.page.locator('.legend').getByRole('button', { name: 'Settings' }).tap()
  await periodField().fill('20')
  await button('Levels').waitFor({ state: 'detached' })
  await button('Save').tap()
  await legendText('MA(20').waitFor()
  // The saved change must be a single step in the log, so one undo leads from 20 back to 10.
  await button('Undo').tap()
  await legendText('MA(10').waitFor()
})
