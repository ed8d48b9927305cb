/**
 * Tests of values that depend on the loaded bars and on the time: indicators, live bars, scroll positions and prices.
 */
import { expect, test } from 'vitest'
import { webChart_ToolType as T } from '../h5_chart/webchart/vocabulary/toolTypes'
import { unit } from '../standin/market/slots'
import { standardBars } from '../standin/services/bars'
import { users } from '../standin/users'
import { ChartPage, gold } from './chartPage'
import type { ChartWindow } from './chartWindow'
import { browser, setUpFixtures, standin } from './fixtures'
import { TouchInput } from './gestures'

declare const window: ChartWindow

let chart: ChartPage

setUpFixtures()

async function openAt(now: number, symbolId = gold): Promise<void> {
  standin.control.clock({ now })
  chart = await ChartPage.open(browser, standin, { symbolId, query: { fullType: '1' } })
  await chart.waitForBars()
  await chart.waitUntilLoaded()
}

const addIndicators = (...types: number[]) => chart.addIndicators(...types)

/** Returns the newest value of each indicator, as shown in the chart's legend. */
const newestValues = () =>
  chart.page.evaluate(() => {
    const { _drawObjArray, indexDataMap, isIndexType } = window
    return _drawObjArray.filter(isIndexType).map(({ name }) => Number(indexDataMap[name]._top_left_TextArr?.[1]?.text))
  })

test('the indicators TWAP and VWAP load the missing bars of the day, even after a failed request, and don’t scroll the chart', async () => {
  await openAt(Date.UTC(2026, 2, 18, 19))
  await chart.page.waitForFunction(() => window.index_trend_ma)
  await chart.choosePeriod('M1')
  await chart.waitUntilLoaded()
  let requestCount = 0
  chart.page.on('request', (request) => {
    if (request.url().includes('postOrvKline')) requestCount++
  })
  await chart.scrollBack(100)
  const visibleTime = await chart.middleTime()
  await chart.page.route('**/postOrvKline*', (route) => route.abort(), { times: 1 })
  await addIndicators(T.INDEX_TREND_TWAP, T.INDEX_PROFILES_VWAP)
  expect(await newestValues()).toEqual([Number.NaN, Number.NaN])

  await expect.poll(async () => (await newestValues()).every(Number.isFinite)).toBe(true)
  // For these indicators, the day begins at midnight in New York.
  const barsOfToday = (await chart.bars()).filter(([t]) => t >= Date.UTC(2026, 2, 18, 4))
  const meanPrice =
    barsOfToday.reduce((sum, [, ...prices]) => sum + prices.reduce((a, b) => a + b) / 4, 0) / barsOfToday.length
  const [twap] = await newestValues()
  expect([barsOfToday.length, twap]).toEqual([expect.closeTo(15 * 60, -1), expect.closeTo(meanPrice, 0)])
  expect([await chart.middleTime(), requestCount]).toEqual([visibleTime, 2])

  // Starts the VWAP at the beginning of the month, which needs more bars. If the user changes the period while they
  // load, the chart gets only bars of the new period.
  await chart.page.evaluate(() => {
    const { _drawObjArray, webChartPanelArray, webChart_CalcIndexData } = window
    const vwap = _drawObjArray.at(-1)!
    vwap.strandOption.periodMode = 4
    webChart_CalcIndexData(vwap, webChartPanelArray[0], true)
  })
  await expect.poll(() => requestCount).toBeGreaterThan(4)
  await chart.choosePeriod('H1')
  await chart.waitUntilLoaded()
  await expect.poll(async () => (await newestValues()).every(Number.isFinite)).toBe(true)
  await chart.expectMarketBars(unit.hour, 1)
})

const bitcoin = '5701'
const earliestTimeNotice = () => chart.page.getByText('Can move to as early as')

test('the indicators TWAP and VWAP have a value for the market’s first bar after a jump to a time before that bar', async () => {
  await openAt(Date.UTC(2026, 2, 18, 19), bitcoin)
  await addIndicators(T.INDEX_TREND_TWAP, T.INDEX_PROFILES_VWAP)
  await chart.emit('kLineJump', Date.UTC(1990, 0, 1))
  await earliestTimeNotice().waitFor()
  const haveFirstValues = () =>
    chart.page.evaluate(() => {
      const { _drawObjArray, indexDataMap, isIndexType, panelPointsMap } = window
      const [{ length }] = Object.values(panelPointsMap)
      return _drawObjArray.filter(isIndexType).map(({ name }) => {
        const { array, baseArray = array } = indexDataMap[name]
        return baseArray.length === length && Number.isFinite(baseArray.at(-1))
      })
    })
  await expect.poll(haveFirstValues).toEqual([true, true])
})

test('failed requests for older bars are repeated at a limited rate, and don’t block newer bars', async () => {
  await openAt(Date.UTC(2026, 2, 18, 19))
  // This indicator needs the first bars of the oldest visible day, wherever the chart is scrolled to.
  await addIndicators(T.INDEX_TREND_TWAP)
  // A Saturday, so the next bar begins on Sunday.
  const saturday = Date.UTC(2024, 4, 18)
  const requests: string[] = []
  chart.page.on('request', (request) => {
    if (request.url().includes('postOrvKline')) requests.push(request.postDataJSON().type === 0 ? 'older' : 'newer')
  })
  await chart.page.route('**/postOrvKline*', (route) =>
    route.request().postDataJSON().type === 0 ? route.fulfill({ json: { code: '500' } }) : route.continue(),
  )
  const startTime = Date.now()
  await chart.emit('kLineJump', saturday)
  const oldestBarTime = async () => (await chart.bars()).at(-1)?.[0]
  await expect.poll(oldestBarTime).toBe(Date.UTC(2024, 4, 19, 22))
  const touch = await TouchInput.create(chart.page)
  const swipe = [
    { x: 100, y: 300 },
    { x: 250, y: 300 },
  ]
  await touch.swipe(swipe, 500, 100)
  for (let i = 0; i < 10; i++) await touch.swipe(swipe, 50, 20)
  const failedCount = requests.filter((type) => type === 'older').length
  const maxFailedCount = 3 + (Date.now() - startTime) / 1000
  expect([failedCount > 1, failedCount <= maxFailedCount, await earliestTimeNotice().count()]).toEqual([true, true, 0])
  const newestBarTime = async () => (await chart.bars())[0][0]
  const previousTime = await newestBarTime()
  await chart.scrollBack(-510)
  await expect.poll(newestBarTime).toBeGreaterThan(previousTime)
  await chart.scrollBack(990)
  await chart.page.unroute('**/postOrvKline*')
  await touch.swipe(swipe, 100, 100)
  await expect.poll(oldestBarTime, { timeout: 2000 }).toBeLessThan(saturday)
})

test('gold’s first bar of the week opens on time when daylight saving time begins in New York', async () => {
  const opening = Date.UTC(2026, 2, 8, 22)
  await openAt(opening - 14_000)
  expect((await chart.bars())[0][0]).toBe(Date.UTC(2026, 2, 6, 21))
  await expect.poll(async () => (await chart.bars())[0][0]).toBe(opening)
  await chart.expectMarketBars(unit.hour, 1)
})

test('after midnight, a live weekly bar still has the volume of the whole week', async () => {
  const midnight = Date.UTC(2026, 2, 12)
  await openAt(midnight - 12_000, bitcoin)
  await chart.choosePeriod('W1')
  await chart.waitUntilLoaded()
  const volume = () => chart.page.evaluate(() => Object.values(window.panelPointsMap)[0][0].v)
  const marketVolume = () => {
    const now = standin.clock.now()
    const request = { peiod: unit.week, period: unit.week, periodNum: 1, size: 1, symbolId: bitcoin, type: 0 } as const
    return standardBars(request, now, now).vt[0]
  }
  await expect.poll(() => standin.clock.now()).toBeGreaterThan(midnight + 3000)
  const [shownVolume, expectedVolume] = [await volume(), marketVolume()]
  expect(shownVolume / expectedVolume).toBeCloseTo(1, 3)
})

test('a period shows the same time range as before when the user returns to it', async () => {
  // No bar opens during the test. Just after a bar has opened, the left edge is one bar off until the next paint.
  await openAt(Date.UTC(2026, 2, 18, 19, 21))
  await chart.page.evaluate(() => {
    const { $pinia } = Object(document.querySelector('#app')).__vue_app__.config.globalProperties
    $pinia.state.value.chart.setting.periodChange = 2
  })
  const leftEdgeTime = () =>
    chart.page.evaluate(() => {
      const { webChart_GetDataAtBothEnds, webChartPanelArray } = window
      return webChart_GetDataAtBothEnds(webChartPanelArray[0].name)!.left!.t
    })
  const switchPeriod = async (period: string) => {
    await chart.choosePeriod(period)
    await chart.waitUntilLoaded()
    return leftEdgeTime()
  }
  // Half a bar more, so that the left edge isn't at the border of two bars: a wider price axis could hide one of them.
  await chart.scrollBack(100.5)
  await chart.waitUntilLoaded()
  const h1Time = await leftEdgeTime()
  await switchPeriod('M5')
  await chart.scrollBack(300.5)
  await chart.waitUntilLoaded()
  const m5Time = await leftEdgeTime()
  const leftEdgeTimes = []
  for (const period of ['H1', 'M5', 'H1', 'M5', 'H1']) leftEdgeTimes.push(await switchPeriod(period))
  expect(leftEdgeTimes).toEqual([h1Time, m5Time, h1Time, m5Time, h1Time])
  // If the user leaves a period before its bars have loaded, the period keeps its previous scroll position.
  standin.control.delay({ path: 'postOrvKline', times: 1 })
  await chart.choosePeriod('M5')
  await switchPeriod('H4')
  standin.control.calm()
  expect(await switchPeriod('M5')).toBe(m5Time)
  // If the newest bars are visible when the user leaves a period, they are visible again when the user returns to it.
  await chart.page.evaluate(() => window.webChart_ScrollToNewKLine(window.webChartPanelArray[0].name))
  await switchPeriod('H4')
  expect(await switchPeriod('M5')).toBeGreaterThan(m5Time)
})

test('prices are not cut off at a large font size, and long prices don’t move the chart', async () => {
  const [user] = users
  chart = await ChartPage.open(browser, standin, { user, account: user.accounts[0] })
  const { page } = chart
  await chart.waitForBars()
  standin.control.hold({ ms: 60_000 })
  standin.control.fail({ path: 'getSnapshot' })
  await page.evaluate(() => document.documentElement.style.setProperty('-webkit-text-size-adjust', '150%'))
  const showPrices = (close: string, sidePrice: string) =>
    page.evaluate(
      ([close, sidePrice]) => {
        const { $pinia } = Object(document.querySelector('#app')).__vue_app__.config.globalProperties
        const sideFields = { askPrice: sidePrice, bidPrice: sidePrice, digits: close.split('.')[1].length }
        const quote = { close, openPrice: close, high: close, ...sideFields }
        $pinia._s.get('variety').updateStock(quote, { isSnapshot: true })
      },
      [close, sidePrice],
    )
  const cutOffNumbers = () =>
    page.evaluate(() =>
      [...document.querySelectorAll('.variety-info .num, .bar-values, .quick-trade .num')]
        .filter((element) => {
          const isOutside = element.getBoundingClientRect().right > innerWidth
          return isOutside || element.scrollWidth > element.clientWidth + 1
        })
        .map((element) => element.textContent),
    )
  const quickTradeBar = page.locator('.quick-trade')
  const setFullScreen = async (fullType: number) => {
    await chart.call('chartFullScreen', JSON.stringify({ fullType }))
    await quickTradeBar.waitFor({ state: fullType ? 'visible' : 'detached' })
  }
  await page.setViewportSize({ width: 320, height: 640 })
  const tabPositions = new Set<number>()
  for (const [close, sidePrice] of [
    ['9999.19', '9999.24'],
    ['10102469.19', '10102469.24'],
  ]) {
    await showPrices(close, sidePrice)
    await expect.poll(cutOffNumbers, { message: close }).toEqual([])
    tabPositions.add((await page.locator('.page-tabs').boundingBox())!.y)
  }
  expect(tabPositions.size).toBe(1)
  await page.setViewportSize({ width: 390, height: 844 })
  // Loads the code of the quick trade bar before the chart is hidden.
  await setFullScreen(1)
  await setFullScreen(0)
  await page.getByText('Specification', { exact: true }).tap()
  await setFullScreen(1)
  await expect.poll(cutOffNumbers).toEqual([])
  const barHeights = new Set<number>()
  // The last price has larger letters when it has one digit less than the bid and ask prices.
  for (const close of ['10000.123456', '9999.123456', '1.07']) {
    await showPrices(close, close.length > 4 ? '10000.123456' : close)
    await expect.poll(cutOffNumbers, { message: close }).toEqual([])
    barHeights.add((await quickTradeBar.boundingBox())!.height)
  }
  expect(barHeights.size).toBe(1)
})
