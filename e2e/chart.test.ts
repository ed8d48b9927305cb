import { expect, test } from 'vitest'
import { lastTick } from '../standin/market/market'
import type { Unit } from '../standin/market/slots'
import { symbolById } from '../standin/market/symbols'
import { quoteOf } from '../standin/services/quotes'
import { users } from '../standin/users'
import { activateTool, ChartPage, gold } from './chartPage'
import type { ChartWindow } from './chartWindow'
import { browser, setUpFixtures, standin } from './fixtures'
import { TouchInput } from './gestures'

/**
 * Functions given to `page.evaluate` run in the page, so `window` there is the page's. They can't
 * use variables of the test, which must be passed as arguments.
 */
declare const window: ChartWindow

/**
 * Stays a string: it is beyond the range in which a JavaScript number holds every integer exactly.
 */
const silver = '562512062912135168'

let chart: ChartPage
setUpFixtures()

/**
 * Each entry has the name of a period, the code of its unit, and the number of units in a bar. For
 * example, M15 is 15 units of code 0, and H4 is 4 units of code 1.
 */
const defaultPeriods: [string, Unit, number][] = [
  ['Tick', -2, 1],
  ['S5', -1, 5],
  ['M1', 0, 1],
  ['M15', 0, 15],
  ['H4', 1, 4],
  ['D1', 2, 1],
  ['W1', 3, 1],
  ['MN', 4, 1],
]
/**
 * Seven seconds, seven minutes, five hours and five months don't divide a minute, an hour, a day
 * or a year evenly. These periods thus show whether the page and the market agree on where a bar
 * starts.
 */
const customPeriods: [string, Unit, number][] = [
  ['S7', -1, 7],
  ['M7', 0, 7],
  ['H5', 1, 5],
  ['D2', 2, 2],
  ['W2', 3, 2],
  ['MN5', 4, 5],
]

test('each period shows the market’s bars, and scrolling back loads older bars', async () => {
  chart = await ChartPage.open(browser, standin)
  await chart.waitForBars(500)
  // A newly opened chart has bars of one hour: unit 1, count 1.
  await chart.expectMarketBars(1, 1)
  for (const [name, unit, count] of [...defaultPeriods, ...customPeriods]) {
    await chart.choosePeriod(name)
    // Waits for the new period and for the end of loading. Otherwise, the check below could read
    // the bars of the previous period.
    await expect
      .poll(() => chart.storeState<object>('chart'), { message: name })
      .toMatchObject({ currentPeriod: { peiod: unit, periodNum: count }, panelData: { loading: false } })
    await chart.waitForBars(90)
    await chart.expectMarketBars(unit, count)
  }
  // The loop ended with MN5, so this loads M15 afresh.
  await chart.choosePeriod('M15')
  await chart.waitForBars(500)
  // Moves close to the oldest of the 500 bars, and has the engine check whether it needs more.
  await chart.scrollBack(480)
  await chart.waitForBars(900)
  // Compares up to 1000 bars, so a bar that is missing or repeated where the two batches meet is
  // found.
  await chart.expectMarketBars(0, 15)
})

test('moving the chart to a past date shows the bars of that date, and moving it back shows the newest bars', async () => {
  chart = await ChartPage.open(browser, standin)
  await chart.waitForBars(500)
  // Months count from zero, so this is 15 May 2024, 09:00 UTC.
  const date = Date.UTC(2024, 4, 15, 9)
  await chart.emit('kLineJump', date)
  // Bars are listed newest first. A newest bar before 30 July 2024 shows that the chart has
  // replaced the current bars with those around the date.
  await expect.poll(async () => (await chart.bars())[0]?.[0]).toBeLessThan(Date.UTC(2024, 6, 30))
  await chart.waitUntilLoaded()
  const middle = await chart.middleTime()
  // Allows a distance of three bars of one hour.
  expect(Math.abs(middle - date)).toBeLessThan(3 * 3_600_000)
  await chart.page.evaluate((name) => window.webChart_ScrollToNewKLine(name), await chart.panelName())
  await expect.poll(async () => (await chart.bars())[0]?.[0]).toBe(Date.UTC(2026, 2, 18, 14))
  await chart.waitUntilLoaded()
  await chart.expectMarketBars(1, 1)
})

test('a chart shows each bar exactly once after an hour of market time, and its memory use hardly grows', async () => {
  // At speed 120, a real second is two minutes of market time.
  standin.clock.set(undefined, 120)
  chart = await ChartPage.open(browser, standin)
  await chart.waitForBars(500)
  await chart.choosePeriod('M1')
  await chart.waitUntilLoaded()
  const [newestBar] = await chart.bars()
  // Both waits count from the same `newestBar`. The first ends after 20 minutes, or about 10 real
  // seconds, and the second after 80, so the measured part lasts the 60 minutes between them.
  const waitForMarketTime = (elapsedMs: number) =>
    expect.poll(async () => (await chart.bars())[0][0], { timeout: 90_000 }).toBeGreaterThan(newestBar[0] + elapsedMs)
  // Waits for 20 minutes of market time, so that the code that loads after the first candles is in memory.
  await waitForMarketTime(1_200_000)
  const initialUsage = await chart.memoryUsage()
  await waitForMarketTime(4_800_000)
  await chart.expectMarketBars(0, 1)
  expect((await chart.memoryUsage()).nodeCount).toBe(initialUsage.nodeCount)
  // The heap may be larger for a moment while the page is working.
  await expect.poll(async () => (await chart.memoryUsage()).heapSize - initialUsage.heapSize).toBeLessThan(2e6)
})

// The interruptions are functions because this table is built before a test has opened its page.
test.each([
  ['a cut tick connection', () => standin.control.cut({ socket: 'tick' })],
  ['a few seconds offline', () => standin.control.offline({ ms: 4000 })],
])('the chart shows each bar exactly once after %s', async (_, interrupt) => {
  // One real second is one market minute, so 4 seconds offline miss about four bars of M1.
  standin.clock.set(undefined, 60)
  chart = await ChartPage.open(browser, standin)
  await chart.waitForBars(500)
  await chart.choosePeriod('M1')
  await chart.waitUntilLoaded()
  const [newestBar] = await chart.bars()
  interrupt()
  await expect.poll(async () => (await chart.bars())[0][0], { timeout: 90_000 }).toBeGreaterThan(newestBar[0] + 900_000)
  // Turns a failed comparison into its message, so that the poll repeats it until the missed bars
  // have arrived, and reports the last message if they don't.
  await expect.poll(() => chart.expectMarketBars(0, 1).then(() => true, String)).toBe(true)
})

test('after a reconnection while the market is closed, the page requests missing bars only once', async () => {
  // A Saturday.
  standin.clock.set(Date.UTC(2026, 2, 21, 12))
  chart = await ChartPage.open(browser, standin)
  await chart.waitForBars(500)
  await chart.waitUntilLoaded()
  let requestCount = 0
  // Listens from here on, so the requests of the first loading don't count.
  chart.page.on('request', (request) => {
    if (request.url().includes('postOrvKline')) requestCount += 1
  })
  standin.control.cut({ socket: 'tick' })
  await expect.poll(() => requestCount).toBe(1)
  // If the page took the closed market for a gap in its bars, it would repeat the request every few seconds.
  await chart.page.waitForTimeout(3000)
  expect(requestCount).toBe(1)
})

test('a chart at rest requests no frames while the market is closed', async () => {
  standin.clock.set(Date.UTC(2026, 2, 21, 12))
  chart = await ChartPage.open(browser, standin)
  await chart.waitForBars(500)
  // Counts the frames that the page requests within one second.
  const countFrameRequests = () =>
    chart.page.evaluate(async () => {
      const { requestAnimationFrame } = window
      let requestCount = 0
      window.requestAnimationFrame = (callback) => {
        requestCount += 1
        // Passes the request on, so that the page works as usual and gets a valid handle for
        // cancelling.
        return requestAnimationFrame(callback)
      }
      await new Promise((done) => setTimeout(done, 1000))
      // Without this, each repetition by the poll would wrap the wrapper of the one before.
      window.requestAnimationFrame = requestAnimationFrame
      return requestCount
    })
  // Repeats the count, because the page may still be drawing just after its bars have arrived.
  await expect.poll(countFrameRequests).toBe(0)
})

test('the price is grey while the page is offline; if the page is online again at the weekend, it shows Friday’s last price', async () => {
  standin.clock.set(Date.UTC(2026, 2, 20, 20, 59))
  chart = await ChartPage.open(browser, standin)
  await chart.waitForBars(500)
  await chart.waitUntilLoaded()
  const price = chart.page.locator('.variety-price')
  const isGrey = () => price.evaluate((element) => element.classList.contains('weak'))
  standin.control.offline({ ms: 60_000 })
  standin.clock.set(Date.UTC(2026, 2, 21, 12))
  // The price doesn't turn grey at the moment the connection is lost, but a while later.
  expect(await isGrey()).toBe(false)
  await expect.poll(isGrey).toBe(true)
  standin.control.calm()
  await expect.poll(isGrey).toBe(false)
  const { askPrice, bidPrice, close } = quoteOf(symbolById(gold)!, lastTick(symbolById(gold)!, standin.clock.now())!)
  await expect.poll(() => price.locator('strong').textContent()).toBe(Number(close).toFixed(2))
  expect(await chart.storeState<object>('variety')).toMatchObject({ stock: { askPrice, bidPrice } })
  // The engine keeps its own copy of the price, as numbers, so the store and the chart are checked
  // separately.
  const priceOnChart = () => chart.page.evaluate(() => window.webChartPanelArray[0]._newPrice_obj)
  await expect.poll(priceOnChart).toMatchObject({ c: Number(close), sell: Number(askPrice), buy: Number(bidPrice) })
})

test('after ten quick symbol changes with slow responses, the chart shows the last symbol', async () => {
  chart = await ChartPage.open(browser, standin)
  await chart.waitForBars(500)
  const pendingRequests = chart.trackPendingRequests(/postOrvKline/)
  // Delays the first bar requests longer than others, so that a response for an earlier symbol can
  // come after that for a later one.
  standin.control.delay({ ms: 300, path: 'postOrvKline', times: 3 })
  standin.control.delay({ ms: 150 })
  // Starts with silver and ends with gold at `i` = 9, so the final change to silver is a real one.
  for (let i = 0; i < 10; i++) {
    await chart.emit('changeStock', standin.control.stock({ symbolId: i % 2 ? gold : silver }))
    // Waits a little longer each time, so that each change interrupts the loading of the previous
    // symbol at another moment.
    await chart.page.waitForTimeout(i * 20)
  }
  await chart.emit('changeStock', standin.control.stock({ symbolId: silver }))
  await expect.poll(() => chart.expectMarketBars(1, 1, silver).then(() => true, String)).toBe(true)
  await expect.poll(() => pendingRequests.size).toBe(0)
  // Checks again once no request is pending, because a late response could have replaced the right
  // bars.
  await chart.expectMarketBars(1, 1, silver)
  expect(await chart.page.textContent('#app')).toContain('Silver')
})

test('undo and redo of a symbol change don’t mix the data of the two symbols', async () => {
  chart = await ChartPage.open(browser, standin)
  await chart.waitForBars(500)
  const stock = async () => (await chart.storeState<{ stock: object }>('variety')).stock
  const originalStock = await stock()
  await chart.emit('changeAdjustment', 1)
  expect(await chart.storeState('chart')).toMatchObject({ panelData: { adjustment: 1 } })
  // Passes no name, so the store must drop the name of gold instead of merging the two symbols.
  await chart.emit('changeStock', { symbolId: silver, symbolCode: 'XAGUSD' })
  expect(await stock()).not.toHaveProperty('stockName')
  await expect.poll(() => chart.expectMarketBars(1, 1, silver).then(() => true, String)).toBe(true)
  expect(await chart.storeState('chart')).toMatchObject({ panelData: { adjustment: 0 } })

  // `cancel` is the engine's name for undo.
  const callUndoLog = async (action: 'cancel' | 'redo') => {
    const call = [action, await chart.panelName()] as const
    await chart.page.evaluate(([name, panelName]) => window.webchart_history_center[name](panelName), call)
  }
  await callUndoLog('cancel')
  // The event for silver had none of these fields, so undo has to bring them back from the log.
  const { stockName, active, stockStatus, symbolType } = originalStock as Record<string, unknown>
  expect(await stock()).toMatchObject({ symbolId: gold, stockName, active, stockStatus, symbolType })
  await expect.poll(() => chart.expectMarketBars(1, 1).then(() => true, String)).toBe(true)
  await callUndoLog('redo')
  await expect.poll(() => chart.expectMarketBars(1, 1, silver).then(() => true, String)).toBe(true)
})

test('the retry button loads a chart that failed to load', async () => {
  chart = await ChartPage.open(browser, standin)
  await chart.waitForBars(500)
  await chart.waitUntilLoaded()
  // Fails a single request, so the one that the button sends succeeds.
  standin.control.fail({ status: 500, path: 'postOrvKline', times: 1 })
  await chart.emit('changeStock', standin.control.stock({ symbolId: silver }))
  const retryButton = chart.page.locator('.web-chart-box button', { hasText: /reload|retry|try/i })
  await retryButton.waitFor()
  // The bars of gold must not stay under the name of silver.
  expect(await chart.bars()).toEqual([])
  await retryButton.tap()
  await chart.waitForBars(500)
  await chart.expectMarketBars(1, 1, silver)
})

/**
 * In the values with `%25`, the percent sign itself is encoded, so a percent code is left after
 * one decoding.
 */
const invalidParameters = [
  'lang=xx',
  'dark=maybe',
  'riseColor=rgb(300,0,0)',
  'fallColor=%2522%253E',
  'token=%25E0',
  'acctId=x',
  'x',
  '',
]

test('the chart opens even if the page’s URL contains invalid values', async () => {
  const services = { mode: 'test', tlApi: standin.address, proxyApi: standin.address, tickWs: standin.address }
  // The invalid values are joined as they are, because `URLSearchParams` would encode them again.
  const url = `${standin.address}/chart/?${new URLSearchParams(services)}&${invalidParameters.join('&')}`
  chart = await ChartPage.open(browser, standin, { address: url })
  await chart.waitForBars(500)
  const riseColour = () => getComputedStyle(document.documentElement).getPropertyValue('--rise-color-rgb')
  // 300 is too large for a colour channel, so the page keeps its default colour.
  expect(await chart.page.evaluate(riseColour)).toBe('0,164,128')
  // For the unknown language `xx`, the page falls back to Chinese.
  await expect.poll(() => chart.page.textContent('.page-footer')).toMatch(/\p{Script=Han}/u)
})

test('the page in full screen restores the saved chart, and applies changes from another device', async () => {
  const [user] = users
  const urlOptions = { user, account: user.accounts[0], query: { fullType: '1' } }
  chart = await ChartPage.open(browser, standin, urlOptions)
  await chart.waitForBars(500)
  // Draws a line, so that the page saves the chart.
  await activateTool(chart.page, 6)
  await (await TouchInput.create(chart.page)).tap({ x: 200, y: 300 })
  // Starts to wait before the period changes, so that a fast upload isn't missed. An upload of the
  // line alone may come first, hence the check for M15.
  const upload = chart.page.waitForResponse((response) => {
    const body = response.url().includes('postUserSyncLine') && response.request().postData()
    return typeof body === 'string' && body.includes('M15')
  })
  await chart.choosePeriod('M15')
  await chart.waitUntilLoaded()
  const savedCharts = () => chart.savedCharts()
  await expect.poll(savedCharts).toMatchObject([{ period: 'M15', symbolId: gold }])
  await upload
  await chart.close()

  // `browser.newPage` creates a new context with empty storage, so the chart can't come from the
  // first page's local storage.
  chart = await ChartPage.open(browser, standin, urlOptions)
  await chart.waitForBars(500)
  expect(await chart.storeState('chart')).toMatchObject({ currentPeriod: { name: 'M15' } })
  await chart.expectMarketBars(0, 15)
  await chart.page.getByLabel('More').tap()
  await chart.page.locator('.sheet .row', { hasText: 'Settings' }).tap()
  // The settings stay open until the end, so the switch has to follow the change from the other
  // device by itself.
  const gridSwitchState = () => chart.page.getByRole('switch', { name: 'Show Grid Lines' }).getAttribute('aria-checked')
  expect(await gridSwitchState()).toBe('true')
  const [{ record }] = await savedCharts()
  // Adds about 11.6 days to the real time of the test, which differs from the market time in the
  // page.
  const changedChart = { ...record, updateTime: Date.now() + 1e9 }
  await standin.control.chart({
    uid: user.uid,
    chart: {
      ...changedChart,
      panelInfo: { ...changedChart.panelInfo, period: 'H4', coodGrid_visibility: false },
      sync: 1,
    },
  })
  await expect.poll(savedCharts).toMatchObject([{ period: 'H4' }])
  await expect.poll(gridSwitchState).toBe('false')
})
