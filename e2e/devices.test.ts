/** One user with two phones: what is drawn on either stays, whatever line, clock and moment it meets. */
import type { Browser } from 'playwright'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest'
import { type Standin, startStandin } from '../standin/standin'
import { call, trader } from '../standin/testing'
import { launchBrowser, phone } from './browser'
import { ChartPage } from './chartPage'
import { Hand } from './hand'

let browser: Browser
let standin: Standin
let first: Device
let second: Device

beforeAll(async () => {
  browser = await launchBrowser()
})
beforeEach(async () => {
  standin = await startStandin({ now: Date.UTC(2026, 2, 18, 14) })
  first = await Device.start()
  await first.draw(200)
  await expect.poll(() => served().then((charts) => charts.length)).toBe(1)
  second = await Device.start()
  await expect.poll(second.lines).toEqual(await first.lines())
})
afterEach(async () => {
  expect([...first.chart.errors, ...second.chart.errors]).toEqual([])
  await Promise.all([first, second].map(({ chart }) => chart.page.context().close()))
  await standin.close()
})
afterAll(() => browser.close())

/** The charts that the server has. */
const served = async (): Promise<{ name: string; drawList: { name: string; type: number }[] }[]> =>
  (await call(standin, trader, 'GET /quotes/syncLine/getUserSyncInfo')).data.userSyncLineList

class Device {
  private constructor(
    readonly chart: ChartPage,
    private readonly hand: Hand,
  ) {}

  /** In full screen, which goes on with the saved chart. */
  static async start(behind = 0): Promise<Device> {
    const context = await browser.newContext(phone)
    const chart = await ChartPage.open(context, standin, {
      ...trader,
      more: { fullType: '1' },
      behind,
    })
    await chart.hasBars()
    return new Device(chart, await Hand.on(chart.page))
  }

  /** A horizontal line, for which one tap is enough. */
  async draw(y: number): Promise<void> {
    await this.chart.page.evaluate(() => Object(window).webChart_SetCurrentToolType(6))
    await this.chart.page.waitForFunction(() => Object(window)._curDrawingToolType === 6)
    await this.hand.tap({ x: 150, y })
  }

  /** The names of the lines on the chart. */
  lines = (): Promise<string[]> =>
    this.chart.page.evaluate(() =>
      Object(window)
        ._drawObjArray.filter(({ type }: { type: number }) => type === 6)
        .map(({ name }: { name: string }) => name)
        .sort(),
    )

  async sleep(): Promise<void> {
    await this.chart.page.context().setOffline(true)
    standin.control.cut({ socket: 'quote' })
  }
  wake = () => this.chart.page.context().setOffline(false)
}

const bothHave = async (count: number) => {
  await expect.poll(async () => (await first.lines()).length, { timeout: 15_000 }).toBe(count)
  await expect.poll(second.lines, { timeout: 15_000 }).toEqual(await first.lines())
  await expect.poll(async () => (await served())[0].drawList.filter(({ type }) => type === 6).length).toBe(count)
}

test('lines drawn on one phone outlive the first line of another that has slept, and so does a deletion', async () => {
  await first.sleep()
  for (const y of [300, 400, 500]) await second.draw(y)
  await expect.poll(async () => (await served())[0].drawList.length).toBe(4)
  await first.draw(600)
  await first.wake()
  await bothHave(5)
})
