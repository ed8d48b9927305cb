/** What the page tells of a symbol: its contract, its performance, and the events on its chart. */
import { expect, test } from 'vitest'
import { users } from '../standin/users'
import { ChartPage, gold } from './chartPage'
import { browser, setStage, standin } from './fixtures'

let chart: ChartPage
setStage()

test('the contract stands beside the chart, which keeps its view, though a bar opens and the phone turns meanwhile', async () => {
  chart = await ChartPage.open(browser, standin)
  const { page } = chart
  await chart.hasBars()
  await page.getByText('Last 5 Days').waitFor()
  await chart.scrollBack(40)
  const middle = await chart.middleTime()
  await page.getByRole('button', { name: 'Specification' }).tap()
  await page.getByText('Click to view').tap()
  await page.getByText('Sell Limit').waitFor()
  await page.getByRole('button', { name: 'Close' }).last().tap()
  const nextHour = Date.UTC(2026, 2, 18, 15)
  await chart.emit('quote_tick_socket', { symbolId: gold, time: nextHour, close: 2470 })
  await expect.poll(async () => (await chart.bars())[0][0]).toBe(nextHour)
  for (const [width, height] of [
    [844, 390],
    [390, 844],
  ]) {
    await page.setViewportSize({ width, height })
    await page.waitForTimeout(100)
  }
  await page.getByRole('button', { name: 'Quotes' }).tap()
  await expect.poll(() => chart.middleTime()).toBe(middle)
})

test('a symbol begins at its name and price, however it comes, and only another one takes its contract from a reader', async () => {
  chart = await ChartPage.open(browser, standin)
  const { page } = chart
  const silver = '562512062912135168'
  const place = () => page.evaluate(() => [scrollY, document.querySelector('.page-tabs .active')?.textContent?.trim()])
  const readContract = async () => {
    await chart.hasBars(400)
    await page.getByRole('button', { name: 'Specification' }).tap()
    await page.getByText('Click to view').waitFor()
    await page.evaluate(() => scrollTo(0, 300))
    expect(await place()).toEqual([300, 'Specification'])
  }
  const ways = {
    'the next one': async () => {
      await chart.call('exitChart')
      await chart.openSymbol(silver)
    },
    'the same one again': () => chart.openSymbol(silver),
    'one that was found in the page': () => chart.emit('changeStock', standin.control.stock({ symbolId: gold })),
  }
  for (const [way, open] of Object.entries(ways)) {
    await readContract()
    await open()
    await expect.poll(place, { message: way }).toEqual([0, 'Quotes'])
  }

  await readContract()
  const reloaded = page.waitForResponse(/postOrvKline/)
  await chart.call('reloadChart')
  await reloaded
  const [{ uid, token }] = users
  const hasCharts = page.waitForResponse(/getUserSyncInfo/)
  await chart.call('login', JSON.stringify({ uid, token }))
  await hasCharts
  expect(await place()).toEqual([300, 'Specification'])
})

test('on a slow line, a symbol without a price shows at once that it loads, and what comes late moves nothing', async () => {
  chart = await ChartPage.open(browser, standin)
  const { page } = chart
  await chart.hasBars()
  standin.control.delay({})
  await chart.call('openChart', JSON.stringify({ symbolId: gold, symbolCode: 'XAUUSD' }))
  await page.locator('.first-load').waitFor()
  const top = async () => (await page.locator('.page-tabs').boundingBox())?.y
  const before = await top()
  standin.control.calm()
  await page.getByText('(UTC-4)').waitFor()
  expect(await top()).toBe(before)
})

test('a market says in which state it is, but for one that the page doesn’t know', async () => {
  chart = await ChartPage.open(browser, standin)
  const state = chart.page.locator('.variety-state')
  for (const [id, told] of [
    ['MARKET_1', 'Market Hours'],
    ['MARKET_99', '---'],
    ['MARKET_0', 'Closed'],
  ]) {
    await chart.emit('trade_initialize_socket', { id, data: { stockIds: [gold] } })
    await state.getByText(told).waitFor()
  }
})

test('events come page by page, and a failed page comes at the next tap', async () => {
  chart = await ChartPage.open(browser, standin, { more: { fullType: '1' } })
  const { page } = chart
  await chart.hasBars()
  standin.control.fail({ path: 'getEventItemByTime', times: 1 })
  await chart.showEvents(4)
  const retry = page.getByText('Please try again.')
  await retry.waitFor()
  await retry.tap()
  await page.getByText('What moved the market, part 1', { exact: true }).waitFor()
  await page.getByText('part 10').scrollIntoViewIfNeeded()
  await page.getByText('part 20').waitFor()
})
