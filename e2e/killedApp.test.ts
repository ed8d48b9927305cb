/** The phone ends the whole app, and with it what the browser hadn't brought to the disk. */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type BrowserContext, chromium, type Page } from 'playwright'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { call, guest, trader } from '../standin/testing'
import { phone } from './browser'
import { ChartPage } from './chartPage'
import { setStage, standin } from './fixtures'

const macd = 307
const rsi = 310
const ray = 10
const arrow = 64
const phoneEmoji = 'emotes_goods_shouji'

let folder: string

setStage()
beforeEach(async ({ onTestFinished }) => {
  folder = await mkdtemp(join(tmpdir(), 'app-'))
  onTestFinished(() => rm(folder, { recursive: true, force: true, maxRetries: 5 }))
})

/** An app that keeps what it stores in a folder. The page's database may answer later, ms. */
async function startApp(user = guest, databaseDelay = 0) {
  const app = await chromium.launchPersistentContext(folder, { ...phone, executablePath: process.env.CHROMIUM_PATH })
  onTestFinished(() => app.close())
  if (databaseDelay) await app.addInitScript(delayDatabase, databaseDelay)
  const chart = await ChartPage.open(app, standin, { ...user, more: { fullType: '1' } })
  await chart.hasBars()
  return { app, chart }
}

/** Runs in the page before anything else. */
function delayDatabase(ms: number): void {
  const { open } = IDBFactory.prototype
  IDBFactory.prototype.open = function (name, version) {
    const request = open.call(this, name, version)
    const answer = (event: Event) => {
      event.stopImmediatePropagation()
      setTimeout(() => request.onsuccess?.(event), ms)
    }
    if (name === 'lastChanges') request.addEventListener('success', answer)
    return request
  }
}

/** The phone ends the app. */
async function end(app: BrowserContext): Promise<void> {
  const isOver = app.waitForEvent('close')
  const session = await app.browser()!.newBrowserCDPSession()
  session.send('Browser.crash').catch(() => {})
  await isOver
}

/** A setting and a favourite tool. */
const choose = ({ page }: ChartPage, setting: object, tool: number) =>
  page.evaluate(
    ([values, add]) => {
      const { $pinia } = Object(document.querySelector('#app')).__vue_app__.config.globalProperties
      $pinia._s.get('chart').modifyChartSetting(values)
      $pinia._s.get('chart').changeFavourites('collectDrawList', { add })
      $pinia._s.get('chart').saveFavourites()
    },
    [setting, tool] as const,
  )

/** What is drawn on the chart. */
const kindsOn = ({ page }: ChartPage): Promise<number[]> =>
  page.evaluate(() => Object(window)._drawObjArray.map(({ type }: { type: number }) => type))

/** Its answer comes after all that the page has given it before. */
const askDatabase = (page: Page) =>
  page.evaluate(
    () =>
      new Promise<void>((resolve) => {
        const request = indexedDB.open('lastChanges')
        request.onsuccess = () => {
          request.result.transaction('changes').objectStore('changes').count().onsuccess = () => resolve()
        }
      }),
  )

test('what was just saved in two pages of the app is there after the phone has ended it', async () => {
  // The first change ever counts once the local storage has it on the disk: after seconds, or when the app closes.
  await (await startApp()).app.close()
  const { app, chart } = await startApp()
  const other = await ChartPage.open(app, standin)
  await chart.addIndicators(macd)
  await expect.poll(async () => (await chart.savedCharts()).length).toBe(1)
  // What one page has changed is still there when the other changes something beside it.
  for (const [opened, setting, tool] of [
    [other, { chartHeightLevel: 2 }, ray],
    [chart, { ohlcDisplay: 2 }, arrow],
  ] as const) {
    await choose(opened, setting, tool)
    await askDatabase(opened.page)
    await expect.poll(() => chart.store('chart')).toMatchObject({ setting })
  }
  await chart.page.waitForFunction(() => 'webchart_drawlTools_icon_model' in window)
  await chart.page.evaluate((key) => Object(window).webchart_drawlTools_icon_model.selectIcon(1, key), phoneEmoji)
  await askDatabase(chart.page)
  await end(app)

  const next = await startApp()
  expect(await kindsOn(next.chart)).toContain(macd)
  expect(await next.chart.store('chart')).toMatchObject({
    setting: { chartHeightLevel: 2, ohlcDisplay: 2 },
    collectDrawList: expect.arrayContaining([ray, arrow]),
  })
  await next.chart.page.waitForFunction(() => 'webchart_drawlTools_icon_model' in window)
  const recent = () => next.chart.page.evaluate(() => Object(window).webchart_drawlTools_icon_model.getStorage())
  expect(await recent()).toMatchObject([{ draw_icon_key: phoneEmoji }])
})

test('a local storage that is emptied under the page stays empty of charts, though the page stores something after that', async () => {
  const drawn = await startApp()
  await drawn.chart.addIndicators(macd)
  await expect.poll(async () => (await drawn.chart.savedCharts()).length).toBe(1)
  await drawn.app.close()
  const { app, chart } = await startApp()
  expect(await kindsOn(chart)).toContain(macd)
  await chart.page.evaluate(() => localStorage.clear())
  await choose(chart, { chartHeightLevel: 2 }, ray)
  await app.close()
  const next = await startApp()
  expect(await next.chart.savedCharts()).toEqual([])
  expect(await kindsOn(next.chart)).not.toContain(macd)
})

test('what a slow database brings back of the last minute joins what the server has brought by then', async () => {
  const served = async (): Promise<{ drawList: { type: number }[] }[]> =>
    (await call(standin, trader, 'GET /quotes/syncLine/getUserSyncInfo')).data.userSyncLineList
  const buy = ({ page }: ChartPage) => page.getByRole('button', { name: 'BUY' })
  const first = await startApp(trader)
  await first.chart.addIndicators(macd)
  await expect.poll(async () => (await served()).length).toBe(1)
  await first.app.close()

  const { app, chart } = await startApp(trader)
  standin.control.fail({ path: 'syncLine', status: 503 })
  standin.control.fail({ path: '/trade/order/list', status: 503 })
  standin.control.lose({ path: 'POST /trade/order', times: 1, ms: 600_000 })
  standin.control.cut({ socket: 'quote' })
  await chart.addIndicators(rsi)
  await choose(chart, { ohlcDisplay: 2 }, ray)
  await chart.tapSeen(buy(chart))
  await expect.poll(() => chart.page.evaluate(() => localStorage.localChartList)).toContain(`"type":${rsi}`)
  await askDatabase(chart.page)
  await end(app)

  // The user has gone on with another device.
  standin.control.calm()
  standin.control.fail({ path: '/trade/order/list', status: 503 })
  const [saved] = await served()
  const userSyncLineList = [{ ...saved, name: 'another', updateTime: standin.clock.now() }]
  await call(standin, trader, 'POST /quotes/syncLine/v2/postUserSyncLine', { overwrite: 0, userSyncLineList })
  await call(standin, trader, 'POST /quotes/syncLine/postUseChartConfig', { showDrawTool: 2, drawTool: [arrow] })

  const { chart: next } = await startApp(trader, 3000)
  await expect.poll(async () => (await next.savedCharts()).length).toBe(2)
  // After a second, the side of the order that is on its way says so in place of its price.
  await expect.poll(() => next.page.locator('.quick-trade .sell .num').textContent()).not.toBe('---')
  expect(await buy(next).isEnabled(), 'nobody knows yet whether an order is on its way').toBe(false)
  await expect.poll(() => kindsOn(next)).toEqual(expect.arrayContaining([macd, rsi]))
  await expect
    .poll(() => next.store('chart'))
    .toMatchObject({ setting: { ohlcDisplay: 2, showDrawTool: 2 }, collectDrawList: [arrow, ray] })
  const onServer = async () => (await served()).flatMap(({ drawList }) => drawList.map(({ type }) => type)).sort()
  await expect.poll(onServer).toEqual([macd, macd, rsi])
  expect(await buy(next).isEnabled()).toBe(false)
  standin.control.calm()
  await expect.poll(() => buy(next).isEnabled()).toBe(true)
})
