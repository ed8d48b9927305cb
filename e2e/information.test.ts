/**
 * Tests what the page shows about a symbol: its specification, the state of its market, and the events on its chart.
 */
import { expect, test } from 'vitest'
import { users } from '../standin/users'
import { ChartPage, gold } from './chartPage'
import { browser, setUpFixtures, standin } from './fixtures'

let chart: ChartPage
setUpFixtures()

test('the chart keeps its view while the user reads the specification, even if a new bar begins and the phone is rotated', async () => {
  chart = await ChartPage.open(browser, standin)
  const { page } = chart
  await chart.waitForBars()
  await page.getByText('Last 5 Days').waitFor()
  // The middle of the view is in the middle of a bar, because the price axis may change its width by a few pixels.
  await chart.scrollBack(40.5)
  const initialTime = await chart.middleTime()
  await page.getByRole('button', { name: 'Specification' }).tap()
  await page.getByText('Click to view').tap()
  await page.getByText('Sell Limit').waitFor()
  await page.getByRole('button', { name: 'Close' }).last().tap()
  // Months count from 0 here, so 2 is March. A quote at the start of the next hour makes the chart
  // begin a new bar.
  const nextHour = Date.UTC(2026, 2, 18, 15)
  await chart.emit('quote_tick_socket', { symbolId: gold, time: nextHour, close: 2470 })
  // Bars are listed from the newest to the oldest. The new one must exist before the phone is
  // rotated, or the test wouldn't cover its effect on the view.
  await expect.poll(async () => (await chart.bars())[0][0]).toBe(nextHour)
  for (const [width, height] of [
    [844, 390],
    [390, 844],
  ]) {
    await page.setViewportSize({ width, height })
    await page.waitForTimeout(100)
  }
  await page.getByRole('button', { name: 'Quotes' }).tap()
  // Compares times rather than positions, because the new bar moves each older bar by one place.
  await expect.poll(() => chart.middleTime()).toBe(initialTime)
})

test('opening a symbol scrolls the page to its top, while a reload of the bars and a sign-in keep the scroll position', async () => {
  chart = await ChartPage.open(browser, standin)
  const { page } = chart
  const silver = '562512062912135168'
  const pagePosition = () =>
    page.evaluate(() => [scrollY, document.querySelector('.page-tabs .active')?.textContent?.trim()])
  // Brings the page into a state that opening a symbol has to reset. The check at its end matters,
  // since a page too short to scroll by 300 pixels would make the later checks meaningless.
  const readSpecification = async () => {
    await chart.waitForBars(400)
    await page.getByRole('button', { name: 'Specification' }).tap()
    await page.getByText('Click to view').waitFor()
    await page.evaluate(() => scrollTo(0, 300))
    expect(await pagePosition()).toEqual([300, 'Specification'])
  }
  // The order counts: the second way needs the silver chart that the first one opened, and the
  // third must choose a symbol other than silver.
  const waysToOpen = {
    'another symbol': async () => {
      await chart.call('exitChart')
      await chart.openSymbol(silver)
    },
    'the same symbol again': () => chart.openSymbol(silver),
    'a symbol chosen on the page': () => chart.emit('changeStock', standin.control.stock({ symbolId: gold })),
  }
  for (const [name, open] of Object.entries(waysToOpen)) {
    await readSpecification()
    await open()
    await expect.poll(pagePosition, { message: name }).toEqual([0, 'Quotes'])
  }

  await readSpecification()
  // Both waits start before their call. The position is checked only after the two responses, as
  // an earlier check could miss a late jump.
  const barsResponse = page.waitForResponse(/postOrvKline/)
  await chart.call('reloadChart')
  await barsResponse
  const [{ uid, token }] = users
  const chartsResponse = page.waitForResponse(/getUserSyncInfo/)
  await chart.call('login', JSON.stringify({ uid, token }))
  await chartsResponse
  expect(await pagePosition()).toEqual([300, 'Specification'])
})

test('a symbol without a price shows that it is loading, and data that arrives later doesn’t shift the contents of the page', async () => {
  chart = await ChartPage.open(browser, standin)
  const { page } = chart
  await chart.waitForBars()
  // Names no path, so the delay isn't limited to one kind of request, and the page has only the id
  // and the code from the call below.
  standin.control.delay({})
  await chart.call('openChart', JSON.stringify({ symbolId: gold, symbolCode: 'XAUUSD' }))
  await page.locator('.first-load').waitFor()
  const tabsTop = async () => (await page.locator('.page-tabs').boundingBox())?.y
  // Measured while the placeholder is visible. The tabs must have the same position once the
  // details have arrived, so the placeholder has to take up as much room as they do.
  const initialTop = await tabsTop()
  standin.control.calm()
  await page.getByText('(UTC-4)').waitFor()
  expect(await tabsTop()).toBe(initialTop)
})

test('the page shows the state of the market, and “---” for an unknown state', async () => {
  chart = await ChartPage.open(browser, standin)
  const stateText = chart.page.locator('.variety-state')
  // The unknown state comes between two known ones, which also shows that the page recovers from
  // it.
  for (const [id, text] of [
    ['MARKET_1', 'Market Hours'],
    ['MARKET_99', '---'],
    ['MARKET_0', 'Closed'],
  ]) {
    await chart.emit('trade_initialize_socket', { id, data: { stockIds: [gold] } })
    await stateText.getByText(text).waitFor()
  }
})

test('the list of events loads in batches, and a tap on its error message repeats the failed request', async () => {
  chart = await ChartPage.open(browser, standin, { query: { fullType: '1' } })
  const { page } = chart
  await chart.waitForBars()
  // Only one request fails, so the repeated one succeeds.
  standin.control.fail({ path: 'getEventItemByTime', times: 1 })
  await chart.openEventList(4)
  const retryButton = page.getByText('Please try again.')
  await retryButton.waitFor()
  await retryButton.tap()
  // Without `exact`, this text would also match parts 10 to 19.
  await page.getByText('What moved the market, part 1', { exact: true }).waitFor()
  // Scrolling to the end of the first ten events makes the page request the next batch, which ends
  // with part 20.
  await page.getByText('part 10').scrollIntoViewIfNeeded()
  await page.getByText('part 20').waitFor()
})
