import { expect, test } from 'vitest'
import { lastTick } from '../standin/market/market'
import type { Unit } from '../standin/market/slots'
import { symbolById } from '../standin/market/symbols'
import { quoteOf } from '../standin/services/quotes'
import { users } from '../standin/users'
import { ChartPage, gold, takeTool } from './chartPage'
import { browser, setStage, standin } from './fixtures'
import { Hand } from './gestures'

const silver = '562512062912135168'

let chart: ChartPage
setStage()

const usualPeriods: [string, Unit, number][] = [
  ['Tick', -2, 1],
  ['S5', -1, 5],
  ['M1', 0, 1],
  ['M15', 0, 15],
  ['H4', 1, 4],
  ['D1', 2, 1],
  ['W1', 3, 1],
  ['MN', 4, 1],
]
const ownPeriods: [string, Unit, number][] = [
  ['S7', -1, 7],
  ['M7', 0, 7],
  ['H5', 1, 5],
  ['D2', 2, 2],
  ['W2', 3, 2],
  ['MN5', 4, 5],
]

test('every period shows the market’s bars, and older ones follow when the view gets there', async () => {
  chart = await ChartPage.open(browser, standin)
  await chart.hasBars(500)
  await chart.expectMarketBars(1, 1)
  for (const [name, unit, count] of [...usualPeriods, ...ownPeriods]) {
    await chart.choosePeriod(name)
    await expect
      .poll(() => chart.store<object>('chart'), { message: name })
      .toMatchObject({ currentPeriod: { peiod: unit, periodNum: count }, panelData: { loading: false } })
    await chart.hasBars(90)
    await chart.expectMarketBars(unit, count)
  }
  await chart.choosePeriod('M15')
  await chart.hasBars(500)
  await chart.scrollBack(480)
  await chart.hasBars(900)
  await chart.expectMarketBars(0, 15)
})

test('a jump shows a time of long ago, newer bars follow, and the way back ends at the market', async () => {
  chart = await ChartPage.open(browser, standin)
  await chart.hasBars(500)
  const then = Date.UTC(2024, 4, 15, 9)
  await chart.emit('kLineJump', then)
  await expect.poll(async () => (await chart.bars())[0]?.[0]).toBeLessThan(Date.UTC(2024, 6, 30))
  await chart.isLoaded()
  const middle = await chart.middleTime()
  expect(Math.abs(middle - then)).toBeLessThan(3 * 3_600_000)
  await chart.call('webChart_ScrollToNewKLine', await chart.panelName())
  await expect.poll(async () => (await chart.bars())[0]?.[0]).toBe(Date.UTC(2026, 2, 18, 14))
  await chart.isLoaded()
  await chart.expectMarketBars(1, 1)
})

test('an hour of market passes: every bar is there once, and the page doesn’t grow', async () => {
  standin.clock.set(undefined, 120)
  chart = await ChartPage.open(browser, standin)
  await chart.hasBars(500)
  await chart.choosePeriod('M1')
  await chart.isLoaded()
  const [newest] = await chart.bars()
  const pass = (ms: number) =>
    expect.poll(async () => (await chart.bars())[0][0], { timeout: 90_000 }).toBeGreaterThan(newest[0] + ms)
  // The code that follows the first candles takes its place once.
  await pass(1_200_000)
  const before = await chart.memory()
  await pass(4_800_000)
  await chart.expectMarketBars(0, 1)
  expect((await chart.memory()).nodes).toBe(before.nodes)
  // What is under way takes room for a moment.
  await expect.poll(async () => (await chart.memory()).heap - before.heap).toBeLessThan(2e6)
})

test.each([
  ['the tick connection is cut', () => standin.control.cut({ socket: 'tick' })],
  ['the phone is in a tunnel', () => standin.control.offline({ ms: 4000 })],
])('%s: no bar is missing afterwards, and none is there twice', async (_, happen) => {
  standin.clock.set(undefined, 60)
  chart = await ChartPage.open(browser, standin)
  await chart.hasBars(500)
  await chart.choosePeriod('M1')
  await chart.isLoaded()
  const [newest] = await chart.bars()
  happen()
  await expect.poll(async () => (await chart.bars())[0][0], { timeout: 90_000 }).toBeGreaterThan(newest[0] + 900_000)
  await expect.poll(() => chart.expectMarketBars(0, 1).then(() => true, String)).toBe(true)
})

test('on a weekend nothing is missing after a cut, and the service is asked once', async () => {
  standin.clock.set(Date.UTC(2026, 2, 21, 12))
  chart = await ChartPage.open(browser, standin)
  await chart.hasBars(500)
  await chart.isLoaded()
  let requests = 0
  chart.page.on('request', (request) => {
    if (request.url().includes('postOrvKline')) requests += 1
  })
  standin.control.cut({ socket: 'tick' })
  await expect.poll(() => requests).toBe(1)
  // Whoever took the closed market for a gap would ask again every few seconds.
  await chart.page.waitForTimeout(3000)
  expect(requests).toBe(1)
})

test('a price whose line is dead turns grey, and the last one before the weekend stands once the line is back', async () => {
  standin.clock.set(Date.UTC(2026, 2, 20, 20, 59))
  chart = await ChartPage.open(browser, standin)
  await chart.hasBars(500)
  await chart.isLoaded()
  const price = chart.page.locator('.variety-price')
  const isWeak = () => price.evaluate((element) => element.classList.contains('weak'))
  standin.control.offline({ ms: 60_000 })
  standin.clock.set(Date.UTC(2026, 2, 21, 12))
  expect(await isWeak()).toBe(false)
  await expect.poll(isWeak).toBe(true)
  standin.control.calm()
  await expect.poll(isWeak).toBe(false)
  const { askPrice, bidPrice, close } = quoteOf(symbolById(gold)!, lastTick(symbolById(gold)!, standin.clock.now())!)
  await expect.poll(() => price.locator('strong').textContent()).toBe(Number(close).toFixed(2))
  expect(await chart.store<object>('variety')).toMatchObject({ stock: { askPrice, bidPrice } })
  const line = () => chart.page.evaluate(() => Object(window).webChartPanelArray[0]._newPrice_obj)
  await expect.poll(line).toMatchObject({ c: Number(close), sell: Number(askPrice), buy: Number(bidPrice) })
})

test('ten symbols in quick succession, with slow answers: the last one stands', async () => {
  chart = await ChartPage.open(browser, standin)
  await chart.hasBars(500)
  const awaited = chart.awaitedAnswers(/postOrvKline/)
  standin.control.delay({ ms: 300, path: 'postOrvKline', times: 3 })
  standin.control.delay({ ms: 150 })
  for (let i = 0; i < 10; i++) {
    await chart.emit('changeStock', standin.control.stock({ symbolId: i % 2 ? gold : silver }))
    // Each comes at another moment of the loading before.
    await chart.page.waitForTimeout(i * 20)
  }
  await chart.emit('changeStock', standin.control.stock({ symbolId: silver }))
  await expect.poll(() => chart.expectMarketBars(1, 1, silver).then(() => true, String)).toBe(true)
  await expect.poll(() => awaited.size).toBe(0)
  await chart.expectMarketBars(1, 1, silver)
  expect(await chart.page.textContent('#app')).toContain('Silver')
})

test('a change of symbol is undone and done again, and no symbol keeps a word of the other', async () => {
  chart = await ChartPage.open(browser, standin)
  await chart.hasBars(500)
  const stock = async () => (await chart.store<{ stock: object }>('variety')).stock
  const before = await stock()
  await chart.emit('changeAdjustment', 1)
  expect(await chart.store('chart')).toMatchObject({ panelData: { adjustment: 1 } })
  await chart.emit('changeStock', { symbolId: silver, symbolCode: 'XAGUSD' })
  expect(await stock()).not.toHaveProperty('stockName')
  await expect.poll(() => chart.expectMarketBars(1, 1, silver).then(() => true, String)).toBe(true)
  expect(await chart.store('chart')).toMatchObject({ panelData: { adjustment: 0 } })

  const go = async (way: 'cancel' | 'redo') => {
    const name = await chart.panelName()
    await chart.page.evaluate(([step, panel]) => Object(window).webchart_history_center[step](panel), [way, name])
  }
  await go('cancel')
  const { stockName, active, stockStatus, symbolType } = before as Record<string, unknown>
  expect(await stock()).toMatchObject({ symbolId: gold, stockName, active, stockStatus, symbolType })
  await expect.poll(() => chart.expectMarketBars(1, 1).then(() => true, String)).toBe(true)
  await go('redo')
  await expect.poll(() => chart.expectMarketBars(1, 1, silver).then(() => true, String)).toBe(true)
})

test('a chart that could not be loaded says so, and loads when asked again', async () => {
  chart = await ChartPage.open(browser, standin)
  await chart.hasBars(500)
  await chart.isLoaded()
  standin.control.fail({ status: 500, path: 'postOrvKline', times: 1 })
  await chart.emit('changeStock', standin.control.stock({ symbolId: silver }))
  const retry = chart.page.locator('.web-chart-box button', { hasText: /reload|retry|try/i })
  await retry.waitFor()
  expect(await chart.bars()).toEqual([])
  await retry.tap()
  await chart.hasBars(500)
  await chart.expectMarketBars(1, 1, silver)
})

const odd = [
  'lang=xx',
  'dark=maybe',
  'riseColor=rgb(300,0,0)',
  'fallColor=%2522%253E',
  'token=%25E0',
  'acctId=x',
  'x',
  '',
]

test('an address with odd values opens the chart all the same', async () => {
  const services = { mode: 'test', tlApi: standin.address, proxyApi: standin.address, tickWs: standin.address }
  const address = `${standin.address}/chart/?${new URLSearchParams(services)}&${odd.join('&')}`
  chart = await ChartPage.open(browser, standin, { address })
  await chart.hasBars(500)
  const rise = () => getComputedStyle(document.documentElement).getPropertyValue('--rise-color-rgb')
  expect(await chart.page.evaluate(rise)).toBe('0,164,128')
  await expect.poll(() => chart.page.textContent('.page-footer')).toMatch(/\p{Script=Han}/u)
})

test('a saved chart comes back in full screen, and follows what another device does to it', async () => {
  const [user] = users
  const visit = { user, account: user.accounts[0], more: { fullType: '1' } }
  chart = await ChartPage.open(browser, standin, visit)
  await chart.hasBars(500)
  // A chart is kept from its first drawing on.
  await takeTool(chart.page, 6)
  await (await Hand.on(chart.page)).tap({ x: 200, y: 300 })
  const isStored = chart.page.waitForResponse((answer) => {
    const sent = answer.url().includes('postUserSyncLine') && answer.request().postData()
    return typeof sent === 'string' && sent.includes('M15')
  })
  await chart.choosePeriod('M15')
  await chart.isLoaded()
  const charts = () => chart.savedCharts()
  await expect.poll(charts).toMatchObject([{ period: 'M15', symbolId: gold }])
  await isStored
  await chart.close()

  chart = await ChartPage.open(browser, standin, visit)
  await chart.hasBars(500)
  expect(await chart.store('chart')).toMatchObject({ currentPeriod: { name: 'M15' } })
  await chart.expectMarketBars(0, 15)
  await chart.page.getByLabel('More').tap()
  await chart.page.locator('.sheet .row', { hasText: 'Settings' }).tap()
  const grid = () => chart.page.getByRole('switch', { name: 'Show Grid Lines' }).getAttribute('aria-checked')
  expect(await grid()).toBe('true')
  const [{ record }] = await charts()
  const changed = { ...record, updateTime: Date.now() + 1e9 }
  await standin.control.chart({
    uid: user.uid,
    chart: { ...changed, panelInfo: { ...changed.panelInfo, period: 'H4', coodGrid_visibility: false }, sync: 1 },
  })
  await expect.poll(charts).toMatchObject([{ period: 'H4' }])
  await expect.poll(grid).toBe('false')
})
