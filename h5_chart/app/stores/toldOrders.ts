/**
 * What became of an order is told once, though several pages of the app may know it: the one that has sent it, and those that
 * were opened or tapped meanwhile. The browser's database lets one page after the other look at what was told, and add to it:
 * the local storage has no lock, and a page that stood still reads there what it was before.
 */
import { watch } from 'vue'
import { answerTo, tableIn } from '../../database'
import { messageOf } from '../format/errors'
import { callNative } from '../host/bridge'
import { ApiError, isCancelled, requestCancel } from '../net/client'
import type { OrderRecord } from '../records'
import { useMainStore } from './main'
import { dropDoubt, type OrderInDoubt } from './ordersInDoubt'

const openTold = tableIn('toldOrders', 'told')
/** Far more than can go out until their time tells them from the next one. */
const mostTold = 200
/** ms after which a page goes on without the database: better twice than never. */
const longestConnecting = 3000
/** ms. Another page may stand still while it has its turn. */
const longestTurn = 10_000

/** The last taps and orders of which the trader was told on this phone, as far as this page has heard. */
const told = new Set<string>()
const tapMark = ({ sentAt }: OrderInDoubt) => String(sentAt)
const orderMark = (account: number | string, { orderId }: OrderRecord) => `${account} ${orderId}`
export const isOver = (doubt: OrderInDoubt): boolean => told.has(tapMark(doubt))
export const isTold = (account: number | string, order: OrderRecord): boolean => told.has(orderMark(account, order))

export const toldElsewhere = () => new ApiError(requestCancel, '', 'Another page of the app has told the trader.')
export const pause = (ms: number) => new Promise<undefined>((done) => setTimeout(done, ms))
export async function until(holds: () => boolean): Promise<void> {
  if (!holds()) await new Promise<void>((done) => watch(holds, () => done(), { once: true }))
}

const within = <Answer>(ms: number, answer: Promise<Answer>) => Promise.race([answer, pause(ms)]).catch(() => undefined)

/** Hears what all pages have told. Whoever wants to add to it has his turn until he waits for something else. */
export async function hearTold(mode: IDBTransactionMode): Promise<IDBObjectStore | undefined> {
  const table = await within(longestConnecting, openTold(mode))
  if (!table) return undefined
  const answer = answerTo<string[] | undefined>(table.get(0)).then((marks = []) => {
    for (const mark of marks) told.add(mark)
    return table
  })
  // Nobody waits for a page that only reads.
  if (mode === 'readonly') table.transaction.commit?.()
  return within(longestTurn, answer)
}
// Connects before there is something to tell.
hearTold('readonly')

/**
 * Settles like `outcome` when its user is there to be told, not the next one of the phone, and nobody else has told him. What
 * the service has answered counts in any case: what was found for the tap may have been another order.
 */
export async function tellOnce(
  outcome: Promise<OrderRecord>,
  doubt: OrderInDoubt,
  isLateAnswer = false,
): Promise<OrderRecord> {
  const main = useMainStore()
  const { accountId } = doubt.order
  const order = await outcome.catch(() => undefined)
  await until(() => String(main.uid) === doubt.uid)
  const table = await hearTold('readwrite')
  dropDoubt(doubt)
  if ((order && isTold(accountId, order)) || (isOver(doubt) && !isLateAnswer)) throw toldElsewhere()
  // The trader is told in the same go. If the page ends right then, the database forgets this, and the next one tells him.
  told.add(tapMark(doubt))
  if (order) told.add(orderMark(accountId, order))
  try {
    table?.put([...told].slice(-mostTold), 0)
  } catch (error) {
    // Whatever the database does, a position is none that has failed.
    console.warn('Other pages of the app may tell of this order, too', error)
  }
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
