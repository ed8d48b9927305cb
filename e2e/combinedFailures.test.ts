/** Troubles that meet: what a trader does while the network, or the chart, is in an unusual state. */
import type { Request, Route } from 'playwright'
import { beforeEach, expect, test } from 'vitest'
import type { Stock } from '../h5_chart/app/records'
import { orderStatus } from '../standin/services/orders'
import { users } from '../standin/users'
import { phone } from './browser'
import { ChartPage, gold, takeTool } from './chartPage'
import { browser, setStage, standin } from './fixtures'
import { Hand } from './gestures'

const yen = '5602'
const bitcoin = '5701'

let chart: ChartPage
setStage()
beforeEach(async () => {
  chart = await ChartPage.open(browser, standin, { more: { fullType: '1' } })
  await chart.hasBars()
})

const shownSymbol = () => chart.page.evaluate(() => Object(window).webChartPanelArray[0].stock.symbolId as string)

test('a symbol that came back in a tunnel is live once the network is back', async () => {
  await chart.emit('changeStock', standin.control.stock({ symbolId: yen }))
  await expect.poll(shownSymbol).toBe(yen)
  await chart.hasBars()
  standin.control.offline({ ms: 60_000 })
  await chart.page.evaluate(() => {
    const { webchart_history_center, webChartPanelArray } = Object(window)
    webchart_history_center.cancel(webChartPanelArray[0].name)
  })
  await chart.page.getByText('Please try again').waitFor()
  standin.control.calm()
  await chart.hasBars()
  expect(await shownSymbol()).toBe(gold)
  const [, , , , price] = (await chart.bars())[0]
  await expect.poll(async () => (await chart.bars())[0][4]).not.toBe(price)
})

test("a chart that can't be loaded anew keeps its bars, says so, and tries again", async () => {
  // Before its first page a chart has nothing to load anew.
  await chart.hasBars(500)
  const [[newest]] = await chart.bars()
  standin.control.fail({ status: 500, path: 'postOrvKline' })
  // A host may ask twice.
  await chart.call('reloadChart')
  await chart.call('reloadChart')
  await chart.page.locator('.van-toast').getByText('Unable to load').waitFor()
  const kept = (await chart.bars()).map(([time]) => time)
  expect(kept.length).toBeGreaterThanOrEqual(500)
  expect(kept).toContain(newest)
  const answered = chart.page.waitForResponse((answer) => answer.url().includes('postOrvKline') && answer.ok())
  standin.control.calm()
  await answered
  await chart.hasBars(500)
  await chart.expectMarketBars(1, 1)
})

test('after a jump to the first bars, a price scale set by hand shows them', async () => {
  await chart.openSymbol(bitcoin)
  await chart.hasBars()
  const hand = await Hand.on(chart.page)
  await hand.swipe(
    [
      { x: 370, y: 250 },
      { x: 370, y: 350 },
    ],
    200,
    100,
  )
  await chart.emit('kLineJump', Date.UTC(1990, 0, 1))
  const isFirstBarInView = () =>
    chart.page.evaluate(() => {
      const { getYaxisValue, panelPointsMap, webChartPanelArray } = Object(window)
      const [panel] = webChartPanelArray
      const first = panelPointsMap[panel.name]?.at(-1)
      const row = first?.t < Date.UTC(2016, 0) ? getYaxisValue(first.c, panel) : -1
      return row > 0 && row < panel.height
    })
  await expect.poll(isFirstBarInView).toBe(true)
})

/** The terms of another symbol have failed, and now take their time. */
async function tryAgain(symbolId: string): Promise<void> {
  standin.control.calm()
  standin.control.fail({ path: '/trade/symbol' })
  await chart.emit('changeStock', standin.control.stock({ symbolId }))
  const retry = chart.page.getByText('Please try again')
  await retry.waitFor()
  standin.control.calm()
  standin.control.delay({ path: '/trade/symbol' })
  await retry.tap()
}

test('a period, an adjustment and a time chosen before the symbol has answered are shown once it has', async () => {
  const time = standin.clock.now() - 86_400_000
  const ways = {
    opened: () => chart.openSymbol(yen),
    changed: () => chart.emit('changeStock', standin.control.stock({ symbolId: bitcoin })),
    'tried again': () => tryAgain(gold),
    'changed to one more, and back': async () => {
      await chart.emit('changeStock', standin.control.stock({ symbolId: yen }))
      await chart.choosePeriod('H1')
      await chart.emit('changeStock', standin.control.stock({ symbolId: bitcoin }))
    },
  }
  for (const [way, change] of Object.entries(ways)) {
    await chart.isLoaded()
    standin.control.delay({ path: '/trade/symbol' })
    const asked = chart.awaitedAnswers(/postOrvKline/)
    await change()
    await chart.choosePeriod('M5')
    await chart.emit('changeAdjustment', 1)
    await chart.emit('kLineJump', time)
    await chart.page.waitForTimeout(300)
    expect(asked.size, way).toBe(0)
    standin.control.calm()
    await chart.isLoaded()
    const market = chart.marketBars(0, 5, 1000, await shownSymbol())
    expect(market, way).toContainEqual((await chart.bars())[200])
    expect(Math.abs((await chart.middleTime()) - time), way).toBeLessThan(3_600_000)
    expect(await chart.page.evaluate(() => Object(window).webChartPanelArray[0].adjustment), way).toBe(1)
  }
  expect(await shownSymbol()).toBe(bitcoin)
})

test('a time chosen before the first answer about a symbol is shown, though that fails and only a later one comes', async () => {
  const time = standin.clock.now() - 30 * 86_400_000
  const retry = chart.page.getByText('Please try again')
  const failures: readonly [string, (route: Route) => Promise<void>, () => unknown][] = [
    [yen, (route) => route.abort(), () => 'is asked for again by the page'],
    [
      gold,
      (route) => route.fulfill({ json: { code: '0', data: { tradeSessions: '{' } } }),
      () => 'is damaged, and asked for again',
    ],
    [bitcoin, (route) => route.fulfill({ json: { code: '1' } }), () => retry.tap()],
  ]
  for (const [symbolId, fail, tryOnceMore] of failures) {
    await chart.isLoaded()
    let answer = () => {}
    const isChosen = new Promise<void>((resolve) => {
      answer = resolve
    })
    await chart.page.route(/trade\/symbol/, (route) => isChosen.then(() => fail(route)), { times: 1 })
    await chart.emit('changeStock', standin.control.stock({ symbolId }))
    await chart.emit('kLineJump', time)
    answer()
    await retry.waitFor()
    await tryOnceMore()
    await chart.isLoaded()
    expect(await shownSymbol()).toBe(symbolId)
    expect(Math.abs((await chart.middleTime()) - time), symbolId).toBeLessThan(3 * 86_400_000)
  }
})

test('a date is kept until its bars are there, whatever comes in between, and by a guest who signs in', async () => {
  const { page } = chart
  const [{ uid, token, accounts }] = users
  const [first, second] = accounts.map(({ id, bindId, token: orvToken }) =>
    JSON.stringify({ uid, token, acctId: id, bindId, orvToken }),
  )
  const retry = page.getByText('Please try again')
  const tapRetry = async () => {
    await retry.waitFor()
    standin.control.calm()
    // The page may help itself first.
    await retry.tap({ timeout: 5000 }).catch(() => retry.waitFor({ state: 'hidden' }))
  }
  const refuseTerms = async (account: string) => {
    await page.route(/trade\/symbol/, (route) => route.fulfill({ json: { code: '1' } }), { times: 1 })
    await chart.call('changeAccount', account)
    await retry.waitFor()
  }
  const see = (isHidden: boolean) =>
    page.evaluate((hidden) => {
      Object.defineProperty(document, 'hidden', { value: hidden, configurable: true })
      document.dispatchEvent(new Event('visibilitychange'))
    }, isHidden)
  const choose = (days: number) => chart.emit('kLineJump', standin.clock.now() - days * 86_400_000)
  const ways: Record<string, (days: number) => Promise<unknown>> = {
    'the line is away': async (days) => {
      standin.control.offline({ ms: 60_000 })
      await choose(days)
      await tapRetry()
    },
    'the bars fail, and the trader comes back to the page': async (days) => {
      standin.control.fail({ path: 'postOrvKline' })
      await choose(days)
      await retry.waitFor()
      await see(true)
      standin.control.calm()
      await see(false)
    },
    'a guest signs in, whose own chart comes': async (days) => {
      await choose(days)
      await chart.isLoaded()
      const stock = standin.control.stock({ symbolId: gold })
      const own = { name: 'own', panelInfo: { stock, period: 'M30' }, drawList: [], sync: true, updateTime: 1 }
      await standin.control.chart({ uid, chart: own })
      await chart.call('login', first)
      await expect.poll(chart.panelName).toBe('own')
    },
    'another account’s terms are refused': async (days) => {
      standin.control.delay({ path: 'postOrvKline' })
      await choose(days)
      await refuseTerms(second)
      await tapRetry()
    },
  }
  // All of them are Wednesdays: the market is open.
  for (const [i, [way, lookAt]] of Object.entries(ways).entries()) {
    const days = 28 + 7 * i
    await lookAt(days)
    await chart.hasBars(500)
    await chart.isLoaded()
    // Where only later bars came at first, that of the date begins in the middle: this reads the one before.
    const late = standin.clock.now() - days * 86_400_000 - (await chart.middleTime())
    expect(late, way).toBeGreaterThanOrEqual(0)
    expect(late, way).toBeLessThan(2 * 3_600_000)
  }

  // A period has its bars, from the view's left edge on, however often they fail.
  await page.evaluate(() => {
    const { $pinia } = Object(document.querySelector('#app')).__vue_app__.config.globalProperties
    $pinia.state.value.chart.setting.periodChange = 3
  })
  const leftEdge = () =>
    page.evaluate(() => {
      const { webChart_GetDataAtBothEnds, webChartPanelArray } = Object(window)
      return webChart_GetDataAtBothEnds(webChartPanelArray[0].name)?.left.t
    })
  const left = await leftEdge()
  standin.control.fail({ path: 'postOrvKline' })
  await chart.choosePeriod('M15')
  await retry.waitFor()
  await chart.choosePeriod('M5')
  await tapRetry()
  await chart.hasBars(500)
  await chart.isLoaded()
  expect(await leftEdge()).toBe(left)
  expect(chart.marketBars(0, 5, 1000)).not.toContainEqual((await chart.bars())[0])

  // Whoever wants the newest ones is held nowhere, not even without bars.
  await refuseTerms(first)
  await page.evaluate(() => Object(window).webChart_ScrollToNewKLine(Object(window).webChartPanelArray[0].name))
  await expect.poll(() => chart.expectMarketBars(0, 5).then(() => true, String)).toBe(true)
})

test('what can be bought has its name on the screen, also without bars, and while the trader draws', async () => {
  const [user] = users
  await chart.close()
  chart = await ChartPage.open(browser, standin, { user, account: user.accounts[0], more: { fullType: '1' } })
  const { page } = chart
  await chart.isLoaded()
  const name = page.locator('.legend .symbol', { hasText: 'USD-JPY' })
  const isNamed = async () => [await name.isVisible(), await page.getByLabel('BUY').isEnabled()]
  standin.control.delay({ path: 'postOrvKline' })
  await chart.emit('changeStock', standin.control.stock({ symbolId: yen }))
  // For a second, the rest of the legend waits for bars.
  await page.waitForTimeout(1500)
  expect(await isNamed()).toEqual([true, true])
  standin.control.calm()
  await chart.isLoaded()
  await page.getByLabel('More').tap()
  await page.locator('.sheet .key', { hasText: 'Measure' }).tap()
  await page.locator('.legend .head').getByLabel('Close').waitFor({ state: 'hidden' })
  await expect.poll(isNamed).toEqual([true, true])
})

const waysToBars = () => ({
  period: () => chart.choosePeriod('M5'),
  adjustment: () => chart.emit('changeAdjustment', 1),
  jump: () => chart.emit('kLineJump', standin.clock.now() - 86_400_000),
})

test('whatever asks for bars, those of another symbol come with its terms alone, and are live then', async () => {
  await chart.hasBars(500)
  const ways = { ...waysToBars(), reconnection: () => standin.control.cut({ socket: 'tick' }) }
  standin.control.fail({ path: '/trade/symbol' })
  await chart.emit('changeStock', standin.control.stock({ symbolId: yen }))
  const retry = chart.page.getByText('Please try again')
  await retry.waitFor()
  for (const [way, ask] of Object.entries(ways)) {
    const answered = chart.page.waitForResponse(/trade\/symbol/)
    await ask()
    await answered
    await chart.page.waitForTimeout(300)
    expect([await retry.isVisible(), await chart.bars(), await shownSymbol()], way).toEqual([true, [], gold])
  }
  standin.control.calm()
  await chart.choosePeriod('S5')
  await chart.hasBars(500)
  await expectLive()
  expect(await shownSymbol()).toBe(yen)
  await chart.expectMarketBars(-1, 5, yen)
})

/** The newest bar of an S5 chart gives way to later ones. */
async function expectLive(): Promise<void> {
  const [[newest]] = await chart.bars()
  await expect.poll(async () => (await chart.bars())[0][0]).toBeGreaterThan(newest + 5000)
}

test('a chart that has its symbol gets bars also while the terms fail, keeps them, and can trade once those come', async () => {
  const { page } = chart
  const canTrade = async () => (await chart.store<{ stock: Stock }>('variety')).stock.tradeRight !== undefined
  const failures = {
    'no answer': { status: 500 },
    'a refusal': { subCode: '1' },
    'an unknown symbol': { subCode: 'B221021' },
  }
  for (const [failure, trouble] of Object.entries(failures)) {
    for (const [way, ask] of Object.entries(waysToBars())) {
      standin.control.fail({ path: '/trade/symbol', ...trouble })
      await chart.openSymbol(gold)
      await page.locator('.no-data').waitFor()
      await ask()
      await chart.hasBars(500)
      await page.waitForTimeout(300)
      expect([(await chart.bars()).length >= 500, await canTrade()], `${failure}, ${way}`).toEqual([true, false])
    }

    // Chosen while the answer is awaited.
    let answer = () => {}
    const isChosen = new Promise<void>((resolve) => {
      answer = resolve
    })
    await page.route(/trade\/symbol/, (route) => isChosen.then(() => route.fallback()), { times: 1 })
    await chart.openSymbol(gold)
    await chart.emit('changeAdjustment', 1)
    await chart.choosePeriod('M5')
    const asked = page.waitForRequest(/postOrvKline/)
    answer()
    expect((await asked).postDataJSON()).toMatchObject({ exType: 1, periodNum: 5 })
    await chart.hasBars(500)

    await chart.choosePeriod('S5')
    await chart.isLoaded()
    const pages: unknown[] = []
    const note = (request: Request) => request.url().includes('postOrvKline') && pages.push(request.postDataJSON().type)
    page.on('request', note)
    standin.control.calm()
    await expect.poll(canTrade).toBe(true)
    await expectLive()
    page.off('request', note)
    const older = pages.filter((type) => type === 0)
    expect(older, `${failure}: loads nothing over the bars that are there`).toEqual([])
    await chart.expectMarketBars(-1, 5)
  }
})

test('bars without terms come, and stay, whatever another account is told of the symbol', async () => {
  const [{ uid, token, accounts }] = users
  const [first, second] = accounts.map(({ id, bindId, token: orvToken }) =>
    JSON.stringify({ uid, token, acctId: id, bindId, orvToken }),
  )
  const { page } = chart
  const failures: Record<string, (route: Route) => Promise<void>> = {
    lost: (route) => route.abort(),
    refused: (route) => route.fulfill({ json: { code: '1' } }),
  }
  for (const [failure, fail] of Object.entries(failures)) {
    // The first question is never answered: the next one ends it.
    await page.route(/trade\/symbol/, () => {}, { times: 1 })
    await chart.openSymbol(gold)
    await chart.choosePeriod('M5')
    await page.route(/trade\/symbol/, fail)
    await chart.call('login', first)
    await chart.hasBars(500)
    await chart.call('changeAccount', second)
    await page.waitForTimeout(1000)
    expect((await chart.bars()).length, failure).toBeGreaterThanOrEqual(500)
    expect(await page.locator('.no-data').count()).toBe(0)
    await chart.expectMarketBars(0, 5)
    await page.unroute(/trade\/symbol/)
    await chart.call('logout')
  }
})

test('a period that is chosen on a saved chart while its terms fail has its bars at once, and only once', async () => {
  const [user] = users
  await chart.close()
  chart = await ChartPage.open(browser, standin, { user, account: user.accounts[0], more: { fullType: '1' } })
  const { page } = chart
  await chart.isLoaded()
  const panelInfo = { stock: standin.control.stock({ symbolId: yen }), period: 'M30' }
  await standin.control.chart({
    uid: user.uid,
    chart: { name: 'saved', panelInfo, drawList: [], sync: true, updateTime: 1 },
  })
  standin.control.fail({ path: '/trade/symbol' })
  await page.locator('.legend .symbol').tap()
  await page.locator('.sheet').getByText('USD-JPY, M30').tap()
  await page.locator('.no-data').waitFor()
  const asked: Request[] = []
  page.on('request', (request) => request.url().includes('postOrvKline') && asked.push(request))
  await chart.choosePeriod('M5')
  await chart.hasBars(500)
  await page.waitForTimeout(300)
  expect(asked).toHaveLength(1)
})

test('who tries again and signs in meanwhile has the symbol with the terms of the account', async () => {
  const [{ uid, token, accounts }] = users
  const [{ id, bindId, token: orvToken }] = accounts
  await tryAgain(yen)
  const askedAnew = chart.page.waitForRequest(/trade\/symbol.*accountId/)
  await chart.call('login', JSON.stringify({ uid, token, acctId: id, bindId, orvToken }))
  await askedAnew
  standin.control.calm()
  await chart.isLoaded()
  expect(await shownSymbol()).toBe(yen)
})

test('a period that another device has chosen comes with its bars, also when it arrives before the terms of the symbol', async () => {
  const [user] = users
  await chart.close()
  chart = await ChartPage.open(browser, standin, { user, account: user.accounts[0], more: { fullType: '1' } })
  await chart.isLoaded()
  await takeTool(chart.page, 6)
  await chart.page.touchscreen.tap(150, 300)
  await expect.poll(() => chart.savedCharts()).toHaveLength(1)
  const [{ record }] = await chart.savedCharts()
  const { changeTimes: _, ...panelInfo } = Object(record).panelInfo
  const stock = standin.control.stock({ symbolId: yen })
  standin.control.delay({ path: '/trade/symbol' })
  await chart.emit('changeStock', stock)
  const updateTime = standin.clock.now() + 60_000
  const arrived = { ...record, updateTime, sync: 1, panelInfo: { ...panelInfo, stock, period: 'M5' } }
  await standin.control.chart({ uid: user.uid, chart: arrived })
  await expect.poll(() => chart.store('chart')).toMatchObject({ currentPeriod: { name: 'M5' } })
  standin.control.calm()
  await chart.isLoaded()
  await chart.expectMarketBars(0, 5, yen)
})

test('a symbol without terms has its bars all the same, and the next one begins when the last is over', async () => {
  await chart.page.route(/trade\/symbol/, (route) => route.fulfill({ json: { code: '0', data: null } }))
  await chart.openSymbol(bitcoin)
  await chart.choosePeriod('S5')
  await chart.isLoaded()
  const [[newest]] = await chart.bars()
  await expect.poll(async () => (await chart.bars())[0][0]).toBeGreaterThan(newest + 10_000)
  await chart.expectMarketBars(-1, 5, bitcoin)
})

test('ticks that come while a page of bars is on its way are not lost', async () => {
  await chart.isLoaded()
  let arrivedAt = Number.POSITIVE_INFINITY
  const deliverLate = async (route: Route) => {
    const response = await route.fetch()
    // Until the bar that was the newest has ended, and the next one has had some ticks.
    const end = Math.ceil(standin.clock.now() / 5000) * 5000
    await expect.poll(() => standin.clock.now() - end).toBeGreaterThan(2000)
    arrivedAt = standin.clock.now()
    await route.fulfill({ response })
  }
  await chart.page.route(/postOrvKline/, deliverLate, { times: 1 })
  await chart.choosePeriod('S5')
  // Every bar that was open meanwhile is closed by then.
  await expect.poll(async () => (await chart.bars())[0][0] - arrivedAt).toBeGreaterThan(0)
  await chart.expectMarketBars(-1, 5)
})

test('a symbol whose terms are lost after a change of period opens once they come, and is live then', async () => {
  await chart.hasBars(500)
  let lose = () => {}
  const lost = new Promise<void>((resolve) => {
    lose = resolve
  })
  const terms = /trade\/symbol/
  await chart.page.route(terms, (route) => lost.then(() => route.abort()))
  await chart.emit('changeStock', standin.control.stock({ symbolId: yen }))
  await chart.choosePeriod('M5')
  lose()
  await chart.page.getByText('Please try again').waitFor()
  await chart.page.unroute(terms)
  await expect.poll(shownSymbol).toBe(yen)
  await chart.isLoaded()
  await chart.expectMarketBars(0, 5, yen)
})

test('services may write ids as numbers, and null for a setting that a user never had', async () => {
  await chart.close()
  const context = await browser.newContext(phone)
  const numbered = (text: string) => text.replace(/("symbolId":|"stockIds":\[)"(\d+)"/g, '$1$2')
  await context.route(/\/(quotes|trade)\//, async (route) => {
    const response = await route.fetch()
    const body = numbered(await response.text())
    const isConfig = route.request().url().includes('getUseChartConfig')
    await route.fulfill({ response, body: isConfig ? body.replace('"data":{', '$&"quickTradePos":null,') : body })
  })
  await context.routeWebSocket(/./, (socket) => {
    socket.connectToServer().onMessage((frame) => {
      socket.send(typeof frame === 'string' ? numbered(frame) : Buffer.from(numbered(String(frame))))
    })
  })
  const [user] = users
  chart = await ChartPage.open(context, standin, { user, account: user.accounts[0], more: { fullType: '1' } })
  const { page } = chart
  await chart.hasBars(500)
  await page.locator('.legend .symbol').tap()
  await page.locator('.sheet').getByText('Forex', { exact: true }).tap()
  await page.locator('.sheet').getByText('USD-JPY').tap()
  await expect.poll(shownSymbol).toBe(yen)
  await chart.isLoaded()
  await chart.expectMarketBars(1, 1, yen)
  const price = () => page.locator('.quick-trade .buy .num').textContent()
  const first = await price()
  await expect.poll(price).not.toBe(first)
})

test('another symbol shows loading until its bars are there', async () => {
  // The first symbol's own answer has come by then.
  await chart.hasBars(500)
  standin.control.delay({ path: '/trade/symbol' })
  await chart.emit('changeStock', standin.control.stock({ symbolId: yen }))
  const loading = chart.page.locator('.first-load')
  await loading.waitFor()
  standin.control.calm()
  await expect.poll(shownSymbol).toBe(yen)
  await loading.waitFor({ state: 'hidden' })
})

test('an order that was closed while the connection was cut is closed on the chart', async () => {
  const [user] = users
  const [account] = user.accounts
  await chart.close()
  chart = await ChartPage.open(browser, standin, { user, account })
  const order = { accountId: account.id, symbolId: gold, orderType: 0, ticket: 0.1 }
  const { orderId } = await standin.control.order(order)
  const status = () =>
    chart.page.evaluate(
      (id) => Object(window).chart_order_list.find((known: { orderId: number }) => known.orderId === id)?.orderStatus,
      orderId,
    )
  await expect.poll(status).toBe(orderStatus.filled)
  standin.control.cut({ socket: 'quote' })
  await standin.control.closeOrder({ accountId: account.id, orderId })
  await expect.poll(status).toBe(orderStatus.closed)
})

test('an answer that never comes is told, and a retry brings the bars', async () => {
  // Its first page is there, and the older bars behind it.
  await chart.hasBars(500)
  await chart.isLoaded()
  await chart.page.route(/postOrvKline/, () => {}, { times: 1 })
  await chart.choosePeriod('M5')
  const retry = chart.page.getByText('Please try again')
  await retry.waitFor()
  await retry.click()
  await chart.hasBars(500)
  await chart.expectMarketBars(0, 5)
})

test('a chart that could not be loaded loads by itself once the network is back', async () => {
  await chart.hasBars(500)
  standin.control.offline({ ms: 60_000 })
  await chart.choosePeriod('M5')
  await chart.page.getByText('Please try again').waitFor()
  standin.control.calm()
  await chart.hasBars(500)
  await chart.expectMarketBars(0, 5)
  expect(await chart.page.locator('.no-data').count()).toBe(0)
})

test('when the phone has no room for a chart, the user is told', async () => {
  await chart.page.evaluate(() => {
    for (let size = 4_000_000; size > 10; size /= 2) {
      try {
        localStorage.setItem(`other ${size}`, 'x'.repeat(size))
      } catch {
        // The next one is smaller.
      }
    }
    IDBObjectStore.prototype.put = () => {
      throw new DOMException('The disk is full', 'QuotaExceededError')
    }
  })
  await takeTool(chart.page, 6)
  await (await Hand.on(chart.page)).tap({ x: 200, y: 300 })
  await chart.page.getByText('has no room for the chart').waitFor()
  const colours = await chart.page.locator('.van-toast').evaluate((toast) => {
    const { color, backgroundColor } = getComputedStyle(toast)
    return [color, backgroundColor]
  })
  expect(new Set(colours).size, 'readable').toBe(2)
  expect(await chart.savedCharts()).toHaveLength(1)
})

test('who has a hundred charts is told that changes to one more, in the small view, aren’t kept', async () => {
  await chart.close()
  chart = await ChartPage.open(browser, standin)
  const charts = Array.from({ length: 100 }, (_, i) => ({ name: `${i}`, panelInfo: {}, drawList: [], updateTime: i }))
  await chart.page.evaluate((list) => localStorage.setItem('localChartList', list), JSON.stringify(charts))
  await chart.page.reload()
  await chart.openSymbol(gold)
  await chart.hasBars()
  await chart.switchGrid()
  await chart.page.getByText('has no room for the chart').waitFor()
  expect((await chart.store<{ panelList: object[] }>('chart')).panelList).toHaveLength(100)
})

test('a phone whose clock is behind has the newest bars, and counts the right time down', async () => {
  await chart.close()
  chart = await ChartPage.open(browser, standin, { behind: 600_000 })
  await chart.hasBars(500)
  await chart.choosePeriod('M1')
  await expect.poll(() => chart.expectMarketBars(0, 1).then(() => true, String)).toBe(true)
  const countdown = () =>
    chart.page.evaluate(() => {
      const { webchart_kLine_draw_common, webChartPanelArray } = Object(window)
      return webchart_kLine_draw_common.formatFinishTime(webChartPanelArray[0])
    })
  await expect.poll(countdown).toMatch(/^00:/)
})

test('a live chart stays when nothing is heard of another account’s terms, and they come later', async () => {
  const [{ uid, token, accounts }] = users
  const [{ id, bindId, token: orvToken }] = accounts
  await chart.hasBars(500)
  await chart.page.route(/trade\/symbol/, (route) => route.abort(), { times: 1 })
  const answered = chart.page.waitForResponse(/trade\/symbol/)
  const isLost = chart.page.waitForEvent('requestfailed')
  await chart.call('login', JSON.stringify({ uid, token, acctId: id, bindId, orvToken }))
  await isLost
  // Long enough for a chart to be taken away.
  await chart.page.waitForTimeout(300)
  expect((await chart.bars()).length).toBeGreaterThanOrEqual(500)
  expect(await chart.page.locator('.no-data').count()).toBe(0)
  expect((await answered).ok()).toBe(true)
})

test('a symbol that another account can’t trade is back with the account that can', async () => {
  const [user] = users
  const [own, other] = user.accounts
  await chart.close()
  chart = await ChartPage.open(browser, standin, { user, account: own, more: { fullType: '1' } })
  await chart.hasBars(500)
  const refusal = { code: '1', subCode: 'B221021' }
  await chart.page.route(/trade\/symbol/, (route) => route.fulfill({ json: refusal }), { times: 1 })
  const change = ({ id, bindId, token }: typeof own) =>
    chart.call('changeAccount', JSON.stringify({ acctId: id, bindId, orvToken: token }))
  await change(other)
  await chart.page.getByText('Unsupported symbol').waitFor()
  await change(own)
  await chart.hasBars(500)
  await chart.expectMarketBars(1, 1)
})

test('a quiet market trades again as soon as its line is back, at the price on the chart', async () => {
  const [user] = users
  await chart.close()
  const context = await browser.newContext(phone)
  /** What comes through; in place of ticks, only that the line lives. */
  let heard: 'ticks' | 'life' | 'nothing' = 'ticks'
  await context.routeWebSocket(/tick/, (socket) => {
    socket.connectToServer().onMessage((frame) => {
      if (heard !== 'nothing') socket.send(heard === 'ticks' ? frame : Buffer.from('{"category":0}'))
    })
  })
  chart = await ChartPage.open(context, standin, { user, account: user.accounts[0], more: { fullType: '1' } })
  const buy = chart.page.getByRole('button', { name: 'BUY' })
  await chart.isLoaded()
  await expect.poll(() => buy.isEnabled()).toBe(true)
  standin.control.fail({ path: 'getSnapshot', status: 503 })
  heard = 'nothing'
  await expect.poll(() => buy.isEnabled(), { timeout: 15_000 }).toBe(false)
  // The page's next question is three seconds away.
  await chart.page.waitForResponse(/getSnapshot/)
  standin.control.calm()
  heard = 'life'
  await expect.poll(() => buy.isEnabled()).toBe(true)
  const { stock } = await chart.store<{ stock: { close: number } }>('variety')
  expect((await chart.bars())[0][4]).toBe(Number(stock.close))
})

test('“Move to” opens on the day that was picked, on whatever period and symbol', async () => {
  const context = await browser.newContext({ ...phone, timezoneId: 'Asia/Shanghai' })
  chart = await ChartPage.open(context, standin, { symbolId: bitcoin, more: { fullType: '1' } })
  const { page } = chart
  const date = async () => {
    await page.getByLabel('More').tap()
    await page.getByText('Move to', { exact: true }).tap()
    await page.getByRole('button', { name: 'Done' }).waitFor()
    return (await page.locator('.van-picker-column__item--selected').allTextContents()).slice(0, 3).join('-')
  }
  const done = async () => {
    await page.getByRole('button', { name: 'Done' }).tap()
    await page.locator('.sheet').first().waitFor({ state: 'detached' })
    await chart.isLoaded()
  }
  await page.evaluate((at) => localStorage.setItem('kLineJumpTime', String(at)), Date.parse('2026-01-13T02:30+08:00'))
  await chart.choosePeriod('D1')
  expect(await date()).toBe('2026-01-13')
  await page.locator('.van-picker-column').nth(2).getByText('14').tap()
  await done()
  expect(await chart.middleTime()).toBe(Date.UTC(2026, 0, 14))
  for (const period of ['H1', 'D1', 'H1']) {
    await chart.choosePeriod(period)
    expect(await date(), period).toBe('2026-01-14')
    await done()
  }
  await chart.openSymbol(gold)
  expect(await date()).toBe('2026-01-14')
})
