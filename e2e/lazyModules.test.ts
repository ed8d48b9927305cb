/*
 * Adds a line, an indicator and a tool to the chart while requests for parts of the page's code
 * are held back or aborted, then lets the requests through and checks that nothing was lost. Both
 * route handlers read the flag `isOffline` when a request arrives, so the test switches the
 * connection with one assignment. `chartState` reads the page before and after the switch, and the
 * difference between the two results is what the test proves.
 */
import type { Page, Route } from 'playwright'
import { expect, test } from 'vitest'
import { chartAddress } from '../standin/host/address'
import { phoneOptions } from './browser'
import type { ChartWindow } from './chartWindow'
import { browser, setUpFixtures, standin } from './fixtures'
import { TouchInput } from './gestures'

declare const window: ChartWindow

setUpFixtures()

const crosshair = 3
const horizontalLine = 6
const movingAverage = 208
/** A Saturday. No tick updates the chart. */
const closedMarketTime = Date.UTC(2026, 2, 21, 12)

/**
 * Reads everything in one evaluation, so that all values belong to the same moment. Types from
 * 1000 up are left out, so such objects can't upset the exact lists in the expectations.
 */
const chartState = (page: Page) =>
  page.evaluate(() => {
    const { _drawObjArray, _curDrawingToolType, indexDataMap } = window
    const { $pinia } = Object(document.querySelector('#app')).__vue_app__.config.globalProperties
    const types = (objects: { type: number }[]) => objects.map(({ type }) => type).filter((type) => type < 1000)
    return {
      objects: types(_drawObjArray),
      saved: types($pinia._s.get('chart').currentRecord().drawList),
      computed: Object.keys(indexDataMap).length,
      tool: _curDrawingToolType,
    }
  })

test('drawings and indicators that are added before their code has loaded are kept, and appear once it has loaded', async () => {
  standin.clock.set(closedMarketTime)
  const page = await browser.newPage(phoneOptions)
  const delayedRoutes: Route[] = []
  let isOffline = true
  // While offline, these requests stay pending, as on a slow connection, whereas the ones below
  // fail at once.
  await page.route(/\/lazyModules-/, (route) => {
    if (isOffline) delayedRoutes.push(route)
    else route.continue()
  })
  await page.route(/\/(en|fullToolbar)-/, (route) => (isOffline ? route.abort() : route.continue()))
  let log = ''
  page.on('console', (message) => {
    log += message.text()
  })
  await page.goto(chartAddress(standin.address, { query: { fullType: '1', token: 'secret' } }))
  await page.waitForFunction(() => window.getHasDialog)
  const stock = JSON.stringify(standin.control.stock({ symbolId: '5625', kline: 1 }))
  await page.evaluate(
    ([json, tool, indicator]) => {
      window.openChart(json)
      const panel = window.webChart_GetPanelParamByName(Object.keys(window.panelPointsMap)[0])!
      const line = window.createNewDrawingObj(tool, panel)
      const [{ t, c }] = window.panelPointsMap[panel.name]
      line.points = [{ t, yPrice: c, x: 0, y: 0 }]
      window.webChart_InitDraw([line], panel.name)
      window.webChart_NewIndexType(window.createIndicator(indicator), panel)
      window.webChart_SetCurrentToolType(tool)
    },
    [stock, horizontalLine, movingAverage] as const,
  )
  await expect.poll(() => delayedRoutes.length).toBe(1)
  const chartHeight = () => page.locator('#web-chart-container').evaluate((chart) => chart.clientHeight)
  const initialHeight = await chartHeight()
  const objects = [horizontalLine, movingAverage]
  // The objects are kept and saved already, but the indicator has no data, and the tool is still 3
  // although 6 was requested.
  expect(await chartState(page)).toMatchObject({ objects, saved: objects, computed: 0, tool: crosshair })

  // Phones keep the log, so it must not contain the token.
  await expect.poll(() => log).toContain('could not be loaded')
  expect(log).not.toContain('secret')

  // Once the connection is back, the page repeats the failed requests.
  isOffline = false
  // The flag must change first. Otherwise, the handler would hold the repeated request too.
  for (const route of delayedRoutes) await route.abort()
  await expect.poll(() => chartState(page)).toMatchObject({ objects, computed: 1, tool: horizontalLine })
  await page.getByRole('button', { name: 'Indicators' }).waitFor()
  expect(await chartHeight()).toBe(initialHeight)
  await expect.poll(() => page.locator('.legend').innerText()).toContain('MA(')
  await expect.poll(() => page.evaluate(() => window.t('chart.maIntro'))).toContain('average')
  const touch = await TouchInput.create(page)
  await touch.tap({ x: 200, y: 250 })
  // One tap draws a second line, which proves that the tool chosen before the loading works: the
  // types are now 6, 208, 6.
  expect(await chartState(page)).toMatchObject({ objects: [...objects, horizontalLine] })
})
