/** Tests that changes aren't lost when the phone kills the app before the browser has written them to the disk. */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type BrowserContext, chromium, type Page } from 'playwright'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { call, guest, signedInUser } from '../standin/testing'
import { phoneOptions } from './browser'
import { ChartPage } from './chartPage'
import type { ChartWindow } from './chartWindow'
import { setUpFixtures, standin } from './fixtures'

declare const window: ChartWindow

const macd = 307
const rsi = 310
const ray = 10
const arrow = 64
const phoneEmoji = 'emotes_goods_shouji'

let folder: string

setUpFixtures()
beforeEach(async ({ onTestFinished }) => {
  folder = await mkdtemp(join(tmpdir(), 'app-'))
  onTestFinished(() => rm(folder, { recursive: true, force: true, maxRetries: 5 }))
})

/** Starts an app that stores its data in `folder`. Delays the page's database by `databaseDelay` ms. */
async function startApp(user = guest, databaseDelay = 0) {
  const app = await chromium.launchPersistentContext(folder, {
    ...phoneOptions,
    executablePath: process.env.CHROMIUM_PATH,
  })
  onTestFinished(() => app.close())
  if (databaseDelay) await app.addInitScript(delayDatabase, databaseDelay)
  const chart = await ChartPage.open(app, standin, { ...user, query: { fullType: '1' } })
  await chart.waitForBars()
  return { app, chart }
}

/** Delays the responses of the page's database. Must run in the page before all other scripts. */
function delayDatabase(ms: number): void {
  const { open } = IDBFactory.prototype
  IDBFactory.prototype.open = function (name, version) {
    const request = open.call(this, name, version)
    const respondLater = (event: Event) => {
      event.stopImmediatePropagation()
      setTimeout(() => request.onsuccess?.(event), ms)
    }
    if (name === 'lastChanges') request.addEventListener('success', respondLater)
    return request
  }
}

/** Kills the app, as a phone does. */
async function killApp(app: BrowserContext): Promise<void> {
  const closed = app.waitForEvent('close')
  const session = await app.browser()!.newBrowserCDPSession()
  session.send('Browser.crash').catch(() => {})
  await closed
}

/** Changes a setting, and adds a favourite tool. */
const changeSettings = ({ page }: ChartPage, setting: object, tool: number) =>
  page.evaluate(
    ([values, add]) => {
      const { $pinia } = Object(document.querySelector('#app')).__vue_app__.config.globalProperties
      $pinia._s.get('chart').modifyChartSetting(values)
      $pinia._s.get('chart').changeFavourites('collectDrawList', { add })
      $pinia._s.get('chart').saveFavourites()
    },
    [setting, tool] as const,
  )

/** Returns the types of the objects on the chart. */
const objectTypesOn = ({ page }: ChartPage): Promise<number[]> =>
  page.evaluate(() => window._drawObjArray.map(({ type }) => type))

/** Waits until the database has finished everything that the page has requested before. */
const waitForDatabase = (page: Page) =>
  page.evaluate(
    () =>
      new Promise<void>((resolve) => {
        const request = indexedDB.open('lastChanges')
        request.onsuccess = () => {
          request.result.transaction('changes').objectStore('changes').count().onsuccess = () => resolve()
        }
      }),
  )

test('changes that were made on two pages of the app are restored after the phone has killed the app', async () => {
  // Starts and closes the app once, because a new app writes its local storage to the disk only after some seconds. A
  // change that is made before that could be lost.
  await (await startApp()).app.close()
  const { app, chart } = await startApp()
  const otherPage = await ChartPage.open(app, standin)
  await chart.addIndicators(macd)
  await expect.poll(async () => (await chart.savedCharts()).length).toBe(1)
  // Each page must keep what the other one has changed.
  for (const [changedPage, setting, tool] of [
    [otherPage, { chartHeightLevel: 2 }, ray],
    [chart, { ohlcDisplay: 2 }, arrow],
  ] as const) {
    await changeSettings(changedPage, setting, tool)
    await waitForDatabase(changedPage.page)
    await expect.poll(() => chart.storeState('chart')).toMatchObject({ setting })
  }
  await chart.page.waitForFunction(() => window.webchart_drawlTools_icon_model)
  await chart.page.evaluate((key) => window.webchart_drawlTools_icon_model.selectIcon(1, key), phoneEmoji)
  await waitForDatabase(chart.page)
  await killApp(app)

  // On a busy machine, the page may restore the changes only after its start.
  const restarted = await startApp()
  await expect.poll(() => objectTypesOn(restarted.chart)).toContain(macd)
  await expect
    .poll(() => restarted.chart.storeState('chart'))
    .toMatchObject({
      setting: { chartHeightLevel: 2, ohlcDisplay: 2 },
      collectDrawList: expect.arrayContaining([ray, arrow]),
    })
  await restarted.chart.page.waitForFunction(() => window.webchart_drawlTools_icon_model)
  const recentEmojis = () => restarted.chart.page.evaluate(() => window.webchart_drawlTools_icon_model.getStorage())
  await expect.poll(recentEmojis).toMatchObject([{ draw_icon_key: phoneEmoji }])
})

test('charts that are deleted by clearing the local storage while the page is open stay deleted after a restart', async () => {
  const firstApp = await startApp()
  await firstApp.chart.addIndicators(macd)
  await expect.poll(async () => (await firstApp.chart.savedCharts()).length).toBe(1)
  await firstApp.app.close()
  const { app, chart } = await startApp()
  await expect.poll(() => objectTypesOn(chart)).toContain(macd)
  await chart.page.evaluate(() => localStorage.clear())
  await changeSettings(chart, { chartHeightLevel: 2 }, ray)
  await app.close()
  const restarted = await startApp()
  expect(await restarted.chart.savedCharts()).toEqual([])
  expect(await objectTypesOn(restarted.chart)).not.toContain(macd)
})

test('changes that the page reads late from a slow database are merged with newer data from the server', async () => {
  const serverCharts = async (): Promise<{ drawList: { type: number }[] }[]> =>
    (await call(standin, signedInUser, 'GET /quotes/syncLine/getUserSyncInfo')).data.userSyncLineList
  const buyButton = ({ page }: ChartPage) => page.getByRole('button', { name: 'BUY' })
  const firstApp = await startApp(signedInUser)
  await firstApp.chart.addIndicators(macd)
  await expect.poll(async () => (await serverCharts()).length).toBe(1)
  await firstApp.app.close()

  const { app, chart } = await startApp(signedInUser)
  standin.control.fail({ path: 'syncLine', status: 503 })
  standin.control.fail({ path: '/trade/order/list', status: 503 })
  standin.control.lose({ path: 'POST /trade/order', times: 1, ms: 600_000 })
  // After this code, the page doesn't connect again, so that the push message about the order can't arrive.
  standin.control.cut({ socket: 'quote', code: 4444 })
  await chart.addIndicators(rsi)
  await changeSettings(chart, { ohlcDisplay: 2 }, ray)
  await chart.tapWhenReady(buyButton(chart))
  await expect.poll(() => chart.page.evaluate(() => localStorage.localChartList)).toContain(`"type":${rsi}`)
  await waitForDatabase(chart.page)
  await killApp(app)

  // The user continues on another device.
  standin.control.calm()
  standin.control.fail({ path: '/trade/order/list', status: 503 })
  const [savedChart] = await serverCharts()
  const userSyncLineList = [{ ...savedChart, name: 'another', updateTime: standin.clock.now() }]
  await call(standin, signedInUser, 'POST /quotes/syncLine/v2/postUserSyncLine', { overwrite: 0, userSyncLineList })
  await call(standin, signedInUser, 'POST /quotes/syncLine/postUseChartConfig', { showDrawTool: 2, drawTool: [arrow] })

  const { chart: restartedPage } = await startApp(signedInUser, 3000)
  await expect.poll(async () => (await restartedPage.savedCharts()).length).toBe(2)
  // Reads the price on SELL, because after a second, BUY shows the state of the unconfirmed order instead of a price.
  await expect.poll(() => restartedPage.page.locator('.quick-trade .sell .num').textContent()).not.toBe('---')
  expect(await buyButton(restartedPage).isEnabled(), 'the page doesn’t know yet whether an order is unconfirmed').toBe(
    false,
  )
  await expect.poll(() => objectTypesOn(restartedPage)).toEqual(expect.arrayContaining([macd, rsi]))
  await expect
    .poll(() => restartedPage.storeState('chart'))
    .toMatchObject({ setting: { ohlcDisplay: 2, showDrawTool: 2 }, collectDrawList: [arrow, ray] })
  const serverTypes = async () =>
    (await serverCharts()).flatMap(({ drawList }) => drawList.map(({ type }) => type)).sort()
  await expect.poll(serverTypes).toEqual([macd, macd, rsi])
  expect(await buyButton(restartedPage).isEnabled()).toBe(false)
  standin.control.calm()
  await expect.poll(() => buyButton(restartedPage).isEnabled()).toBe(true)
})
