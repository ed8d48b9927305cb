/**
 * Orders that have been sent, but whose result (placed or refused) the user doesn't know yet.
 *
 * They are stored, so that other pages of the app and the next start know of them. Each page watches this list, and
 * loads the code for orders if there is such an order.
 */
import { shallowRef } from 'vue'
import { unconfirmedOrderPrefix as keyPrefix } from '../../storageBackup'
import { readStorage, writeStorage } from '../storage'

export interface OrderSummary {
  readonly symbolId?: string
  readonly accountId: number | string
  readonly orderType: number
}

/** What the user saw when tapping BUY or SELL. */
export interface OrderTap {
  /** The size of the order, in the service's unit. */
  readonly lots: number
  /** Time of the visible price, ms. It comes from the services' clock, because the phone's clock may be wrong. */
  readonly priceTime: number
}

/** An order without a known result, and what distinguishes it from other orders of its account. */
export interface UnconfirmedOrder {
  readonly uid: string
  readonly order: OrderSummary
  readonly tap: OrderTap
  /** Time when the order was sent, ms. Identifies the order. */
  readonly sentAt: number
  /**
   * Numbers of the orders that existed at the time of the tap. Orders that can be recognised as older by their
   * opening time may be missing.
   */
  readonly known: readonly string[]
}

/**
 * Storage key of an order. A user has only one unconfirmed order on an account, because the order
 * buttons are disabled meanwhile.
 */
const storageKeyOf = ({ uid, order }: UnconfirmedOrder) => `${keyPrefix} ${uid} ${order.accountId}`
/**
 * Storage key of the list of removed orders, which contains their `sentAt`. The orders themselves stay in the storage
 * until new ones replace them. If pages deleted them, a page that was suspended might delete a newer order by mistake.
 */
const removedOrdersKey = `${keyPrefix} dropped`
/**
 * Maximum time for which an order counts as unconfirmed, ms. An older order needs no report, because the user
 * knows its result by then.
 */
const maxAgeMs = 3_600_000
const isRecent = (sentAt: number) => Math.abs(Date.now() - sentAt) < maxAgeMs

/**
 * Counts changes, so that watchers read the stored orders again. Increases when another page may have changed an order,
 * and when this page becomes visible, because a hidden page may miss a change.
 */
const changeCount = shallowRef(0)
const countChange = () => {
  changeCount.value += 1
}
window.addEventListener('storage', ({ key }) => (key === null || key.startsWith(keyPrefix)) && countChange())
window.addEventListener('pageshow', countChange)
document.addEventListener('visibilitychange', countChange)

const readRemovedOrderTimes = (): readonly number[] => Object.values(Object(readStorage(removedOrdersKey)))
/** Whether a page has removed the order, after it reported the result to the user. */
export function isRemoved({ sentAt }: UnconfirmedOrder): boolean {
  void changeCount.value
  return readRemovedOrderTimes().includes(sentAt)
}
/** Returns the unconfirmed orders of all pages of the app. A watcher also runs when another page changes them. */
export function readUnconfirmedOrders(): readonly UnconfirmedOrder[] {
  void changeCount.value
  const keys = Object.keys(localStorage).filter((key) => key.startsWith(keyPrefix) && key !== removedOrdersKey)
  const orders: UnconfirmedOrder[] = keys.flatMap((key) => Object.values(Object(readStorage(key))))
  return orders.filter((order) => isRecent(order.sentAt) && !isRemoved(order))
}

/**
 * Stores an order in a record, with `sentAt` as the key. If two pages store orders at the same time, their records can
 * then be merged without losing an order.
 */
export const storeUnconfirmedOrder = (order: UnconfirmedOrder) =>
  writeStorage(storageKeyOf(order), { [order.sentAt]: order })
export function removeUnconfirmedOrder(order: UnconfirmedOrder): void {
  if (!isRemoved(order)) writeStorage(removedOrdersKey, [...readRemovedOrderTimes().filter(isRecent), order.sentAt])
}
