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
import { listOrNull, rowsOrNull } from '../net/responses'
import { client, tradeApi } from '../net/tradeApi'
import { useMainStore } from './main'
import { createOrder, settle } from './newOrder'

const tapTime = Date.UTC(2026, 2, 18, 14)
const wish = { symbolId: '5625', accountId: 70, orderType: 0, ticketAmount: 10 }
const tap = { lots: 0.1, priceTime: tapTime }

let nextId = 1
/** As the service writes the order that `wish` makes. */
const order = (values: Partial<OrderRecord> = {}): OrderRecord => ({
  ...{ orderId: nextId++, symbolId: '5625', orderType: 0, orderStatus: 5, ticket: 0.1, openTime: tapTime + 200 },
  ...values,
})
const lost = new ApiError('Network Error', '', 'No answer')

const send = vi.spyOn(client, 'post')
const askOpen = vi.spyOn(tradeApi, 'getOrderList')
const askPast = vi.spyOn(tradeApi, 'getHistoryOrderList')
// Each order would have one: there is no database.
vi.spyOn(console, 'warn').mockImplementation(() => {})
// A database has seconds of its own.
vi.hoisted(() =>
  vi.spyOn(indexedDB, 'open').mockImplementation(() => {
    throw new DOMException('The page has no database', 'SecurityError')
  }),
)

/** What became of the order, as soon as it is known: its number, or the reason why there is none. */
function place(values: object = {}) {
  const fate: { is?: unknown } = {}
  createOrder({ ...wish, ...values }, tap).then(
    ({ orderId }) => (fate.is = orderId),
    (error) => (fate.is = error.message),
  )
  return fate
}
/** What is known is told with the next timer. */
const wait = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1000 + 1)

/** A request whose answer comes when the test says so, and never when it was cut off. */
function hold() {
  const line = { answer: (_order: OrderRecord) => {}, refuse: (_error: ApiError) => {} }
  const answer = new Promise<unknown>((resolve, reject) => Object.assign(line, { answer: resolve, refuse: reject }))
  send.mockImplementationOnce((_path, _body, signal) => {
    signal?.addEventListener('abort', () => line.refuse(new ApiError(requestCancel, '', '')))
    return answer as Promise<never>
  })
  return line
}

let day = 0
beforeEach(() => {
  // The chart goes on drawing in real time.
  const now = tapTime + ++day * 86_400_000
  vi.useFakeTimers({ now, toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'Date'] })
  setActivePinia(createPinia())
  Object.assign(useMainStore(), { uid: 7, acctId: 70 })
  send.mockReset().mockRejectedValue(lost)
  askOpen.mockReset().mockResolvedValue([])
  askPast.mockReset().mockResolvedValue([])
})
afterEach(async () => {
  // No order is left in doubt.
  Object.assign(useMainStore(), { uid: 7, acctId: 70 })
  askOpen.mockReset().mockResolvedValue([])
  askPast.mockReset().mockResolvedValue([])
  await wait(110)
  delete_all_order_list()
  vi.useRealTimers()
})

test('an order whose answer is lost is found among the open ones, the past ones, or by its push', async () => {
  const [open, closed, pushed] = [order({ ticket: '0.10' as never }), order({ orderStatus: 9 }), order()]
  askOpen.mockResolvedValueOnce([open])
  const first = place()
  await wait(0)
  expect(first.is).toBe(open.orderId)

  // The same again: the first one isn't the answer to it.
  askOpen.mockResolvedValue([open])
  const second = place()
  await wait(4)
  expect(second.is).toBeUndefined()
  askPast.mockResolvedValue([closed])
  await wait(9)
  expect(second.is).toBe(closed.orderId)

  const third = place()
  localStorage.clear()
  await wait(1)
  eventBus.emit('order_socket', pushed)
  await wait(0)
  expect(third.is).toBe(pushed.orderId)
  expect(send).toHaveBeenCalledTimes(3)
})

test('an order is not taken for another one', async () => {
  const [known, waiting] = [order(), order({ orderType: 4, orderStatus: 1 })]
  update_chart_order_list([known, waiting])
  askOpen.mockResolvedValue([
    known,
    // Its price has come since the tap.
    { ...waiting, orderType: 0, orderStatus: 5, openTime: tapTime + 1000 },
    order({ accountId: 71 }),
    // The page hasn't heard of it before the tap.
    order({ openTime: tapTime - 60_000 }),
    order({ symbolId: '5602' }),
    order({ orderType: 1 }),
    order({ ticket: 0.11 }),
  ])
  const market = place()
  await wait(100)
  expect(market.is).toBeUndefined()
  await wait(10)
  expect(market.is).toBe('No answer')

  // One that waits for its price may have met it at once.
  const filled = order()
  askOpen.mockResolvedValue([order({ orderType: 3 }), filled])
  const pending = place({ orderType: 2 })
  await wait(0)
  expect(pending.is).toBe(filled.orderId)
})

test('a late answer counts, whatever it says, and an early push decides nothing', async () => {
  const slow = hold()
  const first = place()
  await wait(14)
  // From another device.
  eventBus.emit('order_socket', order({ ticket: 0.5 }))
  expect(askOpen).not.toHaveBeenCalled()
  await wait(4)
  expect(askOpen).toHaveBeenCalled()
  const placed = order()
  slow.answer(placed)
  await wait(0)
  expect(first.is).toBe(placed.orderId)

  const refusing = hold()
  const second = place()
  eventBus.emit('order_socket', order())
  await wait(5)
  expect(second.is).toBeUndefined()
  refusing.refuse(new ApiError('1', '', 'No money'))
  await wait(0)
  expect(second.is).toBe('No money')
})

test('what was found may be another order: the request still ends after its minute, and an answer is told', async () => {
  const told: unknown[] = []
  const addOrderItem = (payload: string) => {
    const { state, data } = JSON.parse(payload)
    told.push(state === 0 ? data.orderId : data.message)
  }
  Object.assign(window, { native: { addOrderItem } })
  const lines = [hold(), hold(), hold()]
  const orders = [order(), order(), order()]
  const answered = order()
  for (const bought of orders) {
    askOpen.mockResolvedValue([bought])
    const fate = place()
    await wait(15)
    expect(fate.is).toBe(bought.orderId)
  }
  const [, second, third] = lines
  second.answer(answered)
  third.refuse(new ApiError('1', '', 'No money'))
  await wait(1)
  expect(told).toEqual([answered.orderId, 'No money'])
  const [[, , signal]] = send.mock.calls
  expect(signal?.aborted).toBe(false)
  await wait(15)
  expect([signal?.aborted, told.length]).toEqual([true, 2])
})

test.each([
  // Another network came for the silent one.
  { silent: 25, clock: 0, last: 102 },
  { silent: 75, clock: 0, last: 102 },
  // The phone sleeps for two minutes, or its clock is set back.
  { silent: 40, clock: 120, last: 102 },
  { silent: 40, clock: -3600, last: 102 },
  // What has waited for the line comes with the first question.
  { silent: 110, clock: 0, last: 112 },
])('an order without an answer may still come: $silent s of silence, $clock s on the clock', async (story) => {
  const { silent, clock, last } = story
  // It may be over by then.
  for (const [open, past] of [
    [[order()], []],
    [[], [order()]],
    [[], []],
  ]) {
    hold()
    askOpen.mockRejectedValue(lost)
    askPast.mockResolvedValue([])
    const fate = place()
    await wait(silent)
    vi.setSystemTime(Date.now() + clock * 1000)
    askOpen.mockResolvedValue([])
    await wait(last - silent)
    expect(fate.is).toBeUndefined()
    askOpen.mockResolvedValue(open)
    askPast.mockResolvedValue(past)
    await wait(6)
    expect(fate.is).toEqual([...open, ...past][0]?.orderId ?? expect.any(String))
  }
})

test('who comes back to the chart doesn’t wait for what is over, nor for a service of which one half is well', async () => {
  const { accountId, symbolId, orderType } = wish
  const sentAt = Date.now() - 300_000
  const fate = vi.fn()
  settle({ uid: '7', order: { accountId, symbolId, orderType }, tap, sentAt, known: [] }).catch(fate)
  await wait(7)
  expect(fate).toHaveBeenCalledOnce()

  hold()
  const order = place()
  let looks = 0
  askOpen.mockImplementation(async () => {
    if (++looks % 2) throw lost
    return []
  })
  await wait(120)
  expect(order.is).toEqual(expect.any(String))
})

test.each([
  { service: 'has an empty list', open: [] },
  { service: 'has null for none', open: null },
])('the past orders, a lot to load, are asked for every ten seconds: the service $service', async ({ open }) => {
  const { accountId, symbolId, orderType } = wish
  const left = { uid: '7', order: { accountId, symbolId, orderType }, tap, sentAt: Date.now() - 300_000, known: [] }
  const searches = { 'of this page': () => place(), 'of the page before': () => settle(left).catch(() => {}) }
  for (const [search, begin] of Object.entries(searches)) {
    askOpen.mockClear().mockResolvedValue(open)
    askPast.mockClear().mockResolvedValue([order({ symbolId: '5602' })])
    begin()
    await wait(120)
    const looks = askOpen.mock.calls.length
    // One more decides.
    expect(askPast.mock.calls.length, search).toBeLessThanOrEqual(Math.ceil((looks * 3) / 10) + 1)
  }
})

test('an order that was opened and closed is found, though the user switches the account back and forth during each check', async () => {
  const main = useMainStore()
  const closed = order({ orderStatus: 9 })
  askOpen.mockImplementation(async () => {
    main.acctId = 71
    update_chart_order_list([order({ symbolId: '5602' })])
    setTimeout(() => {
      delete_all_order_list()
      main.acctId = 70
    }, 100)
    return null
  })
  // The service returns nothing for an account that isn't the session's.
  askPast.mockImplementation(async () => {
    const orders = main.acctId === 70 ? [closed] : []
    await new Promise((done) => setTimeout(done, 200))
    return orders
  })
  const fate = place()
  await wait(400)
  expect(fate.is).toBe(closed.orderId)
})

test('no other order goes out meanwhile, and who was offline at the tap hears at once', async () => {
  hold()
  const first = place()
  await wait(100)
  const second = place()
  await wait(0)
  expect([first.is, second.is]).toEqual([undefined, expect.any(String)])
  expect(send).toHaveBeenCalledTimes(1)
  await wait(10)

  const network = vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false)
  const third = place()
  network.mockRestore()
  await wait(4)
  expect(third.is).toBe('No answer')
})

test.each([
  { answer: {}, open: [], past: { pageDatas: [] }, fails: true },
  { answer: [], open: [], past: [], fails: true },
  { answer: null, open: null, past: { pageDatas: null }, fails: true },
  { answer: { orderId: '0' }, open: [], past: { totalCount: 0 }, fails: true },
  { answer: { orderId: null }, open: {}, past: { pageDatas: [] }, fails: false },
])('without a number there is no order, and without a list nobody knows: %j', async ({ answer, open, past, fails }) => {
  send.mockResolvedValue(answer)
  askOpen.mockImplementation(async () => listOrNull(open as OrderRecord[]))
  askPast.mockImplementation(async () => rowsOrNull(Object(past)))
  const fate = place()
  await wait(100)
  expect(fate.is).toBeUndefined()
  await wait(10)
  expect(fate.is).toEqual(fails ? expect.any(String) : undefined)
})

test('of an order whose answer has only its number, the rest is known from what was sent', async () => {
  const told = { orderId: 5001, orderType: null, takeProfit: null }
  const levels = { takeProfit: 9, comment: 'Dip' }
  const sent = { symbolId: '5625', accountId: 70, orderType: 0, ticket: 0.1, ...levels }
  // A waiting order that has met its price at once, with another level.
  const partly = { orderId: 5002, orderType: 0, realOpenPrice: 7, takeProfit: 8, ticket: null }
  // The service's word counts.
  const whole = order({ orderId: 5003, takeProfit: null })
  for (const [answer, orderType, known] of [
    [told, 0, { ...sent, orderId: 5001 }],
    [partly, 2, { ...sent, ...partly, ticket: 0.1 }],
    [whole, 0, whole],
  ] as const) {
    send.mockResolvedValueOnce(answer)
    const [placed] = await Promise.all([createOrder({ ...wish, ...levels, orderType }, tap), wait(0)])
    expect(placed).toMatchObject(known)
  }
})

test('an order is on the chart with its answer; only where no push comes, what else may be missing is loaded', async () => {
  const [silent, pushed, missed] = [order(), order(), order()]
  send.mockResolvedValueOnce(silent).mockResolvedValueOnce(pushed)
  askOpen.mockResolvedValue([silent, missed])
  place()
  await wait(0)
  expect(chart_order_list).toEqual([silent])
  await wait(1)
  expect(chart_order_list).toEqual([silent, missed])
  place()
  await wait(0)
  eventBus.emit('order_socket', { ...pushed })
  await wait(1)
  expect(chart_order_list).toEqual([silent, missed, pushed])
  expect(askOpen).toHaveBeenCalledTimes(1)
})

test('after an outage a service may have null for an order that stands', async () => {
  askOpen.mockRejectedValue(lost)
  const fate = place()
  await wait(70)
  askOpen.mockResolvedValue(null)
  await wait(40)
  expect(fate.is).toBeUndefined()
  const placed = order()
  askOpen.mockResolvedValue([placed])
  await wait(3)
  expect(fate.is).toBe(placed.orderId)
})

test('null doesn’t mean that there are no orders as long as another one is open', async () => {
  update_chart_order_list([order({ openTime: tapTime - 60_000 })])
  askOpen.mockResolvedValue(null)
  const fate = place()
  await wait(100)
  expect(fate.is).toBeUndefined()
  const placed = order()
  askOpen.mockResolvedValue([placed])
  await wait(3)
  expect(fate.is).toBe(placed.orderId)
})

test('only the service’s own word is a refusal', async () => {
  const status = (code: number) => new ApiError('1', '', `Status ${code}`, code)
  // Now and then, a line that breaks makes the browser send a request twice.
  const seen = order()
  send.mockRejectedValue(status(401))
  for (const _ of [1, 2]) askOpen.mockRejectedValueOnce(status(401)).mockResolvedValueOnce([])
  askOpen.mockResolvedValue([seen])
  const found = place()
  await wait(13)
  expect(found.is).toBe(seen.orderId)

  const placed = order()
  const cases: [refusal: ApiError, orders: OrderRecord[] | ApiError, fate: unknown][] = [
    [new ApiError('1', '', 'The market is closed.'), [placed], 'The market is closed.'],
    [status(400), [placed], 'Status 400'],
    // A gateway's, and one for a signature that the browser has sent twice.
    [status(502), [placed], placed.orderId],
    [status(401), [order()], nextId - 1],
    [status(401), status(401), 'Status 401'],
    // Of everybody, while too many ask. The first one that the browser has sent may have come through.
    [status(429), [order()], nextId - 1],
    [status(429), [], 'Status 429'],
    [status(500), status(500), undefined],
  ]
  for (const [refusal, orders, outcome] of cases) {
    send.mockRejectedValue(refusal)
    if (orders instanceof ApiError) askOpen.mockRejectedValue(orders)
    else askOpen.mockResolvedValue(orders)
    // A line that breaks makes the browser send every request twice.
    if (refusal.status === 401) askOpen.mockRejectedValueOnce(refusal)
    if (refusal.status === 429) askOpen.mockResolvedValueOnce([])
    const fate = place()
    await wait(3)
    expect(fate.is, refusal.message).toBe(outcome)
  }
})

test('an order of an account that was left goes out within its minute or never, and its account learns of it', async () => {
  const main = useMainStore()
  hold()
  const first = place()
  await wait(20)
  askOpen.mockClear()
  main.acctId = 71
  const placed = order()
  send.mockResolvedValue(placed)
  const next = place({ accountId: 71 })
  await wait(38)
  expect(next.is).toBe(placed.orderId)
  const [[, , signal]] = send.mock.calls
  expect(signal?.aborted).toBe(false)
  await wait(2)
  expect(signal?.aborted).toBe(true)
  await wait(600)
  expect(first.is).toBeUndefined()
  expect(askOpen).not.toHaveBeenCalledWith(expect.objectContaining({ accountId: 70 }))

  main.acctId = '70'
  await wait(0)
  const second = place()
  await wait(0)
  expect([first.is, second.is]).toEqual([undefined, expect.any(String)])
  expect(send).toHaveBeenCalledTimes(2)
  const late = order()
  askOpen.mockResolvedValue([late])
  await wait(3)
  expect(first.is).toBe(late.orderId)
})
