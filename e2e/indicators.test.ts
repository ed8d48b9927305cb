/** Every indicator on the page that traders get: added, touched, taken back, and back again with the saved chart. */
import type { Browser, Page } from 'playwright'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { webChart_ToolType as T } from '../h5_chart/webchart/vocabulary/toolTypes'
import { chartAddress } from '../standin/host/address'
import { type Standin, startStandin } from '../standin/standin'
import { launchBrowser, phone } from './browser'
import { Hand } from './hand'

let browser: Browser
let standin: Standin
let page: Page
const errors: string[] = []

beforeAll(async () => {
  browser = await launchBrowser()
  standin = await startStandin({ now: Date.UTC(2026, 2, 18, 14) })
  page = await browser.newPage(phone)
  page.on('pageerror', ({ message }) => errors.push(message))
  page.on('console', (message) => {
    if (message.type() === 'error') errors.push(message.text())
  })
  await openChart()
})
afterAll(async () => {
  await browser.close()
  await standin.close()
})

async function openChart(): Promise<void> {
  await page.goto(chartAddress(standin.address, { more: { fullType: '1' } }))
  const stock = JSON.stringify(standin.control.stock({ symbolId: '5625', kline: 1 }))
  await page.evaluate((json) => Object(window).openChart(json), stock)
  // The indicators come after the first candles.
  await page.waitForFunction(() => {
    const { index_trend_ma, panelPointsMap } = Object(window)
    return index_trend_ma && Object.values<unknown[]>(panelPointsMap)[0]?.length > 400
  })
}

const add = (kinds: readonly number[]) =>
  page.evaluate((codes) => {
    const { webChartPanelArray, createIndicator, webChart_NewIndexType } = Object(window)
    for (const code of codes) webChart_NewIndexType(createIndicator(code), webChartPanelArray[0])
  }, kinds)

/** The kinds on the chart, each with the title of its legend. */
const shown = () =>
  page.evaluate(() => {
    const { _drawObjArray, indexDataMap } = Object(window)
    return _drawObjArray
      .filter(({ type }: { type: number }) => type >= 200 && type < 2000)
      .map(({ type, name }: { type: number; name: string }) => {
        return `${type} ${indexDataMap[name]?._top_left_TextArr?.[0].text}`
      })
  })

// The volume at the foot of the chart has no legend.
const kinds = Object.values(T).filter(
  (kind) => kind >= 200 && kind <= 603 && kind !== T.INDEX_TURNOVER_VOLUMES_IN_BOTTOM,
)

test('each kind can be added and taken back', async () => {
  for (const kind of kinds) {
    await add([kind])
    expect(await shown()).toEqual([expect.stringMatching(new RegExp(`^${kind} (?!undefined)`))])
    await page.evaluate(() => {
      const { webchart_history_center, webChartPanelArray } = Object(window)
      webchart_history_center.cancel(webChartPanelArray[0].name)
    })
    expect(await shown()).toEqual([])
  }
  expect(errors).toEqual([])
})

test('indicators are selected by a touch and come back with the chart', async () => {
  await add([203, 207, 603, 307, 312])
  const place = await page.evaluate(() => {
    const { _drawObjArray, indexDataMap, webChartPanelArray, getXValueByIdx, getYaxisValue } = Object(window)
    const bands = _drawObjArray.find(({ type }: { type: number }) => type === 203)
    const [panel] = webChartPanelArray
    return { x: getXValueByIdx(12, panel), y: getYaxisValue(indexDataMap[bands.name].tl[12], panel) + panel.y }
  })
  await (await Hand.on(page)).tap(place)
  const selected = () =>
    page.evaluate(() =>
      Object(window)
        ._drawObjArray.filter(({ status }: { status: number }) => status === 4)
        .map(({ type }: { type: number }) => type),
    )
  await expect.poll(selected).toEqual([203])

  const before = await shown()
  await page.waitForTimeout(1500)
  await openChart()
  await expect.poll(shown).toEqual(before)
  expect(errors).toEqual([])
})
