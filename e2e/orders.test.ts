/** Tests of orders from the chart: with one tap on BUY or SELL, with the order form, and in a replay. */
import type { Locator } from 'playwright'
import { beforeEach, expect, test } from 'vitest'
import type { ChartUrlOptions } from '../standin/host/address'
import { orderStatus } from '../standin/services/orders'
import { users } from '../standin/users'
import { ChartPage, gold } from './chartPage'
import type { ChartWindow } from './chartWindow'
import { browser, setUpFixtures, standin } from './fixtures'
import { TouchInput } from './gestures'

declare const window: ChartWindow & { recordMessage(name: string, payload?: string): void }

const [user] = users
const [account] = user.accounts
const rectangle = 71

let chart: ChartPage
/** Messages that the page has sent to the host. */
let hostMessages: [name: string, payload?: string][]

setUpFixtures()
async function openChart(visit: ChartUrlOptions): Promise<void> {
  chart = await ChartPage.open(browser, standin, { ...visit, query: { fullType: '1' } })
  hostMessages = []
  await chart.page.exposeFunction('recordMessage', (name: string, payload?: string) =>
    hostMessages.push([name, payload]),
  )
  await chart.page.evaluate(
    (names) => {
      window.native = Object.fromEntries(
        names.map((name) => [name, (payload?: string) => window.recordMessage(name, payload)]),
      )
    },
    ['addOrderItem', 'authentication', 'createOrder', 'orderList'],
  )
  await chart.waitForBars()
}
beforeEach(async () => {
  await openChart({ user, account })
})

/** Returns the order type, lots and status of each gold order on the chart. Statuses: 1 pending, 5 open, 9 closed. */
const ordersOnChart = () =>
  chart.page.evaluate(
    (symbolId) =>
      window.chart_order_list
        .filter((order) => order.symbolId === symbolId)
        .map(({ orderType, ticket, orderStatus }) => [orderType, ticket, orderStatus]),
    gold,
  )
/** Shows the quick trade bar (BUY, lots, SELL) above the chart (1) or below it (2), or hides it (0). */
const setQuickTradePosition = (quickTradePos: number) =>
  chart.page.evaluate((quickTradePos) => {
    const { $pinia } = Object(document.querySelector('#app')).__vue_app__.config.globalProperties
    $pinia._s.get('chart').modifyChartSetting({ quickTradePos })
  }, quickTradePos)
const orderResults = () =>
  hostMessages.filter(([name]) => name === 'addOrderItem').map(([, payload]) => JSON.parse(payload ?? ''))

test('a tap on BUY or SELL places one order for the visible symbol and lots, even if the response is slow', async () => {
  const { page } = chart
  const buy = page.getByRole('button', { name: 'BUY' })
  const lots = page.getByRole('textbox', { name: 'Lots' })
  // The first tap into the field selects its text, the next one sets the caret.
  await lots.tap()
  await page.keyboard.type('0,057')
  await page.getByRole('button', { name: 'Lots +' }).tap()
  expect(await lots.inputValue()).toBe('0.06')
  const selectedLength = () =>
    lots.evaluate(({ selectionStart, selectionEnd }: HTMLInputElement) => Number(selectionEnd) - Number(selectionStart))
  await lots.tap()
  expect(await selectedLength()).toBe(4)
  // Waits, because a faster tap would make a double tap.
  await page.waitForTimeout(500)
  await lots.tap()
  expect(await selectedLength()).toBe(0)
  // With invalid lots, BUY only restores the last valid number. The user hasn't seen it yet, so no order is placed.
  await lots.fill('0..5')
  await buy.tap()
  expect(await lots.inputValue()).toBe('0.06')

  standin.control.delay({ ms: 2000, path: '/trade/order', times: 1 })
  await chart.tapWhenReady(buy)
  await buy.tap({ force: true })
  await page.getByRole('button', { name: 'SELL' }).tap({ force: true })
  await page.getByText('Placing order').waitFor()
  await expect.poll(orderResults).toMatchObject([{ state: 0, data: { symbolId: gold, orderType: 0, ticket: 0.06 } }])
  await buy.tap({ force: true })
  await expect.poll(ordersOnChart).toEqual([[0, 0.06, 5]])

  standin.control.fail({ path: '/trade/order', subCode: 'X1', message: 'Not today.', times: 1 })
  await page.getByRole('button', { name: 'SELL' }).tap()
  await expect
    .poll(orderResults)
    .toMatchObject([{ state: 0 }, { state: 1, data: { subCode: 'X1', message: 'Not today.' } }])
  expect(await ordersOnChart()).toHaveLength(1)

  // SELL ignores taps at its edge next to the lots.
  const { x, y, width, height } = (await page.locator('.quick-trade .sell').boundingBox())!
  await page.touchscreen.tap(x + width - 20, y + height / 2)
  await page.locator('.trading-btn .trade').tap()
  await page.locator('.trading-btn .order').tap()
  await expect.poll(() => hostMessages.slice(2).map(([name]) => name)).toEqual(['createOrder', 'orderList'])
})

test('if the first tap of a double tap closes a sheet, a dialog or a replay, the second tap places no order', async () => {
  const { page } = chart
  const touch = await TouchInput.create(page)
  const buy = page.getByRole('button', { name: 'BUY' })
  const middleOf = async (control: Locator) => {
    const { x, y, width, height } = (await control.boundingBox())!
    return { x: x + width / 2, y: y + height / 2 }
  }
  const buyCentre = await middleOf(buy)
  const star = page.locator('[aria-label="watchlist" i]:visible')
  // Adds the symbol to the watchlist, so that the next tap on the star asks for confirmation.
  await star.tap()
  const covers = [
    {
      pauseMs: 120,
      openCover: () => page.locator('.full-toolbar').getByText('H1', { exact: true }).tap(),
      closingControl: page.locator('.sheet').getByText('D1', { exact: true }).last(),
    },
    {
      pauseMs: 300,
      openCover: () => chart.emit('createdOrder'),
      closingControl: page.locator('.sheet').getByLabel('Close', { exact: true }),
    },
    { pauseMs: 400, openCover: () => star.tap(), closingControl: page.getByRole('button', { name: 'Cancel' }) },
    {
      pauseMs: 300,
      openCover: () => chart.callScreen('toReplay'),
      closingControl: page.getByRole('button', { name: 'Exit Replay Mode' }),
    },
  ]
  for (const { pauseMs, openCover, closingControl } of covers) {
    await openCover()
    await closingControl.waitFor()
    // The user reads first, taps, and taps again by mistake after `pauseMs`.
    await page.waitForTimeout(400)
    await touch.tap(await middleOf(closingControl))
    await page.waitForTimeout(pauseMs)
    await touch.tap(buyCentre)
    await closingControl.waitFor({ state: 'detached' })
  }
  // A touch that began on a sheet places no order if the host closes the sheet before the finger lifts.
  await chart.emit('createdOrder')
  await covers[1].closingControl.waitFor()
  touch.press(buyCentre)
  await chart.emit('closePopup')
  await covers[1].closingControl.waitFor({ state: 'detached' })
  await touch.release()

  await chart.tapWhenReady(buy)
  await expect.poll(ordersOnChart).toEqual([[0, 0.01, 5]])
  await expect.poll(orderResults).toHaveLength(1)

  // A screen reader can press BUY without a touch, regardless of what the last touch did.
  await touch.swipe([buyCentre, { x: buyCentre.x, y: buyCentre.y - 200 }], 100)
  await expect.poll(() => buy.isEnabled()).toBe(true)
  await buy.evaluate((button: HTMLElement) => button.click())
  await expect.poll(ordersOnChart).toHaveLength(2)
})

test('a tap on BUY beside open sheets closes the topmost sheet instead of placing an order', async () => {
  const { page } = chart
  const touch = await TouchInput.create(page)
  await setQuickTradePosition(1)
  await page.evaluate((tool) => window.webChart_SetCurrentToolType(tool), rectangle)
  await expect.poll(() => page.evaluate(() => window._curDrawingToolType)).toBe(rectangle)
  await touch.tap({ x: 80, y: 500 })
  await touch.tap({ x: 220, y: 320 })
  const colour = () =>
    page.evaluate((tool) => {
      const { _drawObjArray } = window
      return _drawObjArray.find(({ type }) => type === tool)?.lineColor
    }, rectangle)
  const savedColour = await colour()
  const sheets = page.locator('.sheet')
  await page.locator('.edit-tools').getByRole('button', { name: 'Settings' }).tap()
  await sheets.getByRole('button', { name: 'Customize' }).first().tap()
  await page.getByRole('button', { name: '#f44336' }).tap()
  await expect.poll(colour).toBe('#f44336ff')
  await sheets.getByRole('button', { name: 'Customize' }).first().tap()
  await expect.poll(() => sheets.count()).toBe(2)
  await page.waitForTimeout(700)

  const { x, y, width, height } = (await page.getByRole('button', { name: 'BUY' }).boundingBox())!
  const tapBuy = () => touch.tap({ x: x + width / 2, y: y + height / 2 })
  await tapBuy()
  await expect.poll(() => sheets.count()).toBe(1)
  expect(await colour()).toBe('#f44336ff')
  // The first tap closes the last sheet, which restores the saved colour of the rectangle. The second tap of this
  // double tap places no order either.
  await tapBuy()
  await page.waitForTimeout(100)
  await tapBuy()
  await expect.poll(() => sheets.count()).toBe(0)
  expect([await colour(), orderResults()]).toEqual([savedColour, []])

  await page.waitForTimeout(700)
  await tapBuy()
  await expect.poll(orderResults).toHaveLength(1)
})

test('BUY is disabled while the price is stale, and accepts the first tap once it looks enabled', async () => {
  const { page } = chart
  const buy = page.getByRole('button', { name: 'BUY' })
  const submit = page.locator('.sheet .submit')
  const sideColours = async () => {
    const sides = await page.locator('.quick-trade .side').all()
    return new Set(
      await Promise.all(sides.map((side) => side.evaluate((element) => getComputedStyle(element).backgroundColor))),
    )
  }
  standin.control.fail({ path: 'getSnapshot' })
  // The connection stays open, but no ticks arrive.
  const silence = { ms: 60_000 }
  standin.control.hold(silence)
  // Without a price, BUY and SELL are grey instead of green and red.
  await expect.poll(async () => (await sideColours()).size, { timeout: 15_000 }).toBe(1)
  await chart.emit('createdOrder')
  await page.locator('.sheet .submit:disabled').waitFor()
  // Still no ticks arrive, but the page can request a price.
  standin.control.calm()
  standin.control.hold(silence)
  await page.locator('.sheet .submit:enabled').waitFor()
  await page.locator('.sheet').getByLabel('Close', { exact: true }).tap()
  await submit.waitFor({ state: 'detached' })
  await buy.tap()
  await expect.poll(orderResults).toHaveLength(1)

  for (const symbolId of ['5601', gold]) {
    await chart.emit('changeStock', standin.control.stock({ symbolId }))
    await expect.poll(() => chart.storeState('variety')).toMatchObject({ stock: { symbolId } })
    await buy.tap()
    await expect.poll(() => orderResults().at(-1)).toMatchObject({ state: 0, data: { symbolId } })
  }
  expect(orderResults()).toHaveLength(3)

  // A busy page shows the first price late. Until then, the user sees no price, and BUY and SELL are grey.
  const touch = await TouchInput.create(page)
  const tapBeforePriceIsVisible = async (symbolId: string, control: Locator, openForm?: () => Promise<void>) => {
    standin.control.hold(silence)
    standin.control.fail({ path: 'getSnapshot', status: 503 })
    await chart.emit('changeStock', standin.control.stock({ symbolId }))
    await expect.poll(() => page.locator('.quick-trade .buy .num').textContent()).toBe('---')
    expect((await sideColours()).size).toBe(1)
    await openForm?.()
    // Waits until the previous order is complete.
    await page.waitForTimeout(700)
    expect(await control.isDisabled()).toBe(true)
    await control.evaluate((control) => {
      const observer = new MutationObserver(() => {
        observer.disconnect()
        window.recordMessage('busy')
        for (const end = performance.now() + 2000; performance.now() < end; );
      })
      observer.observe(control, { attributeFilter: ['disabled'] })
    })
    const { x, y, width, height } = (await control.boundingBox())!
    standin.control.calm()
    await expect.poll(() => hostMessages.at(-1)?.[0], { interval: 10 }).toBe('busy')
    await page.waitForTimeout(600)
    await touch.tap({ x: x + width / 2, y: y + height / 2 })
    await page.waitForTimeout(300)
  }
  await tapBeforePriceIsVisible('5602', buy)
  expect(orderResults()).toHaveLength(3)
  await buy.tap()
  await expect.poll(orderResults).toHaveLength(4)

  // The order form also ignores taps until its price is visible, even if the quick trade bar is hidden.
  await tapBeforePriceIsVisible('5601', submit, async () => {
    await setQuickTradePosition(0)
    await chart.emit('createdOrder')
    await submit.waitFor()
  })
  const success = page.getByText('Execution succeeded')
  expect(await success.count()).toBe(0)
  await submit.tap()
  await success.waitFor()
})

test('the order form places orders on the trading account, including orders that wait for a price', async () => {
  const { page } = chart
  await chart.emit('createdOrder')
  const submit = page.locator('.sheet .submit')
  await page.getByRole('button', { name: /^Type/ }).tap()
  await page.locator('.row', { hasText: 'Buy Limit' }).tap()
  const price = page.locator('.sheet .number-input', { hasText: 'Price' }).locator('input')
  expect(Number(await price.inputValue())).toBeGreaterThan(0)
  await price.fill('9000')
  await chart.tapWhenReady(submit)
  await page.getByText('Execution succeeded').waitFor()
  // A buy order with a limit above the market price is executed at once.
  await expect.poll(ordersOnChart).toEqual([[0, 0.01, 5]])
  await chart.tapWhenReady(page.getByRole('button', { name: 'View order' }))
  await expect.poll(() => hostMessages).toEqual([['orderList', undefined]])
  await submit.waitFor({ state: 'detached' })

  await chart.emit('createdOrder')
  await page.getByRole('button', { name: 'Sell', exact: true }).tap()
  await page.getByRole('button', { name: /^Type/ }).tap()
  await page.locator('.row', { hasText: 'Sell Limit' }).tap()
  await price.fill('9000')
  await chart.tapWhenReady(submit)
  await page.getByText('Execution succeeded').waitFor()
  await expect.poll(ordersOnChart).toEqual([
    [0, 0.01, 5],
    [3, 0.01, 1],
  ])

  // Invalid lots in the quick trade bar don't block the order form: one tap there places the order.
  await chart.emit('closePopup')
  await submit.waitFor({ state: 'detached' })
  await page.getByRole('textbox', { name: 'Lots' }).fill('0..5')
  const responses = [
    { state: 0, failure: { times: 0 } },
    { state: 1, failure: { subCode: 'X1', message: 'Not today.', times: 1 } },
  ]
  for (const [i, { state, failure }] of responses.entries()) {
    await chart.emit('createdOrder')
    const path = 'POST /trade/order'
    standin.control.delay({ ms: 1500, path, times: 1 })
    standin.control.fail({ path, ...failure })
    await chart.tapWhenReady(submit)
    // The form closes when the account changes, so that its order can't go to the new account. The page doesn't show
    // the late response for the new account, but reports it to the host.
    const { id, bindId, token } = user.accounts[1 - i]
    await chart.call('changeAccount', JSON.stringify({ acctId: id, bindId, orvToken: token }))
    await submit.waitFor({ state: 'detached' })
    await expect.poll(() => orderResults().at(-1)).toMatchObject({ state })
    await page.waitForTimeout(300)
    expect(await page.getByText(/Execution succeeded|Not today/).count()).toBe(0)
  }
})

test('a read-only account can’t place orders, and an unverified user is asked to verify their identity first', async () => {
  await chart.close()
  await openChart({ user, account: user.accounts[2] })
  await expect.poll(() => chart.page.getByRole('button', { name: 'BUY' }).isDisabled()).toBe(true)
  await chart.close()
  await openChart({ user: users[1], account: users[1].accounts[0] })
  await chart.tapWhenReady(chart.page.getByRole('button', { name: 'BUY' }))
  await expect.poll(() => hostMessages).toEqual([['authentication', undefined]])
  expect(await ordersOnChart()).toEqual([])
})

test('the chart shows an order as closed after the market has reached its take profit', async () => {
  const order = { accountId: account.id, symbolId: gold, orderType: 0, ticket: 0.1 }
  await standin.control.order({ ...order, takeProfit: 9000 })
  await expect.poll(ordersOnChart).toEqual([[0, 0.1, 5]])
  await standin.control.order({ ...order, takeProfit: 1 })
  await expect.poll(ordersOnChart).toEqual([
    [0, 0.1, 5],
    [0, 0.1, 9],
  ])
})

test('past orders are loaded when the user switches on the trading history', async () => {
  const { page } = chart
  const statusesOnChart = () => page.evaluate(() => window.chart_order_list.map(({ orderStatus }) => orderStatus))
  await expect.poll(statusesOnChart).toContain(orderStatus.filled)
  expect(await statusesOnChart()).not.toContain(orderStatus.closed)
  await page.getByLabel('More').tap()
  await page.getByText('Settings', { exact: true }).tap()
  await page.getByRole('switch', { name: 'Show Trading History' }).tap()
  await expect.poll(statusesOnChart).toContain(orderStatus.closed)
})

interface SimulatedAccount {
  userHoldOrderList: Record<'ticket' | 'takeProfit' | 'stopLoss' | 'comment' | 'realOpenPrice', unknown>[]
  userHistoryOrderList: { ticket: number }[]
}

test('in a replay, orders can be placed, changed and partly closed, and never reach the real account', async () => {
  const { page } = chart
  const simulatedAccount = () => chart.storeState<SimulatedAccount>('order')
  const submit = page.locator('.sheet .submit')
  await chart.callScreen('toReplay')
  await expect.poll(async () => (await chart.storeState<{ replayState: number }>('replay')).replayState).toBe(1)
  const quickLots = page.locator('.quick-trade input')
  await quickLots.fill('5')
  await page.locator('.trading-btn .trade').tap()
  await chart.tapWhenReady(submit)
  await page.getByText('Replay has not started yet').waitFor()

  // Aborts the requests to the review service, which doesn't know this replay.
  await page.route('**/review/**', (route) => route.abort())
  await page.evaluate(() => {
    const { $pinia } = Object(document.querySelector('#app')).__vue_app__.config.globalProperties
    const { replay } = $pinia.state.value
    replay.replayState = 3
    Object.assign(replay.replayUserSetting, { balance: 10_000, netWorth: 10_000, remainMargin: 10_000 })
  })
  const field = (label: string) => page.locator('.sheet .number-input', { hasText: label }).last().locator('input')
  await field('Lots').fill('0,05')
  await field('Take Profit').fill('9000.12')
  await field('Stop Loss').fill('1')
  await page.locator('.sheet .comment input').fill('as planned')
  await chart.waitForOrderButtons()
  // A quick double tap places one order. Its result must cover the button at once, so it may not load any code first.
  await page.route('**/*.js', (route) => route.abort())
  await submit.evaluate((button: HTMLElement) => {
    button.click()
    button.click()
  })
  await page.getByText('Execution succeeded').waitFor()
  await page.unroute('**/*.js')
  expect(await simulatedAccount()).toMatchObject({
    userHoldOrderList: [{ ticket: 0.05, takeProfit: 9000.12, stopLoss: 1 }],
  })

  await chart.tapWhenReady(page.getByRole('button', { name: 'View order' }))
  await page.locator('.order-line').tap()
  await page.getByRole('button', { name: 'Modify Order' }).tap()
  expect([await field('Take Profit').inputValue(), await field('Stop Loss').inputValue()]).toEqual(['9000.12', '1'])
  await field('Take Profit').fill('1')
  const editButton = page.getByRole('button', { name: 'Edit', exact: true })
  await chart.tapWhenReady(editButton)
  await page.getByText('Invalid TP price').waitFor()
  await field('Take Profit').fill('')
  await field('Stop Loss').fill('2')
  await chart.tapWhenReady(editButton)
  await page.getByText('Done', { exact: true }).waitFor()
  expect((await simulatedAccount()).userHoldOrderList).toMatchObject([
    { takeProfit: null, stopLoss: 2, comment: 'as planned' },
  ])
  await page.locator('.sheet').last().getByLabel('Close', { exact: true }).tap()

  await page.locator('.order-foot button').last().tap()
  await page.getByRole('button', { name: '1/2' }).tap()
  await page.getByText('0.03 lots left').waitFor()
  const closeButton = page.getByRole('button', { name: /^Close price/ })
  await chart.tapWhenReady(closeButton)
  await page.getByRole('button', { name: 'Cancel' }).tap()
  await chart.waitForOrderButtons()
  expect(await simulatedAccount()).toMatchObject({ userHoldOrderList: [{ ticket: 0.05 }] })
  // The second tap of a double tap must not confirm a dialog that the user hasn't read. The test waits for frames,
  // because a timer would be late on a busy machine.
  await closeButton.evaluate(async (button: HTMLElement) => {
    button.click()
    const confirm = () => document.querySelector<HTMLElement>('.van-dialog__confirm')
    while (!confirm()) await new Promise(requestAnimationFrame)
    confirm()?.click()
  })
  await chart.tapWhenReady(page.getByRole('button', { name: 'Confirm' }))
  await expect
    .poll(simulatedAccount)
    .toMatchObject({ userHoldOrderList: [{ ticket: 0.03 }], userHistoryOrderList: [{ ticket: 0.02 }] })

  // A replay places an order at once, without waiting for a response. A second click in the next frame must still
  // not place another order.
  await chart.emit('closePopup')
  await page.locator('.sheet').first().waitFor({ state: 'detached' })
  await chart.waitForOrderButtons()
  await page.locator('.quick-trade .buy button').evaluate(async (button: HTMLElement) => {
    button.click()
    await new Promise(requestAnimationFrame)
    button.click()
  })
  const [{ realOpenPrice }, ...otherOrders] = (await simulatedAccount()).userHoldOrderList
  expect(otherOrders, 'one more order, at the price of the replay').toMatchObject([{ realOpenPrice }])

  // When the host opens another symbol, the replay ends and its sheets close.
  await page.locator('.trading-btn .order').tap()
  await page.locator('.sheet').waitFor()
  await chart.openSymbol('5601')
  await page.locator('.sheet').first().waitFor({ state: 'detached' })
  await chart.waitForBars()
  expect(await ordersOnChart()).toEqual([])
  await expect.poll(() => quickLots.inputValue()).toBe('0.01')
})
