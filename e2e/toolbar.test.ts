/** The bars around the chart and their sheets, under a trader's thumb. */
import { expect, test } from 'vitest'
import { ChartPage } from './chartPage'
import { browser, setStage, standin } from './fixtures'
import { Hand } from './gestures'

let chart: ChartPage

setStage()

const button = (name: string) => chart.page.getByRole('button', { name, exact: true })
const period = async () => (await chart.store<{ currentPeriod: { name: string } }>('chart')).currentPeriod.name

test('a period is chosen above the chart or in the sheet, made, and made a favourite by a long press', async () => {
  chart = await ChartPage.open(browser, standin)
  await chart.hasBars()
  await button('M15').tap()
  await expect.poll(period).toBe('M15')
  await chart.hasBars()
  await chart.expectMarketBars(0, 15)

  const all = chart.page.locator('.quick-bar .more')
  await all.tap()
  await button('Add Timeframe').tap()
  const count = chart.page.getByRole('textbox', { name: 'Timeframe' })
  await count.fill('60')
  await chart.page.getByText('This timeframe already exists').waitFor()
  expect(await button('Done').isDisabled()).toBe(true)
  await count.fill('90')
  await button('Done').tap()
  await chart.page.getByText('Timeframe added').waitFor()
  // On its way down, the sheet still lies over the new period.
  await count.waitFor({ state: 'hidden' })

  // A second of rest on the new period, and it stands above the chart.
  const own = button('M90')
  await own.scrollIntoViewIfNeeded()
  const place = (await own.boundingBox())!
  const hand = await Hand.on(chart.page)
  hand.put({ x: place.x + 20, y: place.y + 20 })
  await chart.page.locator('.quick-bar').getByText('M90').waitFor()
  await hand.lift()
  await own.last().tap()
  await expect.poll(period).toBe('M90')
  await chart.hasBars()
  await chart.expectMarketBars(0, 90)
  await chart.page.reload()
  await chart.openSymbol('5625')
  await button('M90').waitFor()
})

test('undo brings back the kind of chart that was changed in the menu, and each of two periods', async () => {
  chart = await ChartPage.open(browser, standin, { more: { fullType: '1' } })
  await chart.hasBars()
  const kind = async () => (await chart.store<{ panelData: { kLineStyle: number } }>('chart')).panelData.kLineStyle
  const candles = await kind()
  await button('More').tap()
  await chart.page.getByText('Chart Type').tap()
  await chart.page.getByText('Area Chart').tap()
  await expect.poll(kind).not.toBe(candles)
  const undo = () =>
    chart.page.evaluate(() =>
      Object(window).webchart_history_center.cancel(Object.keys(Object(window).panelPointsMap)[0]),
    )
  await undo()
  await expect.poll(kind).toBe(candles)

  // The bars of the first one may never have come.
  for (const name of ['M5', 'M15']) await chart.choosePeriod(name)
  await undo()
  expect(await period()).toBe('M5')
  await undo()
  expect(await period()).toBe('H1')
})

test('what is typed into the search without searching for it leaves the list on show its next pages', async () => {
  chart = await ChartPage.open(browser, standin, { more: { fullType: '1' } })
  const { page } = chart
  const asked: string[] = []
  let first: { data: { pageDatas: object[] } } | undefined
  await page.route(/marketListByKey/, async (route) => {
    const { searchParams } = new URL(route.request().url())
    const index = searchParams.get('pageIndex')
    asked.push(`${index} ${searchParams.get('key') ?? ''}`)
    first ??= await (await route.fetch()).json()
    const pageDatas = Array.from({ length: 30 }, (_, i) => ({ ...first?.data.pageDatas[0], symbolId: `${index}${i}` }))
    await route.fulfill({ json: { ...first, data: { pageDatas, totalCount: 60 } } })
  })
  await page.locator('.legend .symbol').tap()
  const search = page.locator('.sheet').getByPlaceholder('Search')
  await search.fill('eur')
  await button('Forex').tap()
  const rows = page.locator('.sheet .found')
  await expect.poll(() => rows.count()).toBe(30)
  await search.fill('euro')
  await rows.last().scrollIntoViewIfNeeded()
  await expect.poll(() => rows.count()).toBe(60)
  expect(asked).toEqual(['1 eur', '2 eur'])
})
