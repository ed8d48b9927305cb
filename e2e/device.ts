/** Simulates a user's device with the chart page in full screen. */
import type { BrowserContext } from 'playwright'
import { expect } from 'vitest'
import { call, signedInUser } from '../standin/testing'
import { users } from '../standin/users'
import { phoneOptions } from './browser'
import { activateTool, ChartPage } from './chartPage'
import type { ChartWindow } from './chartWindow'
import { browser, standin } from './fixtures'
import { TouchInput } from './gestures'

declare const window: ChartWindow

const horizontalLine = 6

/** Loads the user's saved charts from the server. */
export const serverCharts = async (): Promise<
  {
    name: string
    panelInfo: { period: string; stock: { symbolId: string } }
    drawList: { name: string; type: number; symbolId: string }[]
  }[]
> => (await call(standin, signedInUser, 'GET /quotes/syncLine/getUserSyncInfo')).data.userSyncLineList

export class Device {
  private constructor(
    readonly chart: ChartPage,
    private readonly touch: TouchInput,
  ) {}

  /**
   * Opens the chart page in full screen, which restores the saved chart. Pass the `context` of an earlier device to
   * keep the data that it has stored. `clockLagMs` sets the device's clock back.
   */
  static async start({
    context,
    clockLagMs = 0,
    client = signedInUser,
  }: {
    context?: BrowserContext
    clockLagMs?: number
    client?: typeof signedInUser
  } = {}): Promise<Device> {
    const deviceContext = context ?? (await browser.newContext(phoneOptions))
    const chart = await ChartPage.open(deviceContext, standin, { ...client, query: { fullType: '1' }, clockLagMs })
    await chart.waitForBars()
    return new Device(chart, await TouchInput.create(chart.page))
  }

  async restart(clockLagMs: number): Promise<Device> {
    const context = this.chart.page.context()
    await this.chart.close()
    return Device.start({ context, clockLagMs })
  }

  /** Signs a user in. Replaces a guest or another user. */
  async signIn({ uid, token, accounts } = users[0]): Promise<void> {
    const [{ id: acctId, bindId, token: orvToken }] = accounts
    await this.chart.call('login', JSON.stringify({ uid, token, acctId, bindId, orvToken }))
  }

  tap = (y: number) => this.touch.tap({ x: 150, y })

  /** Draws a horizontal line, or another drawing that takes only one tap. */
  async draw(y: number, tool = horizontalLine): Promise<void> {
    await activateTool(this.chart.page, tool)
    // The dimmed background of a sheet disappears later than the sheet, and would receive the tap.
    await this.chart.page.locator('.van-overlay:visible').waitFor({ state: 'detached' })
    await this.tap(y)
  }

  /** Returns the names of the horizontal lines on the chart. */
  lineNames = (): Promise<string[]> =>
    this.chart.page.evaluate(() =>
      window._drawObjArray
        .filter(({ type }) => type === 6)
        .map(({ name }) => name)
        .sort(),
    )

  /** Returns the prices of the horizontal lines on the chart. */
  linePrices = (): Promise<number[]> =>
    this.chart.page.evaluate(() =>
      window._drawObjArray
        .filter(({ type }) => type === 6)
        .map(({ points: [{ yPrice }] }) => Math.round(Number(yPrice) * 100) / 100)
        .sort(),
    )

  /** Drags the drawing at the height `fromY` to the height `toY`. */
  drag = (fromY: number, toY: number) =>
    this.touch.swipe(
      [
        { x: 150, y: fromY },
        { x: 150, y: toY },
      ],
      200,
    )

  async deleteDrawingAt(y: number): Promise<void> {
    await this.tap(y)
    await this.chart.page.getByLabel('Delete').tap()
  }

  deleteChart = (chartName: string) =>
    this.chart.page.evaluate((name) => {
      const { $pinia } = Object(document.querySelector('#app')).__vue_app__.config.globalProperties
      return $pinia._s.get('chart').deleteChart(name)
    }, chartName)

  toggleSync = () =>
    this.chart.page.evaluate(() => {
      const { $pinia } = Object(document.querySelector('#app')).__vue_app__.config.globalProperties
      return $pinia._s.get('chart').switchSync()
    })

  undo = () =>
    this.chart.page.evaluate(() => {
      const { webchart_history_center, webChartPanelArray } = window
      webchart_history_center.cancel(webChartPanelArray[0].name)
    })

  /** Takes the device offline, and ends the push connections of all devices. Devices that are online connect again. */
  async goOffline(): Promise<void> {
    await this.chart.page.context().setOffline(true)
    standin.control.cut({ socket: 'quote' })
  }
  goOnline = () => this.chart.page.context().setOffline(false)
}

/**
 * Returns a function that silences the push connections that are open when it is called: they stay open, but transmit
 * nothing. Connections that open later work.
 */
export async function createPushSilencer(...devices: readonly BrowserContext[]): Promise<() => void> {
  let isSilenced = false
  for (const context of devices) {
    await context.routeWebSocket(/quov_push/, (socket) => {
      const server = socket.connectToServer()
      const isNewConnection = isSilenced
      socket.onMessage((frame) => (isSilenced && !isNewConnection ? undefined : server.send(frame)))
      server.onMessage((frame) => (isSilenced && !isNewConnection ? undefined : socket.send(frame)))
    })
  }
  return () => {
    isSilenced = true
  }
}

/** Starts two devices of one user, with the same line on the charts of both. */
export async function startTwoDevices(): Promise<[Device, Device]> {
  const deviceA = await Device.start()
  await deviceA.draw(200)
  await expect.poll(() => serverCharts().then((charts) => charts.length)).toBe(1)
  const deviceB = await Device.start()
  await expect.poll(deviceB.lineNames).toEqual(await deviceA.lineNames())
  return [deviceA, deviceB]
}

/** Expects `count` lines on the server and on the first device, and the same lines on all others. */
export async function expectSyncedLines(
  count: number,
  [firstDevice, ...otherDevices]: readonly Device[],
): Promise<void> {
  await expect.poll(async () => (await firstDevice.lineNames()).length).toBe(count)
  for (const { lineNames } of otherDevices) await expect.poll(lineNames).toEqual(await firstDevice.lineNames())
  await expect
    .poll(async () => (await serverCharts())[0].drawList.filter(({ type }) => type === horizontalLine).length)
    .toBe(count)
}
