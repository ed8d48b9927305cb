/**
 * Sends the orders of all order screens. An account takes only one order at a time: its order buttons are disabled
 * until the result of the last order has been reported to the user. The buttons of other accounts and of replays stay
 * enabled.
 *
 * Also finds out the results of unconfirmed orders that other pages of the app have sent. If there is such an order,
 * each visible page loads this module.
 */
import { shallowReactive, watch } from 'vue'
import { isCancelled } from '../net/client'
import type { OrderRecord } from '../records'
import { isStorageRestored } from '../storage'
import { useMainStore } from '../stores/main'
import { awaitOrderResult, hasUnconfirmedOrder, untrackedOrders } from '../stores/newOrder'
import { useOrderStore } from '../stores/order'
import { useReplayStore } from '../stores/replay'
import { reportOrderToHost } from '../stores/reportedOrders'
import { type OrderSummary, readUnconfirmedOrders } from '../stores/unconfirmedOrders'
import type { OrderRequest } from '../trading/opening'
import { waitUntil } from '../waitUntil'
import { forgetLastTaps, markOrderChanged } from '../widgets/orderTap'

const currentAccountId = () => (useReplayStore().isReplay ? 'replay' : String(useMainStore().acctId))

/**
 * Maps an account to the type of its slow order. An order is slow if its result isn't known after `slowAfterMs`. In the
 * quick-trade bar, only the button for this order type shows that the order is slow.
 */
const typesOfSlowOrders = shallowReactive(new Map<string, number>())

/**
 * Whether the current account takes no new order. Outside a replay, also true until the storage is restored, because a
 * page that was closed may have left an unconfirmed order there.
 */
export const areOrdersBlocked = () =>
  hasUnconfirmedOrder(currentAccountId()) || !(isStorageRestored.value || useReplayStore().isReplay)
/**
 * Returns the type of the current account's order that has been waiting for its result for more than a
 * second, if there is one.
 */
export const typeOfSlowOrder = () => typesOfSlowOrders.get(currentAccountId())

/** Returns whether the current account takes a new order. Call at each tap on an order button. */
export function prepareToSend(): boolean {
  // Another page of the app may have sent an order meanwhile, which blocks new orders until its result is known.
  reportUntrackedOrders()
  return !areOrdersBlocked()
}

/** Time after which an order without a result counts as slow, ms. */
const slowAfterMs = 1000

/** Adds an order to `typesOfSlowOrders` if it is slow, and removes it when the result has been reported. */
async function trackSlowOrder({ accountId, orderType }: OrderSummary): Promise<void> {
  const account = String(accountId)
  const timer = setTimeout(() => typesOfSlowOrders.set(account, orderType), slowAfterMs)
  await waitUntil(() => !hasUnconfirmedOrder(account))
  clearTimeout(timer)
  typesOfSlowOrders.delete(account)
}

/**
 * Sends an order. The promise settles with the result if this page must report it to the user, and rejects as cancelled
 * if another page of the app has reported it.
 */
export function sendOrder(order: OrderRequest): Promise<OrderRecord> {
  const result = useOrderStore().createdOrder(order)
  markOrderChanged()
  result.catch((error) => {
    // If the order was refused, the user may tap again at once.
    if (!isCancelled(error)) forgetLastTaps()
  })
  trackSlowOrder({ accountId: currentAccountId(), orderType: order.orderType })
  return result
}

/** Reports the results of orders that other pages of the app have sent, because those pages may have been closed. */
function reportUntrackedOrders(): void {
  for (const unconfirmedOrder of untrackedOrders()) {
    reportOrderToHost(awaitOrderResult(unconfirmedOrder))
    trackSlowOrder(unconfirmedOrder.order)
  }
}
reportUntrackedOrders()
// Also runs when the user returns to this page, because its order buttons must be disabled until the result of an
// unconfirmed order is known. While this page is hidden, another page reports the result.
watch(readUnconfirmedOrders, () => document.hidden || reportUntrackedOrders())
