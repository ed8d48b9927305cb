import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { client } from '../net/tradeApi'
import type { OrderRecord } from '../records'
import { useMainStore } from '../stores/main'
import {
  readUnconfirmedOrders,
  removeUnconfirmedOrder,
  storeUnconfirmedOrder,
  type UnconfirmedOrder,
} from '../stores/unconfirmedOrders'
import { areOrdersBlocked, sendOrder } from './sendOrder'

test('an order blocks only the account on which it was placed, and its result is reported only to the user who placed it', async () => {
  setActivePinia(createPinia())
  const main = useMainStore()
  let respond = (_order: OrderRecord) => {}
  const response = new Promise<OrderRecord>((resolve) => {
    respond = resolve
  })
  vi.spyOn(client, 'post').mockReturnValue(response as Promise<never>)
  const reportResult = vi.fn()
  Object.assign(main, { uid: 7, acctId: 70 })
  sendOrder({ orderType: 0, ticketAmount: 10, price: 1 }).then(reportResult)
  expect(areOrdersBlocked()).toBe(true)
  main.acctId = 71
  expect(areOrdersBlocked()).toBe(false)

  // Two users may share an account.
  Object.assign(main, { uid: 8, acctId: 70 })
  expect(areOrdersBlocked()).toBe(true)
  respond({ orderId: 1, symbolId: '5625', orderType: 0, orderStatus: 5 })
  await expect.poll(areOrdersBlocked).toBe(false)
  // The order stays stored, because the page may be closed before its user returns.
  expect([reportResult.mock.calls, readUnconfirmedOrders()]).toMatchObject([[], [{ uid: '7' }]])
  Object.assign(main, { uid: '7' })
  expect([areOrdersBlocked(), reportResult.mock.calls]).toEqual([true, []])
  await expect.poll(() => reportResult.mock.calls).toMatchObject([[{ orderId: 1 }]])
  expect(areOrdersBlocked()).toBe(false)
  await expect.poll(readUnconfirmedOrders).toEqual([])
})

test('a removed unconfirmed order doesn’t come back when many orders on another account are removed after it', () => {
  const sentAt = Date.now() - 60_000
  const orders = Array.from({ length: 100 }, (_, i): UnconfirmedOrder => {
    const order = { accountId: i === 0 ? 70 : 71, orderType: 0 }
    return { uid: '7', order, tap: { lots: 1, priceTime: sentAt }, sentAt: sentAt + i, known: [] }
  })
  for (const order of orders) {
    storeUnconfirmedOrder(order)
    removeUnconfirmedOrder(order)
  }
  expect(readUnconfirmedOrders()).toEqual([])
})
