/**
 * The one order that may be on its way to an account, whichever screen has sent it. The buttons of all are shut until it is
 * known to stand or to have failed, which takes a while when its answer is lost. Another account, or a replay, isn't held up.
 * Each page loads this at its start when the last one has left an order in doubt, whatever it shows.
 */
import { shallowReactive } from 'vue'
import { messageOf } from '../format/errors'
import { callNative } from '../host/bridge'
import { isCancelled } from '../net/client'
import type { OrderRecord } from '../records'
import { isStorageWhole } from '../storage'
import { useMainStore } from '../stores/main'
import { ordersLeft, settle, until } from '../stores/newOrder'
import { useOrderStore } from '../stores/order'
import { useReplayStore } from '../stores/replay'
import type { OrderRequest } from '../trading/opening'
import { noteNewTrade, readingTime } from '../widgets/costlyTap'

const accountNow = () => (useReplayStore().isReplay ? 'replay' : String(useMainStore().acctId))
const userNow = () => String(useMainStore().uid)

/** Accounts with an order on its way. */
const busy = shallowReactive(new Set<string>())
/** By account, the kind of an order whose answer takes so long that its button says so. */
const late = shallowReactive(new Map<string, number>())

/** The last page on this phone may have left one of which nobody knows yet. */
export const isSending = () => busy.has(accountNow()) || !(isStorageWhole.value || useReplayStore().isReplay)
export const lateOrder = () => late.get(accountNow())

/** Asked at the tap: another page of the app may have an order on its way, which this one takes for its own when it comes. */
export function maySend(): boolean {
  reportOrdersLeft()
  return !isSending()
}

/** ms */
const patience = 1000

/** Settles when it is known what became of the order, and its user is there to be told: not the next one of the phone. */
async function follow(order: Promise<OrderRecord>, orderType: number, account: string, user: string) {
  busy.add(account)
  const timer = setTimeout(() => late.set(account, orderType), patience)
  try {
    return await order
  } finally {
    clearTimeout(timer)
    late.delete(account)
    // Nobody has seen yet what became of it. On another account nothing has changed.
    if (account === accountNow()) noteNewTrade()
    setTimeout(() => busy.delete(account), readingTime)
    await until(() => userNow() === user)
  }
}

export const sendOrder = (order: OrderRequest): Promise<OrderRecord> =>
  follow(useOrderStore().createdOrder(order), order.orderType, accountNow(), userNow())

const outcome = { placed: 0, refused: 1 }

/** The host tells the trader, in the look of its own order screens. */
export async function report(order: Promise<OrderRecord>): Promise<void> {
  try {
    const data = await order
    callNative('addOrderItem', { state: outcome.placed, data })
  } catch (error) {
    if (isCancelled(error)) return
    // An error's message isn't among the fields that travel as JSON.
    const message = messageOf(error)
    callNative('addOrderItem', { state: outcome.refused, data: { ...Object(error), message } })
  }
}

/** What the last page on this phone owes the trader. */
export function reportOrdersLeft(): void {
  for (const left of ordersLeft()) {
    report(follow(settle(left), left.order.orderType, String(left.order.accountId), left.uid))
  }
}
reportOrdersLeft()
