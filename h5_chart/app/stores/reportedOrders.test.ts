/*
 * Checks that the outcome of an order reaches the user once, even when the database or the host
 * fails. The tests pass settled promises to the claim and reporting functions, then look at what
 * comes back. A new Pinia doesn't clear the reported keys, which the store module keeps in memory,
 * so each test creates orders with new ids.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { ApiError, noResponseError } from '../net/client'
import type { OrderRecord } from '../records'
import { useMainStore } from './main'
import { claimOrderReport, reportOrderToHost } from './reportedOrders'

beforeEach(() => {
  setActivePinia(createPinia())
  // Must match the `uid` of the created orders, because a claim waits until that user is signed
  // in.
  Object.assign(useMainStore(), { uid: 7 })
})

/**
 * Larger than the ids in other tests, because the results of those orders may still be marked as
 * reported in the database.
 */
let newestId = Date.now()
function createOrder() {
  const tap = { lots: 1, priceTime: 0 }
  // `++newestId` runs before the next line reads it, so `sentAt` and `orderId` are the same
  // number.
  const unconfirmedOrder = { uid: '7', order: { accountId: 70, orderType: 0 }, tap, sentAt: ++newestId, known: [] }
  return { unconfirmedOrder, order: { orderId: newestId } as OrderRecord }
}

test('a placed order is reported even if the database fails to store the report', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const put = vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementationOnce(() => {
    throw new DOMException('The transaction is over', 'TransactionInactiveError')
  })
  const { unconfirmedOrder, order } = createOrder()
  expect(await claimOrderReport(Promise.resolve(order), unconfirmedOrder)).toBe(order)
  expect(put).toHaveBeenCalledOnce()
})

test('a late response is reported unless the same result has been reported for the order', async () => {
  const { unconfirmedOrder, order } = createOrder()
  const noResponse = noResponseError()
  const refusal = new ApiError('1', '', 'No money')
  await expect(claimOrderReport(Promise.reject(noResponse), unconfirmedOrder)).rejects.toBe(noResponse)
  // Any two failures of an order share the key `<sentAt> failed`, so this refusal counts as
  // already reported, although its error differs.
  await expect(claimOrderReport(Promise.reject(refusal), unconfirmedOrder, true)).rejects.toMatchObject({
    code: 'ERR_CANCELED',
  })
  expect(await claimOrderReport(Promise.resolve(order), unconfirmedOrder, true)).toBe(order)

  // A late refusal is reported even after a success, because the search may have found another order.
  const secondOrder = createOrder()
  await claimOrderReport(Promise.resolve(secondOrder.order), secondOrder.unconfirmedOrder)
  await expect(claimOrderReport(Promise.reject(refusal), secondOrder.unconfirmedOrder, true)).rejects.toBe(refusal)
})

test('if the host throws an error when it gets a placed order, the order isn’t reported again as failed', async () => {
  const addOrderItem = vi.fn(() => {
    throw new Error('Java exception was raised during method invocation')
  })
  Object.assign(window, { native: { addOrderItem } })
  // The host is called outside the handlers of `then`, so its exception can't reach the one that
  // reports a refusal.
  await expect(reportOrderToHost(Promise.resolve(createOrder().order))).rejects.toThrow('Java')
  expect(addOrderItem).toHaveBeenCalledOnce()
})
