/** Tests the simulated account through the order store and the replay store, which the screens and the replay use. */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { delete_all_order_list, type KLinePoint } from '../../webchart/engine'
import { chart_order_review_list } from '../../webchart/state/orderLists'
import { eventBus } from '../eventBus'
import { ApiError, noResponseError } from '../net/client'
import { retryRequestsNow } from '../net/persistentRequest'
import { tradeApi } from '../net/tradeApi'
import type { Stock } from '../records'
import type { ReviewResult } from '../replayRecords'
import { useMainStore } from '../stores/main'
import { useOrderStore } from '../stores/order'
import { defaultExamAccount, useReplayStore } from '../stores/replay'
import { useVarietyStore } from '../stores/variety'
import { OrderType } from '../tables/orders'
import { ReplayMode, ReplayState } from '../tables/replay'
import type { ReplayCurrentPrice } from './records'
import { reportFinishedTrainings, sendToReviewService } from './review'
import { replayHistorySummary } from './summary'
import { pricesOf } from './valuation'

const { buy, sell } = OrderType
/**
 * Units in one lot of a currency pair. Orders take their size in units, so the tests multiply lots
 * by this: 0.4 lots are a `ticketAmount` of 40,000.
 */
const lot = 100_000

/**
 * The contract terms that each test starts with. They pass all checks for a new order:
 * `tradeRight` 7 has the bits for buys (1) and sells (2) and isn't exactly 4, `orderRight` 127
 * contains 1, 16 and 32, and no exchange rate is 0. With four digits, the `stopsLevel` of 10
 * points is a distance of 0.001.
 */
const forex: Stock = {
  symbolId: '7',
  uniqueCode: 'EURUSD',
  digits: 4,
  calculation: 4,
  contractSize: lot,
  volumeStep: 0.01,
  minVolume: 0.01,
  maxVolume: 100,
  tradeRight: 7,
  orderRight: 127,
  stopsLevel: 10,
  profit2DepositRate: 1,
  margin2DepositRate: 1,
  commissions2DepositRate: 1,
}

/** Returns the prices of a bar with the given open, high, low and close. The spread is two points. */
const bar = (o: number, h = o, l = o, c = o): ReplayCurrentPrice =>
  pricesOf({ o, h, l, c } as KLinePoint, { ...defaultExamAccount, spreads: 2 }, forex)

/**
 * `review.ts` refers to the `tradeApi` object itself and looks up the method when it sends a
 * request. So these spies receive its requests, although that module was loaded before they were
 * installed.
 */
const reviewCalls = {
  opened: vi.spyOn(tradeApi, 'reviewAddorder'),
  closed: vi.spyOn(tradeApi, 'reviewCloseOrder'),
  changed: vi.spyOn(tradeApi, 'reviewUpdateOrder'),
  finished: vi.spyOn(tradeApi, 'getReviewResult'),
}

/**
 * Sets the prices of the next bar, and updates the orders. A bar ends 60 ms after the previous bar. By default, it
 * starts when the previous bar ends.
 */
function showBar(price: ReplayCurrentPrice, startTime = useReplayStore().currentPrice.endTime): void {
  const replay = useReplayStore()
  // The end times add up: the bar shown in `beforeEach` ends at 60, and the next one at 120. The
  // expected opening and closing times in the tests follow from this.
  replay.updateCurrentPrice({ ...price, startTime, endTime: replay.currentPrice.endTime + 60 })
  // Must follow the price update, because the margin level has to be calculated from the prices of
  // the new bar.
  replay.calcForcedCloseOrder()
}

// Gives each test new stores with a drill replay, a deposit of 100,000 and a first bar at 1.1. The
// queue of `review.ts` is module state and isn't reset here. As each replay has the review id 5,
// requests of different tests can share one queue.
beforeEach(() => {
  setActivePinia(createPinia())
  const [orders, replay] = [useOrderStore(), useReplayStore()]
  replay.setReplayMode(ReplayMode.DRILL)
  useVarietyStore().setReplayStock(forex)
  replay.resetReplayData(5)
  replay.replayState = ReplayState.PLAYING
  // The deposit has to be the first entry of the history, because `closedOrders` skips one entry.
  // Its id is 10000, and the first order of a test gets 10001.
  const deposit = { orderId: '10000', symbolId: '', orderType: OrderType.deposit, orderStatus: 9 } as const
  orders.updateOrderItem({ type: 'history', data: { ...deposit, profit: 100_000, totalProfit: 100_000 } })
  showBar(bar(1.1))
  // Removes the calls and responses of the previous test. By default each report fails, so a test
  // that needs a response sets its own implementation.
  for (const call of Object.values(reviewCalls))
    call.mockReset().mockRejectedValue(new Error('The review service is unreachable'))
})
// The order list of the chart is module state too. New stores don't empty it, so it is cleared
// separately.
afterEach(() => {
  useReplayStore().setReplayMode(ReplayMode.NONE)
  delete_all_order_list(true)
})

/**
 * Opens an order through the store, with its size in lots. The promise is returned, so a refusal
 * reaches the test as a rejection. Levels that are left out are missing from the request instead
 * of being null.
 */
const openOrder = (orderType: number = buy, lots = 1, levels: { takeProfit?: number; stopLoss?: number } = {}) => {
  const { askPrice = 0, bidPrice = 0 } = useVarietyStore().replayStock
  const price = orderType === buy ? bidPrice : askPrice
  return useOrderStore().createdOrder({ orderType, price, ticketAmount: lots * lot, digits: 4, ...levels })
}
const account = () => useReplayStore().replayUserSetting
const openOrders = () => useOrderStore().holdList
/** The closed orders, without the deposit. */
const closedOrders = () => useOrderStore().historyList.slice(1)

test('a new buy order shows the spread as a loss, and appears in the account, on the chart and in the review', async () => {
  const order = await openOrder(buy, 1, { takeProfit: 1.3, stopLoss: 1 })
  // The buy opens at 1.1002 and would close at 1.1. The difference of 0.0002 times 100,000 units
  // is a loss of 20, and the commission adds 0.01.
  expect(order).toMatchObject({ orderId: 10_001, realOpenPrice: 1.1002, ticket: 1, profit: -20, totalProfit: -20.01 })
  expect(order.res).toBe('Buy 1 7 at 1.1002 sl: 1.0000 tp: 1.3000 Succeeded (Order #10001)')
  // The default leverage is 400, so one lot needs 100,000 / 400 = 250. `position` includes the
  // commission. The net worth is 100,000 - 20.01 = 99,979.99, and without the used margin
  // 99,729.99 remain free.
  expect(account()).toMatchObject({ usedMargin: 250, position: -20.01, netWorth: 99_979.99, remainMargin: 99_729.99 })
  expect(reviewCalls.opened).toHaveBeenCalledWith(
    expect.objectContaining({
      ...{ orderId: 10_001, reviewId: 5, openPrice: 1.1002, openTime: 60 },
      ...{ ticketAmount: lot, takeProfit: 1.3, stopLoss: 1 },
    }),
  )
  // At 1.2 the profit is (1.2 - 1.1002) * 100,000 = 9980. The chart shows it without the
  // commission, and the account with it.
  showBar(bar(1.2))
  expect(chart_order_review_list.at(-1)).toMatchObject({ orderId: 10_001, profit: 9980 })
  expect(account()).toMatchObject({ position: 9979.99, netWorth: 109_979.99, remainMargin: 109_729.99 })
})

/**
 * The expected values were calculated by hand, with a balance of 100,000, a leverage of 100, and a
 * commission of 3.50 per lot.
 */
test.each<[string, Stock, number, { lots: number; from: [sell: number, buy: number]; to: [number, number] }, object]>([
  [
    'a currency pair with leverage',
    { calculation: 4, digits: 3, contractSize: lot, profit2DepositRate: 0.0065 },
    buy,
    { lots: 0.3, from: [150, 150.002], to: [150.505, 150.507] },
    { estimate: [300, 195, 100], order: [300, -1.05, 98.09, 97.04], balance: 100_097.04 },
  ],
  [
    'shares with leverage',
    { calculation: 1, digits: 2, contractSize: 100, volumeStep: 0.1, market: { initSell: 2, maintenanceSell: 0.5 } },
    sell,
    { lots: 1, from: [187.33, 187.35], to: [185.1, 185.12] },
    { estimate: [374.66, 18_733, 266.9], order: [93.665, -3.5, 221, 217.5], balance: 100_217.5 },
  ],
  [
    'shares without leverage',
    {
      ...{ calculation: 0, digits: 2, contractSize: 1, volumeStep: 1 },
      ...{ profit2DepositRate: 1.25, margin2DepositRate: 1.25, commissions2DepositRate: 0.002 },
    },
    buy,
    { lots: 50, from: [12.34, 12.36], to: [11.99, 12.01] },
    { estimate: [618, 772.5, 8090], order: [772.5, -0.35, -23.13, -23.48], balance: 99_976.52 },
  ],
  [
    'an index with a value per tick',
    {
      ...{ calculation: 2, digits: 1, contractSize: 10, volumeStep: 0.1, tickPrice: 0.5, tickSize: 0.25 },
      market: { initBuy: 0.1, maintenanceBuy: 0.05 },
    },
    buy,
    { lots: 2, from: [4500, 4500.2], to: [4510, 4510.2] },
    { estimate: [18_000.8, 180_008, 11.1], order: [9000.4, -7, 196, 189], balance: 100_189 },
  ],
  [
    'a future with a fixed margin and a profit per tick',
    {
      ...{ calculation: 3, digits: 2, contractSize: 1000, volumeStep: 1, tickPrice: 10, tickSize: 0.01 },
      ...{ initialMargin: 5000, market: { initSell: 1.1, maintenanceSell: 0 } },
    },
    sell,
    { lots: 3, from: [72.5, 72.52], to: [72.91, 72.93] },
    { estimate: [16_500, 15_000, 18], order: [15_000, -10.5, -1290, -1300.5], balance: 98_699.5 },
  ],
  [
    'units without leverage, with the minimum commission and the maximum volume',
    {
      ...{ calculation: 5, digits: 2, contractSize: 100, maxVolume: 1000, commissions2DepositRate: 0.001 },
      ...{ profit2DepositRate: 1.34, market: { initBuy: 0.5, maintenanceBuy: 0.25 } },
    },
    buy,
    { lots: 1, from: [10, 10.02], to: [10.06, 10.08] },
    { estimate: [50, 134, 1000], order: [25, -0.01, 5.36, 5.35], balance: 100_005.35 },
  ],
])('margin, profit and balance are correct for %s', async (_, terms, orderType, { lots, from, to }, expected) => {
  const orders = useOrderStore()
  // With `false`, the terms are merged into the previous ones, so the trading rights of `forex`,
  // and the rates that a case leaves out, still apply. The higher maximum volume keeps the limit
  // of 100 lots from cutting off estimates such as 8090. A case with its own `maxVolume` overrides
  // it.
  useVarietyStore().setReplayStock({ maxVolume: 10_000, ...terms }, false)
  useReplayStore().updateAccountInfo({ leverage: 100, commissions: 3.5 })
  // `bar` calculates the spread with the four digits of `forex`, which doesn't fit the other
  // symbols. So the buy price is taken from the case: for the shares at 187.33 it is 187.35
  // instead of 187.3302.
  const showPrices = ([sellPrice, buyPrice]: [number, number]) => showBar({ ...bar(sellPrice), buy: buyPrice })
  showPrices(from)
  const ticketAmount = lots * (terms.contractSize ?? 0)
  // The estimate has to come before the order, while the whole 100,000 are free. It uses the
  // initial margin rate, and the open order the maintenance rate. For the leveraged shares, 18,733
  // / 100 is multiplied by 2 for the estimate (374.66) but by 0.5 for the order (93.665).
  const { margin, orderValue, maxTicket } = await orders.calcMarginByStock({ orderType, ticketAmount })
  await orders.createdOrder({ orderType, price: from[orderType === buy ? 1 : 0], ticketAmount })
  expect(account().usedMargin).toBe(openOrders()[0].margin)
  showPrices(to)
  // A buy closes at the sell price, and a sell at the buy price.
  expect(openOrders()[0].currentPrice).toBe(to[orderType === buy ? 0 : 1])
  // Closes the whole order, so the returned record has the final amounts. For the currency pair,
  // the profit is (150.505 - 150.002) * 30,000 * 0.0065 = 98.085, rounded to 98.09. The commission
  // is 0.3 * 3.50 = 1.05, which leaves 97.04.
  const order = await orders.closeOrder({ orderId: 10_001, ticketAmount })
  const { balance, ...otherValues } = account()
  expect({
    estimate: [margin, orderValue, maxTicket],
    order: [order.margin, order.commissions, order.profit, order.totalProfit],
    balance,
  }).toEqual(expected)
  // Without open orders no margin is used, so net worth and free margin must equal the balance
  // again.
  expect(otherValues).toMatchObject({ netWorth: balance, remainMargin: balance, usedMargin: 0, position: 0 })
})

// One lot needs 250. Buys of 1.6 lots need 400 and sells of 1.2 lots need 300, so 400 are used.
// With 0.8 more lots the buys need 600, while the sells still need 300.
test('if a symbol has buys and sells, only the larger side uses margin', async () => {
  await openOrder(buy, 1.6)
  await openOrder(sell, 1.2)
  expect(account().usedMargin).toBe(400)
  await openOrder(buy, 0.8)
  expect(account().usedMargin).toBe(600)
})

// The last two columns are the expected closing price and comment, or undefined if the order stays
// open. A bar that opens beyond a level closes the order at its opening price, not at the level.
// If a bar reaches both levels, the upper one counts. Sells are compared with the buy prices: a
// high of 1.1198 plus 0.0002 reaches 1.12, but a low of 1.0899 becomes 1.0901 and misses 1.09.
test.each([
  ['opens beyond the take profit', buy, { takeProfit: 1.12 }, bar(1.13, 1.14, 1.13), 1.13, 'TP'],
  ['reaches the take profit', buy, { takeProfit: 1.12 }, bar(1.1, 1.12), 1.12, 'TP'],
  ['reaches the stop loss', buy, { stopLoss: 1.09 }, bar(1.1, 1.1, 1.09), 1.09, 'SL'],
  ['opens beyond the stop loss', buy, { stopLoss: 1.09 }, bar(1.08), 1.08, 'SL'],
  ['reaches both levels of a buy', buy, { takeProfit: 1.12, stopLoss: 1.09 }, bar(1.1, 1.14, 1.08), 1.12, 'TP'],
  ['reaches both levels of a sell', sell, { takeProfit: 1.09, stopLoss: 1.12 }, bar(1.1, 1.14, 1.08), 1.12, 'SL'],
  ['reaches the stop loss of a sell with the spread', sell, { stopLoss: 1.12 }, bar(1.1, 1.1198), 1.12, 'SL'],
  ['reaches the take profit of a sell with the spread', sell, { takeProfit: 1.09 }, bar(1.1, 1.1, 1.0898), 1.09, 'TP'],
  ['misses the take profit of a sell', sell, { takeProfit: 1.09 }, bar(1.1, 1.1, 1.0899), undefined, undefined],
  ['misses the take profit of a buy', buy, { takeProfit: 1.12 }, bar(1.1, 1.1199, 1.1, 1.1199), undefined, undefined],
])(
  'a bar that %s closes only orders whose take profit or stop loss it reaches',
  async (_, orderType, levels, price, realClosePrice, comment) => {
    await openOrder(orderType, 1, levels)
    // This order has no levels, so it must stay open whatever the bar does.
    await openOrder(orderType, 1)
    showBar(price)
    expect(openOrders()).toHaveLength(comment ? 1 : 2)
    expect(closedOrders().map((order) => [order.realClosePrice, order.comment, order.closeTime])).toEqual(
      comment ? [[realClosePrice, comment, 120]] : [],
    )
    // The report waits in the queue of the training behind earlier requests, so it may be sent
    // only after the order has closed.
    await expect.poll(() => reviewCalls.closed.mock.calls.length).toBe(comment ? 1 : 0)
  },
)

// The second argument of `showBar` lets a bar start before the orders were opened at 60. Its high
// and low may then be older than the orders, so the low of 1.06 must not trigger the stop loss at
// 1.09.
test('an order that was opened or changed during a bar is only checked against the bar’s closing price', async () => {
  await openOrder(buy, 1, { stopLoss: 1.05 })
  await openOrder(buy, 1, { stopLoss: 1.09 })
  await openOrder(sell, 1)
  showBar(bar(1.1, 1.14, 1.06, 1.1), 0)
  expect([closedOrders().length, openOrders()[0].profit]).toEqual([0, -20])
  const closePrices = () => closedOrders().map(({ realClosePrice }) => realClosePrice)
  await useOrderStore().editOrder({ orderId: 10_001, stopLoss: 1.08 })
  // This bar begins when the orders open, at 60 ms, so its low may be older than the new stop loss.
  showBar(bar(1.1, 1.14, 1.07, 1.1), 60)
  // The unchanged order has been open since 60, when this bar starts, so the low of 1.07 closes it
  // at 1.09. The order with the new stop loss at 1.08 was changed later and is compared only with
  // the close of 1.1.
  expect(closePrices()).toEqual([1.09])
  // Now the closing price itself is below 1.08, so the changed order closes too, at its stop loss
  // and not at 1.07.
  showBar(bar(1.1, 1.14, 1.07, 1.07), 60)
  expect(closePrices()).toEqual([1.09, 1.08])
})

test('the profit is correct without tick values in the contract terms, and with an unknown `calculation`', async () => {
  // Each round opens 0.001 * 100,000 = 100 units, which is one lot of these symbols, and gains
  // (1.2 - 1.1002) * 100 = 9.98. Three rounds, each with a commission of 0.01, add 29.91 to the
  // balance.
  for (const terms of [{ calculation: 2 }, { calculation: 3, initialMargin: 500 }, { calculation: 9 }]) {
    useVarietyStore().setReplayStock({ contractSize: 100, ...terms }, false)
    showBar(bar(1.1))
    const { orderId } = await openOrder(buy, 0.001)
    showBar(bar(1.2))
    expect(openOrders().at(-1)?.profit).toBe(9.98)
    await useOrderStore().closeOrder({ orderId, ticketAmount: 100 })
  }
  expect(account()).toMatchObject({ balance: 100_029.91, usedMargin: 0 })
})

test('the largest orders are closed by force until the margin level is high enough', async () => {
  // The 370 lots use a margin of 92,500. At 1.0982 each lot loses 200, so 74,000 and three
  // commissions of 0.01 leave a net worth of 25,999.97, or 28.11% of the margin.
  for (const lots of [100, 150, 120]) await openOrder(buy, lots)
  showBar(bar(1.1, 1.1, 1.0982, 1.0982))
  // The first close doesn't change the net worth, because the loss moves to the balance.
  expect(closedOrders().map(({ ticket, comment }) => [ticket, comment])).toEqual([
    [150, 'so: 28.11% / 25999.97 / 92500.00'],
    [120, 'so: 47.27% / 25999.97 / 55000.00'],
  ])
  // The remaining 100 lots use 25,000, which is less than the net worth. The margin level is then
  // about 104%, and the forced closing stops.
  expect(openOrders()).toHaveLength(1)
})

test('a partial close turns the remainder into a new order with the old opening price', async () => {
  await openOrder(buy, 1, { takeProfit: 1.2, stopLoss: 1 })
  showBar(bar(1.11))
  // The given price of 5 has no effect: the order closes at the current sell price of 1.11.
  const result = await useOrderStore().closeOrder({ orderId: 10_001, ticketAmount: 0.4 * lot, price: 5 })
  expect(result.res).toBe('Close #10001 Buy 0.4 / 1 7 at price 1.1100')
  // The closed part earns 0.0098 * 40,000 = 392 and bears the whole commission. That is why the
  // remainder has a commission of 0.
  expect(closedOrders()).toMatchObject([
    { orderId: 10_001, ticket: 0.4, profit: 392, totalProfit: 391.99, comment: 'to 10002' },
  ])
  const remainder = {
    orderId: 10_002,
    ticket: 0.6,
    commissions: 0,
    takeProfit: 1.2,
    stopLoss: 1,
    comment: 'from 10001',
    source: 'SYSTEM',
    // The end of the first bar, on which the original order opened.
    openTime: 60,
    since: 60,
  }
  expect(openOrders()).toMatchObject([{ ...remainder, profit: 588, realOpenPrice: 1.1002 }])
  // The balance contains only the closed part. The open profit of 588 is added in the net worth,
  // and 0.6 lots need a margin of 150.
  expect(account()).toMatchObject({ balance: 100_391.99, netWorth: 100_979.99, usedMargin: 150 })
  // One request reports both the closed part and the remainder, so the service can't receive one
  // without the other.
  expect(reviewCalls.closed).toHaveBeenCalledTimes(1)
  expect(reviewCalls.closed).toHaveBeenCalledWith({
    reviewId: 5,
    updateList: [
      expect.objectContaining({ orderId: 10_001, closePrice: 1.11, orderStatus: 9, profit: 392, totalProfit: 391.99 }),
    ],
    addList: [
      // The review service lists the remainder as a separate order.
      expect.objectContaining({ orderId: 10_002, closeEndTime: 0, orderStatus: 5, uniqueCode: 'EURUSD', digits: 4 }),
    ],
  })
  // The only opening report is the one for the original order. The remainder must not be reported
  // a second time through this method.
  expect(reviewCalls.opened).toHaveBeenCalledTimes(1)

  // The remainder has 0.6 lots, so closing a whole lot is refused, just like zero or a negative
  // size.
  for (const ticketAmount of [lot, 0, -lot])
    await expect(useOrderStore().closeOrder({ orderId: 10_002, ticketAmount })).rejects.toThrow('Invalid volume')
  await useOrderStore().closeOrder({ orderId: 10_002, ticketAmount: 0.6 * lot })
  expect(account()).toMatchObject({ balance: 100_979.99, netWorth: 100_979.99, usedMargin: 0 })
  // The total profit doesn't include the deposit.
  expect(replayHistorySummary(useOrderStore().historyList).profitCount).toBe(979.99)
  await expect(useOrderStore().closeOrder({ orderId: 10_002, ticketAmount: lot })).rejects.toThrow('Invalid order ID')
})

test('all orders, or only those with a profit, can be closed together', async () => {
  const closeAll = (closeType?: number) => useOrderStore().closeOrDelectAll({ type: 'closeAll', closeType })
  await openOrder(buy)
  await openOrder(sell)
  showBar(bar(1.11))
  // The buy gains 980 at 1.11. The sell would close at 1.1102 and lose 1020, so the close type 1
  // leaves it open. The elements of the array are evaluated in order, so the open orders are read
  // after the close.
  expect([await closeAll(1), openOrders()[0].orderType]).toEqual([{ succCount: 1 }, sell])
  expect([await closeAll(), openOrders().length]).toEqual([{ succCount: 1 }, 0])
  reviewCalls.closed.mockClear()
  expect(await closeAll()).toEqual({ succCount: 0 })
  expect(reviewCalls.closed).not.toHaveBeenCalled()
})

test('the requests that report a replay to the review service are sent in order, repeated until the service responds, and never sent for another user', async () => {
  const sentRequests: string[] = []
  // The outcome of each attempt, by kind of request. `undefined` and an empty list mean success. A
  // missing response and the statuses 503 and 401 lead to a repetition. The error 400 is a
  // refusal, so the change is sent once and the close follows.
  const errors: Record<string, (Error | undefined)[]> = {
    open: [noResponseError(), new ApiError('1', '500', '', 503), undefined],
    change: [new ApiError('1', '400', 'There is no such order.')],
    close: [new ApiError('1', '401', '', 401), undefined],
    result: [],
  }
  const respond = (request: string) => async () => {
    // The attempt is recorded before it may fail, so the list also contains failed attempts.
    sentRequests.push(request)
    const error = errors[request].shift()
    if (error) throw error
  }
  reviewCalls.opened.mockImplementation(respond('open'))
  reviewCalls.changed.mockImplementation(respond('change'))
  reviewCalls.closed.mockImplementation(respond('close'))
  reviewCalls.finished.mockImplementation(async () => {
    await respond('result')()
    return { profitLoss: 3 } as ReviewResult
  })
  const endReport = { reviewId: 5, reviewEndTime: 0, duration: 0 }
  const signIn = (uid: string) => {
    // The keys of stored trainings begin with the user id, so the id has to be set before the
    // stored requests are looked up.
    useMainStore().uid = uid
    reportFinishedTrainings()
  }
  signIn('7')
  const { orderId } = await openOrder()
  await useOrderStore().editOrder({ orderId, takeProfit: 1.2 })
  await useOrderStore().closeOrder({ orderId, ticketAmount: lot })
  const result = sendToReviewService('getReviewResult', endReport)
  const expectedRequests = ['open', 'open', 'open', 'change', 'close', 'close', 'result']
  // Each count is the number of attempts until the queue waits for a retry or is finished. The
  // first two openings fail. The next retry sends the opening, the change and the first close. The
  // last one sends the close again and then the request for the result.
  for (const count of [1, 2, 5, 7]) {
    await expect.poll(() => sentRequests).toEqual(expectedRequests.slice(0, count))
    retryRequestsNow()
  }
  expect(await result).toEqual({ response: { profitLoss: 3 } })

  errors.open = [noResponseError()]
  await openOrder()
  await expect.poll(() => sentRequests.length).toBe(8)
  // The opening is still waiting for its retry, so this request isn't sent yet. But it ends the
  // training, so both requests are now in the storage and survive the sign-out.
  const lateResult = sendToReviewService('getReviewResult', endReport)
  eventBus.emit('logout')
  signIn('8')
  retryRequestsNow()
  // The sign-out ends the waiting requests, so the promise resolves with undefined. User 8 has no
  // stored training, and the number of attempts stays at 8.
  expect([await lateResult, sentRequests.length]).toEqual([undefined, 8])
  // The second sign-in finds the training already pending and skips it. Otherwise the opening and
  // the result would be requested twice.
  for (const _ of ['first', 'second']) signIn('7')
  await expect.poll(() => sentRequests.slice(8)).toEqual(['open', 'result'])
  await expect.poll(() => localStorage.getItem('untoldTrainings')).toBe(null)
})

/** Opens an order of one lot, which needs a margin of 250. */
function openOrderWithFreeMargin(remainMargin: number) {
  // Sets only the free margin, without adapting the net worth, immediately before the order is
  // checked against it.
  useReplayStore().updateAccountInfo({ remainMargin })
  return openOrder()
}

// The orders are functions, so they are placed only after the terms of the case are set. The
// rights are bits: `orderRight` 17 is 1 + 16 and lacks take profit (32), and 33 is 1 + 32 and
// lacks stop loss (16). The levels miss the minimum distance by one point: a buy closes at 1.1 and
// needs a take profit of at least 1.101, and a sell closes at 1.1002 and needs one of at most
// 1.0992.
test.each<[string, Stock, () => Promise<unknown>]>([
  ['Invalid volume', {}, () => openOrder(buy, 0)],
  ['Invalid volume', {}, () => openOrder(buy, -1)],
  ['margin call', {}, () => openOrderWithFreeMargin(249.99)],
  ['exchange rate', { margin2DepositRate: 0 }, () => openOrder()],
  ['Not allowed to trade 7', { tradeRight: 0 }, () => openOrder()],
  ['Not allowed to trade 7', { orderRight: 0 }, () => openOrder()],
  ['Close Only', { tradeRight: 4 }, () => openOrder()],
  ['Sell orders are not allowed', { tradeRight: 5 }, () => openOrder(sell)],
  ['Buy orders are not allowed', { tradeRight: 2 }, () => openOrder(buy)],
  ['Buy/Sell orders are not allowed', { orderRight: 2 }, () => openOrder()],
  ['Unable to set/change TP', { orderRight: 17 }, () => openOrder(buy, 1, { takeProfit: 1.2 })],
  ['Unable to set/change SL', { orderRight: 33 }, () => openOrder(buy, 1, { stopLoss: 1 })],
  ['Invalid TP price', {}, () => openOrder(buy, 1, { takeProfit: 1.1009 })],
  ['Invalid SL price', {}, () => openOrder(buy, 1, { stopLoss: 1.0991 })],
  ['Invalid TP price', {}, () => openOrder(sell, 1, { takeProfit: 1.0993 })],
  ['Invalid SL price', {}, () => openOrder(sell, 1, { stopLoss: 1.1011 })],
])('an invalid order is refused with the message "%s" (contract terms: %j)', async (message, terms, placeOrder) => {
  useVarietyStore().setReplayStock(terms, false)
  await expect(placeOrder()).rejects.toThrow(message)
  // A refusal must come before any change: no order is added, and nothing is reported.
  expect([openOrders().length, reviewCalls.opened.mock.calls.length]).toEqual([0, 0])
})

test('an order may need the whole free margin', async () => {
  expect(await openOrderWithFreeMargin(250)).toMatchObject({ orderId: 10_001 })
})

test('take profit and stop loss may be at the minimum distance', async () => {
  // Only a value of exactly 4 means that orders can just be closed. With 5, the bit for buys is
  // also set, so a buy is still allowed.
  useVarietyStore().setReplayStock({ tradeRight: 5 }, false)
  await openOrder(buy, 0.01, { takeProfit: 1.101, stopLoss: 1.099 })
  expect(openOrders()).toMatchObject([{ takeProfit: 1.101, stopLoss: 1.099 }])
})

test('at most 100 orders may be open', async () => {
  for (let count = 0; count < 100; count++) await openOrder(buy, 0.01)
  // The size of 0 is invalid too. The error shows that the number of orders is checked before the
  // size.
  await expect(openOrder(buy, 0)).rejects.toMatchObject({
    subCode: '10029',
    message: 'Max 100 open positions are allowed simultaneously',
  })
})

test('editing an order changes its existing record, and removes the stop loss if the request has none', async () => {
  await openOrder(buy, 1, { stopLoss: 1 })
  // Keeps a reference to the record from before the edit. The later checks would fail if the store
  // replaced the record with a new one.
  const [order] = openOrders()
  const edit = (levels: object) => useOrderStore().editOrder({ orderId: '10001', ...levels })
  // These terms refuse new orders, but an edit skips the check of the order's side.
  useVarietyStore().setReplayStock({ tradeRight: 4 }, false)
  expect((await edit({ takeProfit: 1.2, comment: 'far' })).res).toBe('Modify #10001 Succeeded')
  expect(order).toMatchObject({ takeProfit: 1.2, stopLoss: null, comment: 'far' })
  // The pending requests of earlier tests are sent first.
  const expectedRequest = expect.objectContaining({ orderId: 10_001, reviewId: 5, stopLoss: null })
  await vi.waitFor(() => expect(reviewCalls.changed).toHaveBeenCalledWith(expectedRequest))
  // A take profit of 1.05 is below the current price of a buy. The refused edit must leave the
  // previous value in place.
  await expect(edit({ takeProfit: 1.05 })).rejects.toThrow('Invalid TP price')
  expect(order.takeProfit).toBe(1.2)
})

test('the estimate for a new order contains the largest volume that the free margin allows, rounded down to a volume step', async () => {
  const estimate = () => useOrderStore().calcMarginByStock({ orderType: buy, ticketAmount: lot })
  useReplayStore().updateAccountInfo({ remainMargin: 18 })
  // 18 / 250 allows 0.072 lots, which is rounded down to 0.07. The margin for the requested lot is
  // still returned, although it exceeds the free margin.
  expect(await estimate()).toMatchObject({ margin: 250, orderValue: lot, maxTicket: 0.07, maxTicketAmount: 7000 })
  // The smallest order, 0.01 lots, needs 2.50.
  for (const [remainMargin, maxTicket] of [
    [2.49, 0],
    [2.5, 0.01],
    [1e6, 100],
  ]) {
    // A free margin of 1,000,000 would be enough for 4000 lots, so there the maximum volume of 100
    // is the limit.
    useReplayStore().updateAccountInfo({ remainMargin })
    expect((await estimate()).maxTicket).toBe(maxTicket)
  }
})

test('new contract terms without exchange rates keep the previous rates', async () => {
  const symbolStore = useVarietyStore()
  const loadTerms = vi.spyOn(tradeApi, 'getTradeSymbolInReplay').mockImplementation(async () => ({ spreadVal: 12 }))
  // The response contains only a spread. If the rates were lost with it, `checkDepositRates` would
  // refuse each new order.
  await symbolStore.getSymbolData({ time: 900 })
  expect(loadTerms.mock.calls[0][0]).toMatchObject({ symbolId: '7', reviewMode: 1, time: 900 })
  expect(symbolStore.replayStock).toMatchObject({ margin2DepositRate: 1, spreads: 12, time: 900 })
  expect(account().spreads).toBe(12)
})

test('new contract terms get the spread that the user has chosen', async () => {
  const [replay, variety] = [useReplayStore(), useVarietyStore()]
  vi.spyOn(tradeApi, 'getTradeSymbolInReplay').mockImplementation(async () => ({ spreadVal: 12 }))
  await variety.getSymbolData({ time: 900 })
  // The chosen spread of 5 must replace the 12 from the response, in both fields of the terms. The
  // second request has no time, so the 900 of the first one is kept.
  replay.updateAccountInfo({ spreadsId: 4, spreads: 5 })
  await variety.getSymbolData()
  expect(variety.replayStock).toMatchObject({ spreads: 5, spreadVal: 5, time: 900 })
})

test('contract terms that arrive after a change of the symbol or after the end of a replay are ignored', async () => {
  const [replay, variety] = [useReplayStore(), useVarietyStore()]
  vi.spyOn(tradeApi, 'getTradeSymbolInReplay').mockImplementation(async () => ({ spreadVal: 12 }))
  const termsOfPreviousSymbol = variety.getSymbolData()
  // The symbol changes while the request is pending. Without `false`, the new terms replace all
  // previous ones, so a late merge would show up as an additional field.
  variety.setReplayStock({ symbolId: '8' })
  await termsOfPreviousSymbol
  expect(variety.replayStock).toEqual({ symbolId: '8' })

  const lateResponse = variety.getSymbolData()
  // Ending the replay empties the terms, and the late response must not fill them again.
  replay.setReplayMode(ReplayMode.NONE)
  await lateResponse
  expect(variety.replayStock).toEqual({})
})

test('each replay mode has its own account settings', () => {
  const replay = useReplayStore()
  replay.drillUserSetting.leverage = 50
  replay.setReplayMode(ReplayMode.DRILL)
  expect(account().leverage).toBe(50)
  // The leverage of 50 belongs to the drill settings and must not be carried over into the exam.
  replay.setReplayMode(ReplayMode.EXAM)
  expect(account()).toMatchObject(defaultExamAccount)
})

test('the end of a replay resets the simulated account to its default settings', () => {
  const replay = useReplayStore()
  replay.drillUserSetting.leverage = 50
  replay.setReplayMode(ReplayMode.NONE)
  expect([replay.drillUserSetting.leverage, account().leverage, replay.replayState]).toEqual([400, 400, 0])
})
