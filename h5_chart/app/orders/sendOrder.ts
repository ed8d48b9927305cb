/**
 * The one order that may be on its way to an account, whichever screen has sent it. The buttons of all are shut until the trader
 * has heard what became of it, which takes a while when its answer is lost. Another account, or a replay, isn't held up.
 * Each page loads this when another one has left an order in doubt, whatever it shows.
 */
import { shallowReactive, watch } from 'vue'
import { isCancelled } from '../net/client'
import type { OrderRecord } from '../records'
import { isStorageWhole } from '../storage'
import { useMainStore } from '../stores/main'
import { isHeldUp, ordersLeft, settle } from '../stores/newOrder'
import { useOrderStore } from '../stores/order'
import { useReplayStore } from '../stores/replay'
import { report } from '../stores/reportedOrders'
import { type OrderWish, readDoubts } from '../stores/unconfirmedOrders'
import type { OrderRequest } from '../trading/opening'
import { until } from '../waitUntil'
import { noteNewTrade, noteRefusal } from '../widgets/orderTap'

const accountNow = () => (useReplayStore().isReplay ? 'replay' : String(useMainStore().acctId))

/** By account, the kind of an order whose answer takes so long that its button says so. */
const late = shallowReactive(new Map<string, number>())

/** The last page on this phone may have left one of which nobody knows yet. */
export const isSending = () => isHeldUp(accountNow()) || !(isStorageWhole.value || useReplayStore().isReplay)
export const lateOrder = () => late.get(accountNow())

/** Asked at the tap: another page of the app may have an order on its way, which this one takes for its own when it comes. */
export function maySend(): boolean {
  reportOrdersLeft()
  return !isSending()
}

/** ms */
const patience = 1000

async function noteLate({ accountId, orderType }: OrderWish): Promise<void> {
  const account = String(accountId)
  const timer = setTimeout(() => late.set(account, orderType), patience)
  await until(() => !isHeldUp(account))
  clearTimeout(timer)
  late.delete(account)
}

/** Settles when it is for this page to tell what became of the order. */
export function sendOrder(order: OrderRequest): Promise<OrderRecord> {
  const placed = useOrderStore().createdOrder(order)
  noteNewTrade()
  placed.catch((error) => isCancelled(error) || noteRefusal())
  noteLate({ accountId: accountNow(), orderType: order.orderType })
  return placed
}

/** What another page on this phone owes the trader: it may have ended. */
function reportOrdersLeft(): void {
  for (const left of ordersLeft()) {
    report(settle(left))
    noteLate(left.order)
  }
}
reportOrdersLeft()
// He may tap here as soon as he is back. Until then, the other page tells him.
watch(readDoubts, () => document.hidden || reportOrdersLeft())
