/*
 * Runs `sendOrder` against a mocked server call to check when an account is blocked and who hears
 * an order's result. The later tests work directly on the stored unconfirmed orders, which the
 * tests in this file share.
 */
import { createPinia, setActivePinia } from 'pinia'
import { expect, onTestFinished, test, vi } from 'vitest'
import { client } from '../net/tradeApi'
import type { OrderRecord } from '../records'
import { isStorageRestored } from '../storage'
import { useMainStore } from '../stores/main'
import { useReplayStore } from '../stores/replay'
import {
  readUnconfirmedOrders,
  removeUnconfirmedOrder,
  storeUnconfirmedOrder,
  type UnconfirmedOrder,
} from '../stores/unconfirmedOrders'
import { ReplayMode } from '../tables/replay'
import { areOrdersBlocked, sendOrder } from './sendOrder'

test('an order blocks only the account on which it was placed, and its result is reported only to the user who placed it', async () => {
  setActivePinia(createPinia())
  const main = useMainStore()
  // Replaced by the promise's `resolve` on the next lines, so the test decides when the server
  // answers.
  let respond = (_order: OrderRecord) => {}
  const response = new Promise<OrderRecord>((resolve) => {
    respond = resolve
  })
  // The pending promise keeps the order unanswered until `respond` is called.
  vi.spyOn(client, 'post').mockReturnValue(response as Promise<never>)
  const reportResult = vi.fn()
  Object.assign(main, { uid: 7, acctId: 70 })
  sendOrder({ orderType: 0, ticketAmount: 10, price: 1 }).then(reportResult)
  // Checked without waiting: the block must exist as soon as `sendOrder` returns, or a quick
  // second tap could send another order.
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
  // The id is text here but was the number 7 when the order was sent. Both must match the stored
  // '7'.
  Object.assign(main, { uid: '7' })
  // The stored order blocks the account again at once, before its result is reported.
  expect([areOrdersBlocked(), reportResult.mock.calls]).toEqual([true, []])
  await expect.poll(() => reportResult.mock.calls).toMatchObject([[{ orderId: 1 }]])
  expect(areOrdersBlocked()).toBe(false)
  await expect.poll(readUnconfirmedOrders).toEqual([])
})

test('live orders are blocked until the storage is restored, because it may contain an unconfirmed order', () => {
  setActivePinia(createPinia())
  isStorageRestored.value = false
  // The flag is module state, so it is put back even if an expectation fails.
  onTestFinished(() => {
    isStorageRestored.value = true
  })
  expect(areOrdersBlocked()).toBe(true)
  useReplayStore().setReplayMode(ReplayMode.DRILL)
  expect(areOrdersBlocked(), 'in a replay').toBe(false)
})

const aMinuteAgo = Date.now() - 60_000
/** Creates an unconfirmed order. Orders with different numbers were sent at different times. */
function createUnconfirmedOrder(uid: string, accountId: number, number: number): UnconfirmedOrder {
  const tap = { lots: 1, priceTime: aMinuteAgo }
  // `number` shifts the time by milliseconds, which keeps orders of the same user and account
  // distinct.
  return { uid, order: { accountId, orderType: 0 }, tap, sentAt: aMinuteAgo + number, known: [] }
}

test('users who share an account have separate unconfirmed orders', () => {
  const orders = ['7', '8'].map((uid, i) => createUnconfirmedOrder(uid, 70, i))
  for (const order of orders) storeUnconfirmedOrder(order)
  expect(readUnconfirmedOrders()).toHaveLength(2)
  // Empties the storage, because the next test expects no orders at its end.
  for (const order of orders) removeUnconfirmedOrder(order)
})

test('a removed unconfirmed order doesn’t come back when many orders on another account are removed after it', () => {
  // Only the first order is on account 70; the other 99 are on 71.
  const orders = Array.from({ length: 100 }, (_, i) => createUnconfirmedOrder('7', i === 0 ? 70 : 71, i))
  for (const order of orders) {
    storeUnconfirmedOrder(order)
    removeUnconfirmedOrder(order)
  }
  expect(readUnconfirmedOrders()).toEqual([])
})
