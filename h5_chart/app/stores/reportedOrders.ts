/**
 * Makes sure that the result of an order is reported to the user only once. Several pages of the app may know the
 * result: the page that has sent the order, and pages that were opened or shown since.
 *
 * The pages share a list of reported results in the browser's database, where only one page at a time can read and
 * extend the list. The local storage has no such lock, and a page that was suspended reads outdated values there.
 */
import { shallowReactive, watch } from 'vue'
import { createTableOpener, resultOf } from '../../database'
import { messageOf } from '../format/errors'
import { callNative } from '../host/bridge'
import { ApiError, isCancelled, requestCancel } from '../net/client'
import type { OrderRecord } from '../records'
import { waitUntil } from '../waitUntil'
import { useMainStore } from './main'
import { isRemoved, readUnconfirmedOrders, removeUnconfirmedOrder, type UnconfirmedOrder } from './unconfirmedOrders'

const openTable = createTableOpener('toldOrders', 'told')
/**
 * Maximum number of stored keys (see `reportedResults`). Only recent orders need a key, because older ones are
 * recognised by their time.
 */
const maxStoredKeys = 200
/**
 * Maximum time to wait for the database, ms, because the user waits for the result. A healthy
 * database responds in a few ms.
 */
const databaseTimeout = 1000

/**
 * Keys of the orders whose results have been reported to the user on this phone, as far as this page knows. Created by
 * `sentOrderKey`, `orderKey` and `failureKey`.
 */
const reportedResults = shallowReactive(new Set<string>())
const sentOrderKey = ({ sentAt }: UnconfirmedOrder) => String(sentAt)
const orderKey = (account: number | string, { orderId }: OrderRecord) => `${account} ${orderId}`
/** The key of an order that has failed. It is stored together with the `sentOrderKey`. */
const failureKey = ({ sentAt }: UnconfirmedOrder) => `${sentAt} failed`
/**
 * Whether the result of an order has been reported to the user. Also checks the local storage (`isRemoved`), because
 * the database may respond late.
 */
export const isOver = (order: UnconfirmedOrder): boolean => reportedResults.has(sentOrderKey(order)) || isRemoved(order)
export const isReported = (account: number | string, order: OrderRecord): boolean =>
  reportedResults.has(orderKey(account, order))
/** Returns the ids of the account's orders whose results have been reported. */
export function reportedOrderIds(account: number | string): readonly string[] {
  const prefix = `${account} `
  return [...reportedResults].filter((key) => key.startsWith(prefix)).map((key) => key.slice(prefix.length))
}

export const reportedElsewhereError = () =>
  new ApiError(requestCancel, '', 'Another page of the app has told the trader.')
export const delay = (ms: number) => new Promise<undefined>((done) => setTimeout(done, ms))

const withTimeout = <Result>(result: Promise<Result>) =>
  Promise.race([result, delay(databaseTimeout)]).catch(() => undefined)

/**
 * Opens the database table with the results that all pages have reported, and adds them to `reportedResults`.
 * "readwrite" locks the table for other pages. The lock ends as soon as the caller awaits anything but the database.
 */
async function openAndReadTable(mode: IDBTransactionMode): Promise<IDBObjectStore> {
  const table = await openTable(mode)
  const storedKeys = resultOf<string[] | undefined>(table.get(0))
  // Ends the transaction at once, so that other pages needn't wait for a page that only reads.
  if (mode === 'readonly') table.transaction.commit?.()
  for (const key of (await storedKeys) ?? []) reportedResults.add(key)
  return table
}
export const refreshReportedOrders = (): Promise<unknown> => withTimeout(openAndReadTable('readonly'))
// Reads the table at the start, so that the database is already open when there is a result to report.
refreshReportedOrders()
// Reads the table again when the unconfirmed orders change: a page that reports a result also
// removes the order from these.
watch(readUnconfirmedOrders, refreshReportedOrders)

/**
 * Makes sure that only one page reports the outcome of an order. Settles like `outcome` on the page that must report
 * it, and rejects on all others. Waits until the order's user is signed in, so that no other user gets the report.
 *
 * Set `isLateResponse` if `outcome` is a response that has arrived after a result was reported. It is then reported,
 * too, unless it has the same result: the first result may come from a search that has found the wrong order.
 */
export async function claimOrderReport(
  outcome: Promise<OrderRecord>,
  unconfirmedOrder: UnconfirmedOrder,
  isLateResponse = false,
): Promise<OrderRecord> {
  const main = useMainStore()
  const isUserSignedIn = () => String(main.uid) === unconfirmedOrder.uid
  const placedOrder = await outcome.catch(() => undefined)
  const resultKey = placedOrder ? orderKey(unconfirmedOrder.order.accountId, placedOrder) : failureKey(unconfirmedOrder)
  let table: Promise<IDBObjectStore>
  do {
    await waitUntil(isUserSignedIn)
    table = openAndReadTable('readwrite')
    await withTimeout(table)
  } while (!isUserSignedIn())
  // Remove the unconfirmed order only after the report. If the page closes before, the next one may report again:
  // better twice than never.
  setTimeout(() => removeUnconfirmedOrder(unconfirmedOrder))
  if (reportedResults.has(resultKey) || (isOver(unconfirmedOrder) && !isLateResponse)) throw reportedElsewhereError()
  const newKeys = [sentOrderKey(unconfirmedOrder), resultKey]
  for (const key of newKeys) reportedResults.add(key)
  // Don't wait for the database. The user gets the report now, even if the database is slow.
  table
    .then((openedTable) => openedTable.put([...reportedResults, ...newKeys].slice(-maxStoredKeys), 0))
    .catch((error) => console.warn('Other pages of the app may tell of this order, too', error))
  return outcome
}

const resultStates = { placed: 0, refused: 1 } as const

/**
 * Reports the result of an order to the host, which shows it to the user like the results of its own order screens.
 * Does nothing if another page reports the result.
 */
export async function reportOrderToHost(outcome: Promise<OrderRecord>): Promise<void> {
  const message = await outcome.then(
    (data) => ({ state: resultStates.placed, data }),
    // Adds the message, because JSON leaves out the message of an error.
    (error) =>
      !isCancelled(error) && { state: resultStates.refused, data: { ...Object(error), message: messageOf(error) } },
  )
  if (message) callNative('addOrderItem', message)
}
