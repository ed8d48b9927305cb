/**
 * Orders of which the trader doesn't know yet whether they stand or have failed. They are stored: after a new start nobody would
 * know of them, nor would the app's other pages. Each page watches this, and loads the rest only when there is one.
 */
import { shallowRef } from 'vue'
import { isPlainRecord, omitKeys, readStorage, writeStorage } from '../storage'

export interface OrderWish {
  readonly symbolId?: string
  readonly accountId: number | string
  readonly orderType: number
}

export interface Tap {
  /** The order's size as the service writes it. */
  readonly lots: number
  /** Of the price on show, ms: the services' time, whatever the phone's clock says. */
  readonly priceTime: number
}

/** With what tells it from all others of its account. */
export interface OrderInDoubt {
  readonly uid: string
  readonly order: OrderWish
  readonly tap: Tap
  readonly sentAt: number
  /** Numbers of the orders that were there at the tap, as far as their time doesn't tell. */
  readonly known: readonly string[]
}

const storedDoubts = 'ordersInDoubt'
/** A user has one on an account, whose buttons are shut meanwhile. Whoever drops it changes nothing of the others. */
const keyOf = ({ uid, order }: OrderInDoubt) => `${storedDoubts} ${uid} ${order.accountId}`
/** ms after the tap. Later, the trader has seen himself what became of the order. */
const longestWait = 3_600_000

/** Counts what other pages store here. A page that wasn't seen may have missed it, so that counts, too. */
const changes = shallowRef(0)
const noteChange = () => {
  changes.value += 1
}
window.addEventListener('storage', ({ key }) => (key === null || key.startsWith(storedDoubts)) && noteChange())
window.addEventListener('pageshow', noteChange)
document.addEventListener('visibilitychange', noteChange)

/** Whoever watches this learns of other pages' orders, too. */
export function readDoubts(): readonly OrderInDoubt[] {
  void changes.value
  const keys = Object.keys(localStorage).filter((key) => key.startsWith(storedDoubts))
  const all: OrderInDoubt[] = keys.flatMap((key) => Object.values(Object(readStorage(key))))
  return all.filter(({ sentAt }) => Math.abs(Date.now() - sentAt) < longestWait)
}
/** Another page drops an order once it has told the trader. One that is missing with all the rest was lost. */
export function isDropped(doubt: OrderInDoubt): boolean {
  void changes.value
  const record = readStorage(keyOf(doubt))
  return isPlainRecord(record) && !(doubt.sentAt in record)
}

/** In a record by its time: what two pages store at the same time can be joined. */
export const storeDoubt = (doubt: OrderInDoubt) => writeStorage(keyOf(doubt), { [doubt.sentAt]: doubt })
export const dropDoubt = (doubt: OrderInDoubt) =>
  writeStorage(keyOf(doubt), omitKeys(readStorage(keyOf(doubt)), [String(doubt.sentAt)]))
