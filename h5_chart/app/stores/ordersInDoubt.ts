/**
 * Orders that are neither known to stand nor to have failed, by account. They are stored: after a new start nobody would know
 * of them. Each page reads this at its start, and loads the rest only when there is one.
 */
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
/** ms after the tap. Later, the trader has seen himself what became of the order. */
const longestWait = 3_600_000

export function readDoubts(): Record<string, OrderInDoubt> {
  // An older version of the page has stored a list.
  const stored = Object.values(Object(readStorage(storedDoubts))) as OrderInDoubt[]
  const recent = stored.filter(({ sentAt }) => Math.abs(Date.now() - sentAt) < longestWait)
  return Object.fromEntries(recent.map((doubt) => [doubt.order.accountId, doubt]))
}

export const writeDoubts = (doubts: object) => writeStorage(storedDoubts, doubts)
