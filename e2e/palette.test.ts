/** A trader draws on the chart: the palette, the favourites, the drawing manager, undo and redo. */
import type { Browser } from 'playwright'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest'
import { type Standin, startStandin } from '../standin/standin'
import { launchBrowser } from './browser'
import { ChartPage } from './chartPage'
import { Hand } from './hand'

let browser: Browser
let standin: Standin
let chart: ChartPage
let hand: Hand

beforeAll(async () => {
  browser = await launchBrowser()
})
beforeEach(async () => {
  standin = await startStandin({ now: Date.UTC(2026, 2, 18, 14, 20) })
  chart = await ChartPage.open(browser, standin, { more: { fullType: '1' } })
  await chart.hasBars()
  hand = await Hand.on(chart.page)
})
afterEach(async () => {
  expect(chart.errors).toEqual([])
  await chart.close()
  await standin.close()
})
afterAll(() => browser.close())

const button = (name: string) => chart.page.getByRole('button', { name, exact: true })
const status = () => chart.page.getByRole('status')
const toolInHand = async () => (await chart.store<{ currentTool?: number }>('chart')).currentTool

/** The codes of the drawings on the chart, in the order of their making. */
const drawings = (): Promise<number[]> =>
  chart.page.evaluate(() => {
    const { _drawObjArray } = Object(window)
    return _drawObjArray.map(({ type }: { type: number }) => type).filter((type: number) => type < 200)
  })

async function chooseTool(group: string, tool: string): Promise<void> {
  await button('Drawing').tap()
  await button(group).tap()
  await button(tool).tap()
  await expect.poll(toolInHand).toBeDefined()
  await status().getByText(tool).waitFor()
  // Its sheet has gone down.
  await button(group).waitFor({ state: 'detached' })
}
const trendline = 9

test('a line is drawn with two taps, undone and redone; with "Stay in Drawing Mode" the next one follows at once', async () => {
  await chooseTool('Lines', 'Trendline')
  await hand.tap({ x: 80, y: 300 })
  await status().getByText('1 /2').waitFor()
  await hand.tap({ x: 220, y: 360 })
  await expect.poll(drawings).toEqual([trendline])
  expect(await toolInHand()).toBeUndefined()
  await status().waitFor({ state: 'detached' })

  await hand.tap({ x: 300, y: 500 })
  await button('Undo').tap()
  await expect.poll(drawings).toEqual([])
  expect(await button('Undo').isDisabled()).toBe(true)
  await button('Redo').tap()
  await expect.poll(drawings).toEqual([trendline])

  await button('Drawing').tap()
  await button('Stay in Drawing Mode').tap()
  await button('Trendline').tap()
  await status().getByText('0 /2').waitFor()
  for (const y of [420, 470]) {
    await hand.tap({ x: 80, y })
    await hand.tap({ x: 220, y: y + 20 })
  }
  await expect.poll(drawings).toEqual([trendline, trendline, trendline])
  await status().getByText('0 /2').waitFor()
  await status().getByRole('button', { name: 'Cancel' }).tap()
  await status().waitFor({ state: 'detached' })
  expect(await toolInHand()).toBeUndefined()
})
