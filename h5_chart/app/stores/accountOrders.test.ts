import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { chart_order_list, delete_all_order_list, type OrderRecord } from '../../webchart/engine'
import { eventBus } from '../eventBus'
import { tradeApi } from '../net/tradeApi'
import { getOrderInfo } from './accountOrders'
import { useMainStore } from './main'

const open = 5
const closed = 9
const order = (orderId: number, orderStatus = open) => ({ orderId, orderStatus }) as OrderRecord
const shownOrders = () => chart_order_list.map(({ orderId, orderStatus }) => [orderId, orderStatus])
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
  vi.useRealTimers()
})

test('a late response doesn’t reopen closed orders, and is ignored after a newer request or a sign-out', async () => {
  loadOpen.mockReturnValueOnce(respondLater([order(1), order(2), order(3)]))
  loadPast.mockResolvedValueOnce([order(2, closed)])
  getOrderInfo()
  eventBus.emit('order_socket', order(1, closed))
  await vi.advanceTimersByTimeAsync(1000)
  expect(shownOrders()).toEqual([
    [1, closed],
    [2, closed],
    [3, open],
  ])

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

test('if the service returns null instead of the open orders, the page finds a closed order among the past orders', async () => {
  eventBus.emit('order_socket', order(1))
  loadOpen.mockResolvedValue(null)
  // At first, the service can't return the past orders either.
  loadPast
    .mockResolvedValueOnce(null)
    .mockResolvedValueOnce(null)
    .mockResolvedValue([order(1, closed)])
  getOrderInfo()
  await vi.advanceTimersByTimeAsync(0)
  expect(shownOrders()).toEqual([[1, open]])
  await vi.advanceTimersByTimeAsync(1000)
  expect(shownOrders()).toEqual([[1, closed]])
  loadOpen.mockClear()
  await vi.advanceTimersByTimeAsync(3000)
  expect(loadOpen).not.toHaveBeenCalled()
})
