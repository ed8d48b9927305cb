/** The simulated account as the screens and the replay reach it: through the two stores. */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { delete_all_order_list, type KLinePoint } from '../../webchart/engine'
import { chart_order_review_list } from '../../webchart/state/orderLists'
import { eventBus } from '../eventBus'
import { ApiError, noAnswer } from '../net/client'
import { tryNow } from '../net/persistentRequest'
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
import { tell, tellTheRest } from './review'
import { replayHistorySummary } from './summary'
import { pricesOf } from './valuation'

const { buy, sell } = OrderType
const lot = 100_000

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

/** A bar by its open, high, low and close. A buyer pays two points more. */
const bar = (o: number, h = o, l = o, c = o): ReplayCurrentPrice =>
  pricesOf({ o, h, l, c } as KLinePoint, { ...defaultExamAccount, spreads: 2 }, forex)

const posts = {
  opened: vi.spyOn(tradeApi, 'reviewAddorder'),
  closed: vi.spyOn(tradeApi, 'reviewCloseOrder'),
  changed: vi.spyOn(tradeApi, 'reviewUpdateOrder'),
  finished: vi.spyOn(tradeApi, 'getReviewResult'),
}

/** Bars take 60 ms, and each begins where the one before ended, if nothing else is said. */
function show(price: ReplayCurrentPrice, startTime = useReplayStore().currentPrice.endTime): void {
  const replay = useReplayStore()
  replay.updateCurrentPrice({ ...price, startTime, endTime: replay.currentPrice.endTime + 60 })
  replay.calcForcedCloseOrder()
}

beforeEach(() => {
  setActivePinia(createPinia())
  const [orders, replay] = [useOrderStore(), useReplayStore()]
  replay.setReplayMode(ReplayMode.DRILL)
  useVarietyStore().setReplayStock(forex)
  replay.resetReplayData(5)
  replay.replayState = ReplayState.PLAYING
  const deposit = { orderId: '10000', symbolId: '', orderType: OrderType.deposit, orderStatus: 9 } as const
  orders.updateOrderItem({ type: 'history', data: { ...deposit, profit: 100_000, totalProfit: 100_000 } })
  show(bar(1.1))
  for (const post of Object.values(posts)) post.mockReset().mockRejectedValue(new Error('The review is out of reach'))
})
afterEach(() => {
  useReplayStore().setReplayMode(ReplayMode.NONE)
  delete_all_order_list(true)
})

const open = (orderType: number = buy, lots = 1, levels: { takeProfit?: number; stopLoss?: number } = {}) => {
  const { askPrice = 0, bidPrice = 0 } = useVarietyStore().replayStock
  const price = orderType === buy ? bidPrice : askPrice
  return useOrderStore().createdOrder({ orderType, price, ticketAmount: lots * lot, digits: 4, ...levels })
}
const account = () => useReplayStore().replayUserSetting
const held = () => useOrderStore().holdList
/** The closed orders, without the deposit. */
const closed = () => useOrderStore().historyList.slice(1)

test('a buy begins with the loss of the spread, and the account, the chart and the review have it', async () => {
  const order = await open(buy, 1, { takeProfit: 1.3, stopLoss: 1 })
  expect(order).toMatchObject({ orderId: 10_001, realOpenPrice: 1.1002, ticket: 1, profit: -20, totalProfit: -20.01 })
  expect(order.res).toBe('Buy 1 7 at 1.1002 sl: 1.0000 tp: 1.3000 Succeeded (Order #10001)')
  expect(account()).toMatchObject({ usedMargin: 250, position: -20.01, netWorth: 99_979.99, remainMargin: 99_729.99 })
  expect(posts.opened).toHaveBeenCalledWith(
    expect.objectContaining({ orderId: 10_001, reviewId: 5, openPrice: 1.1002, openTime: 60, ticketAmount: lot }),
  )
  show(bar(1.2))
  expect(chart_order_review_list.at(-1)).toMatchObject({ orderId: 10_001, profit: 9980 })
})

/** Worked out by hand: 100,000 of own money, a leverage of 100, and a commission of 3.50 for each lot. */
test.each<[string, Stock, number, { lots: number; from: [sell: number, buy: number]; to: [number, number] }, object]>([
  [
    'a currency pair takes margin by its units',
    { calculation: 4, digits: 3, contractSize: lot, profit2DepositRate: 0.0065 },
    buy,
    { lots: 0.3, from: [150, 150.002], to: [150.505, 150.507] },
    { estimate: [300, 195, 100], order: [300, -1.05, 98.09, 97.04], balance: 100_097.04 },
  ],
  [
    'shares on credit take a part of their value',
    { calculation: 1, digits: 2, contractSize: 100, volumeStep: 0.1, market: { initSell: 2, maintenanceSell: 0.5 } },
    sell,
    { lots: 1, from: [187.33, 187.35], to: [185.1, 185.12] },
    { estimate: [374.66, 18_733, 266.9], order: [93.665, -3.5, 221, 217.5], balance: 100_217.5 },
  ],
  [
    'shares that are paid in full take their value',
    {
      ...{ calculation: 0, digits: 2, contractSize: 1, volumeStep: 1 },
      ...{ profit2DepositRate: 1.25, margin2DepositRate: 1.25, commissions2DepositRate: 0.002 },
    },
    buy,
    { lots: 50, from: [12.34, 12.36], to: [11.99, 12.01] },
    { estimate: [618, 772.5, 8090], order: [772.5, -0.35, -23.13, -23.48], balance: 99_976.52 },
  ],
  [
    'an index takes the value of its ticks',
    {
      ...{ calculation: 2, digits: 1, contractSize: 10, volumeStep: 0.1, tickPrice: 0.5, tickSize: 0.25 },
      market: { initBuy: 0.1, maintenanceBuy: 0.05 },
    },
    buy,
    { lots: 2, from: [4500, 4500.2], to: [4510, 4510.2] },
    { estimate: [18_000.8, 180_008, 11.1], order: [9000.4, -7, 196, 189], balance: 100_189 },
  ],
  [
    'a future takes a fixed margin, and counts ticks',
    {
      ...{ calculation: 3, digits: 2, contractSize: 1000, volumeStep: 1, tickPrice: 10, tickSize: 0.01 },
      ...{ initialMargin: 5000, market: { initSell: 1.1, maintenanceSell: 0 } },
    },
    sell,
    { lots: 3, from: [72.5, 72.52], to: [72.91, 72.93] },
    { estimate: [16_500, 15_000, 18], order: [15_000, -10.5, -1290, -1300.5], balance: 98_699.5 },
  ],
  [
    'units without leverage, with the least commission and the largest volume',
    {
      ...{ calculation: 5, digits: 2, contractSize: 100, maxVolume: 1000, commissions2DepositRate: 0.001 },
      ...{ profit2DepositRate: 1.34, market: { initBuy: 0.5, maintenanceBuy: 0.25 } },
    },
    buy,
    { lots: 1, from: [10, 10.02], to: [10.06, 10.08] },
    { estimate: [50, 134, 1000], order: [25, -0.01, 5.36, 5.35], balance: 100_005.35 },
  ],
])('%s', async (_, rules, orderType, { lots, from, to }, expected) => {
  const orders = useOrderStore()
  useVarietyStore().setReplayStock({ maxVolume: 10_000, ...rules }, false)
  useReplayStore().updateAccountInfo({ leverage: 100, commissions: 3.5 })
  const quote = ([sellPrice, buyPrice]: [number, number]) => show({ ...bar(sellPrice), buy: buyPrice })
  quote(from)
  const ticketAmount = lots * (rules.contractSize ?? 0)
  const { margin, orderValue, maxTicket } = await orders.calcMarginByStock({ orderType, ticketAmount })
  await orders.createdOrder({ orderType, price: from[orderType === buy ? 1 : 0], ticketAmount })
  expect(account().usedMargin).toBe(held()[0].margin)
  quote(to)
  const order = await orders.closeOrder({ orderId: 10_001, ticketAmount })
  const { balance, ...rest } = account()
  expect({
    estimate: [margin, orderValue, maxTicket],
    order: [order.margin, order.commissions, order.profit, order.totalProfit],
    balance,
  }).toEqual(expected)
  expect(rest).toMatchObject({ netWorth: balance, remainMargin: balance, usedMargin: 0, position: 0 })
})

test('only the larger side of a symbol takes margin', async () => {
  await open(buy, 1.6)
  await open(sell, 1.2)
  expect(account().usedMargin).toBe(400)
  await open(buy, 0.8)
  expect(account().usedMargin).toBe(600)
})

test.each([
  ['opens beyond the take profit', buy, { takeProfit: 1.12 }, bar(1.13, 1.14, 1.13), 1.13, 'TP'],
  ['reaches the take profit', buy, { takeProfit: 1.12 }, bar(1.1, 1.14), 1.12, 'TP'],
  ['reaches the stop loss', buy, { stopLoss: 1.09 }, bar(1.1, 1.1, 1.08), 1.09, 'SL'],
  ['opens beyond the stop loss', buy, { stopLoss: 1.09 }, bar(1.08), 1.08, 'SL'],
  ['spans both levels of a buy', buy, { takeProfit: 1.12, stopLoss: 1.09 }, bar(1.1, 1.14, 1.08), 1.12, 'TP'],
  ['spans both levels of a sell', sell, { takeProfit: 1.09, stopLoss: 1.12 }, bar(1.1, 1.14, 1.08), 1.12, 'SL'],
  ['reaches the level of a sell with the spread', sell, { stopLoss: 1.12 }, bar(1.1, 1.1198), 1.12, 'SL'],
  ['misses a sell by the spread', sell, { takeProfit: 1.09 }, bar(1.1, 1.1, 1.0899), undefined, undefined],
  ['only closes at the level', buy, { takeProfit: 1.12 }, bar(1.1, 1.1199, 1.1, 1.1199), undefined, undefined],
])('a bar that %s', async (_, side, levels, price, realClosePrice, comment) => {
  await open(side, 1, levels)
  await open(side, 1)
  show(price)
  expect(held()).toHaveLength(comment ? 1 : 2)
  expect(closed().map((order) => [order.realClosePrice, order.comment, order.closeTime])).toEqual(
    comment ? [[realClosePrice, comment, 120]] : [],
  )
  await expect.poll(() => posts.closed.mock.calls.length).toBe(comment ? 1 : 0)
})

test('what a bar did before an order stood as it does doesn’t meet it', async () => {
  await open(buy, 1, { stopLoss: 1.05 })
  await open(buy, 1, { stopLoss: 1.09 })
  await open(sell, 1)
  show(bar(1.1, 1.14, 1.06, 1.1), 0)
  expect([closed().length, held()[0].profit]).toEqual([0, -20])
  await useOrderStore().editOrder({ orderId: 10_001, stopLoss: 1.08 })
  // On its way to this close the price passed both stops.
  show(bar(1.1, 1.14, 1.07, 1.07), 0)
  expect(closed().map(({ realClosePrice }) => realClosePrice)).toEqual([1.08, 1.09])
})

test('terms that lack the ticks, or count in a way of their own, leave the account sound', async () => {
  for (const terms of [{ calculation: 2 }, { calculation: 3, initialMargin: 500 }, { calculation: 9 }]) {
    useVarietyStore().setReplayStock({ contractSize: 100, ...terms }, false)
    show(bar(1.1))
    const { orderId } = await open(buy, 0.001)
    show(bar(1.2))
    expect(held().at(-1)?.profit).toBe(9.98)
    await useOrderStore().closeOrder({ orderId, ticketAmount: 100 })
  }
  expect(account()).toMatchObject({ balance: 100_029.91, usedMargin: 0 })
})

test('the largest orders close by force until the account bears the others', async () => {
  for (const lots of [100, 150, 120]) await open(buy, lots)
  show(bar(1.1, 1.1, 1.0986, 1.0986))
  expect(closed().map(({ ticket }) => ticket)).toEqual([150])
  expect(closed()[0].comment).toBe('so: 44.11% / 40799.97 / 92500.00')
  expect(held()).toHaveLength(2)
})

test('an order that closes in part leaves a new one that began with it', async () => {
  await open(buy, 1, { takeProfit: 1.2 })
  show(bar(1.11))
  const result = await useOrderStore().closeOrder({ orderId: 10_001, ticketAmount: 0.4 * lot, price: 5 })
  expect(result.res).toBe('Close #10001 Buy 0.4 / 1 7 at price 1.1100')
  expect(closed()).toMatchObject([
    { orderId: 10_001, ticket: 0.4, profit: 392, totalProfit: 391.99, comment: 'to 10002' },
  ])
  const rest = {
    orderId: 10_002,
    ticket: 0.6,
    commissions: 0,
    takeProfit: 1.2,
    comment: 'from 10001',
    source: 'SYSTEM',
  }
  expect(held()).toMatchObject([{ ...rest, profit: 588, realOpenPrice: 1.1002 }])
  expect(account()).toMatchObject({ balance: 100_391.99, netWorth: 100_979.99, usedMargin: 150 })
  expect(posts.closed).toHaveBeenCalledTimes(1)
  expect(posts.closed).toHaveBeenCalledWith({
    reviewId: 5,
    updateList: [expect.objectContaining({ orderId: 10_001, closePrice: 1.11, orderStatus: 9 })],
    addList: [
      // Whoever opens the review later sees the rest as an order of its own.
      expect.objectContaining({ orderId: 10_002, closeEndTime: 0, orderStatus: 5, uniqueCode: 'EURUSD', digits: 4 }),
    ],
  })
  expect(posts.opened).toHaveBeenCalledTimes(1)

  await expect(useOrderStore().closeOrder({ orderId: 10_002, ticketAmount: lot })).rejects.toThrow('Invalid volume')
  await useOrderStore().closeOrder({ orderId: 10_002, ticketAmount: 0.6 * lot })
  expect(account()).toMatchObject({ balance: 100_979.99, netWorth: 100_979.99, usedMargin: 0 })
  // All that the account has won, without its deposit.
  expect(replayHistorySummary(useOrderStore().historyList).profitCount).toBe(979.99)
  await expect(useOrderStore().closeOrder({ orderId: 10_002, ticketAmount: lot })).rejects.toThrow('Invalid order ID')
})

test('many orders close together: all, or those that win', async () => {
  const closeAll = (closeType?: number) => useOrderStore().closeOrDelectAll({ type: 'closeAll', closeType })
  await open(buy)
  await open(sell)
  show(bar(1.11))
  expect([await closeAll(1), held()[0].orderType]).toEqual([{ succCount: 1 }, sell])
  expect([await closeAll(), held().length]).toEqual([{ succCount: 1 }, 0])
  posts.closed.mockClear()
  expect(await closeAll()).toEqual({ succCount: 0 })
  expect(posts.closed).not.toHaveBeenCalled()
})

test('the review hears of each step after the one before, until it has an answer, and of a finished training from its user alone', async () => {
  const heard: string[] = []
  const answers: Record<string, (Error | undefined)[]> = {
    open: [noAnswer(), new ApiError('1', '500', '', 503), undefined],
    change: [new ApiError('1', '400', 'There is no such order.')],
    close: [new ApiError('1', '401', '', 401), undefined],
    result: [],
  }
  const hear = (step: string) => async () => {
    heard.push(step)
    const error = answers[step].shift()
    if (error) throw error
  }
  posts.opened.mockImplementation(hear('open'))
  posts.changed.mockImplementation(hear('change'))
  posts.closed.mockImplementation(hear('close'))
  posts.finished.mockImplementation(async () => {
    await hear('result')()
    return { profitLoss: 3 } as ReviewResult
  })
  const signIn = (uid: string) => {
    useMainStore().uid = uid
    tellTheRest()
  }
  signIn('7')
  const { orderId } = await open()
  await useOrderStore().editOrder({ orderId, takeProfit: 1.2 })
  await useOrderStore().closeOrder({ orderId, ticketAmount: lot })
  const result = tell('getReviewResult', { reviewId: 5 })
  const steps = ['open', 'open', 'open', 'change', 'close', 'close', 'result']
  for (const count of [1, 2, 5, 7]) {
    await expect.poll(() => heard).toEqual(steps.slice(0, count))
    tryNow()
  }
  expect(await result).toEqual({ answer: { profitLoss: 3 } })

  answers.open = [noAnswer()]
  await open()
  await expect.poll(() => heard.length).toBe(8)
  const late = tell('getReviewResult', { reviewId: 5 })
  eventBus.emit('logout')
  signIn('8')
  tryNow()
  expect([await late, heard.length]).toEqual([undefined, 8])
  for (const _ of ['first', 'second']) signIn('7')
  await expect.poll(() => heard.slice(8)).toEqual(['open', 'result'])
  await expect.poll(() => localStorage.getItem('untoldTrainings')).toBe(null)
})

test.each<[string, Stock, () => Promise<unknown>]>([
  ['Invalid volume', {}, () => open(buy, 0)],
  ['Invalid volume', {}, () => open(buy, -1)],
  ['margin call', {}, () => open(buy, 500)],
  ['exchange rate', { margin2DepositRate: 0 }, () => open()],
  ['Not allowed to trade 7', { tradeRight: 0 }, () => open()],
  ['Not allowed to trade 7', { orderRight: 0 }, () => open()],
  ['Close Only', { tradeRight: 4 }, () => open()],
  ['Sell orders are not allowed', { tradeRight: 5 }, () => open(sell)],
  ['Buy orders are not allowed', { tradeRight: 2 }, () => open(buy)],
  ['Buy/Sell orders are not allowed', { orderRight: 2 }, () => open()],
  ['Unable to set/change TP', { orderRight: 17 }, () => open(buy, 1, { takeProfit: 1.2 })],
  ['Unable to set/change SL', { orderRight: 33 }, () => open(buy, 1, { stopLoss: 1 })],
  ['Invalid TP price', {}, () => open(buy, 1, { takeProfit: 1.1009 })],
  ['Invalid SL price', {}, () => open(buy, 1, { stopLoss: 1.0991 })],
  ['Invalid TP price', {}, () => open(sell, 1, { takeProfit: 1.0993 })],
  ['Invalid SL price', {}, () => open(sell, 1, { stopLoss: 1.1011 })],
])('an order is refused: %s %j', async (message, rules, attempt) => {
  useVarietyStore().setReplayStock(rules, false)
  await expect(attempt()).rejects.toThrow(message)
  expect([held().length, posts.opened.mock.calls.length]).toEqual([0, 0])
})

test('a level at just the allowed distance holds, and a hundred orders are the most', async () => {
  useVarietyStore().setReplayStock({ tradeRight: 5 }, false)
  await open(buy, 0.01, { takeProfit: 1.101, stopLoss: 1.099 })
  for (let count = 1; count < 100; count++) await open(buy, 0.01)
  await expect(open(buy, 0)).rejects.toMatchObject({
    subCode: '10029',
    message: 'Max 100 open positions are allowed simultaneously',
  })
})

test('levels change on the order that the screens and the chart hold', async () => {
  await open(buy, 1, { stopLoss: 1 })
  const [order] = held()
  const edit = (levels: object) => useOrderStore().editOrder({ orderId: '10001', ...levels })
  useVarietyStore().setReplayStock({ tradeRight: 4 }, false)
  expect((await edit({ takeProfit: 1.2, comment: 'far' })).res).toBe('Modify #10001 Succeeded')
  expect(order).toMatchObject({ takeProfit: 1.2, stopLoss: null, comment: 'far' })
  // What the tests before had to tell goes first.
  const told = expect.objectContaining({ orderId: 10_001, reviewId: 5, stopLoss: null })
  await vi.waitFor(() => expect(posts.changed).toHaveBeenCalledWith(told))
  await expect(edit({ takeProfit: 1.05 })).rejects.toThrow('Invalid TP price')
  expect(order.takeProfit).toBe(1.2)
})

test('the estimate tells what the free margin allows, in steps', async () => {
  const estimate = () => useOrderStore().calcMarginByStock({ orderType: buy, ticketAmount: lot })
  useReplayStore().updateAccountInfo({ remainMargin: 18 })
  expect(await estimate()).toMatchObject({ margin: 250, orderValue: lot, maxTicket: 0.07, maxTicketAmount: 7000 })
  useReplayStore().updateAccountInfo({ remainMargin: 2 })
  expect((await estimate()).maxTicket).toBe(0)
  useReplayStore().updateAccountInfo({ remainMargin: 1e6 })
  expect((await estimate()).maxTicket).toBe(100)
})

test('the terms of a symbol bring missing rates and the spread that the trader chose', async () => {
  const [replay, variety] = [useReplayStore(), useVarietyStore()]
  const ask = vi.spyOn(tradeApi, 'getTradeSymbolInReplay').mockImplementation(async () => ({ spreadVal: 12 }))
  await variety.getSymbolData({ time: 900 })
  expect(ask.mock.calls[0][0]).toMatchObject({ symbolId: '7', reviewMode: 1, time: 900 })
  expect(variety.replayStock).toMatchObject({ margin2DepositRate: 1, spreads: 12, time: 900 })
  expect(account().spreads).toBe(12)
  replay.updateAccountInfo({ spreadsId: 4, spreads: 5 })
  await variety.getSymbolData()
  expect(variety.replayStock).toMatchObject({ spreads: 5, spreadVal: 5, time: 900 })
  const late = variety.getSymbolData()
  replay.setReplayMode(ReplayMode.NONE)
  await late
  expect(variety.replayStock).toEqual({})
})

test('a mode brings its account, and leaving the replay forgets what the trader chose', () => {
  const replay = useReplayStore()
  replay.drillUserSetting.leverage = 50
  replay.setReplayMode(ReplayMode.DRILL)
  expect(account().leverage).toBe(50)
  replay.setReplayMode(ReplayMode.EXAM)
  expect(account()).toMatchObject(defaultExamAccount)
  replay.setReplayMode(ReplayMode.NONE)
  expect([replay.drillUserSetting.leverage, account().leverage, replay.replayState]).toEqual([400, 400, 0])
})
