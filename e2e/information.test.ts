/** What the page tells of a symbol: its contract, its performance, and the events on its chart. */
import { expect, test } from 'vitest'
import { ChartPage, gold } from './chartPage'
import { browser, setStage, standin } from './stage'

let chart: ChartPage
setStage()

test('the contract stands beside the chart, which keeps its view', async () => {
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
  await page.getByRole('button', { name: 'Quotes' }).tap()
  await expect.poll(() => chart.middleTime()).toBe(middle)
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
