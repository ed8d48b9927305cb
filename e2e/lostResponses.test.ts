/**
 * Tests orders and trading data whose responses are late or lost. Each tap on an order button must place at most one
 * order, and its result must be reported to the host once. The order buttons must be disabled while necessary data is
 * unknown, but not forever.
 */
import type { BrowserContext, Route } from 'playwright'
import { beforeEach, expect, test } from 'vitest'
import { call, signedInUser } from '../standin/testing'
import type { Account } from '../standin/users'
import { phoneOptions } from './browser'
import { ChartPage, gold } from './chartPage'
import type { ChartWindow } from './chartWindow'
import { browser, setUpFixtures, standin } from './fixtures'

declare const window: ChartWindow & {
  realNow: typeof performance.now
  reportToTest(json?: string): void
  wasBuyDisabled: boolean
}

let chart: ChartPage
/** The state of each order that was reported to the host: 0 for a placed order, 1 for a failed one. */
let reportedStates: number[]
/** The numbers of the orders that the page has reported to the host as placed. */
let placedOrderIds: unknown[]

setUpFixtures()
beforeEach(async () => {
  await openChart()
})
async function openChart(): Promise<void> {
  const context = await browser.newContext(phoneOptions)
  await installTestClock(context)
  chart = await ChartPage.open(context, standin, { ...signedInUser, query: { fullType: '1' } })
  reportedStates = []
  placedOrderIds = []
  await chart.page.exposeFunction('reportToTest', (payload: string) => {
    const { state, data } = JSON.parse(payload)
    reportedStates.push(state)
    if (state === 0) placedOrderIds.push(data.orderId)
  })
  await connectHost()
  await chart.waitForBars()
}
const connectHost = () =>
  chart.page.evaluate(() => {
    window.native = { addOrderItem: window.reportToTest }
  })

const buyButton = () => chart.page.getByRole('button', { name: 'BUY' })
const positionCount = async () => {
  const query = { accountId: signedInUser.account?.id, orderStatus: 2 }
  const { data } = await call(standin, signedInUser, 'GET /trade/order/list', query)
  return data.filter(({ symbolId }: { symbolId: string }) => symbolId === gold).length
}
/**
 * Lets tests advance the page's clock with `advance`. `performance.now` still returns the real time, like the
 * timestamps of touches. The clock must be installed before the page opens: a running page would see the year 1970 for
 * a moment, and the services would refuse its requests.
 */
async function installTestClock(context: BrowserContext): Promise<void> {
  await context.addInitScript(() => Object.assign(window, { realNow: performance.now.bind(performance) }))
  await context.clock.install()
  await context.addInitScript(() => Object.assign(performance, { now: window.realNow }))
}
const advance = (seconds: number) => chart.page.clock.runFor(seconds * 1000)
const changeAccount = ({ id, bindId, token }: Account) =>
  chart.call('changeAccount', JSON.stringify({ acctId: id, bindId, orvToken: token }))
/**
 * Expects that the page reports one more order to the host, and that this order has failed. Advances the clock until
 * then. `previousStates` are the states of the orders that were reported before.
 */
async function expectFailureReport(previousStates: readonly number[] = []) {
  await expect
    .poll(async () => {
      await advance(1)
      return reportedStates
    })
    .toEqual([...previousStates, 1])
  await advance(1)
  await expect.poll(() => buyButton().isEnabled()).toBe(true)
  expect(await positionCount()).toBe(previousStates.length)
}

/** Places an order whose response and push message don't reach the page. The account then has `count` positions. */
async function buyWithoutResponse(count: number): Promise<void> {
  standin.control.lose({ path: 'POST /trade/order', times: 1, ms: 600_000 })
  // After this code, the page doesn't connect again by itself, so that the push message can't arrive.
  standin.control.cut({ socket: 'quote', code: 4444 })
  await chart.tapWhenReady(buyButton())
  await expect.poll(positionCount).toBe(count)
}

test('an order that was placed is reported as a success even if its response is lost', async () => {
  // Loses one response, then two: when an open connection breaks, the browser itself repeats
  // the request, but only once.
  for (const count of [1, 2]) {
    standin.control.lose({ path: 'POST /trade/order', times: count })
    await chart.tapWhenReady(buyButton())
    await expect.poll(() => reportedStates).toEqual(Array(count).fill(0))
    expect(await positionCount()).toBe(count)
    await expect.poll(() => buyButton().isEnabled()).toBe(true)
  }

  // Until `unroute`, the page can't find the order.
  await chart.page.route('**/trade/order/list*', (route) => route.abort())
  await buyWithoutResponse(3)
  await advance(16)
  expect([await buyButton().isEnabled(), reportedStates.length]).toEqual([false, 2])
  // The second account can trade while the first one waits for its order.
  const [firstAccount, secondAccount] = signedInUser.user!.accounts
  await changeAccount(secondAccount)
  await expect.poll(() => buyButton().isEnabled()).toBe(true)
  await changeAccount(firstAccount)
  await expect.poll(() => buyButton().isEnabled()).toBe(false)
  await chart.page.unroute('**/trade/order/list*')
  await advance(3)
  await expect.poll(() => reportedStates).toEqual([0, 0, 0])
  await advance(1)
  await expect.poll(() => buyButton().isEnabled()).toBe(true)
})

test('an order without a response is found even if another account has had an order with the same number', async () => {
  const [firstAccount, secondAccount] = signedInUser.user!.accounts
  const waitUntilTappable = () => expect.poll(() => buyButton().getAttribute('aria-disabled')).toBe(null)
  await changeAccount(secondAccount)
  // Adds 1 to the order number in the response. The next order, which is placed with the first account, then has the
  // same number, because the stand-in counts the orders of all accounts of a user together.
  const useNextNumber = async (route: Route) => {
    const response = await route.fetch()
    const body = await response.json()
    body.data.orderId += 1
    await route.fulfill({ response, json: body })
  }
  await chart.page.route('**/trade/order', useNextNumber, { times: 1 })
  await chart.tapWhenReady(buyButton())
  await expect.poll(() => reportedStates).toEqual([0])
  await changeAccount(firstAccount)
  await expect.poll(() => buyButton().isEnabled()).toBe(true)
  await waitUntilTappable()
  await buyWithoutResponse(1)
  await advance(16)
  await expect.poll(() => reportedStates).toEqual([0, 0])
})

test('a lost order is reported as failed only when it can’t be executed any more and the list of orders has loaded', async () => {
  standin.control.fail({ path: 'POST /trade/order', status: 502, times: 1 })
  await chart.tapWhenReady(buyButton())
  await advance(80)
  standin.control.fail({ path: '/trade/order/list', status: 503 })
  await advance(50)
  expect([await buyButton().isEnabled(), reportedStates]).toEqual([false, []])
  standin.control.calm()
  await expectFailureReport()
})

/** Responds to the next requests with `data`. If `isExecuted`, the stand-in still carries them out. */
const respondWith = (data: unknown, path: string, times: number, isExecuted = false) =>
  chart.page.route(
    path,
    async (route) => {
      if (isExecuted) await route.fetch()
      await route.fulfill({ json: { code: '0', data } })
    },
    { times },
  )

test('if the response to an order has no order number, the page searches for the order, and reports a failure only after the list of orders has loaded', async () => {
  const { page } = chart
  await page.locator('.trading-btn').waitFor()
  await chart.emit('createdOrder')
  await respondWith([], '**/trade/order', 1, true)
  await chart.tapWhenReady(page.locator('.sheet .submit'))
  const resultSheet = page.locator('.sheet', { hasText: 'Execution succeeded' })
  await expect.poll(() => resultSheet.innerText()).toMatch(/#\d+[\s\S]*Buy/)
  await chart.emit('closePopup')
  await resultSheet.waitFor({ state: 'detached' })

  await respondWith({}, '**/trade/order', 1)
  await chart.tapWhenReady(buyButton())
  await advance(50)
  await respondWith({}, '**/trade/order/*', 1000)
  await advance(50)
  expect([await buyButton().isEnabled(), reportedStates]).toEqual([false, []])
  await page.unroute('**/trade/order/*')
  await expect
    .poll(async () => {
      await advance(1)
      return reportedStates
    })
    .toEqual([1])
  expect(await positionCount()).toBe(1)
})

test('an order that can’t be sent for a minute is never placed, and its account can’t trade until the page has reported the failure', async () => {
  const [firstAccount, secondAccount] = signedInUser.user!.accounts
  let restoreConnection = () => {}
  const connectionRestored = new Promise<void>((done) => {
    restoreConnection = done
  })
  await chart.page.route('**/trade/order', async (route) => {
    await connectionRestored
    await route.continue()
  })
  await chart.tapWhenReady(buyButton())
  await advance(5)
  await changeAccount(secondAccount)
  await expect.poll(() => buyButton().isEnabled()).toBe(true)
  await advance(56)
  restoreConnection()
  await advance(100)
  expect([await positionCount(), reportedStates]).toEqual([0, []])

  await changeAccount(firstAccount)
  await expect.poll(() => buyButton().isEnabled()).toBe(false)
  await expectFailureReport()
})

/** Opens the page again, as if the phone had closed it in the meantime. */
async function restartPage(fullType = 1): Promise<void> {
  const { page } = chart
  await page.goto(page.url().replace('fullType=1', `fullType=${fullType}`))
  await page.waitForFunction(() => window.openChart)
  await connectHost()
  await chart.openSymbol(gold)
  await chart.waitForBars()
  await page.locator('.trading-btn').waitFor()
}

test.each([
  { screen: 'bar', fullType: 1 },
  { screen: 'form', fullType: 0 },
  { screen: 'none', fullType: 0 },
] as const)(
  'an unconfirmed order is reported after a restart with this order screen open: $screen',
  async ({ screen, fullType }) => {
    const { page } = chart
    await buyWithoutResponse(1)
    standin.control.fail({ path: '/trade/order/list', status: 503 })
    await restartPage(fullType)
    if (screen === 'form') await chart.emit('createdOrder')
    const controls = { bar: [buyButton()], form: [page.locator('.sheet .submit')], none: [] }[screen]
    const areEnabled = () => Promise.all(controls.map((control) => control.isEnabled()))
    await expect.poll(() => chart.storeState('variety')).toMatchObject({ stock: { bidPrice: expect.anything() } })
    await page.waitForTimeout(600)
    expect([await areEnabled(), reportedStates]).toEqual([controls.map(() => false), []])
    standin.control.calm()
    await expect.poll(() => reportedStates).toEqual([0])
    await expect.poll(areEnabled).toEqual(controls.map(() => true))
    expect(await positionCount()).toBe(1)
  },
)

test('after a restart, an order that never reached the service isn’t confused with an earlier order', async () => {
  await chart.tapWhenReady(buyButton())
  await expect.poll(() => reportedStates).toEqual([0])
  // Wait until the page has removed the order from the unconfirmed ones. Otherwise, the next page would search for it.
  await chart.page.waitForFunction(() => 'ordersInDoubt dropped' in localStorage)
  standin.control.fail({ path: '/trade/order/list', status: 503 })
  await restartPage()
  standin.control.fail({ path: 'POST /trade/order', status: 502, times: 1 })
  await chart.tapWhenReady(buyButton())
  await advance(5)
  standin.control.calm()
  await expectFailureReport([0])
})

test('if the page’s database doesn’t respond after a restart, an unconfirmed order isn’t confused with the previous order', async () => {
  // Without push messages, the chart shows neither of the two orders.
  standin.control.cut({ socket: 'quote', code: 4444 })
  await chart.tapWhenReady(buyButton())
  await expect.poll(() => reportedStates).toEqual([0])
  standin.control.lose({ path: 'POST /trade/order', times: 1, ms: 600_000 })
  await chart.tapWhenReady(buyButton())
  await expect.poll(positionCount).toBe(2)
  await chart.page.addInitScript(() => {
    const open = indexedDB.open.bind(indexedDB)
    indexedDB.open = (name, ...version) => (name === 'toldOrders' ? Object({}) : open(name, ...version))
  })
  await restartPage()
  await expect
    .poll(async () => {
      await advance(1)
      return reportedStates
    })
    .toEqual([0, 0])
  expect(new Set(placedOrderIds).size).toBe(2)
})

test('if a late response has another order number than the order that the page has found, a second position is reported', async () => {
  let restoreConnection = () => {}
  const connectionRestored = new Promise<void>((done) => {
    restoreConnection = done
  })
  const delayRequest = async (route: Route) => {
    await connectionRestored
    await route.continue()
  }
  await chart.page.route('**/trade/order', delayRequest, { times: 1 })
  await chart.tapWhenReady(buyButton())
  // Meanwhile, the user buys on a screen of the host.
  await buyOutsidePage()
  await advance(16)
  await expect.poll(() => reportedStates).toEqual([0])
  restoreConnection()
  await expect.poll(() => reportedStates).toEqual([0, 0])
  expect(await positionCount()).toBe(2)
})

const buyOutsidePage = () =>
  standin.control.order({ accountId: Number(signedInUser.account?.id), symbolId: gold, orderType: 0, ticket: 0.01 })

/**
 * Starts an app that may have several pages open. Its host gets the reports of all of them. Returns a
 * function that opens a page.
 */
async function startApp(): Promise<() => Promise<ChartPage>> {
  await chart.close()
  const context = await browser.newContext(phoneOptions)
  await context.exposeFunction('reportToTest', (payload: string) => reportedStates.push(JSON.parse(payload).state))
  await context.addInitScript(() => Object.assign(window, { native: { addOrderItem: window.reportToTest } }))
  reportedStates = []
  return () => ChartPage.open(context, standin, { ...signedInUser, query: { fullType: '1' } })
}

test('only one page reports an order if several pages of the app know its result', async () => {
  const openPage = await startApp()
  chart = await openPage()
  const secondPage = await openPage()
  let respond = () => {}
  await chart.page.route('**/trade/order', async (route) => {
    const response = await route.fetch()
    await new Promise<void>((done) => {
      respond = done
    })
    await route.fulfill({ response })
  })
  await chart.tapWhenReady(buyButton())
  await expect.poll(positionCount).toBe(1)
  await expect.poll(() => reportedStates).toEqual([0])
  respond()
  await expect.poll(() => buyButton().isEnabled()).toBe(true)

  // The scripts of the first page are blocked when the response to its order arrives.
  await chart.tapWhenReady(buyButton())
  await expect.poll(positionCount).toBe(2)
  const blockedScripts = chart.page.evaluate(() => {
    for (const end = performance.now() + 7000; performance.now() < end; );
  })
  respond()
  await blockedScripts
  await expect.poll(() => buyButton().isEnabled()).toBe(true)
  expect(reportedStates).toEqual([0, 0])

  // The first page closes before it knows the result of its order. The two other pages then find the
  // order at the same moment.
  await chart.page.unroute('**/trade/order')
  standin.control.fail({ path: 'POST /trade/order', status: 502, times: 1 })
  standin.control.fail({ path: '/trade/order/list', status: 503 })
  await chart.tapWhenReady(buyButton())
  await expect.poll(() => chart.page.locator('.quick-trade .late').count()).toBe(1)
  await chart.close()
  const thirdPage = await openPage()
  const sendingCounts = () =>
    Promise.all([secondPage, thirdPage].map(({ page }) => page.locator('.quick-trade.sending').count()))
  await expect.poll(sendingCounts).toEqual([1, 1])
  await buyOutsidePage()
  await expect.poll(sendingCounts).toEqual([0, 0])
  await expect.poll(() => reportedStates).toEqual([0, 0, 0])
  await secondPage.page.waitForTimeout(3000)
  standin.control.calm()
  expect([reportedStates, await positionCount()]).toEqual([[0, 0, 0], 3])
})

/** Hides a page, as if the host showed another page of the app, or shows it again. */
const setHidden = ({ page }: ChartPage, isHidden: boolean) =>
  page.evaluate((value) => {
    Object.defineProperty(document, 'hidden', { value, configurable: true })
    document.dispatchEvent(new Event('visibilitychange'))
  }, isHidden)

test.each(['open', 'closed'])(
  'a page that is shown again reports the unconfirmed order of another page before it accepts new orders: the other page is %s',
  async (otherPageState) => {
    const openPage = await startApp()
    chart = await openPage()
    const secondPage = await openPage()
    await setHidden(chart, true)
    standin.control.lose({ path: 'POST /trade/order', times: 1, ms: 600_000 })
    await secondPage.tapWhenReady(secondPage.page.getByRole('button', { name: 'BUY' }))
    await expect.poll(positionCount).toBe(1)
    if (otherPageState === 'closed') await secondPage.close()
    standin.control.fail({ path: '/trade/order/list', status: 503 })
    await setHidden(chart, false)
    const sell = chart.page.getByRole('button', { name: 'SELL' })
    await expect.poll(() => sell.isEnabled()).toBe(false)
    expect(reportedStates).toEqual([])
    standin.control.calm()
    await chart.tapWhenReady(sell)
    await expect.poll(positionCount).toBe(2)
    await expect.poll(() => reportedStates).toEqual([0, 0])
  },
)

test('after the user has switched to another page, that page reports the result of the order', async () => {
  const openPage = await startApp()
  chart = await openPage()
  const secondPage = await openPage()
  await setHidden(secondPage, true)
  const { page } = chart
  await page.locator('.trading-btn').waitFor()
  await chart.emit('createdOrder')
  const orderPath = 'POST /trade/order'
  standin.control.delay({ path: orderPath, ms: 1500, times: 1 })
  standin.control.fail({ path: orderPath, subCode: '1', times: 1 })
  // Makes requests for the list of orders fail, so that only the first page gets the result.
  standin.control.fail({ path: '/trade/order/list', status: 503 })
  await chart.tapWhenReady(page.locator('.sheet .submit'))
  await setHidden(chart, true)
  await setHidden(secondPage, false)
  const secondBuyButton = secondPage.page.getByRole('button', { name: 'BUY' })
  await expect.poll(() => secondBuyButton.isEnabled()).toBe(false)
  await expect.poll(() => secondBuyButton.isEnabled()).toBe(true)
  standin.control.calm()
  expect([reportedStates, await positionCount()]).toEqual([[1], 0])

  // The form stays open for another try, and closes once the order is placed.
  await setHidden(chart, false)
  standin.control.delay({ path: orderPath, ms: 1500, times: 1 })
  await chart.tapWhenReady(page.locator('.sheet .submit'))
  await setHidden(chart, true)
  await expect.poll(() => reportedStates).toEqual([1, 0])
  await setHidden(chart, false)
  await page.locator('.sheet').first().waitFor({ state: 'detached' })
  expect(await positionCount()).toBe(1)
})

test('order buttons stay disabled until a new position is reported, even if another page has locked the database of the reported orders', async () => {
  const { page } = chart
  await page.evaluate(() => {
    const { addOrderItem } = window.native
    const isBuyDisabled = () => document.querySelector('.buy button:disabled, .buy button[aria-disabled]') !== null
    window.native.addOrderItem = (payload) => {
      window.wasBuyDisabled = isBuyDisabled()
      // The user needs some time to read the report, so the button must still be disabled then.
      setTimeout(() => {
        window.wasBuyDisabled &&= isBuyDisabled()
        addOrderItem!(payload)
      }, 200)
    }
    const request = indexedDB.open('toldOrders')
    // Creates the table if the page hasn't created it yet.
    request.onupgradeneeded = () => request.result.createObjectStore('told')
    request.onsuccess = () => {
      const table = request.result.transaction('told', 'readwrite').objectStore('told')
      const keepTableLocked = () => {
        table.get(0).onsuccess = keepTableLocked
      }
      keepTableLocked()
    }
  })
  const expectReport = async (count: number) => {
    await expect.poll(() => reportedStates, { timeout: 8000 }).toEqual(Array(count).fill(0))
    expect(await page.evaluate(() => window.wasBuyDisabled)).toBe(true)
    await expect.poll(() => buyButton().isEnabled()).toBe(true)
    expect(await positionCount()).toBe(count)
  }
  await chart.tapWhenReady(buyButton())
  await expectReport(1)

  // Meanwhile, another user signs in and opens the same account.
  const setUser = (uid?: number | string) =>
    page.evaluate((uid) => {
      const { $pinia } = Object(document.querySelector('#app')).__vue_app__.config.globalProperties
      $pinia._s.get('main').uid = uid
    }, uid)
  standin.control.delay({ path: 'POST /trade/order', ms: 500, times: 1 })
  await chart.tapWhenReady(buyButton())
  await setUser('8')
  await expect.poll(() => buyButton().isEnabled()).toBe(true)
  expect([reportedStates, await positionCount()]).toEqual([[0], 2])
  await setUser(signedInUser.user?.uid)
  await expectReport(2)
})

test('a second page searches for an unconfirmed order only until the first page knows its result', async () => {
  const openPage = await startApp()
  chart = await openPage()
  const orderPath = 'POST /trade/order'
  standin.control.delay({ path: orderPath, times: 1 })
  standin.control.fail({ path: orderPath, times: 1, subCode: '1' })
  await chart.tapWhenReady(buyButton())
  const orderSearch = chart.page
    .context()
    .waitForEvent('request', (request) => request.url().includes('/trade/order/page'))
  const secondPage = await openPage()
  const sendingCount = () => secondPage.page.locator('.quick-trade.sending').count()
  await expect.poll(sendingCount).toBe(1)
  await orderSearch
  standin.control.calm()
  await expect.poll(() => reportedStates).toEqual([1])
  // The next order is identical to the previous one, for which the second page is still searching. The second page must
  // not confuse the two orders.
  await chart.tapWhenReady(buyButton())
  await expect.poll(sendingCount).toBe(0)
  await expect.poll(async () => [reportedStates, await positionCount()]).toEqual([[1, 0], 1])

  // The second page was open before this order was sent. Only one of the two pages may report the order.
  await respondWith({}, '**/trade/order', 1)
  await chart.tapWhenReady(buyButton())
  await expect.poll(sendingCount).toBe(1)
  await buyOutsidePage()
  await expect.poll(sendingCount).toBe(0)
  expect([reportedStates, await positionCount()]).toEqual([[1, 0, 0], 2])
})

test('failed requests for contract terms are repeated, and the chart gets live prices once they succeed', async () => {
  await chart.close()
  standin.clock.set(undefined, 10)
  await openChart()
  // The statuses of a failed gateway, of a request that the browser has sent twice, and of too many requests.
  const statuses = [503, 401, 429]
  const failRequest = (route: Route) => route.fulfill({ status: statuses.shift(), json: { code: '1' } })
  await chart.page.route(/trade\/symbol/, failRequest, { times: 3 })
  await chart.openSymbol(gold)
  await chart.choosePeriod('S5')
  await expect.poll(() => buyButton().isEnabled()).toBe(true)
  await chart.waitForBars(500)
  const [[newestTime]] = await chart.bars()
  await expect.poll(async () => (await chart.bars())[0][0]).toBeGreaterThan(newestTime)
  await chart.expectMarketBars(-1, 5)
})

test('a chart opens with empty contract terms, and the user can trade once the terms have loaded', async () => {
  await respondWith({}, '**/trade/symbol*', 2)
  await chart.openSymbol('5602')
  await chart.waitUntilLoaded()
  expect(await buyButton().isEnabled()).toBe(false)
  await expect.poll(() => buyButton().isEnabled()).toBe(true)
  await chart.expectMarketBars(1, 1, '5602')

  // For a symbol that can't be traded, the page shows a message.
  await respondWith({}, '**/trade/symbol*', 1)
  await chart.openSymbol('5903')
  await chart.page.getByText('Unsupported symbol').waitFor()
  await expect.poll(() => buyButton().count()).toBe(0)
})

test('outdated prices are hidden after undo, redo, a replay, and a change of account or chart', async () => {
  const { page } = chart
  const prices = () => page.locator('.quick-trade .side .num').allInnerTexts()
  const waitForPrices = () => expect.poll(prices).toEqual([expect.stringMatching(/\d/), expect.stringMatching(/\d/)])
  const callUndoLog = async (action: 'cancel' | 'redo') => {
    const call = [action, await chart.panelName()] as const
    await page.evaluate(([name, panelName]) => window.webchart_history_center[name](panelName), call)
  }
  const stopPrices = () => {
    standin.control.hold({ ms: 60_000 })
    standin.control.fail({ path: 'getSnapshot', status: 503 })
  }
  await waitForPrices()
  await chart.emit('changeStock', standin.control.stock({ symbolId: '5602' }))
  await waitForPrices()
  for (const action of ['cancel', 'redo'] as const) {
    stopPrices()
    await callUndoLog(action)
    await expect.poll(prices).toEqual(['---', '---'])
    await chart.waitUntilLoaded()
    expect([await prices(), await buyButton().isEnabled()]).toEqual([['---', '---'], false])
    standin.control.calm()
    await waitForPrices()
  }

  stopPrices()
  await changeAccount(signedInUser.user!.accounts[1])
  await expect.poll(prices).toEqual(['---', '---'])
  standin.control.calm()
  await waitForPrices()

  await chart.callScreen('toReplay')
  await expect.poll(() => chart.storeState<object>('replay')).toMatchObject({ replayState: 1 })
  stopPrices()
  await chart.call('getHasDialog')
  await expect.poll(prices).toEqual(['---', '---'])
  standin.control.calm()
  await waitForPrices()

  await chart.toggleGrid()
  await expect.poll(async () => (await chart.savedCharts()).length).toBe(1)
  await chart.openSymbol('5701')
  await waitForPrices()
  stopPrices()
  await page.locator('.full-toolbar .symbol').tap()
  await page.getByRole('button', { name: 'Open', exact: true }).tap()
  await expect.poll(prices).toEqual(['---', '---'])
  await chart.waitUntilLoaded()
  expect(await prices()).toEqual(['---', '---'])
  standin.control.calm()
  await waitForPrices()
})

test('order buttons wait up to ten seconds for the data of a new account, and don’t use the data of the previous account', async () => {
  const [live, demo, readOnly] = signedInUser.user!.accounts
  const accountPath = '/account/account'
  await expect.poll(() => buyButton().isEnabled()).toBe(true)
  standin.control.fail({ path: accountPath, status: 401, times: 1 })
  standin.control.fail({ path: accountPath, status: 503 })
  // This timer of the page runs before the one that enables BUY after ten seconds, however busy the machine is.
  await chart.page.evaluate(() => {
    const isBuyDisabled = () => document.querySelector('.buy button:disabled') !== null
    setTimeout(() => Object.assign(window, { wasBuyDisabled: isBuyDisabled() }), 9000)
  })
  await changeAccount(readOnly)
  await advance(11)
  expect(await chart.page.evaluate(() => window.wasBuyDisabled)).toBe(true)
  await expect.poll(() => buyButton().isEnabled()).toBe(true)
  standin.control.calm()
  await advance(33)
  await expect.poll(() => buyButton().isEnabled()).toBe(false)

  // If the service refuses the request for the account's data, this counts as a response, and the
  // order buttons are enabled.
  standin.control.fail({ path: accountPath, subCode: '1', times: 1 })
  await changeAccount(demo)
  await expect.poll(() => buyButton().isEnabled()).toBe(true)
  await changeAccount(live)
  await expect.poll(() => buyButton().isEnabled()).toBe(true)
})

test('a verified user can trade even if the first response about the verification was lost', async () => {
  const { uid, token, accounts } = signedInUser.user!
  const [{ id, bindId, token: orvToken }] = accounts
  await chart.call('logout')
  standin.control.fail({ path: 'getAuthList', status: 401, times: 1 })
  await chart.call('login', JSON.stringify({ uid, token, acctId: id, bindId, orvToken }))
  await expect
    .poll(async () => await chart.storeState<object>('main'))
    .toMatchObject({ userInfo: { realNameAuth: true } })
  await chart.tapWhenReady(buyButton())
  await expect.poll(() => reportedStates).toEqual([0])
})
