/*
 * Lets the noting of a told order fail and checks that `tellOnce` still returns the placed order.
 */
import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import type { OrderRecord } from '../records'
import { useMainStore } from './main'
import { tellOnce } from './toldOrders'

test('a position is told as one, though the database refuses to note that', async () => {
  setActivePinia(createPinia())
  // Must equal `doubt.uid` as text, or `tellOnce` would go on waiting for that user.
  Object.assign(useMainStore(), { uid: 7 })
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const put = vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(() => {
    throw new DOMException('The transaction is over', 'TransactionInactiveError')
  })
  // The database may still have the orders of other tests.
  const order = { orderId: Date.now() } as OrderRecord
  const tap = { lots: 1, priceTime: 0 }
  const doubt = { uid: '7', order: { accountId: 70, orderType: 0 }, tap, sentAt: Date.now(), known: [] }
  expect(await tellOnce(Promise.resolve(order), doubt)).toBe(order)
  // Shows that the write was tried, so the error was really thrown and caught.
  expect(put).toHaveBeenCalledOnce()
})
