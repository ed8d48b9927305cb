/**
 * What became of an order is told once, though several pages of the app may know it: the one that has sent it, and those that
 * were opened or seen meanwhile. The browser's database lets one page after the other look at what was told, and add to it:
 * the local storage has no lock, and a page that stood still reads there what it was before.
 */
import { shallowReactive, watch } from 'vue'
import { answerTo, tableIn } from '../../database'
import { messageOf } from '../format/errors'
import { callNative } from '../host/bridge'
import { ApiError, isCancelled, requestCancel } from '../net/client'
import type { OrderRecord } from '../records'
import { until } from '../waitUntil'
import { useMainStore } from './main'
import { dropDoubt, isDropped, type OrderInDoubt, readDoubts } from './unconfirmedOrders'

const openTold = tableIn('toldOrders', 'told')
/** Far more than can go out until their time tells them from the next one. */
const mostTold = 200
/** ms after which a page goes on without the database: the trader waits for the word. A healthy one answers in a few. */
const longestTurn = 1000

/** The last taps and orders of which the trader was told on this phone, as far as this page has heard. */
const told = shallowReactive(new Set<string>())
const tapMark = ({ sentAt }: OrderInDoubt) => String(sentAt)
const orderMark = (account: number | string, { orderId }: OrderRecord) => `${account} ${orderId}`
/** Of a tap that has failed, beside its own. */
const failureMark = ({ sentAt }: OrderInDoubt) => `${sentAt} failed`
/** The database may be too slow to tell. */
export const isOver = (doubt: OrderInDoubt): boolean => told.has(tapMark(doubt)) || isDropped(doubt)
export const isTold = (account: number | string, order: OrderRecord): boolean => told.has(orderMark(account, order))
/** Numbers of the account's orders of which the trader was told. */
export function toldOf(account: number | string): readonly string[] {
  const start = `${account} `
  return [...told].filter((mark) => mark.startsWith(start)).map((mark) => mark.slice(start.length))
}

export const toldElsewhere = () => new ApiError(requestCancel, '', 'Another page of the app has told the trader.')
export const pause = (ms: number) => new Promise<undefined>((done) => setTimeout(done, ms))

const soon = <Answer>(answer: Promise<Answer>) => Promise.race([answer, pause(longestTurn)]).catch(() => undefined)

/** Hears what all pages have told. Whoever wants to add to it has his turn until he waits for something else. */
async function takeTurn(mode: IDBTransactionMode): Promise<IDBObjectStore> {
  const table = await openTold(mode)
  const answer = answerTo<string[] | undefined>(table.get(0))
  // Nobody waits for a page that only reads.
  if (mode === 'readonly') table.transaction.commit?.()
  for (const mark of (await answer) ?? []) told.add(mark)
  return table
}
export const hearTold = (): Promise<unknown> => soon(takeTurn('readonly'))
// Connects before there is something to tell.
hearTold()
// Whoever has told the trader drops the order.
watch(readDoubts, hearTold)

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
  const isThere = () => String(main.uid) === doubt.uid
  const order = await outcome.catch(() => undefined)
  const fate = order ? orderMark(doubt.order.accountId, order) : failureMark(doubt)
  let turn: Promise<IDBObjectStore>
  do {
    await until(isThere)
    turn = takeTurn('readwrite')
    await soon(turn)
  } while (!isThere())
  // Behind the word: if the page ends right then, the next one tells him. Better twice than never.
  setTimeout(() => dropDoubt(doubt))
  if (told.has(fate) || (isOver(doubt) && !isLateAnswer)) throw toldElsewhere()
  const news = [tapMark(doubt), fate]
  for (const mark of news) told.add(mark)
  // The trader is told in the same go, or has been by the time that a slow database gives this page its turn.
  turn
    .then((table) => table.put([...told, ...news].slice(-mostTold), 0))
    .catch((error) => console.warn('Other pages of the app may tell of this order, too', error))
  return outcome
}

const outcomes = { placed: 0, refused: 1 } as const

/** The host tells the trader, in the look of its own order screens. */
export async function report(order: Promise<OrderRecord>): Promise<void> {
  const news = await order.then(
    (data) => ({ state: outcomes.placed, data }),
    // An error's message isn't among the fields that travel as JSON.
    (error) =>
      !isCancelled(error) && { state: outcomes.refused, data: { ...Object(error), message: messageOf(error) } },
  )
  if (news) callNative('addOrderItem', news)
}
