/** A trader puts indicators on the chart, sets them, sorts the favourite ones, and takes them off again. */
import { beforeEach, expect, test } from 'vitest'
import { ChartPage, gold } from './chartPage'
import { browser, setStage, standin } from './fixtures'
import { Hand } from './gestures'

let chart: ChartPage

setStage()
beforeEach(async () => {
  chart = await ChartPage.open(browser, standin, { more: { fullType: '1' } })
  await chart.hasBars()
  await button('Indicators').tap()
  await rows().first().waitFor()
})

const button = (name: string) => chart.page.getByRole('button', { name, exact: true })
/** The row that a finger carries has a copy. */
const rows = () => chart.page.locator('.side-row:not(.sortable-fallback)')
const names = async () => (await rows().allInnerTexts()).map((text) => text.trim().replace(/\s+/g, ' '))
const row = (name: string) => rows().filter({ has: button(name) })
const favourites = async () => (await chart.store<{ collectIndexList: number[] }>('chart')).collectIndexList

/** The codes of the indicators on the chart, without the volume at its foot. */
const indicators = (): Promise<number[]> =>
  chart.page.evaluate(() => {
    const { _drawObjArray, isIndexType } = Object(window)
    return _drawObjArray.filter(isIndexType).flatMap(({ type }: { type: number }) => (type === 404 ? [] : type))
  })
const [movingAverage, macd, atr] = [208, 307, 300]

async function openAgain(tab: string): Promise<void> {
  await rows().first().waitFor({ state: 'detached' })
  await button('Indicators').tap()
  await button(tab).tap()
}

test('an indicator is found by its name and added with a tap; one or all are taken off again', async () => {
  const search = chart.page.getByPlaceholder('Search')
  await search.fill(' divergence ')
  expect(await names()).toEqual(['MACD'])
  await button('MACD').tap()
  await expect.poll(indicators).toEqual([macd])

  await openAgain('Trend Indicators')
  await button('MA').tap()
  await openAgain('Added')
  const average = button('MA MA(10, SMA)')
  expect(await names()).toEqual(['MACD MACD(12,26,9)', 'MA MA(10, SMA)'])
  // One more of the same.
  await average.tap()
  await expect.poll(indicators).toEqual([macd, movingAverage, movingAverage])

  // Each says which one it is.
  await openAgain('Added')
  await rows().last().getByRole('button', { name: 'Edit' }).tap()
  await chart.page.getByText('Moving Average', { exact: true }).waitFor()
  await chart.page.locator('.sheet').last().locator('input').first().fill('50')
  await button('Save').tap()
  await button('MA MA(50, SMA)').waitFor()
  await average.waitFor()
  await row('MACD MACD(12,26,9)').getByRole('button', { name: 'Remove Indicator' }).tap()
  await expect.poll(indicators).toEqual([movingAverage, movingAverage])
  const step = (way: 'cancel' | 'redo') =>
    chart.page.evaluate((name) => {
      const { webchart_history_center: log, webChartPanelArray } = Object(window)
      log[name](webChartPanelArray[0].name)
    }, way)
  await step('cancel')
  expect(await indicators(), 'with its panel').toContain(macd)
  await step('redo')
  expect(await indicators()).toEqual([movingAverage, movingAverage])
  await button('Remove All').tap()
  await button('Delete').tap()
  await expect.poll(indicators).toEqual([])
  await chart.page.getByText('No data').waitFor()
})

test('an added indicator says which one it is as soon as there are bars for it', async () => {
  await button('MA').tap()
  await chart.choosePeriod('M5')
  await chart.isLoaded()
  let answer = () => {}
  const answered = new Promise<void>((done) => {
    answer = done
  })
  await chart.page.route(/postOrvKline/, async (route) => {
    await answered
    await route.continue()
  })
  await chart.openSymbol(gold)
  await openAgain('Added')
  expect(await names()).toEqual(['MA'])
  answer()
  await button('MA MA(10, SMA)').waitFor()
})

test('favourites are starred and dragged into an order; one that the list does not know keeps its place', async () => {
  const unknown = 999
  await chart.page.evaluate(
    (codes) => {
      const { $pinia } = Object(document.querySelector('#app')).__vue_app__.config.globalProperties
      $pinia.state.value.chart.collectIndexList = codes
    },
    [movingAverage, unknown, macd],
  )
  await row('ATR').getByRole('button', { name: 'Favorites' }).tap()
  await button('My Favorites').tap()
  expect(await names()).toEqual(['MA', 'MACD', 'ATR'])

  const hand = await Hand.on(chart.page)
  const middle = async (name: string) => {
    const box = await row(name).boundingBox()
    if (!box) throw new Error(`${name} isn't on show.`)
    return { x: box.x + 40, y: box.y + box.height / 2 }
  }
  const from = await middle('MA')
  const to = await middle('ATR')
  hand.put(from)
  await chart.page.locator('.held').waitFor()
  await hand.move([from], [{ x: to.x, y: to.y + 10 }], 300)
  await expect.poll(names).toEqual(['MACD', 'ATR', 'MA'])
  await hand.lift()
  await expect.poll(favourites).toEqual([macd, unknown, atr, movingAverage])
  expect(await names()).toEqual(['MACD', 'ATR', 'MA'])
  await expect
    .poll(() => chart.page.evaluate(() => JSON.parse(localStorage.getItem('collectIndexList') ?? '[]')))
    .toEqual([macd, unknown, atr, movingAverage])
  // The row was carried, not tapped.
  expect(await indicators()).toEqual([])
})

test('what the tick chart cannot show is greyed there, and no chart takes more than 64', async () => {
  await chart.page.evaluate((type) => {
    const engine = Object(window)
    const panel = engine.webChart_GetPanelParamByName(Object.keys(engine.panelPointsMap)[0])
    const count = engine.webChart_GetAllDrawIndexFromPanel(panel.name).filter(engine.isIndexType).length
    for (let i = count; i < 63; i++) engine.webChart_NewIndexType(engine.createIndicator(type), panel)
  }, movingAverage)
  const count = (await indicators()).length
  await button('MA').tap()
  await expect.poll(async () => (await indicators()).length).toBe(count + 1)
  await openAgain('All')
  await button('MA').tap()
  await chart.page.getByText('You can only add 64').waitFor()
  expect((await indicators()).length).toBe(count + 1)

  await chart.choosePeriod('Tick')
  await expect.poll(() => row('ATR').getAttribute('class')).toContain('off')
  expect(await row('MACD').getAttribute('class')).not.toContain('off')
})

test('settings are tried on the chart, dropped with the cross, kept with "Save", and undone', async () => {
  const period = () =>
    chart.page.evaluate((type) => {
      const { _drawObjArray } = Object(window)
      return _drawObjArray.find((obj: { type: number }) => obj.type === type).strandOption.option[0].value
    }, movingAverage)
  const legend = (text: string) => chart.page.locator('.legend').getByText(text)
  const field = () => chart.page.locator('.sheet').last().locator('input').first()

  await button('MA').tap()
  await openAgain('Added')
  await button('Edit').tap()
  await chart.page.getByText('Moving Average', { exact: true }).waitFor()
  for (const [typed, kept] of [
    ['', '10'],
    ['0', '10'],
    ['30', '30'],
  ]) {
    await field().fill(typed)
    await field().blur()
    await expect.poll(() => field().inputValue()).toBe(kept)
  }
  await expect.poll(period).toBe('30')
  await button('Close').last().tap()
  await expect.poll(period).toBe('10')
  await button('Close').last().tap()
  await rows().first().waitFor({ state: 'detached' })

  await legend('MA(10').tap()
  await chart.page.locator('.legend').getByRole('button', { name: 'Settings' }).tap()
  await field().fill('20')
  await button('Levels').waitFor({ state: 'detached' })
  await button('Save').tap()
  await legend('MA(20').waitFor()
  await button('Undo').tap()
  await legend('MA(10').waitFor()
})
