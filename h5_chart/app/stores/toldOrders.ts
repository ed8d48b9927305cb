/**
 * What became of an order is told once, though several pages of the app may know it: the one that has sent it, and those that
 * were opened or tapped meanwhile. Who tells stores that he does, and nobody else does then.
 */
import { watch } from 'vue'
import { messageOf } from '../format/errors'
import { callNative } from '../host/bridge'
import { ApiError, isCancelled, requestCancel } from '../net/client'
import type { OrderRecord } from '../records'
import { randomHex32, readStorage, removeStorage, storedText, writeStorage } from '../storage'
import { useMainStore } from './main'
import { dropDoubt, isOpen, type OrderInDoubt } from './ordersInDoubt'

/** By account, the numbers of the last orders that were told on this phone. */
const storedTold = 'ordersPlaced'
/** Far more than can go out until their time tells them from the next one. */
const mostTold = 100

const readTold = () => Object(readStorage(storedTold)) as Record<string, readonly string[]>
export const isTold = (account: string, { orderId }: OrderRecord): boolean =>
  (readTold()[account] ?? []).includes(String(orderId))
function noteTold(account: string, { orderId }: OrderRecord): void {
  const told = readTold()
  writeStorage(storedTold, { ...told, [account]: [...(told[account] ?? []), String(orderId)].slice(-mostTold) })
}

export const toldElsewhere = () => new ApiError(requestCancel, '', 'Another page of the app has told the trader.')
export const pause = (ms: number) => new Promise<undefined>((done) => setTimeout(done, ms))
export async function until(holds: () => boolean): Promise<void> {
  if (!holds()) await new Promise<void>((done) => watch(holds, () => done(), { once: true }))
}

/** The page that is about to tell. */
const storedTeller = 'orderTeller'
const thisPage = randomHex32()
/** ms in which every page gets to read what another one has stored. */
const moment = 1000

/**
 * Settles when it is this page's turn to tell, or all is told. The local storage has no lock, and two pages may hear of an order
 * in the same millisecond: so a page leaves its name there, and its turn has come when that still stands a moment later.
 */
async function awaitTurn(isOver: () => boolean, isSender: boolean): Promise<void> {
  const teller = () => storedText(storedTeller)
  // The page that has sent the order tells at once, and the others leave it the time for that. One that stood still hears what they
  // have stored meanwhile before its next timer, not sooner.
  await pause(isSender ? 0 : moment)
  let isTurn = isSender && !teller()
  let before: string | null = null
  while (!isTurn && !isOver()) {
    // A name that has stood for so long is that of a page which has ended.
    if (!teller() || teller() === before) writeStorage(storedTeller, thisPage)
    before = teller()
    await pause(moment)
    isTurn = teller() === thisPage
  }
  if (teller() === thisPage) removeStorage(storedTeller)
}

/**
 * Settles like `outcome` when its user is there to be told, not the next one of the phone, and it is for this page to tell him.
 * An answer that comes late counts though the doubt is over: what was found may have been another order.
 */
export async function tellOnce(
  outcome: Promise<OrderRecord>,
  doubt: OrderInDoubt,
  { isSender, isLate = false }: { isSender: boolean; isLate?: boolean },
): Promise<OrderRecord> {
  const main = useMainStore()
  const account = String(doubt.order.accountId)
  const order = await outcome.catch(() => undefined)
  const isOver = () => (order !== undefined && isTold(account, order)) || !(isLate || isOpen(doubt))
  await until(() => String(main.uid) === doubt.uid)
  await awaitTurn(isOver, isSender)
  if (isOver()) throw toldElsewhere()
  // The trader is told in the same go. If the phone ends the page right then, this mostly hasn't reached the disk either, and the
  // next page tells him: better twice than never.
  if (order) noteTold(account, order)
  dropDoubt(doubt)
  return outcome
}

const outcomes = { placed: 0, refused: 1 }

/** The host tells the trader, in the look of its own order screens. */
export async function report(order: Promise<OrderRecord>): Promise<void> {
  try {
    const data = await order
    callNative('addOrderItem', { state: outcomes.placed, data })
  } catch (error) {
    if (isCancelled(error)) return
    // An error's message isn't among the fields that travel as JSON.
    const message = messageOf(error)
    callNative('addOrderItem', { state: outcomes.refused, data: { ...Object(error), message } })
  }
}
