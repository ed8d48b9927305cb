import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { ApiError, noAnswer } from '../net/client'
import type { OrderRecord } from '../records'
import { useMainStore } from './main'
import { report, tellOnce } from './reportedOrders'

beforeEach(() => {
  setActivePinia(createPinia())
  Object.assign(useMainStore(), { uid: 7 })
})

/** The database may still have those of other tests. */
let newest = Date.now()
function startOrder() {
  const tap = { lots: 1, priceTime: 0 }
  const doubt = { uid: '7', order: { accountId: 70, orderType: 0 }, tap, sentAt: ++newest, known: [] }
  return { doubt, order: { orderId: newest } as OrderRecord }
}

test('a position is told as one, though the database refuses to note that', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const put = vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementationOnce(() => {
    throw new DOMException('The transaction is over', 'TransactionInactiveError')
  })
  const { doubt, order } = startOrder()
  expect(await tellOnce(Promise.resolve(order), doubt)).toBe(order)
  expect(put).toHaveBeenCalledOnce()
})

test('a late answer is told when it says more than what was told for the tap', async () => {
  const { doubt, order } = startOrder()
  const lost = noAnswer()
  const refusal = new ApiError('1', '', 'No money')
  await expect(tellOnce(Promise.reject(lost), doubt)).rejects.toBe(lost)
  await expect(tellOnce(Promise.reject(refusal), doubt, true)).rejects.toMatchObject({ code: 'ERR_CANCELED' })
  expect(await tellOnce(Promise.resolve(order), doubt, true)).toBe(order)

  // What was found for the tap may have been another order.
  const other = startOrder()
  await tellOnce(Promise.resolve(other.order), other.doubt)
  await expect(tellOnce(Promise.reject(refusal), other.doubt, true)).rejects.toBe(refusal)
})

test('a host that fails at the word about a position isn’t told that the order has failed', async () => {
  const addOrderItem = vi.fn(() => {
    throw new Error('Java exception was raised during method invocation')
  })
  Object.assign(window, { native: { addOrderItem } })
  await expect(report(Promise.resolve(startOrder().order))).rejects.toThrow('Java')
  expect(addOrderItem).toHaveBeenCalledOnce()
})
