/** The phone ends the whole app, and with it what the browser hadn't brought to the disk. */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium, type Page } from 'playwright'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { phone } from './browser'
import { ChartPage } from './chartPage'
import { setStage, standin } from './stage'

const macd = 307
const ray = 10
const arrow = 64
const phoneEmoji = 'emotes_goods_shouji'

let folder: string

setStage()
beforeEach(async ({ onTestFinished }) => {
  folder = await mkdtemp(join(tmpdir(), 'app-'))
  onTestFinished(() => rm(folder, { recursive: true, force: true, maxRetries: 5 }))
})

/** An app that keeps what it stores in a folder. */
async function startApp() {
  const app = await chromium.launchPersistentContext(folder, { ...phone, executablePath: process.env.CHROMIUM_PATH })
  onTestFinished(() => app.close())
  const chart = await ChartPage.open(app, standin, { more: { fullType: '1' } })
  await chart.hasBars()
  return { app, chart }
}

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
  for (const [{ page }, setting, tool] of [
    [other, { chartHeightLevel: 2 }, ray],
    [chart, { ohlcDisplay: 2 }, arrow],
  ] as const) {
    await page.evaluate(
      ([values, add]) => {
        const { $pinia } = Object(document.querySelector('#app')).__vue_app__.config.globalProperties
        $pinia._s.get('chart').modifyChartSetting(values)
        $pinia._s.get('chart').changeFavourites('collectDrawList', { add })
        $pinia._s.get('chart').saveFavourites()
      },
      [setting, tool] as const,
    )
    await askDatabase(page)
    await expect.poll(() => chart.store('chart')).toMatchObject({ setting })
  }
  await chart.page.waitForFunction(() => 'webchart_drawlTools_icon_model' in window)
  await chart.page.evaluate((key) => Object(window).webchart_drawlTools_icon_model.selectIcon(1, key), phoneEmoji)
  await askDatabase(chart.page)
  const isOver = app.waitForEvent('close')
  const session = await app.browser()!.newBrowserCDPSession()
  session.send('Browser.crash').catch(() => {})
  await isOver

  const next = await startApp()
  const kinds = await next.chart.page.evaluate(() =>
    Object(window)._drawObjArray.map(({ type }: { type: number }) => type),
  )
  expect(kinds).toContain(macd)
  expect(await next.chart.store('chart')).toMatchObject({
    setting: { chartHeightLevel: 2, ohlcDisplay: 2 },
    collectDrawList: expect.arrayContaining([ray, arrow]),
  })
  await next.chart.page.waitForFunction(() => 'webchart_drawlTools_icon_model' in window)
  const recent = () => next.chart.page.evaluate(() => Object(window).webchart_drawlTools_icon_model.getStorage())
  expect(await recent()).toMatchObject([{ draw_icon_key: phoneEmoji }])
})
