/** Tests what users do while the network or the chart is in an unusual state. */
import type { Request, Route } from 'playwright'
import { beforeEach, expect, test } from 'vitest'
import type { Stock } from '../h5_chart/app/records'
import { orderStatus } from '../standin/services/orders'
import { users } from '../standin/users'
import { phoneOptions } from './browser'
import { activateTool, ChartPage, gold } from './chartPage'
import type { ChartWindow } from './chartWindow'
import { browser, setUpFixtures, standin } from './fixtures'
import { TouchInput } from './gestures'

/**
 * Gives `window` its chart globals for the type checker. Callbacks passed to `evaluate` run inside
 * the browser, so they can't see variables of this module such as `yen` or `chart`. Values they
 * need must be passed as an argument.
 */
declare const window: ChartWindow

/**
 * Symbol ids are strings here. The legend shows this one as USD-JPY.
 */
const yen = '5602'
const bitcoin = '5701'

/**
 * The helpers below read this variable at the time of the call. A test that opens its own chart
 * must therefore assign it here, or `currentSymbolId` and the others would go on asking the old
 * page.
 */
let chart: ChartPage
setUpFixtures()
beforeEach(async () => {
  chart = await ChartPage.open(browser, standin, { query: { fullType: '1' } })
  await chart.waitForBars()
})

/**
 * Returns undefined while the panel has no stock. Tests pass the function itself to `expect.poll`,
 * which calls it again until the value fits.
 */
const currentSymbolId = () => chart.page.evaluate(() => window.webChartPanelArray[0].stock?.symbolId)

// The chart starts with gold, changes to yen, and goes back to gold by undo while offline. The
// bars of gold must then load, and its price must move.
test('a symbol that undo restores while the page is offline gets live prices once the page is online again', async () => {
  await chart.emit('changeStock', standin.control.stock({ symbolId: yen }))
  // The change to yen must be complete before the connection goes, so that undo has a finished
  // change to take back.
  await expect.poll(currentSymbolId).toBe(yen)
  await chart.waitForBars()
  standin.control.offline({ ms: 60_000 })
  await chart.page.evaluate(() => {
    const { webchart_history_center, webChartPanelArray } = window
    webchart_history_center.cancel(webChartPanelArray[0].name)
  })
  await chart.page.getByText('Please try again').waitFor()
  standin.control.calm()
  await chart.waitForBars()
  expect(await currentSymbolId()).toBe(gold)
  // The first bar is the newest, and index 4 holds its closing price. A price that differs from
  // this one proves that ticks arrive, which loaded bars alone would not.
  const [, , , , price] = (await chart.bars())[0]
  await expect.poll(async () => (await chart.bars())[0][4]).not.toBe(price)
})

test('if the bars can’t be reloaded, the chart keeps its bars, shows a message, and repeats the request', async () => {
  // Waits for the first batch of bars, because a chart has nothing to reload before that.
  await chart.waitForBars(500)
  // Takes the first element of the first bar, which is the time of the newest bar.
  const [[newestTime]] = await chart.bars()
  standin.control.fail({ status: 500, path: 'postOrvKline' })
  // Calls the function twice, as hosts may do.
  await chart.call('reloadChart')
  await chart.call('reloadChart')
  await chart.page.locator('.van-toast').getByText('Unable to load').waitFor()
  const keptTimes = (await chart.bars()).map(([time]) => time)
  expect(keptTimes.length).toBeGreaterThanOrEqual(500)
  // The number of bars alone could also fit a new set of bars. Finding the old newest time shows
  // that the earlier bars are still there.
  expect(keptTimes).toContain(newestTime)
  // Starts to wait before `calm()`, so that a quick repetition by the page can't be missed. The
  // check of `ok()` skips responses with status 500 that are still on their way.
  const successfulResponse = chart.page.waitForResponse(
    (response) => response.url().includes('postOrvKline') && response.ok(),
  )
  standin.control.calm()
  await successfulResponse
  await chart.waitForBars(500)
  await chart.expectMarketBars(1, 1)
})

test('the market’s first bars are visible after a jump to them, even if the price scale was set manually', async () => {
  await chart.openSymbol(bitcoin)
  await chart.waitForBars()
  // Drags 100 pixels down along the right side of the chart, at x = 370, which puts the price
  // scale into its manual state before the jump.
  const touch = await TouchInput.create(chart.page)
  await touch.swipe(
    [
      { x: 370, y: 250 },
      { x: 370, y: 350 },
    ],
    200,
    100,
  )
  // This date is decades before the limit of 2016 in the check below, so the jump has to end at
  // the earliest bars there are.
  await chart.emit('kLineJump', Date.UTC(1990, 0, 1))
  const isFirstBarVisible = () =>
    chart.page.evaluate(() => {
      // The last point of the panel is its oldest bar. Before the jump has finished, that bar is
      // later than the start of 2016, and y becomes -1, so the poll goes on. The same happens
      // while the panel has no points. Afterwards, the closing price must lie strictly between the
      // top and the bottom of the panel.
      const { getYaxisValue, panelPointsMap, webChartPanelArray } = window
      const [panel] = webChartPanelArray
      const firstBar = panelPointsMap[panel.name]?.at(-1)
      const y = firstBar && firstBar.t < Date.UTC(2016, 0) ? getYaxisValue(firstBar.c, panel) : -1
      return y > 0 && y < panel.height
    })
  await expect.poll(isFirstBarVisible).toBe(true)
})

/**
 * Changes the symbol while requests for contract terms fail, then taps the retry button. The stand-in delays its
 * response to the repeated request until the next `calm()`.
 */
async function changeSymbolWithRetry(symbolId: string): Promise<void> {
  // Ends the delay that the calling test may have set for the same path. Otherwise the first
  // request would be held back instead of failing, and the retry button would not appear.
  standin.control.calm()
  standin.control.fail({ path: '/trade/symbol' })
  await chart.emit('changeStock', standin.control.stock({ symbolId }))
  const retryButton = chart.page.getByText('Please try again')
  await retryButton.waitFor()
  standin.control.calm()
  // Must come after `calm()`, which would end the delay, and before the tap, which sends the
  // request that is to be held back.
  standin.control.delay({ path: '/trade/symbol' })
  await retryButton.tap()
}

test('a period, a price adjustment and a date that the user chooses while a symbol opens are applied to its bars', async () => {
  const date = standin.clock.now() - 86_400_000
  // The cases run in this order on the same page, and each starts from the symbol that the one
  // before has left: yen, bitcoin, gold, then yen and bitcoin in quick succession. That is why the
  // test ends with bitcoin.
  const symbolChanges = {
    opened: () => chart.openSymbol(yen),
    changed: () => chart.emit('changeStock', standin.control.stock({ symbolId: bitcoin })),
    'opened with a retry': () => changeSymbolWithRetry(gold),
    'changed twice': async () => {
      await chart.emit('changeStock', standin.control.stock({ symbolId: yen }))
      // This period is chosen for yen and is replaced twice over: by the second symbol, and by M5,
      // which the loop chooses afterwards. The bars must be those of M5.
      await chart.choosePeriod('H1')
      await chart.emit('changeStock', standin.control.stock({ symbolId: bitcoin }))
    },
  }
  for (const [name, changeSymbol] of Object.entries(symbolChanges)) {
    await chart.waitUntilLoaded()
    // Holds back the contract terms, so that the symbol is still opening while the period, the
    // adjustment and the date are chosen.
    standin.control.delay({ path: '/trade/symbol' })
    const barRequests = chart.trackPendingRequests(/postOrvKline/)
    await changeSymbol()
    await chart.choosePeriod('M5')
    await chart.emit('changeAdjustment', 1)
    await chart.emit('kLineJump', date)
    // Gives the page time to send a premature request for bars. Without the pause, the next check
    // could pass before such a request had started.
    await chart.page.waitForTimeout(300)
    // No request for bars may be pending yet, because the bars have to wait for the contract
    // terms.
    expect(barRequests.size, name).toBe(0)
    standin.control.calm()
    await chart.waitUntilLoaded()
    // The arguments 0 and 5 go with the period M5. The symbol is read from the page, since it
    // differs from case to case.
    const marketBars = chart.marketBars(0, 5, 1000, await currentSymbolId())
    expect(marketBars, name).toContainEqual((await chart.bars())[200])
    // Allows one hour, which is twelve bars of five minutes, between the middle of the view and
    // the chosen date.
    expect(Math.abs((await chart.middleTime()) - date), name).toBeLessThan(3_600_000)
    expect(await chart.page.evaluate(() => window.webChartPanelArray[0].adjustment), name).toBe(1)
  }
  expect(await currentSymbolId()).toBe(bitcoin)
})

test('a date that the user chooses while a symbol opens is shown even if the first request for contract terms fails', async () => {
  const date = standin.clock.now() - 30 * 86_400_000
  const retryButton = chart.page.getByText('Please try again')
  // Each entry holds a symbol, the way its first request fails, and what leads to the second
  // request. In the first two cases the page repeats the request by itself, so the function does
  // nothing and its text only explains this. After a refusal with code 1, the test taps the
  // button.
  const failures: readonly [string, (route: Route) => Promise<void>, () => unknown][] = [
    [yen, (route) => route.abort(), () => 'the page repeats the request'],
    [
      gold,
      (route) => route.fulfill({ json: { code: '0', data: { tradeSessions: '{' } } }),
      () => 'the page repeats the request after a damaged response',
    ],
    [bitcoin, (route) => route.fulfill({ json: { code: '1' } }), () => retryButton.tap()],
  ]
  for (const [symbolId, fail, triggerRetry] of failures) {
    await chart.waitUntilLoaded()
    // `respond` is replaced at once, because the function given to a Promise runs during its
    // construction. Calling it later releases the request that the route holds back.
    let respond = () => {}
    const dateChosen = new Promise<void>((resolve) => {
      respond = resolve
    })
    await chart.page.route(/trade\/symbol/, (route) => dateChosen.then(() => fail(route)), { times: 1 })
    await chart.emit('changeStock', standin.control.stock({ symbolId }))
    await chart.emit('kLineJump', date)
    respond()
    // The button proves that the failure has reached the page. Without this wait, the test could
    // go on before anything had failed.
    await retryButton.waitFor()
    await triggerRetry()
    await chart.waitUntilLoaded()
    expect(await currentSymbolId()).toBe(symbolId)
    // Allows three days, which is more than a weekend without bars.
    expect(Math.abs((await chart.middleTime()) - date), symbolId).toBeLessThan(3 * 86_400_000)
  }
})

test('the chart shows the date that the user has chosen, even if its bars fail to load at first or a guest signs in', async () => {
  const { page } = chart
  const [{ uid, token, accounts }] = users
  // Builds the JSON text that the page’s `login` and `changeAccount` functions take, one for each
  // of the user’s first two accounts.
  const [firstAccount, secondAccount] = accounts.map(({ id, bindId, token: orvToken }) =>
    JSON.stringify({ uid, token, acctId: id, bindId, orvToken }),
  )
  const retryButton = page.getByText('Please try again')
  const tapRetry = async () => {
    await retryButton.waitFor()
    standin.control.calm()
    // The page may have repeated the request by itself. The retry button is then hidden, and needs no tap.
    await retryButton.tap({ timeout: 5000 }).catch(() => retryButton.waitFor({ state: 'hidden' }))
  }
  // Refuses only the next request for contract terms. The route must be in place before the
  // account changes, because the change triggers the request.
  const refuseTerms = async (account: string) => {
    await page.route(/trade\/symbol/, (route) => route.fulfill({ json: { code: '1' } }), { times: 1 })
    await chart.call('changeAccount', account)
    await retryButton.waitFor()
  }
  const setHidden = (isHidden: boolean) =>
    page.evaluate((hidden) => {
      // The browser’s own `hidden` property is read-only, so a property on the document itself
      // covers it. It has to be configurable, because the test defines it a second time to show
      // the page again. The browser sends no event for this, so the next line does.
      Object.defineProperty(document, 'hidden', { value: hidden, configurable: true })
      document.dispatchEvent(new Event('visibilitychange'))
    }, isHidden)
  const jumpBack = (days: number) => chart.emit('kLineJump', standin.clock.now() - days * 86_400_000)
  // The order matters. The third case signs the user in with the first account, and only then can
  // the fourth change to the second account.
  const interruptions: Record<string, (days: number) => Promise<unknown>> = {
    'the page is offline': async (days) => {
      standin.control.offline({ ms: 60_000 })
      await jumpBack(days)
      await tapRetry()
    },
    'the bars fail, and the page is hidden and shown again': async (days) => {
      standin.control.fail({ path: 'postOrvKline' })
      await jumpBack(days)
      await retryButton.waitFor()
      // The failure ends while the page is hidden, and nobody taps the retry button. Showing the
      // page again has to be enough to load the bars.
      await setHidden(true)
      standin.control.calm()
      await setHidden(false)
    },
    'a guest signs in and gets a saved chart': async (days) => {
      await jumpBack(days)
      await chart.waitUntilLoaded()
      const stock = standin.control.stock({ symbolId: gold })
      const savedChart = { name: 'own', panelInfo: { stock, period: 'M30' }, drawList: [], sync: true, updateTime: 1 }
      // The chart must be stored before the user signs in, because signing in is what fetches it.
      await standin.control.chart({ uid, chart: savedChart })
      await chart.call('login', firstAccount)
      // The name shows that the saved chart has replaced the guest’s chart. Only then does it mean
      // anything that the chosen date is still in view.
      await expect.poll(chart.panelName).toBe('own')
    },
    'the terms for another account are refused': async (days) => {
      // Keeps the bars for the jump pending while the terms are refused. The `calm()` in
      // `tapRetry` ends the delay.
      standin.control.delay({ path: 'postOrvKline' })
      await jumpBack(days)
      await refuseTerms(secondAccount)
      await tapRetry()
    },
  }
  // Jumps back by whole weeks, so that each date is a Wednesday, when the market is open.
  for (const [i, [name, jumpBackDuring]] of Object.entries(interruptions).entries()) {
    // Gives 28, 35, 42 and 49 days for the four cases. As each date differs, a view left over from
    // the case before can’t pass the check.
    const days = 28 + 7 * i
    await jumpBackDuring(days)
    await chart.waitForBars(500)
    await chart.waitUntilLoaded()
    // `middleTime` may return the bar before the chosen date, depending on which bars have loaded first. So a
    // difference of less than two hours is allowed.
    const difference = standin.clock.now() - days * 86_400_000 - (await chart.middleTime())
    // The middle of the view may be at or before the chosen date, but not after it.
    expect(difference, name).toBeGreaterThanOrEqual(0)
    expect(difference, name).toBeLessThan(2 * 3_600_000)
  }

  // Selects the setting with which a change of the period keeps the left edge of the view. This must work even if the
  // bars fail to load at first.
  await page.evaluate(() => {
    // Vue stores the app on the element it is mounted to, and the state of the Pinia stores is
    // reached from there. `Object()` returns the type `any`, so that these untyped properties can
    // be read.
    const { $pinia } = Object(document.querySelector('#app')).__vue_app__.config.globalProperties
    $pinia.state.value.chart.setting.periodChange = 3
  })
  const leftEdgeTime = () =>
    page.evaluate(() => {
      const { webChart_GetDataAtBothEnds, webChartPanelArray } = window
      return webChart_GetDataAtBothEnds(webChartPanelArray[0].name)?.left?.t
    })
  const initialTime = await leftEdgeTime()
  // The bars of M15 never load. The left edge must therefore survive two changes of the period,
  // and can’t be taken from the chart as it is when M5 is chosen.
  standin.control.fail({ path: 'postOrvKline' })
  await chart.choosePeriod('M15')
  await retryButton.waitFor()
  await chart.choosePeriod('M5')
  await tapRetry()
  await chart.waitForBars(500)
  await chart.waitUntilLoaded()
  expect(await leftEdgeTime()).toBe(initialTime)
  // A thousand bars of five minutes cover about three and a half days of trading, while the view
  // is 49 days back. If the chart had reloaded at the newest bars, its first bar would be among
  // them.
  expect(chart.marketBars(0, 5, 1000)).not.toContainEqual((await chart.bars())[0])

  // Scrolling to the newest bar works even if the chart has no bars at the moment.
  await refuseTerms(firstAccount)
  // The refused terms have left the chart without bars, so there is no newest bar to scroll to
  // yet. The newest bars have to load first.
  await page.evaluate(() => window.webChart_ScrollToNewKLine(window.webChartPanelArray[0].name))
  // `expectMarketBars` rejects when the bars differ. Turning the error into text lets the poll try
  // again, and a final failure then shows the reason instead of a plain false.
  await expect.poll(() => chart.expectMarketBars(0, 5).then(() => true, String)).toBe(true)
})

test('the symbol’s name is visible and BUY is enabled before the bars load, and while the user draws', async () => {
  const [user] = users
  // The chart opened before each test belongs to a guest. BUY needs a user with an account, so the
  // chart is opened again.
  await chart.close()
  chart = await ChartPage.open(browser, standin, { user, account: user.accounts[0], query: { fullType: '1' } })
  const { page } = chart
  await chart.waitUntilLoaded()
  const symbolName = page.locator('.legend .symbol', { hasText: 'USD-JPY' })
  const nameAndBuyState = async () => [await symbolName.isVisible(), await page.getByLabel('BUY').isEnabled()]
  // Only the bars are held back. The contract terms arrive, and they are enough for the name and
  // the button.
  standin.control.delay({ path: 'postOrvKline' })
  await chart.emit('changeStock', standin.control.stock({ symbolId: yen }))
  // Waits until the rest of the legend is hidden, which happens after a second without bars.
  await page.waitForTimeout(1500)
  expect(await nameAndBuyState()).toEqual([true, true])
  standin.control.calm()
  await chart.waitUntilLoaded()
  await page.getByLabel('More').tap()
  await page.locator('.sheet .key', { hasText: 'Measure' }).tap()
  await page.locator('.legend .head').getByLabel('Close').waitFor({ state: 'hidden' })
  await expect.poll(nameAndBuyState).toEqual([true, true])
})

/**
 * Ways in which a user makes the chart request bars. The object is spread or listed by tests that
 * run each action while the contract terms are missing.
 */
const actionsThatLoadBars = () => ({
  period: () => chart.choosePeriod('M5'),
  adjustment: () => chart.emit('changeAdjustment', 1),
  jump: () => chart.emit('kLineJump', standin.clock.now() - 86_400_000),
})

test('the bars of a new symbol load only after its contract terms, whatever action requests the bars', async () => {
  await chart.waitForBars(500)
  // A cut tick connection makes the page connect again, which is a further occasion for requesting
  // bars, without any action of the user.
  const actions = { ...actionsThatLoadBars(), reconnection: () => standin.control.cut({ socket: 'tick' }) }
  standin.control.fail({ path: '/trade/symbol' })
  await chart.emit('changeStock', standin.control.stock({ symbolId: yen }))
  const retryButton = chart.page.getByText('Please try again')
  await retryButton.waitFor()
  for (const [actionName, act] of Object.entries(actions)) {
    // Starts to wait before the action. Each action must make the page ask for the terms again, or
    // this wait would time out.
    const termsResponse = chart.page.waitForResponse(/trade\/symbol/)
    await act()
    await termsResponse
    await chart.page.waitForTimeout(300)
    // Until the terms of yen have loaded, the panel still holds gold as its symbol but shows no
    // bars. Requesting bars now would fill the chart with those of the wrong symbol.
    expect([await retryButton.isVisible(), await chart.bars(), await currentSymbolId()], actionName).toEqual([
      true,
      [],
      gold,
    ])
  }
  standin.control.calm()
  // The period is chosen after the failures have ended. This single action must load the terms,
  // then change the symbol, then load its bars.
  await chart.choosePeriod('S5')
  await chart.waitForBars(500)
  await expectLive()
  expect(await currentSymbolId()).toBe(yen)
  await chart.expectMarketBars(-1, 5, yen)
})

/** Expects that a chart with the period S5 gets new bars. */
async function expectLive(): Promise<void> {
  const [[newestTime]] = await chart.bars()
  // Bars of five seconds start at multiples of 5000 ms, and the comparison is strict. If the
  // newest bar starts at 10,000, the one at 15,000 is not enough, and the poll waits for the one
  // at 20,000. So at least one new bar has begun and ended.
  await expect.poll(async () => (await chart.bars())[0][0]).toBeGreaterThan(newestTime + 5000)
}

test('a chart loads bars although requests for contract terms fail, and the user can trade once the terms have loaded', async () => {
  const { page } = chart
  // `tradeRight` stays undefined as long as the contract terms haven’t loaded, so it tells whether
  // trading is possible.
  const canTrade = async () => (await chart.storeState<{ stock: Stock }>('variety')).stock.tradeRight !== undefined
  const failures = {
    'a server error': { status: 500 },
    'a refusal': { subCode: '1' },
    'an unknown symbol': { subCode: 'B221021' },
  }
  for (const [failureName, response] of Object.entries(failures)) {
    for (const [actionName, act] of Object.entries(actionsThatLoadBars())) {
      standin.control.fail({ path: '/trade/symbol', ...response })
      await chart.openSymbol(gold)
      // Shows that the failed terms have reached the chart and that it is empty. The bars found
      // later must then come from the action that follows.
      await page.locator('.no-data').waitFor()
      await act()
      await chart.waitForBars(500)
      await page.waitForTimeout(300)
      expect([(await chart.bars()).length >= 500, await canTrade()], `${failureName}, ${actionName}`).toEqual([
        true,
        false,
      ])
    }

    // Chooses the adjustment and the period while the request for the terms is pending.
    let respond = () => {}
    const choicesMade = new Promise<void>((resolve) => {
      respond = resolve
    })
    await page.route(/trade\/symbol/, (route) => choicesMade.then(() => route.fallback()), { times: 1 })
    await chart.openSymbol(gold)
    await chart.emit('changeAdjustment', 1)
    await chart.choosePeriod('M5')
    // Starts to wait before the terms are released. The first request for bars must already carry
    // both choices; one with the old period or adjustment would fail the next check.
    const barsRequest = page.waitForRequest(/postOrvKline/)
    respond()
    expect((await barsRequest).postDataJSON()).toMatchObject({ exType: 1, periodNum: 5 })
    await chart.waitForBars(500)

    await chart.choosePeriod('S5')
    await chart.waitUntilLoaded()
    // Records the requests for bars from the moment the terms can load. Type 0 marks a request
    // that loads the chart’s bars from the start, which must not happen here because the bars are
    // already present.
    const requestTypes: unknown[] = []
    const recordType = (request: Request) =>
      request.url().includes('postOrvKline') && requestTypes.push(request.postDataJSON().type)
    page.on('request', recordType)
    standin.control.calm()
    await expect.poll(canTrade).toBe(true)
    // Waiting for new bars takes several seconds, in which an unwanted reload would show up in the
    // record.
    await expectLive()
    page.off('request', recordType)
    const reloads = requestTypes.filter((type) => type === 0)
    expect(reloads, `${failureName}: doesn’t load the existing bars again`).toEqual([])
    await chart.expectMarketBars(-1, 5)
  }
})

test('if the contract terms can’t be loaded, a chart still loads its bars, and keeps them when the user changes the account', async () => {
  const [{ uid, token, accounts }] = users
  const [firstAccount, secondAccount] = accounts.map(({ id, bindId, token: orvToken }) =>
    JSON.stringify({ uid, token, acctId: id, bindId, orvToken }),
  )
  const { page } = chart
  const failures: Record<string, (route: Route) => Promise<void>> = {
    lost: (route) => route.abort(),
    refused: (route) => route.fulfill({ json: { code: '1' } }),
  }
  for (const [failureName, fail] of Object.entries(failures)) {
    // The first request for contract terms never gets a response. The next request replaces it.
    await page.route(/trade\/symbol/, () => {}, { times: 1 })
    await chart.openSymbol(gold)
    await chart.choosePeriod('M5')
    // This handler stays for all further requests, so neither signing in nor changing the account
    // gets any contract terms.
    await page.route(/trade\/symbol/, fail)
    await chart.call('login', firstAccount)
    await chart.waitForBars(500)
    await chart.call('changeAccount', secondAccount)
    // Leaves time for the change of the account to remove the bars, if it were to do so.
    await page.waitForTimeout(1000)
    expect((await chart.bars()).length, failureName).toBeGreaterThanOrEqual(500)
    expect(await page.locator('.no-data').count()).toBe(0)
    await chart.expectMarketBars(0, 5)
    await page.unroute(/trade\/symbol/)
    // Makes the user a guest again, so that the next round signs in anew.
    await chart.call('logout')
  }
})

test('choosing another period on a saved chart loads the bars with a single request, even without contract terms', async () => {
  const [user] = users
  await chart.close()
  chart = await ChartPage.open(browser, standin, { user, account: user.accounts[0], query: { fullType: '1' } })
  const { page } = chart
  await chart.waitUntilLoaded()
  // The saved chart has another symbol and another period than the open one, so choosing it from
  // the list needs new terms and new bars.
  const panelInfo = { stock: standin.control.stock({ symbolId: yen }), period: 'M30' }
  await standin.control.chart({
    uid: user.uid,
    chart: { name: 'saved', panelInfo, drawList: [], sync: true, updateTime: 1 },
  })
  standin.control.fail({ path: '/trade/symbol' })
  await page.locator('.legend .symbol').tap()
  await page.locator('.sheet').getByText('USD-JPY, M30').tap()
  await page.locator('.no-data').waitFor()
  const barRequests: Request[] = []
  // Starts to count only after the chart has come up empty, so that just the requests caused by
  // choosing the period are included.
  page.on('request', (request) => request.url().includes('postOrvKline') && barRequests.push(request))
  await chart.choosePeriod('M5')
  await chart.waitForBars(500)
  // Leaves time for a second request to appear, since the bars are present after the first.
  await page.waitForTimeout(300)
  expect(barRequests).toHaveLength(1)
})

test('a user who signs in while a symbol loads gets the contract terms for their account', async () => {
  const [{ uid, token, accounts }] = users
  const [{ id, bindId, token: orvToken }] = accounts
  // Leaves a request for the terms pending that was sent for a guest. Signing in must not be
  // content with its response.
  await changeSymbolWithRetry(yen)
  // Matches only a request that names an account, so the guest’s pending request can’t satisfy it.
  const accountRequest = chart.page.waitForRequest(/trade\/symbol.*accountId/)
  await chart.call('login', JSON.stringify({ uid, token, acctId: id, bindId, orvToken }))
  await accountRequest
  standin.control.calm()
  await chart.waitUntilLoaded()
  expect(await currentSymbolId()).toBe(yen)
})

test('a period chosen on another device loads its bars, even if the period arrives before the symbol’s contract terms', async () => {
  const [user] = users
  await chart.close()
  chart = await ChartPage.open(browser, standin, { user, account: user.accounts[0], query: { fullType: '1' } })
  await chart.waitUntilLoaded()
  // Drawing on the chart makes the page save it. The saved record then serves as the pattern for
  // the chart from the other device.
  await activateTool(chart.page, 6)
  await chart.page.touchscreen.tap(150, 300)
  await expect.poll(() => chart.savedCharts()).toHaveLength(1)
  const [{ record }] = await chart.savedCharts()
  const { changeTimes: _, ...panelInfo } = Object(record).panelInfo
  const stock = standin.control.stock({ symbolId: yen })
  standin.control.delay({ path: '/trade/symbol' })
  await chart.emit('changeStock', stock)
  // One minute ahead of the current time, so that the incoming chart counts as newer than the one
  // on this device.
  const updateTime = standin.clock.now() + 60_000
  const incomingChart = { ...record, updateTime, sync: 1, panelInfo: { ...panelInfo, stock, period: 'M5' } }
  await standin.control.chart({ uid: user.uid, chart: incomingChart })
  // The period must have reached the page before `calm()` releases the terms. Otherwise the test
  // would check the ordinary order of events.
  await expect.poll(() => chart.storeState('chart')).toMatchObject({ currentPeriod: { name: 'M5' } })
  standin.control.calm()
  await chart.waitUntilLoaded()
  await chart.expectMarketBars(0, 5, yen)
})

test('a symbol without contract terms gets new bars as time passes', async () => {
  // The response is successful but has no data. The route has no limit, so the terms are missing
  // for the whole test.
  await chart.page.route(/trade\/symbol/, (route) => route.fulfill({ json: { code: '0', data: null } }))
  await chart.openSymbol(bitcoin)
  await chart.choosePeriod('S5')
  await chart.waitUntilLoaded()
  const [[newestTime]] = await chart.bars()
  await expect.poll(async () => (await chart.bars())[0][0]).toBeGreaterThan(newestTime + 10_000)
  await chart.expectMarketBars(-1, 5, bitcoin)
})

test('ticks that arrive while a request for bars is pending are not lost', async () => {
  await chart.waitUntilLoaded()
  // Infinity keeps the poll below from passing early: any time minus infinity is below zero until
  // the route has set the real time of arrival.
  let arrivedAt = Number.POSITIVE_INFINITY
  const delayResponse = async (route: Route) => {
    // Fetches the response at once but delivers it late. Its bars therefore lack the ticks that
    // arrive in between, and the page has to add these itself.
    const response = await route.fetch()
    // Wait until the newest bar has closed and the next one has had some ticks.
    const barEnd = Math.ceil(standin.clock.now() / 5000) * 5000
    await expect.poll(() => standin.clock.now() - barEnd).toBeGreaterThan(2000)
    arrivedAt = standin.clock.now()
    await route.fulfill({ response })
  }
  await chart.page.route(/postOrvKline/, delayResponse, { times: 1 })
  await chart.choosePeriod('S5')
  // Waits until all bars that were open during the request have closed.
  await expect.poll(async () => (await chart.bars())[0][0] - arrivedAt).toBeGreaterThan(0)
  // A lost tick would leave one of the closed bars with a wrong price, and the comparison with the
  // market would fail.
  await chart.expectMarketBars(-1, 5)
})

test('a symbol opens in the chosen period even if the first request for its contract terms has failed', async () => {
  await chart.waitForBars(500)
  let failTerms = () => {}
  const termsFailed = new Promise<void>((resolve) => {
    failTerms = resolve
  })
  const termsUrl = /trade\/symbol/
  // Holds each request for the terms until `failTerms` is called, so that the period is chosen
  // while the symbol is still opening.
  await chart.page.route(termsUrl, (route) => termsFailed.then(() => route.abort()))
  await chart.emit('changeStock', standin.control.stock({ symbolId: yen }))
  await chart.choosePeriod('M5')
  failTerms()
  await chart.page.getByText('Please try again').waitFor()
  await chart.page.unroute(termsUrl)
  await expect.poll(currentSymbolId).toBe(yen)
  await chart.waitUntilLoaded()
  await chart.expectMarketBars(0, 5, yen)
})

test('the chart works with services that send symbol ids as numbers, and null for a missing setting', async () => {
  await chart.close()
  const context = await browser.newContext(phoneOptions)
  // Removes the quotes around an id: "symbolId":"5602" becomes "symbolId":5602. The first group
  // puts the key back, and the second the digits.
  const withNumericIds = (text: string) => text.replace(/("symbolId":|"stockIds":\[)"(\d+)"/g, '$1$2')
  // The routes belong to the context and are set before the page opens, so they also cover its
  // first requests.
  await context.route(/\/(quotes|trade)\//, async (route) => {
    const response = await route.fetch()
    const body = withNumericIds(await response.text())
    const isConfig = route.request().url().includes('getUseChartConfig')
    // `$&` stands for the matched text, so "data":{ becomes "data":{"quickTradePos":null, and the
    // other settings follow unchanged.
    await route.fulfill({ response, body: isConfig ? body.replace('"data":{', '$&"quickTradePos":null,') : body })
  })
  await context.routeWebSocket(/./, (socket) => {
    // Once this handler is set, Playwright no longer forwards frames from the server by itself, so
    // each one must be sent on. Frames from the page still pass unchanged. A binary frame is read
    // as text, changed, and sent as binary again.
    socket.connectToServer().onMessage((frame) => {
      socket.send(typeof frame === 'string' ? withNumericIds(frame) : Buffer.from(withNumericIds(String(frame))))
    })
  })
  const [user] = users
  chart = await ChartPage.open(context, standin, { user, account: user.accounts[0], query: { fullType: '1' } })
  const { page } = chart
  await chart.waitForBars(500)
  await page.locator('.legend .symbol').tap()
  await page.locator('.sheet').getByText('Forex', { exact: true }).tap()
  await page.locator('.sheet').getByText('USD-JPY').tap()
  await expect.poll(currentSymbolId).toBe(yen)
  await chart.waitUntilLoaded()
  await chart.expectMarketBars(1, 1, yen)
  const price = () => page.locator('.quick-trade .buy .num').textContent()
  const firstPrice = await price()
  // A changing price shows that the page matches live quotes with numeric ids to the chosen
  // symbol.
  await expect.poll(price).not.toBe(firstPrice)
})

test('the chart shows that it is loading until the bars of a new symbol have arrived', async () => {
  // Waits until the first symbol has loaded, so that only the response for the second symbol is delayed.
  await chart.waitForBars(500)
  standin.control.delay({ path: '/trade/symbol' })
  await chart.emit('changeStock', standin.control.stock({ symbolId: yen }))
  const loading = chart.page.locator('.first-load')
  await loading.waitFor()
  standin.control.calm()
  await expect.poll(currentSymbolId).toBe(yen)
  await loading.waitFor({ state: 'hidden' })
})

test('an order that was closed while the connection was cut appears as closed on the chart', async () => {
  const [user] = users
  const [account] = user.accounts
  await chart.close()
  chart = await ChartPage.open(browser, standin, { user, account })
  const order = { accountId: account.id, symbolId: gold, orderType: 0, ticket: 0.1 }
  const { orderId } = await standin.control.order(order)
  // Gives undefined until the order is on the chart, so the first poll also waits for it to
  // appear.
  const status = () =>
    chart.page.evaluate(
      (id) => window.chart_order_list.find((orderOnChart) => orderOnChart.orderId === id)?.orderStatus,
      orderId,
    )
  await expect.poll(status).toBe(orderStatus.filled)
  // The order is closed right after the cut, so the page can miss the message about it. It must
  // learn the new status after it has connected again.
  standin.control.cut({ socket: 'quote' })
  await standin.control.closeOrder({ accountId: account.id, orderId })
  await expect.poll(status).toBe(orderStatus.closed)
})

test('if a request for bars gets no response, a retry button appears, and a tap on it loads the bars', async () => {
  // Wait until the older bars have loaded, too.
  await chart.waitForBars(500)
  await chart.waitUntilLoaded()
  // Leaves one request without any response. The chart must have finished loading before this, or
  // a request for older bars could use up the route.
  await chart.page.route(/postOrvKline/, () => {}, { times: 1 })
  await chart.choosePeriod('M5')
  const retryButton = chart.page.getByText('Please try again')
  await retryButton.waitFor()
  await retryButton.click()
  await chart.waitForBars(500)
  await chart.expectMarketBars(0, 5)
})

test('a chart that failed to load while the page was offline loads automatically once the page is online again', async () => {
  await chart.waitForBars(500)
  standin.control.offline({ ms: 60_000 })
  await chart.choosePeriod('M5')
  // Nothing taps the button in this test. The bars must load as soon as the connection is back.
  await chart.page.getByText('Please try again').waitFor()
  standin.control.calm()
  await chart.waitForBars(500)
  await chart.expectMarketBars(0, 5)
  expect(await chart.page.locator('.no-data').count()).toBe(0)
})

test('if the device has no space to save a chart, the page shows a message', async () => {
  await chart.page.evaluate(() => {
    // Fills the storage with ever smaller texts. If about five million characters fit, the text of
    // 4,000,000 is stored, the one of 2,000,000 is refused, and smaller ones take up nearly all of
    // the rest.
    for (let size = 4_000_000; size > 10; size /= 2) {
      try {
        localStorage.setItem(`other ${size}`, 'x'.repeat(size))
      } catch {
        // The text was too long for the remaining space. The loop goes on with a shorter one.
      }
    }
    // Makes the browser’s database refuse to store anything as well, so that neither kind of
    // storage has room.
    IDBObjectStore.prototype.put = () => {
      throw new DOMException('The disk is full', 'QuotaExceededError')
    }
  })
  await activateTool(chart.page, 6)
  await (await TouchInput.create(chart.page)).tap({ x: 200, y: 300 })
  await chart.page.getByText('has no room for the chart').waitFor()
  const colours = await chart.page.locator('.van-toast').evaluate((toast) => {
    const { color, backgroundColor } = getComputedStyle(toast)
    return [color, backgroundColor]
  })
  // A set drops duplicates, so its size is 2 only if the text and its background have different
  // colours.
  expect(new Set(colours).size, 'the text is readable').toBe(2)
  expect(await chart.savedCharts()).toHaveLength(1)
})

test('if the user already has 100 charts, a change in the small view shows a message that the chart can’t be saved', async () => {
  await chart.close()
  chart = await ChartPage.open(browser, standin)
  const charts = Array.from({ length: 100 }, (_, i) => ({ name: `${i}`, panelInfo: {}, drawList: [], updateTime: i }))
  // The page has to be reloaded afterwards, so that it starts with these 100 charts.
  await chart.page.evaluate((list) => localStorage.setItem('localChartList', list), JSON.stringify(charts))
  await chart.page.reload()
  await chart.openSymbol(gold)
  await chart.waitForBars()
  await chart.toggleGrid()
  await chart.page.getByText('has no room for the chart').waitFor()
  // The list keeps its length: the changed chart is not added, and no older chart makes way for
  // it.
  expect((await chart.storeState<{ panelList: object[] }>('chart')).panelList).toHaveLength(100)
})

test('a device whose clock is behind shows the newest bars and the right countdown', async () => {
  await chart.close()
  // The device’s clock is ten minutes behind.
  chart = await ChartPage.open(browser, standin, { clockLagMs: 600_000 })
  await chart.waitForBars(500)
  await chart.choosePeriod('M1')
  await expect.poll(() => chart.expectMarketBars(0, 1).then(() => true, String)).toBe(true)
  const countdown = () =>
    chart.page.evaluate(() => {
      const { webchart_kLine_draw_common, webChartPanelArray } = window
      return webchart_kLine_draw_common.formatFinishTime(webChartPanelArray[0])
    })
  // A bar of one minute has at most a minute left. A countdown taken from the device’s own clock
  // would be about ten minutes too long.
  await expect.poll(countdown).toMatch(/^00:/)
})

test('a live chart keeps its bars if the first request for a new account’s contract terms fails', async () => {
  const [{ uid, token, accounts }] = users
  const [{ id, bindId, token: orvToken }] = accounts
  await chart.waitForBars(500)
  await chart.page.route(/trade\/symbol/, (route) => route.abort(), { times: 1 })
  // An aborted request gets no response, so this resolves only with the page’s second attempt.
  // Both waits start before the sign-in that triggers the requests.
  const nextResponse = chart.page.waitForResponse(/trade\/symbol/)
  const failedRequest = chart.page.waitForEvent('requestfailed')
  await chart.call('login', JSON.stringify({ uid, token, acctId: id, bindId, orvToken }))
  await failedRequest
  // The page must not remove the chart. Waits long enough to notice if it does.
  await chart.page.waitForTimeout(300)
  expect((await chart.bars()).length).toBeGreaterThanOrEqual(500)
  expect(await chart.page.locator('.no-data').count()).toBe(0)
  expect((await nextResponse).ok()).toBe(true)
})

test('a symbol that the second account can’t trade loads again when the user changes back to the first account', async () => {
  const [user] = users
  const [firstAccount, secondAccount] = user.accounts
  await chart.close()
  chart = await ChartPage.open(browser, standin, { user, account: firstAccount, query: { fullType: '1' } })
  await chart.waitForBars(500)
  const refusal = { code: '1', subCode: 'B221021' }
  await chart.page.route(/trade\/symbol/, (route) => route.fulfill({ json: refusal }), { times: 1 })
  const changeAccount = ({ id, bindId, token }: typeof firstAccount) =>
    chart.call('changeAccount', JSON.stringify({ acctId: id, bindId, orvToken: token }))
  await changeAccount(secondAccount)
  await chart.page.getByText('Unsupported symbol').waitFor()
  await changeAccount(firstAccount)
  await chart.waitForBars(500)
  await chart.expectMarketBars(1, 1)
})

test('right after a reconnection in a quiet market, the user can trade at the price on the chart', async () => {
  const [user] = users
  await chart.close()
  const context = await browser.newContext(phoneOptions)
  /** What the tick connection transmits: all frames, a heartbeat in place of each frame, or nothing. */
  let transmitted: 'ticks' | 'heartbeats' | 'nothing' = 'ticks'
  // The handler looks at `transmitted` for every frame, so the test can change what the open
  // connection delivers without breaking it.
  await context.routeWebSocket(/tick/, (socket) => {
    socket.connectToServer().onMessage((frame) => {
      if (transmitted !== 'nothing') socket.send(transmitted === 'ticks' ? frame : Buffer.from('{"category":0}'))
    })
  })
  chart = await ChartPage.open(context, standin, { user, account: user.accounts[0], query: { fullType: '1' } })
  const buyButton = chart.page.getByRole('button', { name: 'BUY' })
  await chart.waitUntilLoaded()
  await expect.poll(() => buyButton.isEnabled()).toBe(true)
  // Snapshots have to fail before the ticks stop. Otherwise the page could get a current price
  // from them, and BUY would stay enabled.
  standin.control.fail({ path: 'getSnapshot', status: 503 })
  transmitted = 'nothing'
  // Without ticks and snapshots, the page must stop trading at a price that it can no longer
  // confirm. This takes a while, hence the longer timeout.
  await expect.poll(() => buyButton.isEnabled(), { timeout: 15_000 }).toBe(false)
  // After a failed response, the page requests the next snapshot only after three seconds. The connection
  // recovers within this time.
  await chart.page.waitForResponse(/getSnapshot/)
  standin.control.calm()
  // Heartbeats carry no price. They only show that the connection works, and this must be enough
  // to enable BUY again.
  transmitted = 'heartbeats'
  await expect.poll(() => buyButton.isEnabled()).toBe(true)
  const { stock } = await chart.storeState<{ stock: { close: number } }>('variety')
  // The price for trading and the close of the newest bar must agree, although no tick has arrived
  // since the interruption.
  expect((await chart.bars())[0][4]).toBe(Number(stock.close))
})

test('“Move to” opens with the day that was chosen last, in every period and for another symbol', async () => {
  // The fixed time zone makes the calendar day differ from UTC for the time that is stored below.
  const context = await browser.newContext({ ...phoneOptions, timezoneId: 'Asia/Shanghai' })
  chart = await ChartPage.open(context, standin, { symbolId: bitcoin, query: { fullType: '1' } })
  const { page } = chart
  const openMoveTo = async () => {
    await page.getByLabel('More').tap()
    await page.getByText('Move to', { exact: true }).tap()
    await page.getByRole('button', { name: 'Done' }).waitFor()
    // The first three columns of the picker are the year, the month and the day. Any further
    // columns are left out, so the result has the same form in every period.
    return (await page.locator('.van-picker-column__item--selected').allTextContents()).slice(0, 3).join('-')
  }
  const confirmDate = async () => {
    await page.getByRole('button', { name: 'Done' }).tap()
    // The sheet must be gone before the test goes on, or it could cover what the test taps next.
    await page.locator('.sheet').first().waitFor({ state: 'detached' })
    await chart.waitUntilLoaded()
  }
  // 02:30 on 13 January in Shanghai is 18:30 on 12 January in UTC. A picker that took the day from
  // UTC would open with the 12th.
  await page.evaluate(
    (time) => localStorage.setItem('kLineJumpTime', String(time)),
    Date.parse('2026-01-13T02:30+08:00'),
  )
  await chart.choosePeriod('D1')
  expect(await openMoveTo()).toBe('2026-01-13')
  await page.locator('.van-picker-column').nth(2).getByText('14').tap()
  await confirmDate()
  // With daily bars, the middle bar carries midnight UTC of the chosen day, not midnight in
  // Shanghai.
  expect(await chart.middleTime()).toBe(Date.UTC(2026, 0, 14))
  // Confirms the same day in turn with hourly and daily bars. If the conversion between the two
  // lost some hours, the day would shift in one of the rounds.
  for (const period of ['H1', 'D1', 'H1']) {
    await chart.choosePeriod(period)
    expect(await openMoveTo(), period).toBe('2026-01-14')
    await confirmDate()
  }
  await chart.openSymbol(gold)
  expect(await openMoveTo()).toBe('2026-01-14')
})
