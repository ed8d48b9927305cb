import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { client } from '../net/tradeApi'
import type { OrderRecord } from '../records'
import { useMainStore } from '../stores/main'
import { dropDoubt, type OrderInDoubt, readDoubts, storeDoubt } from '../stores/unconfirmedOrders'
import { isSending, sendOrder } from './sendOrder'

test('an order shuts the buttons of its own account, and only its own user hears of it', async () => {
  setActivePinia(createPinia())
  const main = useMainStore()
  let answer = (_order: OrderRecord) => {}
  const awaited = new Promise<OrderRecord>((done) => {
    answer = done
  })
  vi.spyOn(client, 'post').mockReturnValue(awaited as Promise<never>)
  const told = vi.fn()
  Object.assign(main, { uid: 7, acctId: 70 })
  sendOrder({ orderType: 0, ticketAmount: 10, price: 1 }).then(told)
  expect(isSending()).toBe(true)
  main.acctId = 71
  expect(isSending()).toBe(false)

  // An account may be of two users.
  Object.assign(main, { uid: 8, acctId: 70 })
  expect(isSending()).toBe(true)
  answer({ orderId: 1, symbolId: '5625', orderType: 0, orderStatus: 5 })
  await expect.poll(isSending).toBe(false)
  // The page may end before he is back.
  expect([told.mock.calls, readDoubts()]).toMatchObject([[], [{ uid: '7' }]])
  Object.assign(main, { uid: '7' })
  expect([isSending(), told.mock.calls]).toEqual([true, []])
  await expect.poll(() => told.mock.calls).toMatchObject([[{ orderId: 1 }]])
  expect(isSending()).toBe(false)
  await expect.poll(readDoubts).toEqual([])
})

test('an order that is over stays so, however many follow on another account', () => {
  const sentAt = Date.now() - 60_000
  const orders = Array.from({ length: 100 }, (_, i): OrderInDoubt => {
    const order = { accountId: i === 0 ? 70 : 71, orderType: 0 }
    return { uid: '7', order, tap: { lots: 1, priceTime: sentAt }, sentAt: sentAt + i, known: [] }
  })
  for (const order of orders) {
    storeDoubt(order)
    dropDoubt(order)
  }
  expect(readDoubts()).toEqual([])
})
