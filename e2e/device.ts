/** One of a user's phones, with the chart page in full screen. */
import type { BrowserContext } from 'playwright'
import { expect } from 'vitest'
import { call, trader } from '../standin/testing'
import { users } from '../standin/users'
import { phone } from './browser'
import { ChartPage, takeTool } from './chartPage'
import { browser, standin } from './fixtures'
import { Hand } from './gestures'

const line = 6

/** The charts that the server has. */
export const served = async (): Promise<
  {
    name: string
    panelInfo: { period: string; stock: { symbolId: string } }
    drawList: { name: string; type: number; symbolId: string }[]
  }[]
> => (await call(standin, trader, 'GET /quotes/syncLine/getUserSyncInfo')).data.userSyncLineList

export class Device {
  private constructor(
    readonly chart: ChartPage,
    private readonly hand: Hand,
  ) {}

  /** In full screen, which goes on with the saved chart. A phone that is used again knows the charts that it had. */
  static async start({
    context,
    behind = 0,
    visitor = trader,
  }: {
    context?: BrowserContext
    behind?: number
    visitor?: typeof trader
  } = {}): Promise<Device> {
    const app = context ?? (await browser.newContext(phone))
    const chart = await ChartPage.open(app, standin, { ...visitor, more: { fullType: '1' }, behind })
    await chart.hasBars()
    return new Device(chart, await Hand.on(chart.page))
  }

  async restart(behind: number): Promise<Device> {
    const context = this.chart.page.context()
    await this.chart.close()
    return Device.start({ context, behind })
  }

  /** A guest or another user becomes this one. */
  async signIn({ uid, token, accounts } = users[0]): Promise<void> {
    const [{ id: acctId, bindId, token: orvToken }] = accounts
    await this.chart.call('login', JSON.stringify({ uid, token, acctId, bindId, orvToken }))
  }

  tap = (y: number) => this.hand.tap({ x: 150, y })

  /** A horizontal line, or another drawing for which one tap is enough. */
  async draw(y: number, tool = line): Promise<void> {
    await takeTool(this.chart.page, tool)
    // The ground behind a sheet goes later than the sheet, and would take the tap.
    await this.chart.page.locator('.van-overlay:visible').waitFor({ state: 'detached' })
    await this.tap(y)
  }

  /** The names of the lines on the chart. */
  lines = (): Promise<string[]> =>
    this.chart.page.evaluate(() =>
      Object(window)
        ._drawObjArray.filter(({ type }: { type: number }) => type === 6)
        .map(({ name }: { name: string }) => name)
        .sort(),
    )

  /** The prices at which they lie. */
  prices = (): Promise<number[]> =>
    this.chart.page.evaluate(() =>
      Object(window)
        ._drawObjArray.filter(({ type }: { type: number }) => type === 6)
        .map(({ points: [{ yPrice }] }: { points: { yPrice: number }[] }) => Math.round(yPrice * 100) / 100)
        .sort(),
    )

  move = (from: number, to: number) =>
    this.hand.swipe(
      [
        { x: 150, y: from },
        { x: 150, y: to },
      ],
      200,
    )

  async delete(y: number): Promise<void> {
    await this.tap(y)
    await this.chart.page.getByLabel('Delete').tap()
  }

  deleteChart = (name: string) =>
    this.chart.page.evaluate((chart) => {
      const { $pinia } = Object(document.querySelector('#app')).__vue_app__.config.globalProperties
      return $pinia._s.get('chart').deleteChart(chart)
    }, name)

  switchSync = () =>
    this.chart.page.evaluate(() => {
      const { $pinia } = Object(document.querySelector('#app')).__vue_app__.config.globalProperties
      return $pinia._s.get('chart').switchSync()
    })

  undo = () =>
    this.chart.page.evaluate(() => {
      const { webchart_history_center, webChartPanelArray } = Object(window)
      webchart_history_center.cancel(webChartPanelArray[0].name)
    })

  async sleep(): Promise<void> {
    await this.chart.page.context().setOffline(true)
    standin.control.cut({ socket: 'quote' })
  }
  wake = () => this.chart.page.context().setOffline(false)
}

/** From the call that it gives, the push connections that stand by then are dead without a word, and new ones aren't. */
export async function routePushes(...devices: readonly BrowserContext[]): Promise<() => void> {
  let areDead = false
  for (const context of devices) {
    await context.routeWebSocket(/quov_push/, (socket) => {
      const server = socket.connectToServer()
      const isNew = areDead
      socket.onMessage((frame) => (areDead && !isNew ? undefined : server.send(frame)))
      server.onMessage((frame) => (areDead && !isNew ? undefined : socket.send(frame)))
    })
  }
  return () => {
    areDead = true
  }
}

/** Two phones of one user, with a line on the chart of both. */
export async function startTwo(): Promise<[Device, Device]> {
  const first = await Device.start()
  await first.draw(200)
  await expect.poll(() => served().then((charts) => charts.length)).toBe(1)
  const second = await Device.start()
  await expect.poll(second.lines).toEqual(await first.lines())
  return [first, second]
}

/** All have the same lines, and so has the server. */
export async function allHave(count: number, [first, ...others]: readonly Device[]): Promise<void> {
  await expect.poll(async () => (await first.lines()).length).toBe(count)
  for (const { lines } of others) await expect.poll(lines).toEqual(await first.lines())
  await expect.poll(async () => (await served())[0].drawList.filter(({ type }) => type === line).length).toBe(count)
}
