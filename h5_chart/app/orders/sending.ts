/**
 * The one order that may be on its way to an account, whichever screen has sent it. The buttons of all are shut until it is
 * known to stand or to have failed, which takes a while when its answer is lost. Another account, or a replay, isn't held up.
 * Each page loads this at its start when the last one has left an order in doubt, whatever it shows.
 */
import { shallowReactive } from 'vue'
import type { OrderRecord } from '../records'
import { isStorageWhole } from '../storage'
import { useMainStore } from '../stores/main'
import { isHeldUp, ordersLeft, settle } from '../stores/newOrder'
import { useOrderStore } from '../stores/order'
import { useReplayStore } from '../stores/replay'
import { report, until } from '../stores/toldOrders'
import type { OrderRequest } from '../trading/opening'
import { noteNewTrade, readingTime } from '../widgets/costlyTap'

const accountNow = () => (useReplayStore().isReplay ? 'replay' : String(useMainStore().acctId))

/** Accounts with an order on its way, or one of which the trader has only just heard. */
const busy = shallowReactive(new Set<string>())
/** By account, the kind of an order whose answer takes so long that its button says so. */
const late = shallowReactive(new Map<string, number>())

/** The last page on this phone may have left one of which nobody knows yet. */
export const isSending = () =>
  busy.has(accountNow()) || isHeldUp(accountNow()) || !(isStorageWhole.value || useReplayStore().isReplay)
export const lateOrder = () => late.get(accountNow())

/** Asked at the tap: another page of the app may have an order on its way, which this one takes for its own when it comes. */
export function maySend(): boolean {
  reportOrdersLeft()
  return !isSending()
}

/** ms */
const patience = 1000

/** Shuts the buttons of the order's account until it is known what became of it. Its user may hear of that later. */
async function shut(account: string, orderType: number): Promise<void> {
  busy.add(account)
  const timer = setTimeout(() => late.set(account, orderType), patience)
  await until(() => !isHeldUp(account))
  clearTimeout(timer)
  late.delete(account)
  // Nobody has seen yet what became of it. On another account nothing has changed.
  if (account === accountNow()) noteNewTrade()
  setTimeout(() => busy.delete(account), readingTime)
}

/** Settles when it is for this page to tell what became of the order. */
export function sendOrder(order: OrderRequest): Promise<OrderRecord> {
  const placed = useOrderStore().createdOrder(order)
  shut(accountNow(), order.orderType)
  return placed
}

/** What the last page on this phone owes the trader. */
export function reportOrdersLeft(): void {
  for (const left of ordersLeft()) {
    report(settle(left))
    shut(String(left.order.accountId), left.order.orderType)
  }
}
reportOrdersLeft()
