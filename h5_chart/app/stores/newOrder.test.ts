import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import {
  chart_order_list,
  delete_all_order_list,
  type OrderRecord,
  update_chart_order_list,
} from '../../webchart/engine'
import { eventBus } from '../eventBus'
import { ApiError, requestCancel } from '../net/client'
import { itemsOrNull, requireListOrNull } from '../net/responses'
import { client, tradeApi } from '../net/tradeApi'
import { useMainStore } from './main'
import { awaitOrderResult, createOrder } from './newOrder'
import { useOrderStore } from './order'
import { useVarietyStore } from './variety'

const tapTime = Date.UTC(2026, 2, 18, 14)
const orderValues = { symbolId: '5625', accountId: 70, orderType: 0, ticketAmount: 10, price: '2301.45', ts: tapTime }
const tap = { lots: 0.1, priceTime: tapTime }

let nextId = 1
/** Creates the service's record of the order that the tests place (`orderValues`). `values` replaces some fields. */
const makeRecord = (values: Partial<OrderRecord> = {}): OrderRecord => ({
  ...{ orderId: nextId++, symbolId: '5625', orderType: 0, orderStatus: 5, ticket: 0.1, openTime: tapTime + 200 },
  ...values,
})
const noResponse = new ApiError('Network Error', '', 'No answer')

const postOrder = vi.spyOn(client, 'post')
const loadOpen = vi.spyOn(tradeApi, 'getOrderList')
const loadPast = vi.spyOn(tradeApi, 'getHistoryOrderList')
// Without a database, each order logs a warning.
vi.spyOn(console, 'warn').mockImplementation(() => {})
// The database doesn't follow the fake timers, so the tests run without one.
vi.hoisted(() =>
  vi.spyOn(indexedDB, 'open').mockImplementation(() => {
    throw new DOMException('The page has no database', 'SecurityError')
  }),
)

/**
 * Places an order. Sets `value` of the returned record as soon as the result is known: to the order's number, or to
 * the message of the error.
 */
function placeOrder(values: object = {}) {
  const result: { value?: unknown } = {}
  createOrder({ ...orderValues, ...values }, tap).then(
    ({ orderId }) => (result.value = orderId),
    (error) => (result.value = error.message),
  )
  return result
}
/** Waits one more ms, because a result is reported with the next timer. */
const wait = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1000 + 1)

/** Delays the response to the next order until the test calls `respond` or `refuse`. An aborted request rejects. */
function delayResponse() {
  const controls = { respond: (_order: OrderRecord) => {}, refuse: (_error: ApiError) => {} }
  const response = new Promise<unknown>((resolve, reject) =>
    Object.assign(controls, { respond: resolve, refuse: reject }),
  )
  postOrder.mockImplementationOnce((_path, _body, signal) => {
    signal?.addEventListener('abort', () => controls.refuse(new ApiError(requestCancel, '', '')))
    return response as Promise<never>
  })
  return controls
}

let day = 0
beforeEach(() => {
  // Only timers and the date are fake, because the chart continues to draw in real time.
  const now = tapTime + ++day * 86_400_000
  vi.useFakeTimers({ now, toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'Date'] })
  setActivePinia(createPinia())
  Object.assign(useMainStore(), { uid: 7, acctId: 70 })
  postOrder.mockReset().mockRejectedValue(noResponse)
  loadOpen.mockReset().mockResolvedValue([])
  loadPast.mockReset().mockResolvedValue([])
})
afterEach(async () => {
  // Wait until no order is unconfirmed.
  Object.assign(useMainStore(), { uid: 7, acctId: 70 })
  loadOpen.mockReset().mockResolvedValue([])
  loadPast.mockReset().mockResolvedValue([])
  await wait(110)
  delete_all_order_list()
  vi.useRealTimers()
})

test('an order without a response is found in the lists of open and past orders, or by its push message', async () => {
  const [openOrder, closedOrder, pushedOrder] = [
    makeRecord({ ticket: '0.10' as never }),
    makeRecord({ orderStatus: 9 }),
    makeRecord(),
  ]
  loadOpen.mockResolvedValueOnce([openOrder])
  const first = placeOrder()
  await wait(0)
  expect(first.value).toBe(openOrder.orderId)

  // The first order doesn't count as the result of a second, equal one.
  loadOpen.mockResolvedValue([openOrder])
  const second = placeOrder()
  await wait(4)
  expect(second.value).toBeUndefined()
  loadPast.mockResolvedValue([closedOrder])
  await wait(9)
  expect(second.value).toBe(closedOrder.orderId)

  const third = placeOrder()
  localStorage.clear()
  await wait(1)
  eventBus.emit('order_socket', pushedOrder)
  await wait(0)
  expect(third.value).toBe(pushedOrder.orderId)
  expect(postOrder).toHaveBeenCalledTimes(3)
})

test('another order with similar values isn’t mistaken for the order that was just placed', async () => {
  const [existing, pendingOrder] = [
    makeRecord(),
    makeRecord({ orderType: 4, orderStatus: 1, openTime: tapTime - 60_000 }),
  ]
  update_chart_order_list([existing, pendingOrder])
  loadOpen.mockResolvedValue([
    existing,
    // The pending order, whose price has been reached since the tap.
    { ...pendingOrder, orderType: 0, orderStatus: 5, openTime: tapTime + 1000 },
    makeRecord({ accountId: 71 }),
    // An older order that the page didn't know when the user placed the new one.
    makeRecord({ openTime: tapTime - 60_000 }),
    makeRecord({ symbolId: '5602' }),
    makeRecord({ orderType: 1 }),
    makeRecord({ ticket: 0.11 }),
  ])
  // The chart doesn't know these orders, because they were closed before the page was opened. The price that the user saw
  // is older than the second one.
  loadPast.mockResolvedValue([
    makeRecord({ orderStatus: 9, openTime: tapTime - 8000, closeTime: tapTime - 2000 }),
    makeRecord({ orderStatus: 9, openTime: tapTime + 60_000, closeTime: tapTime + 90_000 }),
  ])
  const result = placeOrder()
  await wait(100)
  expect(result.value).toBeUndefined()
  await wait(10)
  expect(result.value).toBe('No answer')

  // A pending order may be filled at once, and is a market order then.
  const filledOrder = makeRecord()
  loadOpen.mockResolvedValue([makeRecord({ orderType: 3 }), filledOrder])
  const pendingResult = placeOrder({ orderType: 2 })
  await wait(0)
  expect(pendingResult.value).toBe(filledOrder.orderId)
})

test.each(['time', 'createTime'])(
  'before the first tick, an older equal order isn’t mistaken for the order that was just placed if the host passes `%s`',
  async (field) => {
    // The host passes the time of the last price in seconds.
    useVarietyStore().updateStock({ symbolId: '5625', isStock: true, [field]: tapTime / 1000 }, { isChange: true })
    const [olderOrder, placed] = [makeRecord({ openTime: tapTime - 60_000 }), makeRecord()]
    loadOpen.mockResolvedValue([olderOrder, placed])
    const result = useOrderStore().createdOrder({ orderType: 0, ticketAmount: 0.1, price: 1 })
    await wait(0)
    expect((await result).orderId).toBe(placed.orderId)
  },
)

test('the response decides whether an order was placed, even if it arrives late or after a push about an equal order', async () => {
  const slowResponse = delayResponse()
  const first = placeOrder()
  await wait(14)
  // A push for an order from another device.
  eventBus.emit('order_socket', makeRecord({ ticket: 0.5 }))
  expect(loadOpen).not.toHaveBeenCalled()
  await wait(4)
  expect(loadOpen).toHaveBeenCalled()
  const placed = makeRecord()
  slowResponse.respond(placed)
  await wait(0)
  expect(first.value).toBe(placed.orderId)

  const refusedResponse = delayResponse()
  const second = placeOrder()
  eventBus.emit('order_socket', makeRecord())
  await wait(5)
  expect(second.value).toBeUndefined()
  refusedResponse.refuse(new ApiError('1', '', 'No money'))
  await wait(0)
  expect(second.value).toBe('No money')
})

test('a late response to an order is reported to the host if it contradicts what an earlier search for the order has found', async () => {
  const reported: unknown[] = []
  const addOrderItem = (payload: string) => {
    const { state, data } = JSON.parse(payload)
    reported.push(state === 0 ? data.orderId : data.message)
  }
  Object.assign(window, { native: { addOrderItem } })
  const requests = [delayResponse(), delayResponse(), delayResponse()]
  const foundOrders = [makeRecord(), makeRecord(), makeRecord()]
  const otherOrder = makeRecord()
  for (const foundOrder of foundOrders) {
    loadOpen.mockResolvedValue([foundOrder])
    const result = placeOrder()
    await wait(15)
    expect(result.value).toBe(foundOrder.orderId)
  }
  const [, second, third] = requests
  second.respond(otherOrder)
  third.refuse(new ApiError('1', '', 'No money'))
  await wait(1)
  expect(reported).toEqual([otherOrder.orderId, 'No money'])
  const [[, , signal]] = postOrder.mock.calls
  expect(signal?.aborted).toBe(false)
  await wait(15)
  expect([signal?.aborted, reported.length]).toEqual([true, 2])
})

test.each([
  // The phone switches to another network after the outage.
  { outage: 25, clock: 0, last: 102 },
  { outage: 75, clock: 0, last: 102 },
  // The phone sleeps for two minutes, or its clock is set back.
  { outage: 40, clock: 120, last: 102 },
  { outage: 40, clock: -3600, last: 102 },
  // After such an outage, the order may arrive at the same time as the first search. So only the next search decides.
  { outage: 110, clock: 0, last: 112 },
])(
  'the search for an order without a response lasts at least $last s (outage: $outage s, clock change: $clock s)',
  async (times) => {
    const { outage, clock, last } = times
    // The order is open, closed already, or was never placed.
    for (const [open, past] of [
      [[makeRecord()], []],
      [[], [makeRecord()]],
      [[], []],
    ]) {
      delayResponse()
      loadOpen.mockRejectedValue(noResponse)
      loadPast.mockResolvedValue([])
      const result = placeOrder()
      await wait(outage)
      vi.setSystemTime(Date.now() + clock * 1000)
      loadOpen.mockResolvedValue([])
      await wait(last - outage)
      expect(result.value).toBeUndefined()
      loadOpen.mockResolvedValue(open)
      loadPast.mockResolvedValue(past)
      await wait(6)
      expect(result.value).toEqual([...open, ...past][0]?.orderId ?? expect.any(String))
    }
  },
)

test('the search for an order without a response always ends: within seconds for an old order, and also if every other request fails', async () => {
  const { accountId, symbolId, orderType } = orderValues
  const sentAt = Date.now() - 300_000
  const onFailure = vi.fn()
  awaitOrderResult({ uid: '7', order: { accountId, symbolId, orderType }, tap, sentAt, known: [] }).catch(onFailure)
  await wait(7)
  expect(onFailure).toHaveBeenCalledOnce()

  delayResponse()
  const order = placeOrder()
  let requestCount = 0
  loadOpen.mockImplementation(async () => {
    if (++requestCount % 2) throw noResponse
    return []
  })
  await wait(120)
  expect(order.value).toEqual(expect.any(String))
})

test.each([
  { service: 'an empty list', open: [] },
  { service: 'null for no orders', open: null },
])(
  'the search for an order loads the long list of past orders only every ten seconds, also if the service returns $service',
  async ({ open }) => {
    const { accountId, symbolId, orderType } = orderValues
    const oldOrder = {
      uid: '7',
      order: { accountId, symbolId, orderType },
      tap,
      sentAt: Date.now() - 300_000,
      known: [],
    }
    const searches = {
      'of this page': () => placeOrder(),
      'of the previous page': () => awaitOrderResult(oldOrder).catch(() => {}),
    }
    for (const [search, start] of Object.entries(searches)) {
      loadOpen.mockClear().mockResolvedValue(open)
      loadPast.mockClear().mockResolvedValue([makeRecord({ symbolId: '5602' })])
      start()
      await wait(120)
      const searchCount = loadOpen.mock.calls.length
      // Searches follow each other every 3 s, and reuse the list of past orders for 10 s. The
      // final search always loads it.
      expect(loadPast.mock.calls.length, search).toBeLessThanOrEqual(Math.ceil((searchCount * 3) / 10) + 1)
    }
  },
)

test('an order that was opened and closed is found, even if the user switches between accounts during each search', async () => {
  const main = useMainStore()
  const closedOrder = makeRecord({ orderStatus: 9 })
  loadOpen.mockImplementation(async () => {
    main.acctId = 71
    update_chart_order_list([makeRecord({ symbolId: '5602' })])
    setTimeout(() => {
      delete_all_order_list()
      main.acctId = 70
    }, 100)
    return null
  })
  // The service returns no orders of an account that isn't the current one.
  loadPast.mockImplementation(async () => {
    const orders = main.acctId === 70 ? [closedOrder] : []
    await new Promise((done) => setTimeout(done, 200))
    return orders
  })
  const result = placeOrder()
  await wait(400)
  expect(result.value).toBe(closedOrder.orderId)
})

test('an order fails at once if another one is unconfirmed', async () => {
  delayResponse()
  const first = placeOrder()
  await wait(100)
  const second = placeOrder()
  await wait(0)
  expect([first.value, second.value]).toEqual([undefined, expect.any(String)])
  expect(postOrder).toHaveBeenCalledTimes(1)
})

test('an order fails within seconds without a network', async () => {
  const network = vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false)
  const result = placeOrder()
  network.mockRestore()
  await wait(4)
  expect(result.value).toBe('No answer')
})

test.each([
  { answer: {}, open: [], past: { pageDatas: [] }, fails: true },
  { answer: [], open: [], past: [], fails: true },
  { answer: null, open: null, past: { pageDatas: null }, fails: true },
  { answer: { orderId: '0' }, open: [], past: { totalCount: 0 }, fails: true },
  { answer: { orderId: null }, open: {}, past: { pageDatas: [] }, fails: false },
])(
  'an order whose response has no order number counts as failed, unless the list of open orders can’t be read: %j',
  async ({ answer, open, past, fails }) => {
    postOrder.mockResolvedValue(answer)
    loadOpen.mockImplementation(async () => requireListOrNull(open as OrderRecord[]))
    loadPast.mockImplementation(async () => itemsOrNull(Object(past)))
    const result = placeOrder()
    await wait(100)
    expect(result.value).toBeUndefined()
    await wait(10)
    expect(result.value).toEqual(fails ? expect.any(String) : undefined)
  },
)

test('values that are missing in the response for an order are taken from the request', async () => {
  const numberOnly = { orderId: 5001, orderType: null, takeProfit: null }
  const levels = { takeProfit: 9, comment: 'Dip' }
  const sent = { symbolId: '5625', accountId: 70, orderType: 0, ticket: 0.1, ...levels }
  // A pending order that was filled at once, because its price was already reached. The service returns another take
  // profit than the one that was sent.
  const partial = { orderId: 5002, orderType: 0, realOpenPrice: 7, takeProfit: 8, ticket: null }
  // A response with the order's type and size counts as complete, so no sent values are added.
  const complete = makeRecord({ orderId: 5003, takeProfit: null })
  for (const [response, orderType, expected] of [
    [numberOnly, 0, { ...sent, orderId: 5001 }],
    [partial, 2, { ...sent, ...partial, ticket: 0.1 }],
    [complete, 0, complete],
  ] as const) {
    postOrder.mockResolvedValueOnce(response)
    const [placed] = await Promise.all([createOrder({ ...orderValues, ...levels, orderType }, tap), wait(0)])
    expect(placed).toMatchObject(expected)
  }
})

test('the chart shows a new order at once, and loads all orders only if the push message about the order is missing', async () => {
  const [orderWithoutPush, pushedOrder, missedOrder] = [makeRecord(), makeRecord(), makeRecord()]
  postOrder.mockResolvedValueOnce(orderWithoutPush).mockResolvedValueOnce(pushedOrder)
  loadOpen.mockResolvedValue([orderWithoutPush, missedOrder])
  placeOrder()
  await wait(0)
  expect(chart_order_list).toEqual([orderWithoutPush])
  await wait(1)
  expect(chart_order_list).toEqual([orderWithoutPush, missedOrder])
  placeOrder()
  await wait(0)
  eventBus.emit('order_socket', { ...pushedOrder })
  await wait(1)
  expect(chart_order_list).toEqual([orderWithoutPush, missedOrder, pushedOrder])
  expect(loadOpen).toHaveBeenCalledTimes(1)

  // The response arrives after the user has switched to another account, whose chart doesn't show the order.
  const lateResponse = delayResponse()
  placeOrder()
  useMainStore().acctId = 71
  lateResponse.respond(makeRecord())
  await wait(1)
  expect(chart_order_list).toEqual([orderWithoutPush, missedOrder, pushedOrder])
})

test('after an outage, a response of null instead of a list of orders doesn’t prove that an order has failed', async () => {
  loadOpen.mockRejectedValue(noResponse)
  const result = placeOrder()
  await wait(70)
  loadOpen.mockResolvedValue(null)
  await wait(40)
  expect(result.value).toBeUndefined()
  const placed = makeRecord()
  loadOpen.mockResolvedValue([placed])
  await wait(3)
  expect(result.value).toBe(placed.orderId)
})

test('if an order is open, a response of null doesn’t count as an empty list of orders', async () => {
  update_chart_order_list([makeRecord({ openTime: tapTime - 60_000 })])
  loadOpen.mockResolvedValue(null)
  const result = placeOrder()
  await wait(100)
  expect(result.value).toBeUndefined()
  const placed = makeRecord()
  loadOpen.mockResolvedValue([placed])
  await wait(3)
  expect(result.value).toBe(placed.orderId)
})

test('a late push about the previous account doesn’t prolong the search for an order without a response', async () => {
  eventBus.emit('order_socket', makeRecord({ accountId: 71 }))
  eventBus.emit('order_socket', makeRecord({ accountId: '70', orderStatus: 9 }))
  loadOpen.mockResolvedValue(null)
  const result = placeOrder()
  await wait(110)
  expect(result.value).toBe('No answer')
  expect(chart_order_list).toMatchObject([{ accountId: '70' }])
})

const createStatusError = (code: number) => new ApiError('1', '', `Status ${code}`, code)

test('an order counts as refused as unauthorised only after two refused searches in a row', async () => {
  // When a connection breaks, the browser may send a request twice. Here, the first request has placed the order, and
  // the second one is refused with status 401. So are three searches, with a successful one and a failed one in
  // between.
  const existingOrder = makeRecord()
  postOrder.mockRejectedValue(createStatusError(401))
  loadOpen.mockRejectedValueOnce(createStatusError(401)).mockResolvedValueOnce([])
  loadOpen.mockRejectedValueOnce(createStatusError(401)).mockRejectedValueOnce(noResponse)
  loadOpen.mockRejectedValueOnce(createStatusError(401)).mockResolvedValue([existingOrder])
  const found = placeOrder()
  await wait(15)
  expect(found.value).toBe(existingOrder.orderId)
})

test('an order counts as refused only if the error comes from the trading service itself', async () => {
  const placed = makeRecord()
  const cases: [refusal: ApiError, orders: OrderRecord[] | ApiError, expected: unknown][] = [
    [new ApiError('1', '', 'The market is closed.'), [placed], 'The market is closed.'],
    [createStatusError(400), [placed], 'Status 400'],
    // An error of a gateway, then the error for a request that the browser has sent twice.
    [createStatusError(502), [placed], placed.orderId],
    [createStatusError(401), [makeRecord()], nextId - 1],
    [createStatusError(401), createStatusError(401), 'Status 401'],
    // Status 429 (too many requests) doesn't prove that the order has failed: if the browser has sent the order twice,
    // the first request may have succeeded.
    [createStatusError(429), [makeRecord()], nextId - 1],
    [createStatusError(429), [], 'Status 429'],
    [createStatusError(500), createStatusError(500), undefined],
  ]
  for (const [refusal, orders, expected] of cases) {
    postOrder.mockRejectedValue(refusal)
    if (orders instanceof ApiError) loadOpen.mockRejectedValue(orders)
    else loadOpen.mockResolvedValue(orders)
    // The first search doesn't find the order yet. With status 401, the browser has sent the search twice, too.
    if (refusal.status === 401) loadOpen.mockRejectedValueOnce(refusal)
    if (refusal.status === 429) loadOpen.mockResolvedValueOnce([])
    const result = placeOrder()
    await wait(3)
    expect(result.value, refusal.message).toBe(expected)
  }
})

test('if the user changes the account while an order is unconfirmed, its result is reported after the return to that account', async () => {
  const main = useMainStore()
  delayResponse()
  const first = placeOrder()
  await wait(20)
  loadOpen.mockClear()
  main.acctId = 71
  const placed = makeRecord()
  postOrder.mockResolvedValue(placed)
  const next = placeOrder({ accountId: 71 })
  await wait(38)
  expect(next.value).toBe(placed.orderId)
  const [[, , signal]] = postOrder.mock.calls
  expect(signal?.aborted).toBe(false)
  await wait(2)
  expect(signal?.aborted).toBe(true)
  await wait(600)
  expect(first.value).toBeUndefined()
  expect(loadOpen).not.toHaveBeenCalledWith(expect.objectContaining({ accountId: 70 }))

  main.acctId = '70'
  await wait(0)
  const second = placeOrder()
  await wait(0)
  expect([first.value, second.value]).toEqual([undefined, expect.any(String)])
  expect(postOrder).toHaveBeenCalledTimes(2)
  const lateOrder = makeRecord()
  loadOpen.mockResolvedValue([lateOrder])
  await wait(3)
  expect(first.value).toBe(lateOrder.orderId)
})
