/*
 * Mounts the order sheets and the quick-trade bar in the page, and operates them with clicks,
 * input events and changes of the stores. The tests share one Pinia, so `beforeEach` restores the
 * account and the quote, and tests that switch to a replay or mock a request undo this at their
 * end. What an order contains is checked either in the mocked request, after `readOrder` has
 * decrypted its body, or in the text on the screen. The result of an action appears only after a
 * render, so most checks follow `nextTick` or a poll.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { type Component, createApp, h, nextTick, ref } from 'vue'
import { eventBus } from '../eventBus'
import { ApiError } from '../net/client'
import { quotesApi } from '../net/quotesApi'
import { client } from '../net/tradeApi'
import changePeriodHint from '../replay/changePeriodHint.vue'
import { useChartStore } from '../stores/chart'
import { useMainStore } from '../stores/main'
import { useOrderStore } from '../stores/order'
import { useReplayStore } from '../stores/replay'
import { readUnconfirmedOrders } from '../stores/unconfirmedOrders'
import { useVarietyStore } from '../stores/variety'
import { OrderType } from '../tables/orders'
import { ReplayMode, ReplayState } from '../tables/replay'
import { readOrder } from '../testing/readOrder'
import type { ReplayOrder } from '../trading/records'
import '../app.css'
import closeOrder from './closeOrder.vue'
import createdOrder from './createdOrder.vue'
import OrderRow from './OrderRow.vue'
import orderList from './orderList.vue'
import orderTypeSelect from './orderTypeSelect.vue'
import tradeSuccess from './tradeSuccess.vue'

// Static imports run before this line, so modules that use a store while they load must be
// imported dynamically after it.
setActivePinia(createPinia())
// Imported here, because the module of the quick-trade bar needs the stores.
const { default: quickTrade } = await import('./quickTrade.vue')
const { sendQuickOrder } = await import('./quickOrder')
const { areOrdersBlocked } = await import('./sendOrder')

/**
 * In these quotes, `bidPrice` is the price at which the user buys and `askPrice` the one at which
 * the user sells. They differ from each other and from `close`, so that a mix-up is noticed.
 */
const quote = { symbolId: '7', close: '104', bidPrice: '104.1', askPrice: '103.9' }
/**
 * Kept apart from the quote, because the form can be open before these terms arrive.
 */
const terms = { tradeRight: 7, minVolume: 0.1, maxVolume: 10, volumeStep: 0.1, contractSize: 100 }

/**
 * Does nothing until a screen is shown, so that the first `showScreen` can call it like any later
 * one.
 */
let unmount = () => {}
beforeEach(() => {
  Object.assign(useMainStore(), { acctId: '70', accountInfo: {} })
  // `isChange` starts a symbol afresh, without the data of the previous one. The second call then
  // delivers the same prices as a tick.
  useVarietyStore().updateStock(quote, { isChange: true })
  useVarietyStore().updateStock(quote, { isTick: true })
})
afterEach(() => {
  unmount()
  document.body.replaceChildren()
})
/** Shows a component on the page instead of the previous one. */
async function showScreen(screen: Component, props: object = {}): Promise<void> {
  unmount()
  // Renders through a function, so that `screen` can also be a render function that follows a ref.
  const app = createApp(() => h(screen, props))
  const container = document.createElement('div')
  document.body.append(container)
  app.mount(container)
  unmount = () => app.unmount()
  await nextTick()
}

test('the order form is enabled when the contract terms arrive, and a new price doesn’t change its fields', async () => {
  await showScreen(createdOrder, { show: true, isReplaySheet: false })
  const lots = document.querySelector<HTMLInputElement>('.sheet input')!
  const submit = document.querySelector<HTMLButtonElement>('.sheet .submit')!
  expect([lots.value, lots.disabled, submit.disabled]).toEqual(['', true, true])
  // The button is also blocked for a moment after the form opens. This must be over first, so that
  // the blocked state below can only come from the new terms.
  await expect.poll(() => submit.ariaDisabled).toBe(null)
  useVarietyStore().updateStock(terms)
  await nextTick()
  expect([lots.value, lots.disabled, submit.disabled]).toEqual(['0.1', false, false])
  expect(submit.ariaDisabled, 'the user must read the lots first').toBe('true')

  lots.value = '0.5'
  // Setting `value` in code fires no event, so the form learns of the text only through this one.
  lots.dispatchEvent(new Event('input'))
  const tapPlus = (name: string) => document.querySelector<HTMLButtonElement>(`[aria-label="${name} +"]`)!.click()
  tapPlus('Take Profit')
  await nextTick()
  useVarietyStore().updateStock({ ...quote, close: '105' }, { isTick: true })
  await nextTick()
  tapPlus('Stop Loss')
  await nextTick()
  const fields = [...document.querySelectorAll<HTMLInputElement>('.sheet input')]
  // A tap on + in an empty field enters the current price: 104.00 before the tick and 105.00 after
  // it. The tick leaves the typed lots and the take profit as they were. The last field is the
  // comment.
  expect(fields.map(({ value }) => value)).toEqual(['0.5', '104.00', '105.00', ''])
})

test('a pending order can’t be sent without a price, even if the market price is unknown', async () => {
  // The change of symbol removes the prices from `beforeEach` and delivers only the terms.
  useVarietyStore().updateStock({ symbolId: '7', ...terms }, { isChange: true })
  await showScreen(createdOrder, { show: true, isReplaySheet: false })
  eventBus.emit('changeTraderType', OrderType.buyLimit)
  await nextTick()
  const price = document.querySelector<HTMLInputElement>('.sheet input')!
  const submit = document.querySelector<HTMLButtonElement>('.sheet .submit')!
  expect([price.value, submit.disabled]).toEqual(['', true])
  price.parentElement!.querySelector<HTMLButtonElement>('button:last-of-type')!.click()
  await nextTick()
  // Without a market price, + starts at zero. This text looks like a price but must not enable the
  // button.
  expect([price.value, submit.disabled]).toEqual(['0.00', true])
  price.value = '90'
  price.dispatchEvent(new Event('input'))
  await nextTick()
  expect(submit.disabled).toBe(false)
})

test('market orders are sent with the price of their side, and pending orders with the price from the form', async () => {
  useVarietyStore().updateStock(terms)
  // The service refuses each order, so that the form stays open.
  const post = vi.spyOn(client, 'post').mockRejectedValue(new ApiError('1', 'X1', 'Not today.'))
  onTestFinished(() => post.mockRestore())
  const placeOrder = async (selector: string) => {
    const button = document.querySelector<HTMLButtonElement>(selector)!
    // A button can be blocked by either attribute, for example while the previous order is still
    // being reported. A click before that would send nothing.
    await expect.poll(() => button.disabled || button.ariaDisabled === 'true').toBe(false)
    button.click()
    await expect.poll(() => post.mock.calls.length).toBe(1)
    const [[, body]] = post.mock.calls
    post.mockClear()
    // The body is encrypted, so it is decrypted before the comparison. The time is taken out,
    // because it is different for each order.
    const { ts, ...order } = readOrder(Object(body).param)
    expect(Date.now() - ts, 'ms since the order was sent').toBeLessThan(60_000)
    return order
  }
  // The orders use the smallest volume: 0.1 lots with a `contractSize` of 100 give a
  // `ticketAmount` of 10.
  const common = { symbolId: '7', accountId: '70', ticketAmount: 10 }

  await showScreen(quickTrade)
  // The bar sends the price as text and the side as `operation`, 0 for buy and 1 for sell. The
  // form below sends a number, and the side as `direction`, 1 or 2.
  expect(await placeOrder('.sell > button')).toMatchObject({ ...common, orderType: 1, operation: 1, price: '103.9' })
  expect(await placeOrder('.buy > button')).toMatchObject({ ...common, orderType: 0, operation: 0, price: '104.1' })

  await showScreen(createdOrder, { show: true, isReplaySheet: false })
  for (const [orderType, direction, price, takeProfit, stopLoss] of [
    [OrderType.buy, 1, 104.1, 110, 90],
    [OrderType.sell, 2, 103.9, 90, 110],
    [OrderType.buyLimit, 1, 100, 105, undefined],
    [OrderType.sellStop, 2, 101, undefined, 106],
  ] as const) {
    eventBus.emit('changeTraderType', orderType)
    await nextTick()
    const fields = [...document.querySelectorAll<HTMLInputElement>('.sheet input')]
    const texts = [takeProfit, stopLoss, `as ${orderType}`]
    // A pending order has five fields, with the price first; a market order has four. The last
    // three are the same in both: take profit, stop loss and comment. For market orders, the price
    // in the table is therefore only expected, not typed.
    if (fields.length > 4) fields[0].value = String(price)
    for (const [i, text] of texts.entries()) fields.slice(-3)[i].value = String(text ?? '')
    for (const field of fields) field.dispatchEvent(new Event('input'))
    const order = await placeOrder('.sheet .submit')
    expect(order).toMatchObject({ ...common, orderType, direction, price, count: 0.1, comment: `as ${orderType}` })
    // An empty field must arrive as undefined. A zero would be a level that the user never chose.
    expect([order.takeProfit, order.stopLoss]).toEqual([takeProfit, stopLoss])
  }
})

test('on a live account, BUY opens the identity check of the host until the page knows that this user is verified', async () => {
  useVarietyStore().updateStock(terms)
  const main = useMainStore()
  const post = vi.spyOn(client, 'post').mockRejectedValue(new ApiError('1', 'X1', 'Not today.'))
  onTestFinished(() => post.mockRestore())
  const [pending, verified] = [{ authStatus: 1 }, { authStatus: 2 }]
  // The response lists both states, and one verified entry must be enough.
  vi.spyOn(quotesApi, 'getUserAuth').mockResolvedValue([pending, verified])
  const authentication = vi.fn()
  Object.assign(window, { native: { authentication } })
  const tapBuy = async () => {
    // Set before each tap, because signing out in between removes the account's data.
    Object.assign(main, { acctId: '70', accountInfo: { type: 1 } })
    // Waits until the previous order has been reported.
    await expect.poll(areOrdersBlocked).toBe(false)
    sendQuickOrder(OrderType.buy)
    // Both counts are totals since the start of the test, so each expectation includes the earlier
    // taps.
    return { identityChecks: authentication.mock.calls.length, orders: post.mock.calls.length }
  }
  expect(await tapBuy()).toEqual({ identityChecks: 1, orders: 0 })
  main.uid = 7
  await main.getUserAuth()
  expect(await tapBuy()).toEqual({ identityChecks: 1, orders: 1 })
  // Otherwise, the order would stay in the storage, which other test files share.
  await expect.poll(readUnconfirmedOrders).toEqual([])
  // The next user signs in before a response about this one has arrived.
  const lateResponse = main.getUserAuth()
  main.clearLoginInfo()
  main.uid = 8
  await lateResponse
  expect(await tapBuy()).toEqual({ identityChecks: 2, orders: 1 })
})

/** Maps the labels on the screen to their values. */
const visibleValues = () =>
  Object.fromEntries(
    [...document.querySelectorAll('.sheet .row, dl > div')].map(({ children: [name, value] }) => [
      name.textContent,
      value?.textContent,
    ]),
  )
/**
 * A sell opened at 104, so its take profit is below that price and its stop loss above it.
 * `currentPrice` and `latestPrice` differ, so that the tests can tell which one is shown.
 */
const order = {
  ...{ orderId: 10_001, orderType: OrderType.sell, digits: 2, ticket: 0.3, realOpenPrice: 104 },
  ...{ takeProfit: 90, stopLoss: 110, swap: -1.5, commissions: -3, currentPrice: 104.1, latestPrice: 103.9 },
} as ReplayOrder
const levels = { 'Take Profit': '90', 'Stop Loss': '110' }

test('in a replay, BUY places an order only while the replay is in progress', () => {
  const replay = useReplayStore()
  replay.setReplayMode(ReplayMode.DRILL)
  onTestFinished(() => replay.setReplayMode(ReplayMode.NONE))
  // In a replay, the order goes to the store and not to the service for trading. The mock only
  // counts the calls.
  const createOrder = vi.spyOn(useOrderStore(), 'createdOrder').mockResolvedValue(order)
  const orderCountIn = (replayState: number) => {
    createOrder.mockClear()
    replay.replayState = replayState
    sendQuickOrder(OrderType.buy)
    return createOrder.mock.calls.length
  }
  expect([ReplayState.READY, ReplayState.PLAYING, ReplayState.FINISH].map(orderCountIn)).toEqual([0, 1, 0])
})

test('the confirmation of an order shows its take profit and stop loss', async () => {
  await showScreen(tradeSuccess, { show: true, isReplaySheet: false, order })
  expect(visibleValues()).toMatchObject(levels)
})

test('the times of a replay and its orders are in the time zone of the chart', async () => {
  const [openTime, closeTime] = [Date.UTC(2024, 6, 10, 12), Date.UTC(2024, 6, 11, 12)]
  // Ten hours ahead of UTC: 12:00 UTC must appear as 22:00 on the same day.
  useChartStore().curUtc = { label: '', value: 10 }
  onTestFinished(() => {
    // The store is shared, so later tests would otherwise format their times in this zone.
    useChartStore().curUtc = undefined
  })
  const entry = { ...order, openTime, closeTime }
  await showScreen(OrderRow, { entry, isPosition: false, isOpen: true })
  expect(document.querySelector('.second small')?.textContent).toBe('Jul 11, 2024 22:00:00')
  expect(visibleValues()).toMatchObject({ 'Execution Time': 'Jul 10, 2024 22:00:00' })
  await showScreen(tradeSuccess, { show: true, isReplaySheet: true, order: entry })
  expect(visibleValues()).toMatchObject({ 'Execution Time': 'Jul 10, 2024 22:00:00' })
  await showScreen(changePeriodHint, { show: true, range: { firstTime: openTime, lastTime: closeTime } })
  expect(document.querySelector('.words')?.textContent).toMatch(/Jul 10, 2024 22:00 and Jul 11, 2024 22:00/)
})

test('the order list of a replay shows the margin ratio, the total profit and the prices of each order', async () => {
  const replay = useReplayStore()
  replay.setReplayMode(ReplayMode.DRILL)
  onTestFinished(() => replay.setReplayMode(ReplayMode.NONE))
  // The margin ratio is the net worth divided by the used margin: 100,000 / 12,500 = 8, shown as
  // 800.00 %.
  replay.updateAccountInfo({ netWorth: 100_000, usedMargin: 12_500, position: -3 })
  useOrderStore().updateOrderItem({ type: 'hold', data: order })
  // The profits fit 0.3 lots of 100 units sold at 104: a close at 98.5 gains 5.5 × 30 = 165, and
  // the open order loses 0.1 × 30 = 3 at 104.1.
  useOrderStore().updateOrderItem({ type: 'history', data: { ...order, realClosePrice: 98.5, totalProfit: 165 } })
  await showScreen(orderList, { show: true })
  expect(visibleValues()).toMatchObject({ 'Margin ratio': '800.00 %' })
  const visibleLists = []
  for (const tab of document.querySelectorAll<HTMLElement>('.tabs > button')) {
    tab.click()
    await nextTick()
    const prices = [...document.querySelectorAll('.from-to > .num')].map(({ textContent }) => textContent)
    visibleLists.push([document.querySelector('.total')?.textContent, ...prices])
  }
  expect(visibleLists, 'open orders, then closed orders').toEqual([
    ['Orders: 1, P&L: -3.00 USD', '104.00', '104.10'],
    ['Orders: 1, P&L: 165.00 USD', '104.00', '98.50'],
  ])
  // The loop ended on the last tab, so this opens the details of the closed order.
  document.querySelector<HTMLElement>('.order-line')!.click()
  await nextTick()
  expect(visibleValues()).toMatchObject({ ...levels, 'Swap Fee': '-1.5', Commission: '-3' })
})

test('the button that closes a sell shows the price at which the user buys', async () => {
  const replay = useReplayStore()
  replay.setReplayMode(ReplayMode.DRILL)
  onTestFinished(() => replay.setReplayMode(ReplayMode.NONE))
  await showScreen(closeOrder, { show: true, order })
  // A sell is closed by buying, so the button must show 104.10 and not 103.90, the price for
  // selling.
  expect([...document.querySelectorAll('.sheet button')].at(-1)?.textContent).toContain('104.10')
})

test('the list of order types closes when the user switches to another account', async () => {
  const isListOpen = ref(true)
  // Plays the parent's part of `v-model:show`. The list asks to be closed with this event, and the
  // new value of the ref then renders it again.
  const updateIsOpen = { 'onUpdate:show': (show: boolean) => (isListOpen.value = show) }
  await showScreen(() => h(orderTypeSelect, { show: isListOpen.value, ...updateIsOpen, direction: 1, orderType: 0 }))
  for (const [acctId, staysOpen] of [
    // The host may also write the same account as a number.
    [70, true],
    ['71', false],
  ] as const) {
    useMainStore().acctId = acctId
    await nextTick()
    expect(isListOpen.value, `on ${acctId}`).toBe(staysOpen)
  }
})

test('the quick-trade bar keeps the typed lots when it moves, but not when it is hidden or when the symbol or the account changes', async () => {
  useVarietyStore().updateStock(terms)
  const { setting, toggleChartFull } = useChartStore()
  const lots = () => document.querySelector('input')!
  const typeLots = (text: string) => {
    lots().value = text
    lots().dispatchEvent(new Event('input'))
  }
  useChartStore().toggleChartFull(1, false)
  await showScreen(quickTrade)
  expect(lots().value).toBe('0.1')
  // Full screen may end while the field is empty.
  typeLots('')
  useChartStore().toggleChartFull(0, false)
  await nextTick()
  useChartStore().toggleChartFull(1, false)
  await showScreen(quickTrade)
  // An empty field isn't kept: after the return to full screen, the bar starts with the smallest
  // volume again.
  expect(lots().value).toBe('0.1')
  typeLots('0.5')
  for (const change of [
    () => toggleChartFull(2, false),
    () => Object.assign(setting, { quickTradePos: 1 }),
    // The host may also write the same account as a number.
    () => Object.assign(useMainStore(), { acctId: 70 }),
  ]) {
    change()
    await nextTick()
  }
  // Mounts a new bar. The typed lots must still be there, so they can't be kept in the component
  // alone.
  await showScreen(quickTrade)
  expect(lots().value).toBe('0.5')
  // Hides the bar and shows it again. Days may pass in between.
  for (const quickTradePos of [0, 1]) {
    Object.assign(setting, { quickTradePos })
    await nextTick()
  }
  await showScreen(quickTrade)
  expect(lots().value).toBe('0.1')
  const symbol = { ...quote, ...terms }
  for (const change of [
    () => useVarietyStore().updateStock({ ...symbol, symbolId: '8' }, { isChange: true }),
    // The new account may be a real one, after a demo account.
    () => Object.assign(useMainStore(), { acctId: '71' }),
    () => {
      // The replay uses the same symbol id as the live chart before it. The lots must be reset by
      // the switch to the replay, not only by a new id.
      useReplayStore().setReplayMode(ReplayMode.DRILL)
      useVarietyStore().setReplayStock({ ...symbol, symbolId: '8' })
    },
    () => useReplayStore().setReplayMode(ReplayMode.NONE),
  ]) {
    // Typed again before each change, because the previous one has already reset the field to 0.1.
    typeLots('0.5')
    await nextTick()
    change()
    await nextTick()
    expect(lots().value, String(change)).toBe('0.1')
  }
})

test('without a sell price, the quick-trade bar disables only its sell button, until shortly after the price is back', async () => {
  useVarietyStore().updateStock(terms)
  await showScreen(quickTrade)
  const [sell, buy] = document.querySelectorAll<HTMLButtonElement>('.side > button')
  const areDisabled = () => [sell, buy].map((button) => button.disabled || button.ariaDisabled === 'true')
  await expect.poll(areDisabled).toEqual([false, false])
  // First removes the price, then brings it back. Right after its return the sell button is still
  // blocked, so that a tap can't hit it at the moment it changes. Both rounds therefore expect the
  // same state.
  for (const askPrice of ['', quote.askPrice]) {
    useVarietyStore().updateStock({ ...quote, askPrice }, { isTick: true })
    await nextTick()
    expect(areDisabled()).toEqual([true, false])
  }
})

test('a large deposit is fully visible on a small phone with a large font', async () => {
  const { documentElement: root, body } = document
  // Sizes in `rem` grow with this font size, while the width below stays that of a small phone.
  root.style.fontSize = '130%'
  body.style.inlineSize = '320px'
  onTestFinished(() => {
    // These styles are on the page itself, which `afterEach` doesn't reset.
    for (const element of [root, body]) element.removeAttribute('style')
  })
  await showScreen(OrderRow, { entry: { orderId: '1', orderType: 21, orderStatus: 9, profit: 10_000_000 } })
  const amount = document.querySelector('.row > b')!
  expect(amount.textContent).toContain('10000000.00 USD')
  // Compares the right edge of the amount with the page's width of 320 px. The text alone would
  // also match if it were cut off.
  expect(amount.getBoundingClientRect().right).toBeLessThanOrEqual(320)
})
