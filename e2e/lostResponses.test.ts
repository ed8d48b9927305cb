/**
 * Answers that are late or lost. One tap is one position, and nobody hears of a failure that isn't one. Nobody trades on what
 * the page doesn't know, nor is shut out for good by what it wasn't told.
 */
import type { BrowserContext, Route } from 'playwright'
import { beforeEach, expect, test } from 'vitest'
import { call, trader } from '../standin/testing'
import type { Account } from '../standin/users'
import { phone } from './browser'
import { ChartPage, gold } from './chartPage'
import { browser, setStage, standin } from './fixtures'

let chart: ChartPage
/** What the host was told of orders: 0 for one that was placed, 1 for one that failed. */
let told: number[]
/** The numbers of those that were placed. */
let placed: unknown[]

setStage()
beforeEach(async () => {
  await openChart()
})
async function openChart(): Promise<void> {
  const context = await browser.newContext(phone)
  await letTimePass(context)
  chart = await ChartPage.open(context, standin, { ...trader, more: { fullType: '1' } })
  told = []
  placed = []
  await chart.page.exposeFunction('tellTest', (payload: string) => {
    const { state, data } = JSON.parse(payload)
    told.push(state)
    if (state === 0) placed.push(data.orderId)
  })
  await listen()
  await chart.hasBars()
}
const listen = () =>
  chart.page.evaluate(() => {
    const page = Object(window)
    page.native = { addOrderItem: page.tellTest }
  })

const buy = () => chart.page.getByRole('button', { name: 'BUY' })
const positions = async () => {
  const query = { accountId: trader.account?.id, orderStatus: 2 }
  const { data } = await call(standin, trader, 'GET /trade/order/list', query)
  return data.filter(({ symbolId }: { symbolId: string }) => symbolId === gold).length
}
/**
 * The page's seconds also pass when the test says so; when fingers came down stays real. This must stand before the page
 * opens: a clock that is put into a running page shows 1970 for a moment, and what is sent then is refused.
 */
async function letTimePass(context: BrowserContext): Promise<void> {
  await context.addInitScript(() => Object.assign(window, { realNow: performance.now.bind(performance) }))
  await context.clock.install()
  await context.addInitScript(() => Object.assign(performance, { now: Object(window).realNow }))
}
const pass = (seconds: number) => chart.page.clock.runFor(seconds * 1000)
const change = ({ id, bindId, token }: Account) =>
  chart.call('changeAccount', JSON.stringify({ acctId: id, bindId, orvToken: token }))
async function isKnownToHaveFailed(before: readonly number[] = []) {
  await expect
    .poll(async () => {
      await pass(1)
      return told
    })
    .toEqual([...before, 1])
  await pass(1)
  await expect.poll(() => buy().isEnabled()).toBe(true)
  expect(await positions()).toBe(before.length)
}

/** The order is carried out, and the page gets neither its answer nor a push. Gives the account so many positions. */
async function buyUnheard(count: number): Promise<void> {
  standin.control.lose({ path: 'POST /trade/order', times: 1, ms: 600_000 })
  standin.control.cut({ socket: 'quote' })
  await chart.tapSeen(buy())
  await expect.poll(positions).toBe(count)
}

test('an order that was carried out is a success, whatever became of its answer', async () => {
  // The browser itself asks again when a kept connection breaks: once more, not more often.
  for (const times of [1, 2]) {
    standin.control.lose({ path: 'POST /trade/order', times })
    await chart.tapSeen(buy())
    await expect.poll(() => told).toEqual(Array(times).fill(0))
    expect(await positions()).toBe(times)
    await expect.poll(() => buy().isEnabled()).toBe(true)
  }

  await buyUnheard(3)
  await pass(14)
  expect([await buy().isEnabled(), told.length]).toEqual([false, 2])
  // It holds up this account alone.
  const [own, next] = trader.user!.accounts
  await change(next)
  await expect.poll(() => buy().isEnabled()).toBe(true)
  await change(own)
  await expect.poll(() => buy().isEnabled()).toBe(false)
  await pass(2)
  await expect.poll(() => told).toEqual([0, 0, 0])
  await pass(1)
  await expect.poll(() => buy().isEnabled()).toBe(true)
})

test('an order without answer and push is found, also when another account has had one of the same number', async () => {
  const [own, next] = trader.user!.accounts
  const isOpen = () => expect.poll(() => buy().getAttribute('aria-disabled')).toBe(null)
  await change(next)
  // Here all accounts of a user count their orders together.
  const countAhead = async (route: Route) => {
    const response = await route.fetch()
    const answer = await response.json()
    answer.data.orderId += 1
    await route.fulfill({ response, json: answer })
  }
  await chart.page.route('**/trade/order', countAhead, { times: 1 })
  await chart.tapSeen(buy())
  await expect.poll(() => told).toEqual([0])
  await change(own)
  await expect.poll(() => buy().isEnabled()).toBe(true)
  await isOpen()
  await buyUnheard(1)
  await pass(16)
  await expect.poll(() => told).toEqual([0, 0])
})

test('an order that never arrived fails once the phone can’t send it any more, and no sooner than the orders can be seen', async () => {
  standin.control.fail({ path: 'POST /trade/order', status: 502, times: 1 })
  await chart.tapSeen(buy())
  await pass(95)
  standin.control.fail({ path: '/trade/order/list', status: 503 })
  await pass(50)
  expect([await buy().isEnabled(), told]).toEqual([false, []])
  standin.control.calm()
  await isKnownToHaveFailed()
})

/** The next answers tell this. What the page asks for may be carried out all the same. */
const answerWith = (data: unknown, path: string, times: number, isCarriedOut = false) =>
  chart.page.route(
    path,
    async (route) => {
      if (isCarriedOut) await route.fetch()
      await route.fulfill({ json: { code: '0', data } })
    },
    { times },
  )

test('an answer without an order’s number tells of none: the order is looked for until its account’s list is there', async () => {
  const { page } = chart
  await page.locator('.trading-btn').waitFor()
  await chart.emit('createdOrder')
  await answerWith([], '**/trade/order', 1, true)
  await chart.tapSeen(page.locator('.sheet .submit'))
  const result = page.locator('.sheet', { hasText: 'Execution succeeded' })
  await expect.poll(() => result.innerText()).toMatch(/#\d+[\s\S]*Buy/)
  await chart.emit('closePopup')
  await result.waitFor({ state: 'detached' })

  await answerWith({}, '**/trade/order', 1)
  await chart.tapSeen(buy())
  await pass(50)
  await answerWith({}, '**/trade/order/*', 1000)
  await pass(50)
  expect([await buy().isEnabled(), told]).toEqual([false, []])
  await page.unroute('**/trade/order/*')
  await expect
    .poll(async () => {
      await pass(1)
      return told
    })
    .toEqual([1])
  expect(await positions()).toBe(1)
})

test('an order on a dead line goes out within a minute or never, and its account stays shut until that is known', async () => {
  const [own, next] = trader.user!.accounts
  let revive = () => {}
  const line = new Promise<void>((done) => {
    revive = done
  })
  await chart.page.route('**/trade/order', async (route) => {
    await line
    await route.continue()
  })
  await chart.tapSeen(buy())
  await pass(5)
  await change(next)
  await expect.poll(() => buy().isEnabled()).toBe(true)
  await pass(56)
  revive()
  await pass(100)
  expect([await positions(), told]).toEqual([0, []])

  await change(own)
  await expect.poll(() => buy().isEnabled()).toBe(false)
  await isKnownToHaveFailed()
})

/** The phone ends the page, and it starts again. */
async function restart(fullType = 1): Promise<void> {
  const { page } = chart
  await page.goto(page.url().replace('fullType=1', `fullType=${fullType}`))
  await page.waitForFunction(() => 'openChart' in window)
  await listen()
  await chart.openSymbol(gold)
  await chart.hasBars()
  await page.locator('.trading-btn').waitFor()
}

test.each([
  { open: 'bar', fullType: 1 },
  { open: 'form', fullType: 0 },
  { open: 'neither', fullType: 0 },
] as const)('an order in doubt outlives its page, and the host hears of it: $open', async ({ open, fullType }) => {
  const { page } = chart
  standin.control.lose({ path: 'POST /trade/order', times: 1, ms: 600_000 })
  standin.control.cut({ socket: 'quote' })
  await chart.tapSeen(buy())
  await expect.poll(positions).toBe(1)
  standin.control.fail({ path: '/trade/order/list', status: 503 })
  await restart(fullType)
  if (open === 'form') await chart.emit('createdOrder')
  const controls = { bar: [buy()], form: [page.locator('.sheet .submit')], neither: [] }[open]
  const areOpen = () => Promise.all(controls.map((control) => control.isEnabled()))
  await expect.poll(() => chart.store('variety')).toMatchObject({ stock: { bidPrice: expect.anything() } })
  await page.waitForTimeout(600)
  expect([await areOpen(), told]).toEqual([controls.map(() => false), []])
  standin.control.calm()
  await expect.poll(() => told).toEqual([0])
  await expect.poll(areOpen).toEqual(controls.map(() => true))
  expect(await positions()).toBe(1)
})

test('an order that never arrived isn’t taken for the one before, which the last page has sent', async () => {
  await chart.tapSeen(buy())
  await expect.poll(() => told).toEqual([0])
  // A page that ends right after the word leaves the order in doubt to the next one.
  await chart.page.waitForFunction(() => 'ordersInDoubt dropped' in localStorage)
  standin.control.fail({ path: '/trade/order/list', status: 503 })
  await restart()
  standin.control.fail({ path: 'POST /trade/order', status: 502, times: 1 })
  await chart.tapSeen(buy())
  await pass(5)
  standin.control.calm()
  await isKnownToHaveFailed([0])
})

test('after a restart with a silent database, an order isn’t taken for the one before it', async () => {
  // The chart shows neither.
  standin.control.cut({ socket: 'quote', code: 4444 })
  await chart.tapSeen(buy())
  await expect.poll(() => told).toEqual([0])
  standin.control.lose({ path: 'POST /trade/order', times: 1, ms: 600_000 })
  await chart.tapSeen(buy())
  await expect.poll(positions).toBe(2)
  await chart.page.addInitScript(() => {
    const open = indexedDB.open.bind(indexedDB)
    indexedDB.open = (name, ...version) => (name === 'toldOrders' ? Object({}) : open(name, ...version))
  })
  await restart()
  await expect
    .poll(async () => {
      await pass(1)
      return told
    })
    .toEqual([0, 0])
  expect(new Set(placed).size).toBe(2)
})

test('a late answer with another number than the order that was found tells of a second position', async () => {
  let revive = () => {}
  const line = new Promise<void>((done) => {
    revive = done
  })
  const hold = async (route: Route) => {
    await line
    await route.continue()
  }
  await chart.page.route('**/trade/order', hold, { times: 1 })
  await chart.tapSeen(buy())
  // On the host's own screen.
  await buyElsewhere()
  await pass(16)
  await expect.poll(() => told).toEqual([0])
  revive()
  await expect.poll(() => told).toEqual([0, 0])
  expect(await positions()).toBe(2)
})

const buyElsewhere = () =>
  standin.control.order({ accountId: Number(trader.account?.id), symbolId: gold, orderType: 0, ticket: 0.01 })

/** An app that may have several pages open. Its host hears of orders from all of them. */
async function startApp(): Promise<() => Promise<ChartPage>> {
  await chart.close()
  const context = await browser.newContext(phone)
  await context.exposeFunction('tellTest', (payload: string) => told.push(JSON.parse(payload).state))
  await context.addInitScript(() => Object.assign(window, { native: { addOrderItem: Object(window).tellTest } }))
  told = []
  return () => ChartPage.open(context, standin, { ...trader, more: { fullType: '1' } })
}

test('several pages of the app may know of an order: one of them tells', async () => {
  const open = await startApp()
  chart = await open()
  const second = await open()
  let answer = () => {}
  await chart.page.route('**/trade/order', async (route) => {
    const response = await route.fetch()
    await new Promise<void>((done) => {
      answer = done
    })
    await route.fulfill({ response })
  })
  await chart.tapSeen(buy())
  await expect.poll(positions).toBe(1)
  await expect.poll(() => told).toEqual([0])
  answer()
  await expect.poll(() => buy().isEnabled()).toBe(true)

  // The first one's scripts stand still when its answer comes.
  await chart.tapSeen(buy())
  await expect.poll(positions).toBe(2)
  const standstill = chart.page.evaluate(() => {
    for (const end = performance.now() + 7000; performance.now() < end; );
  })
  answer()
  await standstill
  await expect.poll(() => buy().isEnabled()).toBe(true)
  expect(told).toEqual([0, 0])

  // It ends, and two others hear of its order in the same moment.
  await chart.page.unroute('**/trade/order')
  standin.control.fail({ path: 'POST /trade/order', status: 502, times: 1 })
  standin.control.fail({ path: '/trade/order/list', status: 503 })
  await chart.tapSeen(buy())
  await expect.poll(() => chart.page.locator('.quick-trade .late').count()).toBe(1)
  await chart.close()
  const third = await open()
  const areBusy = () => Promise.all([second, third].map(({ page }) => page.locator('.quick-trade.sending').count()))
  await expect.poll(areBusy).toEqual([1, 1])
  await buyElsewhere()
  await expect.poll(areBusy).toEqual([0, 0])
  await expect.poll(() => told).toEqual([0, 0, 0])
  await second.page.waitForTimeout(3000)
  standin.control.calm()
  expect([told, await positions()]).toEqual([[0, 0, 0], 3])
})

/** The host shows another page of the app in its place, or this one again. */
const setHidden = ({ page }: ChartPage, isHidden: boolean) =>
  page.evaluate((value) => {
    Object.defineProperty(document, 'hidden', { value, configurable: true })
    document.dispatchEvent(new Event('visibilitychange'))
  }, isHidden)

test.each(['open', 'closed'])('back on another page, the trader first hears of his order: %s', async (is) => {
  const open = await startApp()
  chart = await open()
  const second = await open()
  await setHidden(chart, true)
  standin.control.lose({ path: 'POST /trade/order', times: 1, ms: 600_000 })
  await second.tapSeen(second.page.getByRole('button', { name: 'BUY' }))
  await expect.poll(positions).toBe(1)
  if (is === 'closed') await second.close()
  standin.control.fail({ path: '/trade/order/list', status: 503 })
  await setHidden(chart, false)
  const sell = chart.page.getByRole('button', { name: 'SELL' })
  await expect.poll(() => sell.isEnabled()).toBe(false)
  expect(told).toEqual([])
  standin.control.calm()
  await chart.tapSeen(sell)
  await expect.poll(positions).toBe(2)
  await expect.poll(() => told).toEqual([0, 0])
})

test('who has left the order form for another page hears there what became of the order', async () => {
  const open = await startApp()
  chart = await open()
  const second = await open()
  await setHidden(second, true)
  const { page } = chart
  await page.locator('.trading-btn').waitFor()
  await chart.emit('createdOrder')
  const path = 'POST /trade/order'
  standin.control.delay({ path, ms: 1500, times: 1 })
  standin.control.fail({ path, subCode: '1', times: 1 })
  // Only the first page learns of it.
  standin.control.fail({ path: '/trade/order/list', status: 503 })
  await chart.tapSeen(page.locator('.sheet .submit'))
  await setHidden(chart, true)
  await setHidden(second, false)
  const other = second.page.getByRole('button', { name: 'BUY' })
  await expect.poll(() => other.isEnabled()).toBe(false)
  await expect.poll(() => other.isEnabled()).toBe(true)
  standin.control.calm()
  expect([told, await positions()]).toEqual([[1], 0])

  // The form is still there for another try, and gone once the order stands.
  await setHidden(chart, false)
  standin.control.delay({ path, ms: 1500, times: 1 })
  await chart.tapSeen(page.locator('.sheet .submit'))
  await setHidden(chart, true)
  await expect.poll(() => told).toEqual([1, 0])
  await setHidden(chart, false)
  await page.locator('.sheet').first().waitFor({ state: 'detached' })
  expect(await positions()).toBe(1)
})

test('the trader hears of a position before he can tap again, though another page stands still in its turn to tell', async () => {
  const { page } = chart
  await page.evaluate(() => {
    const host = Object(window)
    const { addOrderItem } = host.native
    const isShut = () => document.querySelector('.buy button:disabled, .buy button[aria-disabled]') !== null
    host.native.addOrderItem = (payload: string) => {
      host.wasShut = isShut()
      // Nor has he read it by then.
      setTimeout(() => {
        host.wasShut &&= isShut()
        addOrderItem(payload)
      }, 200)
    }
    const request = indexedDB.open('toldOrders')
    // The page may not have made it yet.
    request.onupgradeneeded = () => request.result.createObjectStore('told')
    request.onsuccess = () => {
      const table = request.result.transaction('told', 'readwrite').objectStore('told')
      const goOn = () => {
        table.get(0).onsuccess = goOn
      }
      goOn()
    }
  })
  const hasReadIt = async (count: number) => {
    await expect.poll(() => told, { timeout: 8000 }).toEqual(Array(count).fill(0))
    expect(await page.evaluate(() => Object(window).wasShut)).toBe(true)
    await expect.poll(() => buy().isEnabled()).toBe(true)
    expect(await positions()).toBe(count)
  }
  await chart.tapSeen(buy())
  await hasReadIt(1)

  // Meanwhile somebody else has the phone, and looks at the same account.
  const beUser = (uid?: number | string) =>
    page.evaluate((uid) => {
      const { $pinia } = Object(document.querySelector('#app')).__vue_app__.config.globalProperties
      $pinia._s.get('main').uid = uid
    }, uid)
  standin.control.delay({ path: 'POST /trade/order', ms: 500, times: 1 })
  await chart.tapSeen(buy())
  await beUser('8')
  await expect.poll(() => buy().isEnabled()).toBe(true)
  expect([told, await positions()]).toEqual([[0], 2])
  await beUser(trader.user?.uid)
  await hasReadIt(2)
})

test('a second page of the app looks for an order in doubt only until the first one has heard of it', async () => {
  const open = await startApp()
  chart = await open()
  const path = 'POST /trade/order'
  standin.control.delay({ path, times: 1 })
  standin.control.fail({ path, times: 1, subCode: '1' })
  await chart.tapSeen(buy())
  const asksForOrders = chart.page
    .context()
    .waitForEvent('request', (request) => request.url().includes('/trade/order/page'))
  const second = await open()
  const isBusy = () => second.page.locator('.quick-trade.sending').count()
  await expect.poll(isBusy).toBe(1)
  await asksForOrders
  standin.control.calm()
  await expect.poll(() => told).toEqual([1])
  // The same again: it isn't the one for which the second page still looks.
  await chart.tapSeen(buy())
  await expect.poll(isBusy).toBe(0)
  await expect.poll(async () => [told, await positions()]).toEqual([[1, 0], 1])

  // It was open before this one, and only one of them tells of it.
  await answerWith({}, '**/trade/order', 1)
  await chart.tapSeen(buy())
  await expect.poll(isBusy).toBe(1)
  await buyElsewhere()
  await expect.poll(isBusy).toBe(0)
  expect([told, await positions()]).toEqual([[1, 0, 0], 2])
})

test('lost terms of a symbol are asked for until they come, and its chart is live then', async () => {
  await chart.close()
  standin.clock.set(undefined, 10)
  await openChart()
  // From a gateway, for a request that the browser has sent twice, and while too many ask.
  const statuses = [503, 401, 429]
  const lose = (route: Route) => route.fulfill({ status: statuses.shift(), json: { code: '1' } })
  await chart.page.route(/trade\/symbol/, lose, { times: 3 })
  await chart.openSymbol(gold)
  await chart.choosePeriod('S5')
  await expect.poll(() => buy().isEnabled()).toBe(true)
  await chart.hasBars(500)
  const [[newest]] = await chart.bars()
  await expect.poll(async () => (await chart.bars())[0][0]).toBeGreaterThan(newest)
  await chart.expectMarketBars(-1, 5)
})

test('a chart opens without the terms of its symbol when they come empty, and trades as soon as they come', async () => {
  await answerWith({}, '**/trade/symbol*', 2)
  await chart.openSymbol('5602')
  await chart.isLoaded()
  expect(await buy().isEnabled()).toBe(false)
  await expect.poll(() => buy().isEnabled()).toBe(true)
  await chart.expectMarketBars(1, 1, '5602')

  // One that can't be traded says so.
  await answerWith({}, '**/trade/symbol*', 1)
  await chart.openSymbol('5903')
  await chart.page.getByText('Unsupported symbol').waitFor()
  await expect.poll(() => buy().count()).toBe(0)
})

test('a price from an undo step, a saved chart, another account or from before a replay is none', async () => {
  const { page } = chart
  const prices = () => page.locator('.quick-trade .side .num').allInnerTexts()
  const isLive = () => expect.poll(prices).toEqual([expect.stringMatching(/\d/), expect.stringMatching(/\d/)])
  const go = async (way: 'cancel' | 'redo') => {
    const name = await chart.panelName()
    await page.evaluate(([step, panel]) => Object(window).webchart_history_center[step](panel), [way, name])
  }
  const silence = () => {
    standin.control.hold({ ms: 60_000 })
    standin.control.fail({ path: 'getSnapshot', status: 503 })
  }
  await isLive()
  await chart.emit('changeStock', standin.control.stock({ symbolId: '5602' }))
  await isLive()
  for (const way of ['cancel', 'redo'] as const) {
    silence()
    await go(way)
    await expect.poll(prices).toEqual(['---', '---'])
    await chart.isLoaded()
    expect([await prices(), await buy().isEnabled()]).toEqual([['---', '---'], false])
    standin.control.calm()
    await isLive()
  }

  silence()
  await change(trader.user!.accounts[1])
  await expect.poll(prices).toEqual(['---', '---'])
  standin.control.calm()
  await isLive()

  await chart.askScreen('toReplay')
  await expect.poll(() => chart.store<object>('replay')).toMatchObject({ replayState: 1 })
  silence()
  await chart.call('getHasDialog')
  await expect.poll(prices).toEqual(['---', '---'])
  standin.control.calm()
  await isLive()

  await chart.switchGrid()
  await expect.poll(async () => (await chart.savedCharts()).length).toBe(1)
  await chart.openSymbol('5701')
  await isLive()
  silence()
  await page.locator('.full-toolbar .symbol').tap()
  await page.getByRole('button', { name: 'Open', exact: true }).tap()
  await expect.poll(prices).toEqual(['---', '---'])
  await chart.isLoaded()
  expect(await prices()).toEqual(['---', '---'])
  standin.control.calm()
  await isLive()
})

test('the record of the account before decides nothing: the new one is waited for, and not for long', async () => {
  const [live, demo, readOnly] = trader.user!.accounts
  const record = '/account/account'
  await expect.poll(() => buy().isEnabled()).toBe(true)
  standin.control.fail({ path: record, status: 401, times: 1 })
  standin.control.fail({ path: record, status: 503 })
  await change(readOnly)
  await expect.poll(() => buy().isEnabled()).toBe(false)
  await pass(9)
  expect(await buy().isEnabled()).toBe(false)
  await pass(2)
  await expect.poll(() => buy().isEnabled()).toBe(true)
  standin.control.calm()
  await pass(33)
  await expect.poll(() => buy().isEnabled()).toBe(false)

  // A refusal is an answer, too.
  standin.control.fail({ path: record, subCode: '1', times: 1 })
  await change(demo)
  await expect.poll(() => buy().isEnabled()).toBe(true)
  await change(live)
  await expect.poll(() => buy().isEnabled()).toBe(true)
})

test('a verified trader trades, though the first answer to who he is was lost', async () => {
  const { uid, token, accounts } = trader.user!
  const [{ id, bindId, token: orvToken }] = accounts
  await chart.call('logout')
  standin.control.fail({ path: 'getAuthList', status: 401, times: 1 })
  await chart.call('login', JSON.stringify({ uid, token, acctId: id, bindId, orvToken }))
  await expect.poll(async () => await chart.store<object>('main')).toMatchObject({ userInfo: { realNameAuth: true } })
  await chart.tapSeen(buy())
  await expect.poll(() => told).toEqual([0])
})
