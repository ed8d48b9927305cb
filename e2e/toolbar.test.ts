/** Tests of the toolbars around the chart and of the sheets that they open. */
import { expect, test } from 'vitest'
import { ChartPage } from './chartPage'
import type { ChartWindow } from './chartWindow'
import { browser, setUpFixtures, standin } from './fixtures'
import { TouchInput } from './gestures'

declare const window: ChartWindow

let chart: ChartPage

setUpFixtures()

/**
 * The function reads `chart` when it is called, so it finds buttons on the page of the running
 * test. Without `exact`, a name such as M1 would also match M15.
 */
const button = (name: string) => chart.page.getByRole('button', { name, exact: true })
const period = async () => (await chart.storeState<{ currentPeriod: { name: string } }>('chart')).currentPeriod.name

test('periods can be selected above the chart and in the sheet, created, and made favourites with a long press', async () => {
  chart = await ChartPage.open(browser, standin)
  await chart.waitForBars()
  await button('M15').tap()
  await expect.poll(period).toBe('M15')
  await chart.waitForBars()
  await chart.expectMarketBars(0, 15)

  const moreButton = chart.page.locator('.quick-bar .more')
  await moreButton.tap()
  await button('Add Timeframe').tap()
  const countField = chart.page.getByRole('textbox', { name: 'Timeframe' })
  // A count of 60 duplicates an existing period and must keep the button disabled, while 90 is
  // accepted and appears as M90.
  await countField.fill('60')
  await chart.page.getByText('This timeframe already exists').waitFor()
  expect(await button('Done').isDisabled()).toBe(true)
  await countField.fill('90')
  await button('Done').tap()
  await chart.page.getByText('Timeframe added').waitFor()
  // Waits until the sheet has closed, because it covers the new period until then.
  await countField.waitFor({ state: 'hidden' })

  // A long press on the new period adds it to the bar above the chart.
  const newPeriod = button('M90')
  await newPeriod.scrollIntoViewIfNeeded()
  const box = (await newPeriod.boundingBox())!
  const touch = await TouchInput.create(chart.page)
  // The finger stays down until the bar shows M90, so the test needs no fixed duration for the
  // long press.
  touch.press({ x: box.x + 20, y: box.y + 20 })
  await chart.page.locator('.quick-bar').getByText('M90').waitFor()
  await touch.release()
  // M90 is now also in the bar above the chart, so the locator can match two buttons, and a tap
  // needs exactly one.
  await newPeriod.last().tap()
  await expect.poll(period).toBe('M90')
  await chart.waitForBars()
  await chart.expectMarketBars(0, 90)
  // Reloading discards the state in memory, so M90 appears afterwards only if the favourite was
  // stored.
  await chart.page.reload()
  await chart.openSymbol('5625')
  await button('M90').waitFor()
})

test('undo restores the bar display that was changed in the menu, and goes back through the chosen periods one by one', async () => {
  chart = await ChartPage.open(browser, standin, { query: { fullType: '1' } })
  await chart.waitForBars()
  const barDisplay = async () =>
    (await chart.storeState<{ panelData: { kLineStyle: number } }>('chart')).panelData.kLineStyle
  const initialDisplay = await barDisplay()
  await button('More').tap()
  await chart.page.getByText('Chart Type').tap()
  await chart.page.getByText('Area Chart').tap()
  await expect.poll(barDisplay).not.toBe(initialDisplay)
  const undo = () =>
    chart.page.evaluate(() => window.webchart_history_center.cancel(Object.keys(window.panelPointsMap)[0]))
  await undo()
  await expect.poll(barDisplay).toBe(initialDisplay)

  // The bars of M5 may not have loaded when M15 is selected.
  for (const name of ['M5', 'M15']) await chart.choosePeriod(name)
  // The periods were H1, M5 and M15, so the first undo must lead to M5 and the second to H1.
  // Nothing polls here: the period must have changed by the time the call returns.
  await undo()
  expect(await period()).toBe('M5')
  await undo()
  expect(await period()).toBe('H1')
})

test('scrolling loads more results of the last search, even if the user has typed another text since then', async () => {
  chart = await ChartPage.open(browser, standin, { query: { fullType: '1' } })
  const { page } = chart
  const requests: string[] = []
  let firstPage: { data: { pageDatas: object[] } } | undefined
  await page.route(/marketListByKey/, async (route) => {
    const { searchParams } = new URL(route.request().url())
    const pageIndex = searchParams.get('pageIndex')
    requests.push(`${pageIndex} ${searchParams.get('key') ?? ''}`)
    // Only the first request reaches the server. Its response is kept as the pattern for all
    // pages.
    firstPage ??= await (await route.fetch()).json()
    // Each page repeats the first result 30 times. The page index in front of the row number keeps
    // the ids distinct: 10 to 129 on page 1 and 20 to 229 on page 2. The total of 60 announces
    // exactly one more page.
    const pageDatas = Array.from({ length: 30 }, (_, i) => ({
      ...firstPage?.data.pageDatas[0],
      symbolId: `${pageIndex}${i}`,
    }))
    await route.fulfill({ json: { ...firstPage, data: { pageDatas, totalCount: 60 } } })
  })
  await page.locator('.legend .symbol').tap()
  const search = page.locator('.sheet').getByPlaceholder('Search')
  await search.fill('eur')
  await button('Forex').tap()
  const rows = page.locator('.sheet .found')
  await expect.poll(() => rows.count()).toBe(30)
  // This text is typed but not searched for, so the next page must still use the key "eur".
  await search.fill('euro')
  await rows.last().scrollIntoViewIfNeeded()
  await expect.poll(() => rows.count()).toBe(60)
  // The exact list also shows that typing alone sends no request and that no page is loaded twice.
  expect(requests).toEqual(['1 eur', '2 eur'])
})
