/*
 * Runs the loading of orders with fake timers, a mocked `tradeApi` and emitted socket events, and
 * checks the engine's `chart_order_list` and the number of requests. Responses arrive at once or
 * after 1000 ms of fake time, so that a socket event, a newer request or a sign-out can come in
 * between. The orders and panels belong to the engine, so a new Pinia doesn't reset them, and they
 * are cleared after each test.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { chart_order_list, delete_all_order_list, type OrderRecord } from '../../webchart/engine'
import { addPanel, clearCharts } from '../../webchart/testing/fixtures'
import { eventBus } from '../eventBus'
import { tradeApi } from '../net/tradeApi'
import { getOrderInfo, loadMissingPastOrders } from './accountOrders'
import { useChartStore } from './chart'
import { useMainStore } from './main'

const open = 5
const closed = 9
const order = (orderId: number, orderStatus = open) => ({ orderId, orderStatus }) as OrderRecord
const shownOrders = () => chart_order_list.map(({ orderId, orderStatus }) => [orderId, orderStatus])
/**
 * The 1000 ms begin when this function is called, not when the mock returns the promise.
 */
const respondLater = (orders: OrderRecord[]) =>
  new Promise<OrderRecord[]>((resolve) => setTimeout(() => resolve(orders), 1000))

const loadOpen = vi.spyOn(tradeApi, 'getOrderList')
const loadPast = vi.spyOn(tradeApi, 'getHistoryOrderList')

beforeEach(() => {
  vi.useFakeTimers()
  setActivePinia(createPinia())
  Object.assign(useMainStore(), { uid: 7, acctId: 70 })
  loadOpen.mockReset().mockResolvedValue([])
  loadPast.mockReset().mockResolvedValue([])
})
afterEach(() => {
  delete_all_order_list()
  clearCharts()
  vi.useRealTimers()
})

test('a late response doesn’t reopen closed orders, and is ignored after a newer request or a sign-out', async () => {
  loadOpen.mockReturnValueOnce(respondLater([order(1), order(2)]))
  getOrderInfo()
  // Order 1 closes while the request is running. The response still has it as open, but the state
  // from the socket wins.
  eventBus.emit('order_socket', order(1, closed))
  await vi.advanceTimersByTimeAsync(1000)
  expect(shownOrders()).toEqual([
    [1, closed],
    [2, open],
  ])

  // The older request gets order 5 after a second, the newer one order 4 at once. Order 5 is
  // outdated when it arrives.
  loadOpen.mockReturnValueOnce(respondLater([order(5)])).mockResolvedValueOnce([order(4)])
  getOrderInfo()
  getOrderInfo()
  await vi.advanceTimersByTimeAsync(1000)
  expect(shownOrders().at(-1)).toEqual([4, open])

  loadOpen.mockReturnValueOnce(respondLater([order(6)]))
  getOrderInfo()
  useMainStore().clearLoginInfo()
  await vi.advanceTimersByTimeAsync(1000)
  expect(shownOrders().at(-1)).toEqual([4, open])
})

test('the page loads past orders only if the chart shows them, or if an open order isn’t open any more', async () => {
  const reconnect = async () => {
    eventBus.emit('quote_socket_opened')
    await vi.advanceTimersByTimeAsync(0)
  }
  const panel = addPanel('main', [], { _history_trade_visibility: false })
  useChartStore().panelData.panelName = 'main'
  loadOpen.mockResolvedValue([order(1), order(2)])
  await getOrderInfo()
  // Order 3 arrives while this response is on its way. Its absence from the response doesn't mean
  // that it has closed, so no past orders are requested.
  loadOpen.mockReturnValueOnce(respondLater([order(1), order(2)]))
  await reconnect()
  // This order isn't in the response yet.
  eventBus.emit('order_socket', order(3))
  await vi.advanceTimersByTimeAsync(1000)
  expect(loadPast).not.toHaveBeenCalled()

  // Orders 2 and 3 are missing now, so the first reconnection loads the past orders. Both are
  // closed after that, and the second reconnection finds nothing missing.
  loadOpen.mockResolvedValue([order(1)])
  loadPast.mockResolvedValue([order(2, closed), order(3, closed), order(4, closed)])
  await reconnect()
  await reconnect()
  expect(loadPast).toHaveBeenCalledTimes(1)
  expect(shownOrders()).toEqual([
    [1, open],
    [2, closed],
    [3, closed],
    [4, closed],
  ])

  panel._history_trade_visibility = true
  // The first round raises the number of requests from 1 to 2, and the second adds none.
  for (let i = 0; i < 2; i++) {
    loadMissingPastOrders()
    await vi.advanceTimersByTimeAsync(0)
    expect(loadPast).toHaveBeenCalledTimes(2)
  }
  await reconnect()
  expect(loadPast).toHaveBeenCalledTimes(3)
})

test('if the service returns null instead of the open orders, the page finds closed orders among the past orders', async () => {
  for (const orderId of [1, 2]) eventBus.emit('order_socket', order(orderId))
  loadOpen.mockResolvedValue(null)
  // At first, the service can't return the past orders either.
  loadPast
    .mockResolvedValueOnce(null)
    .mockResolvedValueOnce([order(1, closed)])
    .mockResolvedValue([order(1, closed), order(2, closed)])
  getOrderInfo()
  const shownStatuses = () => shownOrders().map(([, status]) => status)
  await vi.advanceTimersByTimeAsync(0)
  expect(shownStatuses()).toEqual([open, open])
  await vi.advanceTimersByTimeAsync(1000)
  expect(shownStatuses()).toEqual([closed, open])
  // The second answer has closed order 1, and the third closes order 2: the page asks again while
  // the state of an order is unknown.
  await vi.advanceTimersByTimeAsync(3000)
  expect(shownStatuses()).toEqual([closed, closed])
  // Resets the count but keeps the null response, so that any further attempt would be noticed.
  loadOpen.mockClear()
  await vi.advanceTimersByTimeAsync(3000)
  expect(loadOpen).not.toHaveBeenCalled()
})
