/** Hosts open a symbol small, in their own screen. Its user enlarges the chart there, and goes on with his own one. */
import { expect, test } from 'vitest'
import { trader } from '../standin/testing'
import { phone } from './browser'
import { ChartPage, gold, takeTool } from './chartPage'
import { Device, served } from './device'
import { browser, setStage, standin } from './fixtures'
import { Hand } from './gestures'

setStage()

const line = 6
const macd = 307
const volumes = 404

async function openSmall(context = browser.newContext(phone)): Promise<ChartPage> {
  const chart = await ChartPage.open(await context, standin, trader)
  // What enlarges a chart comes behind the first candles.
  await chart.page.waitForFunction(() => 'index_trend_ma' in window)
  return chart
}

const enlarge = (chart: ChartPage) => chart.call('chartFullScreen', JSON.stringify({ fullType: 1 }))

const objectsOn = ({ page }: ChartPage, kind: number) =>
  page.evaluate(
    (type) => Object(window)._drawObjArray.filter((obj: { type: number }) => obj.type === type).length as number,
    kind,
  )
const linesOn = (chart: ChartPage) => objectsOn(chart, line)

/** Gold’s chart of a user, with a line, and an indicator below the bars. */
async function makeChart(): Promise<Device> {
  const device = await Device.start()
  await device.chart.addIndicators(macd)
  await device.draw(250)
  await expect.poll(async () => (await served())[0]?.drawList.length).toBe(2)
  return device
}

test('who enlarges the chart each day finds his lines there, and the host hears nothing of it', async () => {
  const context = browser.newContext(phone)
  for (const day of [0, 1, 2]) {
    const chart = await openSmall(context)
    await chart.isLoaded()
    const told: string[] = []
    chart.page.on('console', (entry) => told.push(...(/callNative ===> (\w+)/.exec(entry.text())?.slice(1) ?? [])))
    await enlarge(chart)
    await expect.poll(() => linesOn(chart)).toBe(day)
    expect(told).toEqual([])
    await takeTool(chart.page, line)
    await (await Hand.on(chart.page)).tap({ x: 150, y: 250 + 50 * day })
    await expect.poll(async () => (await served()).map(({ drawList }) => drawList.length)).toEqual([day + 1])
    await chart.close()
  }
})

test('an enlarged chart looks like one that was opened in full screen', async () => {
  await makeChart()
  standin.control.clock({ speed: 0 })
  const [small, full] = [await openSmall(), (await Device.start()).chart]
  await small.isLoaded()
  await enlarge(small)
  const pictures = ({ page }: ChartPage) =>
    page.evaluate(() =>
      [...document.querySelectorAll<HTMLCanvasElement>('.web-chart-canvas')].map((canvas) => canvas.toDataURL()),
    )
  await expect.poll(async () => (await pictures(small)).length).toBe(3)
  await expect.poll(async () => (await pictures(small)).join() === (await pictures(full)).join()).toBe(true)
})

test('the bars on show stay where they are, in a period that was chosen small, though no answer comes', async () => {
  const first = await makeChart()
  const chart = await openSmall()
  await chart.choosePeriod('M15')
  await chart.isLoaded()
  await chart.scrollBack(30)
  await chart.page.evaluate(() => {
    const { webChartPanelArray, webChart_ChangePanelRateLevel } = Object(window)
    webChart_ChangePanelRateLevel(webChartPanelArray[0], true, -1, { rateLevel: 30 })
  })
  const views = () =>
    chart.page.evaluate(() =>
      Object(window).webChartPanelArray.map(({ wItem, xOffset }: Record<string, number>) => ({ wItem, xOffset })),
    )
  const [view] = await views()
  const bars = await chart.bars()
  standin.control.delay({ path: 'postOrvKline' })
  await enlarge(chart)
  await expect.poll(views).toEqual([view, view])
  expect(await linesOn(chart)).toBe(1)
  expect((await chart.bars()).slice(1)).toEqual(bars.slice(1))
  expect(await chart.page.locator('.first-load').isVisible()).toBe(false)
  standin.control.calm()
  await expect.poll(() => first.chart.store('chart')).toMatchObject({ currentPeriod: { name: 'M15' } })
})

test('a chart that is enlarged before its first bars have come gets them, in the period of his own', async () => {
  const first = await makeChart()
  await first.chart.choosePeriod('D1')
  await expect.poll(async () => (await first.chart.savedCharts())[0].period).toBe('D1')
  await first.chart.close()
  standin.control.delay({ path: 'postOrvKline' })
  const chart = await openSmall()
  await enlarge(chart)
  await expect.poll(() => linesOn(chart)).toBe(1)
  standin.control.calm()
  await chart.isLoaded()
  await chart.expectMarketBars(2, 1)
})

test('a chart that is enlarged while its bars are on their way has those of the market alone, and goes on when they are lost', async () => {
  await makeChart()
  const chart = await openSmall()
  await chart.isLoaded()
  standin.control.delay({ path: 'postOrvKline' })
  const asked = chart.page.waitForRequest(/postOrvKline/)
  // The app knows the last price, and no bars.
  await chart.call('openChart', JSON.stringify(standin.control.stock({ symbolId: gold })))
  await asked
  await enlarge(chart)
  await expect.poll(() => linesOn(chart)).toBe(1)
  standin.control.calm()
  await chart.isLoaded()
  const [[newest]] = await chart.bars()
  expect(newest % 3_600_000).toBe(0)

  await chart.call('chartFullScreen', JSON.stringify({ fullType: 0 }))
  await chart.openSymbol(gold)
  await chart.isLoaded()
  let lose = () => {}
  const lost = new Promise<void>((resolve) => {
    lose = resolve
  })
  const askedAnew = chart.page.waitForRequest(/postOrvKline/)
  await chart.page.route(/postOrvKline/, (route) => lost.then(() => route.abort()), { times: 1 })
  await chart.call('reloadChart')
  await askedAnew
  await enlarge(chart)
  await expect.poll(() => linesOn(chart)).toBe(1)
  lose()
  await chart.page.locator('.van-toast').getByText('Unable to load').waitFor()
  await chart.choosePeriod('M5')
  await chart.isLoaded()
  await chart.expectMarketBars(0, 5)
})

test('volumes show on a chart that is enlarged, and follow their switch on another phone, though nothing else is on it', async () => {
  const { page } = (await Device.start()).chart
  await page.getByLabel('More').tap()
  await page.getByText('Settings', { exact: true }).tap()
  const control = page.getByRole('switch', { name: 'Show Volumes' })
  await control.tap()
  await expect.poll(async () => (await served()).length).toBe(1)
  const chart = await openSmall()
  await chart.isLoaded()
  await enlarge(chart)
  for (const count of [1, 0, 1]) {
    await expect.poll(() => objectsOn(chart, volumes)).toBe(count)
    await control.tap()
  }
})
