import type { Page, Route } from 'playwright'
import { expect, test } from 'vitest'
import { chartAddress } from '../standin/host/address'
import { phone } from './browser'
import { browser, setStage, standin } from './fixtures'
import { Hand } from './gestures'

setStage()

const crosshair = 3
const horizontalLine = 6
const movingAverage = 208

const chartState = (page: Page) =>
  page.evaluate(() => {
    const { _drawObjArray, _curDrawingToolType, indexDataMap } = Object(window)
    const { $pinia } = Object(document.querySelector('#app')).__vue_app__.config.globalProperties
    const types = (objects: { type: number }[]) => objects.map(({ type }) => type).filter((type) => type < 1000)
    return {
      objects: types(_drawObjArray),
      saved: types($pinia._s.get('chart').currentRecord().drawList),
      computed: Object.keys(indexDataMap).length,
      tool: _curDrawingToolType,
    }
  })

test('what is on the chart before the rest of the page has loaded is kept, and shows once it has', async () => {
  const page = await browser.newPage(phone)
  const held: Route[] = []
  let isCut = true
  await page.route(/\/lazyModules-/, (route) => {
    if (isCut) held.push(route)
    else route.continue()
  })
  await page.route(/\/(en|fullToolbar)-/, (route) => (isCut ? route.abort() : route.continue()))
  let log = ''
  page.on('console', (line) => {
    log += line.text()
  })
  await page.goto(chartAddress(standin.address, { more: { fullType: '1', token: 'secret' } }))
  await page.waitForFunction(() => 'getHasDialog' in window)
  const stock = JSON.stringify(standin.control.stock({ symbolId: '5625', kline: 1 }))
  await page.evaluate(
    ([json, tool, indicator]) => {
      const engine = Object(window)
      engine.openChart(json)
      const panel = engine.webChart_GetPanelParamByName(Object.keys(engine.panelPointsMap)[0])
      const line = engine.createNewDrawingObj(tool, panel)
      const [{ t, c }] = engine.panelPointsMap[panel.name]
      line.points = [{ t, yPrice: c, x: 0, y: 0 }]
      engine.webChart_InitDraw([line], panel.name)
      engine.webChart_NewIndexType(engine.createIndicator(indicator), panel)
      engine.webChart_SetCurrentToolType(tool)
    },
    [stock, horizontalLine, movingAverage] as const,
  )
  await expect.poll(() => held.length).toBe(1)
  const height = () => page.locator('#web-chart-container').evaluate((chart) => chart.clientHeight)
  const firstHeight = await height()
  const objects = [horizontalLine, movingAverage]
  expect(await chartState(page)).toMatchObject({ objects, saved: objects, computed: 0, tool: crosshair })

  // Phones keep the log.
  await expect.poll(() => log).toContain('could not be loaded')
  expect(log).not.toContain('secret')

  // The connection comes back: what failed is asked for again.
  isCut = false
  for (const route of held) await route.abort()
  await expect.poll(() => chartState(page)).toMatchObject({ objects, computed: 1, tool: horizontalLine })
  await page.getByRole('button', { name: 'Indicators' }).waitFor()
  expect(await height()).toBe(firstHeight)
  await expect.poll(() => page.evaluate(() => Object(window).t('chart.maIntro'))).toContain('average')
  const hand = await Hand.on(page)
  await hand.tap({ x: 200, y: 250 })
  expect(await chartState(page)).toMatchObject({ objects: [...objects, horizontalLine] })
})
