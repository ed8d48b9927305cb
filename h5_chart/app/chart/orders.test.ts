/*
 * Checks how loads of orders, pushed orders and sent orders interact when answers are late or
 * lost. The trade service is mocked and the clock faked, so a test decides by advancing the time
 * which answer comes first. Results are read from the engine's order list, which outlives a test
 * and is therefore emptied after each one.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { chart_order_list, delete_all_order_list, type OrderRecord } from '../../webchart/engine'
import { eventBus } from '../eventBus'
import { ApiError } from '../net/client'
import { tradeApi } from '../net/tradeApi'
import { useMainStore } from '../stores/main'
import { getOrderInfo, sendOrder } from './orders'

const held = 5
const closed = 9
const order = (orderId: number, orderStatus = held) => ({ orderId, orderStatus }) as OrderRecord
const shown = () => chart_order_list.map(({ orderId, orderStatus }) => [orderId, orderStatus])
const slowly = (orders: OrderRecord[]) => new Promise<OrderRecord[]>((answer) => setTimeout(() => answer(orders), 1000))
const lost = new ApiError('Network Error', '', 'No answer')

const askOpen = vi.spyOn(tradeApi, 'getOrderList')
const askPast = vi.spyOn(tradeApi, 'getHistoryOrderList')
const send = vi.spyOn(tradeApi, 'createOrder')

beforeEach(() => {
  vi.useFakeTimers()
  setActivePinia(createPinia())
  Object.assign(useMainStore(), { uid: 7, acctId: 70 })
  askOpen.mockReset().mockResolvedValue([])
  askPast.mockReset().mockResolvedValue({ pageDatas: [] })
  send.mockReset()
})
afterEach(() => {
  delete_all_order_list()
  vi.useRealTimers()
})

test('an answer that was overtaken opens no order again', async () => {
  // The push for order 1 and the past order 2 arrive during the second that this answer takes. It
  // still has both as held, so only order 3 is taken from it.
  askOpen.mockReturnValueOnce(slowly([order(1), order(2), order(3)]))
  askPast.mockResolvedValueOnce({ pageDatas: [order(2, closed)] })
  getOrderInfo()
  eventBus.emit('order_socket', order(1, closed))
  await vi.advanceTimersByTimeAsync(1000)
  expect(shown()).toEqual([
    [1, closed],
    [2, closed],
    [3, held],
  ])

  askOpen.mockReturnValueOnce(slowly([order(5)])).mockResolvedValueOnce([order(4)])
  // The second call replaces the set that marks the newest load, so the slow answer with order 5
  // is dropped.
  getOrderInfo()
  getOrderInfo()
  await vi.advanceTimersByTimeAsync(1000)
  expect(shown().at(-1)).toEqual([4, held])
})

test('an order without an answer fails once the orders are there, and holds back every other until then', async () => {
  send.mockRejectedValueOnce(lost)
  askOpen.mockRejectedValueOnce(lost).mockResolvedValue([order(1)])
  const outcomes: string[] = []
  const note = (name: string) => [() => outcomes.push(`${name} sent`), () => outcomes.push(name)] as const
  sendOrder({}).then(...note('first'))
  // The first load has failed and waits for its retry, so the second order gets the pending
  // question instead of being sent.
  await vi.advanceTimersByTimeAsync(500)
  sendOrder({}).then(...note('second'))
  await vi.advanceTimersByTimeAsync(0)
  expect(outcomes).toEqual([])
  await vi.advanceTimersByTimeAsync(1000)
  expect(shown()).toEqual([[1, held]])
  expect(outcomes).toEqual(['first', 'second'])
  expect(send).toHaveBeenCalledTimes(1)

  send.mockResolvedValueOnce(order(2))
  await sendOrder({})
  send.mockRejectedValueOnce(new ApiError('1', '', 'The market is closed.'))
  await expect(sendOrder({})).rejects.toThrow('closed')
  // Still the failed load and its retry: a refusal is an answer and starts no load.
  expect(askOpen).toHaveBeenCalledTimes(2)
})
