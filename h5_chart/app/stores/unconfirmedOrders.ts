/**
 * Orders of which the trader doesn't know yet whether they stand or have failed. They are stored: after a new start nobody would
 * know of them, nor would the app's other pages. Each page watches this, and loads the rest only when there is one.
 */
import { shallowRef } from 'vue'
import { readStorage, writeStorage } from '../storage'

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
/** A user has one on an account, whose buttons are shut meanwhile. */
const keyOf = ({ uid, order }: OrderInDoubt) => `${storedDoubts} ${uid} ${order.accountId}`
/**
 * The tombstones of those that are over: their times. The orders stay where they were stored, until the next one: a page that stood
 * still notes it late, and would take that one away.
 */
const droppedKey = `${storedDoubts} dropped`
/** ms after the tap. Later, the trader has seen himself what became of the order. */
const longestWait = 3_600_000
const isRecent = (sentAt: number) => Math.abs(Date.now() - sentAt) < longestWait

/** Counts what other pages store here. A page that wasn't seen may have missed it, so that counts, too. */
const changes = shallowRef(0)
const noteChange = () => {
  changes.value += 1
}
window.addEventListener('storage', ({ key }) => (key === null || key.startsWith(storedDoubts)) && noteChange())
window.addEventListener('pageshow', noteChange)
document.addEventListener('visibilitychange', noteChange)

const readDropped = (): readonly number[] => Object.values(Object(readStorage(droppedKey)))
/** Another page drops an order once it has told the trader. */
export function isDropped({ sentAt }: OrderInDoubt): boolean {
  void changes.value
  return readDropped().includes(sentAt)
}
/** Whoever watches this learns of other pages' orders, too. */
export function readDoubts(): readonly OrderInDoubt[] {
  void changes.value
  const keys = Object.keys(localStorage).filter((key) => key.startsWith(storedDoubts) && key !== droppedKey)
  const all: OrderInDoubt[] = keys.flatMap((key) => Object.values(Object(readStorage(key))))
  return all.filter((doubt) => isRecent(doubt.sentAt) && !isDropped(doubt))
}

/** In a record by its time: what two pages store at the same time can be joined. */
export const storeDoubt = (doubt: OrderInDoubt) => writeStorage(keyOf(doubt), { [doubt.sentAt]: doubt })
export function dropDoubt(doubt: OrderInDoubt): void {
  if (!isDropped(doubt)) writeStorage(droppedKey, [...readDropped().filter(isRecent), doubt.sentAt])
}
