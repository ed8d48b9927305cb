/** What a trader does with whole charts: finds a symbol, goes on with a saved chart, lays a template over it, passes it on. */
import type { Browser } from 'playwright'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest'
import { type Standin, startStandin } from '../standin/standin'
import { users } from '../standin/users'
import { launchBrowser } from './browser'
import { ChartPage, gold } from './chartPage'
import { Hand } from './hand'

const euro = '5601'

let browser: Browser
let standin: Standin
let chart: ChartPage
let hand: Hand

beforeAll(async () => {
  browser = await launchBrowser()
})
beforeEach(async () => {
  standin = await startStandin({ now: Date.UTC(2026, 2, 18, 14) })
  const [user] = users
  chart = await ChartPage.open(browser, standin, { user, account: user.accounts[0], more: { fullType: '1' } })
  hand = await Hand.on(chart.page)
  await chart.hasBars()
})
afterEach(async () => {
  expect(chart.errors).toEqual([])
  await chart.close()
  await standin.close()
})
afterAll(() => browser.close())

const tap = (selector: string, hasText?: string) => chart.page.locator(selector, { hasText }).first().tap()

/** A horizontal line, for which one tap is enough. */
async function drawLine(y: number): Promise<void> {
  await chart.page.evaluate(() => Object(window).webChart_SetCurrentToolType(6))
  await chart.page.waitForFunction(() => Object(window)._curDrawingToolType === 6)
  await hand.tap({ x: 150, y })
}

/** The symbol on the chart, and how many lines lie on it. */
const shown = () =>
  chart.page.evaluate(() => {
    const { _drawObjArray, webChartPanelArray } = Object(window)
    return [
      webChartPanelArray[0].stock.symbolId,
      _drawObjArray.filter(({ type }: { type: number }) => type === 6).length,
    ]
  })

test('another symbol is found by a part of its name, and takes over the chart with its line', async () => {
  await drawLine(300)
  await tap('.full-toolbar .symbol')
  await tap('.sheet .tabs button', 'Forex')
  await chart.page.locator('.sheet input').fill('euro')
  await chart.page.locator('.sheet input').press('Enter')
  await expect.poll(() => chart.page.locator('.sheet .found').count()).toBe(1)
  await tap('.sheet .found b')
  await expect.poll(shown).toEqual([euro, 1])
  await chart.hasBars()
  await chart.expectMarketBars(1, 1, euro)
})

test('a saved chart opens as it was, also right after a change of the chart before, and can be deleted', async () => {
  await drawLine(300)
  await expect.poll(async () => (await chart.savedCharts()).length).toBe(1)
  await chart.openSymbol(euro)
  await chart.hasBars()
  await drawLine(250)
  await drawLine(450)
  await tap('.full-toolbar .symbol')
  await tap('.sheet .found button', 'Open')
  await expect.poll(shown).toEqual([gold, 1])
  await chart.hasBars()
  await chart.expectMarketBars(1, 1)

  await tap('.full-toolbar .symbol')
  const saved = chart.page.locator('.sheet .found', { has: chart.page.getByText('Open', { exact: true }) })
  expect(await saved.locator('b').allTextContents()).toEqual(['EUR-USD, H1', 'XAU-USD, H1'])
  await saved.last().getByLabel('Delete').tap()
  await tap('.van-dialog__confirm')
  await expect.poll(() => saved.count()).toBe(1)
  await saved.getByText('Open').tap()
  await expect.poll(shown).toEqual([euro, 2])
})
