/**
 * Orders of which the trader doesn't know yet whether they stand or have failed. They are stored: after a new start nobody would
 * know of them. Each page reads this at its start, and loads the rest only when there is one.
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

const readAll = () => Object.values(Object(readStorage(storedDoubts))) as OrderInDoubt[]
/** A record: what two pages store in it at the same time can be joined. */
const writeAll = (doubts: readonly OrderInDoubt[]) =>
  writeStorage(storedDoubts, Object.fromEntries(doubts.map((doubt) => [doubt.sentAt, doubt])))

export const readDoubts = (): readonly OrderInDoubt[] =>
  readAll().filter(({ sentAt }) => Math.abs(Date.now() - sentAt) < longestWait)

export const storeDoubt = (doubt: OrderInDoubt) => writeAll([...readDoubts(), doubt])
export const dropDoubt = ({ sentAt }: OrderInDoubt) => writeAll(readAll().filter((doubt) => doubt.sentAt !== sentAt))
