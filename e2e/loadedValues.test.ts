/** Figures that follow from what the page has loaded, and when: they are true at any moment, or not shown. And they are whole. */
import { expect, test } from 'vitest'
import { webChart_ToolType as T } from '../h5_chart/webchart/vocabulary/toolTypes'
import { unit } from '../standin/market/slots'
import { standardPage } from '../standin/services/bars'
import { users } from '../standin/users'
import { ChartPage, gold } from './chartPage'
import { browser, setStage, standin } from './fixtures'
import { Hand } from './gestures'

let chart: ChartPage

setStage()

async function openAt(now: number, symbolId = gold): Promise<void> {
  standin.control.clock({ now })
  chart = await ChartPage.open(browser, standin, { symbolId, more: { fullType: '1' } })
  await chart.hasBars()
  await chart.isLoaded()
}

const add = (...kinds: number[]) => chart.addIndicators(...kinds)

/** The newest values of the indicators, as their legends tell them. */
const newestValues = () =>
  chart.page.evaluate(() => {
    const { _drawObjArray, indexDataMap, isIndexType } = Object(window)
    return _drawObjArray
      .filter(isIndexType)
      .map(({ name }: { name: string }) => Number(indexDataMap[name]._top_left_TextArr[1]?.text))
  })

test('averages since the day began load its first bars, past a failure, and leave the view alone', async () => {
  await openAt(Date.UTC(2026, 2, 18, 19))
  await chart.page.waitForFunction(() => 'index_trend_ma' in window)
  await chart.choosePeriod('M1')
  await chart.isLoaded()
  let pages = 0
  chart.page.on('request', (request) => {
    if (request.url().includes('postOrvKline')) pages++
  })
  await chart.scrollBack(100)
  const time = await chart.middleTime()
  await chart.page.route('**/postOrvKline*', (route) => route.abort(), { times: 1 })
  await add(T.INDEX_TREND_TWAP, T.INDEX_PROFILES_VWAP)
  expect(await newestValues()).toEqual([Number.NaN, Number.NaN])

  await expect.poll(async () => (await newestValues()).every(Number.isFinite)).toBe(true)
  // Midnight in New York.
  const today = (await chart.bars()).filter(([t]) => t >= Date.UTC(2026, 2, 18, 4))
  const mean = today.reduce((sum, [, ...prices]) => sum + prices.reduce((a, b) => a + b) / 4, 0) / today.length
  const [twap] = await newestValues()
  expect([today.length, twap]).toEqual([expect.closeTo(15 * 60, -1), expect.closeTo(mean, 0)])
  expect([await chart.middleTime(), pages]).toEqual([time, 2])

  // A month is longer. Whoever leaves the period on the way gets the other one's bars alone.
  await chart.page.evaluate(() => {
    const { _drawObjArray, webChartPanelArray, webChart_CalcIndexData } = Object(window)
    const vwap = _drawObjArray.at(-1)
    vwap.strandOption.periodMode = 4
    webChart_CalcIndexData(vwap, webChartPanelArray[0], true)
  })
  await expect.poll(() => pages).toBeGreaterThan(4)
  await chart.choosePeriod('H1')
  await chart.isLoaded()
  await expect.poll(async () => (await newestValues()).every(Number.isFinite)).toBe(true)
  await chart.expectMarketBars(unit.hour, 1)
})

const bitcoin = '5701'
const earliestJump = () => chart.page.getByText('Can move to as early as')

test('after a jump to before the market began, averages know its first bar', async () => {
  await openAt(Date.UTC(2026, 2, 18, 19), bitcoin)
  await add(T.INDEX_TREND_TWAP, T.INDEX_PROFILES_VWAP)
  await chart.emit('kLineJump', Date.UTC(1990, 0, 1))
  await earliestJump().waitFor()
  const hasFirstValues = () =>
    chart.page.evaluate(() => {
      const { _drawObjArray, indexDataMap, isIndexType, panelPointsMap } = Object(window)
      const [{ length }] = Object.values(panelPointsMap) as unknown[][]
      return _drawObjArray.filter(isIndexType).map(({ name }: { name: string }) => {
        const { array, baseArray = array } = indexDataMap[name]
        return baseArray.length === length && Number.isFinite(baseArray.at(-1))
      })
    })
  await expect.poll(hasFirstValues).toEqual([true, true])
})

test('older bars that a service in trouble refuses are asked for now and then, hold up no newer ones, and come', async () => {
  await openAt(Date.UTC(2026, 2, 18, 19))
  // It wants the bars with which its day began, wherever the view is.
  await add(T.INDEX_TREND_TWAP)
  // A Saturday: the next bar is Sunday's.
  const then = Date.UTC(2024, 4, 18)
  const asked: string[] = []
  chart.page.on('request', (request) => {
    if (request.url().includes('postOrvKline')) asked.push(request.postDataJSON().type === 0 ? 'older' : 'newer')
  })
  await chart.page.route('**/postOrvKline*', (route) =>
    route.request().postDataJSON().type === 0 ? route.fulfill({ json: { code: '500' } }) : route.continue(),
  )
  const began = Date.now()
  await chart.emit('kLineJump', then)
  const oldest = async () => (await chart.bars()).at(-1)?.[0]
  await expect.poll(oldest).toBe(Date.UTC(2024, 4, 19, 22))
  const hand = await Hand.on(chart.page)
  const swipe = [
    { x: 100, y: 300 },
    { x: 250, y: 300 },
  ]
  await hand.swipe(swipe, 500, 100)
  for (let i = 0; i < 10; i++) await hand.swipe(swipe, 50, 20)
  const refused = asked.filter((type) => type === 'older').length
  const most = 3 + (Date.now() - began) / 1000
  expect([refused > 1, refused <= most, await earliestJump().count()]).toEqual([true, true, 0])
  const newest = async () => (await chart.bars())[0][0]
  const before = await newest()
  await chart.scrollBack(-510)
  await expect.poll(newest).toBeGreaterThan(before)
  await chart.scrollBack(990)
  await chart.page.unroute('**/postOrvKline*')
  await hand.swipe(swipe, 100, 100)
  await expect.poll(oldest, { timeout: 2000 }).toBeLessThan(then)
})

test('gold opens its first bar on the Sunday on which New York’s clocks go forward', async () => {
  const opening = Date.UTC(2026, 2, 8, 22)
  await openAt(opening - 14_000)
  expect((await chart.bars())[0][0]).toBe(Date.UTC(2026, 2, 6, 21))
  await expect.poll(async () => (await chart.bars())[0][0]).toBe(opening)
  await chart.expectMarketBars(unit.hour, 1)
})

test('a weekly bar has all of its volume after midnight, as a fresh load has it', async () => {
  const midnight = Date.UTC(2026, 2, 12)
  await openAt(midnight - 12_000, bitcoin)
  await chart.choosePeriod('W1')
  await chart.isLoaded()
  const volume = () => chart.page.evaluate(() => Number(Object.values(Object(window).panelPointsMap as object)[0][0].v))
  const marketVolume = () => {
    const now = standin.clock.now()
    const week = { peiod: unit.week, period: unit.week, periodNum: 1, size: 1, symbolId: bitcoin, type: 0 } as const
    return standardPage(week, now, now).vt[0]
  }
  await expect.poll(() => standin.clock.now()).toBeGreaterThan(midnight + 3000)
  const [shown, expected] = [await volume(), marketVolume()]
  expect(shown / expected).toBeCloseTo(1, 3)
})

test('each period comes back to the place at which it was left', async () => {
  await openAt(Date.UTC(2026, 2, 18, 19))
  await chart.page.evaluate(() => {
    const { $pinia } = Object(document.querySelector('#app')).__vue_app__.config.globalProperties
    $pinia.state.value.chart.setting.periodChange = 2
  })
  const leftTime = () =>
    chart.page.evaluate(() => {
      const { webChart_GetDataAtBothEnds, webChartPanelArray } = Object(window)
      return webChart_GetDataAtBothEnds(webChartPanelArray[0].name).left.t
    })
  const visit = async (period: string) => {
    await chart.choosePeriod(period)
    await chart.isLoaded()
    return leftTime()
  }
  await chart.scrollBack(100)
  await chart.isLoaded()
  const hours = await leftTime()
  await visit('M5')
  await chart.scrollBack(300)
  await chart.isLoaded()
  const minutes = await leftTime()
  const places = []
  for (const period of ['H1', 'M5', 'H1', 'M5', 'H1']) places.push(await visit(period))
  expect(places).toEqual([hours, minutes, hours, minutes, hours])
  // Who chooses the next one before the bars are there has been nowhere.
  standin.control.delay({ path: 'postOrvKline', times: 1 })
  await chart.choosePeriod('M5')
  await visit('H4')
  standin.control.calm()
  expect(await visit('M5')).toBe(minutes)
  // The newest bars are a place, too.
  await chart.page.evaluate(() => Object(window).webChart_ScrollToNewKLine(Object(window).webChartPanelArray[0].name))
  await visit('H4')
  expect(await visit('M5')).toBeGreaterThan(minutes)
})

test('in large letters every price is whole, and none moves the chart by its length', async () => {
  const [user] = users
  chart = await ChartPage.open(browser, standin, { user, account: user.accounts[0] })
  const { page } = chart
  await chart.hasBars()
  standin.control.hold({ ms: 60_000 })
  standin.control.fail({ path: 'getSnapshot' })
  await page.evaluate(() => document.documentElement.style.setProperty('-webkit-text-size-adjust', '150%'))
  const show = (close: string, price: string) =>
    page.evaluate(
      ([close, price]) => {
        const { $pinia } = Object(document.querySelector('#app')).__vue_app__.config.globalProperties
        const sides = { askPrice: price, bidPrice: price, digits: close.split('.')[1].length }
        const quote = { close, openPrice: close, high: close, ...sides }
        $pinia._s.get('variety').updateStock(quote, { isSnapshot: true })
      },
      [close, price],
    )
  const cut = () =>
    page.evaluate(() =>
      [...document.querySelectorAll('.variety-info .num, .bar-values, .quick-trade .num')]
        .filter((figure) => {
          const isOff = figure.getBoundingClientRect().right > innerWidth
          return isOff || figure.scrollWidth > figure.clientWidth + 1
        })
        .map((figure) => figure.textContent),
    )
  const bar = page.locator('.quick-trade')
  const turnFull = async (fullType: number) => {
    await chart.call('chartFullScreen', JSON.stringify({ fullType }))
    await bar.waitFor({ state: fullType ? 'visible' : 'detached' })
  }
  await page.setViewportSize({ width: 320, height: 640 })
  const tops = new Set<number>()
  for (const [close, price] of [
    ['9999.19', '9999.24'],
    ['10102469.19', '10102469.24'],
  ]) {
    await show(close, price)
    await expect.poll(cut, { message: close }).toEqual([])
    tops.add((await page.locator('.page-tabs').boundingBox())!.y)
  }
  expect(tops.size).toBe(1)
  await page.setViewportSize({ width: 390, height: 844 })
  // The bar's code is there when the chart is hidden.
  await turnFull(1)
  await turnFull(0)
  await page.getByText('Specification', { exact: true }).tap()
  await turnFull(1)
  await expect.poll(cut).toEqual([])
  const heights = new Set<number>()
  // The last price has a digit less than the sides, and larger letters then.
  for (const close of ['10000.123456', '9999.123456', '1.07']) {
    await show(close, close.length > 4 ? '10000.123456' : close)
    await expect.poll(cut, { message: close }).toEqual([])
    heights.add((await bar.boundingBox())!.height)
  }
  expect(heights.size).toBe(1)
})
