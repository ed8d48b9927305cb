/**
 * Tests charts that a host opens in its small view, and that the user enlarges to full screen. An enlarged chart
 * shows the user's saved chart.
 */
import { expect, test } from 'vitest'
import { signedInUser } from '../standin/testing'
import { phoneOptions } from './browser'
import { activateTool, ChartPage, gold } from './chartPage'
import type { ChartWindow } from './chartWindow'
import { Device, serverCharts } from './device'
import { browser, setUpFixtures, standin } from './fixtures'
import { TouchInput } from './gestures'

declare const window: ChartWindow

setUpFixtures()

const horizontalLine = 6
const macd = 307
const volumeIndicator = 404

/**
 * The default creates a new context for each call without an argument, so such a chart shares no
 * storage with earlier ones. Charts that get the same context promise, as in the first test, share
 * their storage.
 */
async function openSmallChart(context = browser.newContext(phoneOptions)): Promise<ChartPage> {
  const chart = await ChartPage.open(await context, standin, signedInUser)
  // Enlarging a chart to full screen needs code that loads after the first candles, together with the indicators.
  await chart.page.waitForFunction(() => window.index_trend_ma)
  return chart
}

const enlarge = (chart: ChartPage) => chart.call('chartFullScreen', JSON.stringify({ fullType: 1 }))

/**
 * Indicators and drawn lines are in the same array of the page, so one function counts both. The
 * filter runs in the page and can't see the test's variables, which is why the type is passed as
 * an argument.
 */
const countObjects = ({ page }: ChartPage, objectType: number) =>
  page.evaluate((type) => window._drawObjArray.filter((obj) => obj.type === type).length, objectType)
const countLines = (chart: ChartPage) => countObjects(chart, horizontalLine)

/** Saves a chart of gold with a horizontal line and an indicator in a sub-panel. */
async function createSavedChart(): Promise<Device> {
  const device = await Device.start()
  await device.chart.addIndicators(macd)
  await device.draw(250)
  // The list holds the indicator and the line, hence 2. A chart that a test opens next can only
  // load what has arrived at the server.
  await expect.poll(async () => (await serverCharts())[0]?.drawList.length).toBe(2)
  return device
}

test('a chart shows its saved lines each time the user enlarges it to full screen, and sends no message to the host', async () => {
  const context = browser.newContext(phoneOptions)
  // Each round draws one line, and the next round expects it: the first chart finds 0 lines and
  // leaves 1, the second finds 1 and leaves 2, the third finds 2 and leaves 3.
  for (const lineCount of [0, 1, 2]) {
    const chart = await openSmallChart(context)
    await chart.waitUntilLoaded()
    const hostCalls: string[] = []
    // The page logs its calls to the host as text with the function's name. The listener starts
    // after loading, so calls made while the chart opens don't count.
    chart.page.on('console', (message) =>
      hostCalls.push(...(/callNative ===> (\w+)/.exec(message.text())?.slice(1) ?? [])),
    )
    await enlarge(chart)
    await expect.poll(() => countLines(chart)).toBe(lineCount)
    expect(hostCalls).toEqual([])
    await activateTool(chart.page, horizontalLine)
    await (await TouchInput.create(chart.page)).tap({ x: 150, y: 250 + 50 * lineCount })
    await expect
      .poll(async () => (await serverCharts()).map(({ drawList }) => drawList.length))
      .toEqual([lineCount + 1])
    await chart.close()
  }
})

test('a chart that was enlarged to full screen looks like one that was opened in full screen', async () => {
  await createSavedChart()
  standin.control.clock({ speed: 0 })
  const [smallChart, fullScreenChart] = [await openSmallChart(), (await Device.start()).chart]
  await smallChart.waitUntilLoaded()
  await enlarge(smallChart)
  const canvasImages = ({ page }: ChartPage) =>
    page.evaluate(() =>
      [...document.querySelectorAll<HTMLCanvasElement>('.web-chart-canvas')].map((canvas) => canvas.toDataURL()),
    )
  // Two pages without canvases would pass the comparison below, because empty lists join to equal
  // empty strings. So the canvases have to exist first.
  await expect.poll(async () => (await canvasImages(smallChart)).length).toBe(3)
  await expect
    .poll(async () => (await canvasImages(smallChart)).join() === (await canvasImages(fullScreenChart)).join())
    .toBe(true)
})

test('a chart that is enlarged to full screen keeps its bars, period and view, even before the service for bars responds', async () => {
  const device = await createSavedChart()
  const chart = await openSmallChart()
  await chart.choosePeriod('M15')
  await chart.waitUntilLoaded()
  await chart.scrollBack(30)
  await chart.page.evaluate(() => {
    const { webChartPanelArray, webChart_ChangePanelRateLevel } = window
    webChart_ChangePanelRateLevel(webChartPanelArray[0], true, -1, { rateLevel: 30 })
  })
  const panelViews = () =>
    chart.page.evaluate(() => window.webChartPanelArray.map(({ wItem, xOffset }) => ({ wItem, xOffset })))
  const [initialView] = await panelViews()
  const initialBars = await chart.bars()
  // From here on, new bars stay away until `calm`, so the checks in between see only what the
  // chart kept from its small view.
  standin.control.delay({ path: 'postOrvKline' })
  await enlarge(chart)
  // The saved indicator adds a second panel, which must have the same view as the first.
  await expect.poll(panelViews).toEqual([initialView, initialView])
  expect(await countLines(chart)).toBe(1)
  // The newest bar comes first and may change with each price, so it is left out of the
  // comparison.
  expect((await chart.bars()).slice(1)).toEqual(initialBars.slice(1))
  expect(await chart.page.locator('.first-load').isVisible()).toBe(false)
  standin.control.calm()
  await expect.poll(() => device.chart.storeState('chart')).toMatchObject({ currentPeriod: { name: 'M15' } })
})

test('a chart that is enlarged to full screen before its first bars have loaded opens in the period of the saved chart', async () => {
  const device = await createSavedChart()
  await device.chart.choosePeriod('D1')
  await expect.poll(async () => (await device.chart.savedCharts())[0].period).toBe('D1')
  await device.chart.close()
  standin.control.delay({ path: 'postOrvKline' })
  const chart = await openSmallChart()
  await enlarge(chart)
  await expect.poll(() => countLines(chart)).toBe(1)
  standin.control.calm()
  await chart.waitUntilLoaded()
  await chart.expectMarketBars(2, 1)
})

test('a chart that is enlarged to full screen while its bars load shows only bars of the market, and still works if the request fails', async () => {
  await createSavedChart()
  const chart = await openSmallChart()
  await chart.waitUntilLoaded()
  standin.control.delay({ path: 'postOrvKline' })
  const barsRequest = chart.page.waitForRequest(/postOrvKline/)
  // The host passes the last price, but no bars.
  await chart.call('openChart', JSON.stringify(standin.control.stock({ symbolId: gold })))
  // The chart is enlarged only once the request is under way. Otherwise the test wouldn't cover a
  // load that is still running.
  await barsRequest
  await enlarge(chart)
  await expect.poll(() => countLines(chart)).toBe(1)
  standin.control.calm()
  await chart.waitUntilLoaded()
  const [[newestTime]] = await chart.bars()
  // Bars of an hour start at full hours: at 14:00 the remainder is 0. A bar with the time of a
  // price at 14:20 would leave 1,200,000.
  expect(newestTime % 3_600_000).toBe(0)

  await chart.call('chartFullScreen', JSON.stringify({ fullType: 0 }))
  await chart.openSymbol(gold)
  await chart.waitUntilLoaded()
  let failRequest = () => {}
  const requestFailed = new Promise<void>((resolve) => {
    failRequest = resolve
  })
  const reloadRequest = chart.page.waitForRequest(/postOrvKline/)
  await chart.page.route(/postOrvKline/, (route) => requestFailed.then(() => route.abort()), { times: 1 })
  await chart.call('reloadChart')
  await reloadRequest
  await enlarge(chart)
  await expect.poll(() => countLines(chart)).toBe(1)
  failRequest()
  await chart.page.locator('.van-toast').getByText('Unable to load').waitFor()
  await chart.choosePeriod('M5')
  await chart.waitUntilLoaded()
  await chart.expectMarketBars(0, 5)
})

test('a chart that is enlarged to full screen shows or hides the volumes as chosen on another device, even if nothing else is saved', async () => {
  const { page } = (await Device.start()).chart
  await page.getByLabel('More').tap()
  await page.getByText('Settings', { exact: true }).tap()
  const volumeSwitch = page.getByRole('switch', { name: 'Show Volumes' })
  await volumeSwitch.tap()
  await expect.poll(async () => (await serverCharts()).length).toBe(1)
  const chart = await openSmallChart()
  await chart.waitUntilLoaded()
  await enlarge(chart)
  // The switch belongs to the other device. The tap above turned the volumes on, the taps of the
  // first two rounds turn them off and on again, and the enlarged chart has to follow.
  for (const count of [1, 0, 1]) {
    await expect.poll(() => countObjects(chart, volumeIndicator)).toBe(count)
    await volumeSwitch.tap()
  }
})
