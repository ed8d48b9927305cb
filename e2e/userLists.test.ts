/** What a user has on every device stays whole on a bad line: favourites, templates and periods. */
import type { Browser } from 'playwright'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest'
import { type Standin, startStandin } from '../standin/standin'
import { call, trader } from '../standin/testing'
import { users } from '../standin/users'
import { launchBrowser } from './browser'
import { ChartPage, gold } from './chartPage'

let browser: Browser
let standin: Standin
let chart: ChartPage

beforeAll(async () => {
  browser = await launchBrowser()
})
beforeEach(async () => {
  standin = await startStandin({ now: Date.UTC(2026, 2, 18, 14, 20) })
})
afterEach(async () => {
  expect(chart.errors).toEqual([])
  await chart.close()
  await standin.close()
})
afterAll(() => browser.close())

const button = (name: string) => chart.page.getByRole('button', { name, exact: true })
async function openChart(): Promise<void> {
  chart = await ChartPage.open(browser, standin, { ...trader, more: { fullType: '1' } })
  await chart.hasBars()
}

test('a star set on a bad line joins what other phones have starred, also after a restart, and is nobody else’s', async () => {
  const starElsewhere = (...drawTool: number[]) =>
    call(standin, trader, 'POST /quotes/syncLine/postUseChartConfig', { drawTool })
  const onServer = async (user = trader.user) =>
    (await call(standin, { user }, 'GET /quotes/syncLine/getUseChartConfig')).data.drawTool
  const shown = async () => (await chart.store<{ collectDrawList: number[] }>('chart')).collectDrawList
  const [horizontal, vertical, trendline, circle] = [6, 7, 9, 74]

  await starElsewhere(horizontal, vertical)
  standin.control.fail({ path: 'getUseChartConfig', status: 503 })
  await openChart()
  await button('Drawing').tap()
  await button('Shapes').tap()
  const row = chart.page.locator('.side-row').filter({ hasText: 'Circle' })
  await row.getByRole('button', { name: 'Favorites' }).tap()
  await button('Close').last().tap()
  await chart.page.locator('.holder').getByRole('button', { name: 'Circle' }).waitFor()

  await chart.page.reload()
  await chart.openSymbol(gold)
  expect(await shown()).toContain(circle)
  await starElsewhere(horizontal, trendline)
  standin.control.calm()
  await expect.poll(() => onServer(), { timeout: 5000 }).toEqual([horizontal, trendline, circle])
  await expect.poll(shown).toEqual([horizontal, trendline, circle])

  const [, { uid, token }] = users
  await chart.call('login', JSON.stringify({ uid, token }))
  await expect.poll(() => onServer(users[1])).toEqual(await shown())
  expect(await shown()).not.toContain(circle)
})
