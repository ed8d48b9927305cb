import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { chart_order_list, delete_all_order_list, type OrderRecord } from '../../webchart/engine'
import { eventBus } from '../eventBus'
import { tradeApi } from '../net/tradeApi'
import { getOrderInfo } from './accountOrders'
import { useMainStore } from './main'

const held = 5
const closed = 9
const order = (orderId: number, orderStatus = held) => ({ orderId, orderStatus }) as OrderRecord
const shown = () => chart_order_list.map(({ orderId, orderStatus }) => [orderId, orderStatus])
const slowly = (orders: OrderRecord[]) => new Promise<OrderRecord[]>((answer) => setTimeout(() => answer(orders), 1000))

const askOpen = vi.spyOn(tradeApi, 'getOrderList')
const askPast = vi.spyOn(tradeApi, 'getHistoryOrderList')

beforeEach(() => {
  vi.useFakeTimers()
  setActivePinia(createPinia())
  Object.assign(useMainStore(), { uid: 7, acctId: 70 })
  askOpen.mockReset().mockResolvedValue([])
  askPast.mockReset().mockResolvedValue([])
})
afterEach(() => {
  delete_all_order_list()
  vi.useRealTimers()
})

test('an answer that was overtaken opens no order again', async () => {
  askOpen.mockReturnValueOnce(slowly([order(1), order(2), order(3)]))
  askPast.mockResolvedValueOnce([order(2, closed)])
  getOrderInfo()
  eventBus.emit('order_socket', order(1, closed))
  await vi.advanceTimersByTimeAsync(1000)
  expect(shown()).toEqual([
    [1, closed],
    [2, closed],
    [3, held],
  ])

  askOpen.mockReturnValueOnce(slowly([order(5)])).mockResolvedValueOnce([order(4)])
  getOrderInfo()
  getOrderInfo()
  await vi.advanceTimersByTimeAsync(1000)
  expect(shown().at(-1)).toEqual([4, held])
})

test('an order whose end was missed leaves the open ones of a service that has null for none', async () => {
  eventBus.emit('order_socket', order(1))
  askOpen.mockResolvedValue(null)
  // It can't tell of the past just now, either.
  askPast
    .mockResolvedValueOnce(null)
    .mockResolvedValueOnce(null)
    .mockResolvedValue([order(1, closed)])
  getOrderInfo()
  await vi.advanceTimersByTimeAsync(0)
  expect(shown()).toEqual([[1, held]])
  await vi.advanceTimersByTimeAsync(1000)
  expect(shown()).toEqual([[1, closed]])
  askOpen.mockClear()
  await vi.advanceTimersByTimeAsync(3000)
  expect(askOpen).not.toHaveBeenCalled()
})
