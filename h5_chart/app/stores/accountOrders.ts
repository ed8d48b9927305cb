/**
 * Loads the account's orders and shows them on the chart. Pushes keep the orders current. They are loaded again when a
 * push may have been missed. Failed requests are repeated.
 */
import { chart_order_list, isOpenOrder, update_chart_order_list } from '../../webchart/engine'
import { eventBus } from '../eventBus'
import { noResponseError } from '../net/client'
import { requestUntilAnswered } from '../net/persistentRequest'
import { tradeApi } from '../net/tradeApi'
import type { OrderRecord } from '../records'
import { useMainStore } from './main'

const maxOrders = 99_999

type AccountId = number | string
type LoadOrders = (accountId: AccountId) => Promise<OrderRecord[] | null>

export const loadPastOrders: LoadOrders = (accountId) =>
  tradeApi.getHistoryOrderList({ accountId, orderStatus: 1, orderType: 1, pageIndex: 1, pageSize: maxOrders })

async function loadOpenOrders(accountId: AccountId, loadPast = loadPastOrders): ReturnType<LoadOrders> {
  const orders = await tradeApi.getOrderList({ accountId, orderStatus: 2 })
  if (orders || !chart_order_list.some(isOpenOrder)) return orders
  // The service returns null instead of a list if there are no open orders, but also after some errors. If the chart
  // shows open orders, null is only accepted if all of them are among the past orders by now.
  const pastOrders = (await loadPast(accountId)) ?? []
  if (String(useMainStore().acctId) !== String(accountId)) throw noResponseError()
  const pastIds = new Set(pastOrders.map(({ orderId }) => String(orderId)))
  if (chart_order_list.some((order) => isOpenOrder(order) && !pastIds.has(String(order.orderId))))
    throw noResponseError()
  for (const orderId of pastIds) newestIdsToSkip.add(orderId)
  update_chart_order_list(pastOrders)
  return null
}

interface SearchResult {
  readonly found?: OrderRecord
  /** Whether the service has returned both lists, open and past orders. Only meaningful if no order was found. */
  readonly isComplete: boolean
}

/**
 * Searches the account's open orders, then its past orders. In this sequence, an order that is closed during
 * the search is found, too.
 */
export async function findOrder(
  accountId: AccountId,
  isMatch: (order: OrderRecord) => boolean,
  loadPast: LoadOrders,
): Promise<SearchResult> {
  let isComplete = true
  for (const load of [() => loadOpenOrders(accountId, loadPast), () => loadPast(accountId)]) {
    // For an account that isn't the current one, the service returns no orders, although there may be some.
    if (String(useMainStore().acctId) !== String(accountId)) throw noResponseError()
    const orders = await load()
    const found = orders?.find(isMatch)
    if (found) return { found, isComplete }
    isComplete &&= orders !== null
  }
  return { isComplete }
}

let newestLoad: Promise<void> | undefined
/**
 * Ids of orders that a pending response must not overwrite, because the chart has newer data: orders that were pushed
 * since the request, and closed orders.
 */
let newestIdsToSkip = new Set<string>()

eventBus.on('order_socket', (order) => {
  const { acctId } = useMainStore()
  // Just after a change of the account, a push may still be about the previous one.
  if (String(order.accountId ?? acctId) !== String(acctId)) return
  newestIdsToSkip.add(String(order.orderId))
  update_chart_order_list([order])
})
// Orders may have changed while the connection was closed.
eventBus.on('quote_socket_opened', () => {
  if (newestLoad) getOrderInfo()
})

/**
 * Loads the account's open and past orders, and shows them on the chart. Resolves when the newest call is done, or when
 * the user has changed the account.
 */
export async function getOrderInfo(): Promise<void> {
  const main = useMainStore()
  const { acctId: accountId, uid } = main
  if (!main.isLogin || !main.accountConnectState) return
  const idsToSkip = new Set<string>()
  newestIdsToSkip = idsToSkip
  const isCurrentLoad = () => newestIdsToSkip === idsToSkip && main.acctId === accountId && main.uid === uid

  /** Loads orders and updates them on the chart. The chart keeps its previous orders until the response arrives. */
  async function loadAndShowOrders(load: LoadOrders, areOrdersClosed: boolean): Promise<void> {
    const result = await requestUntilAnswered({ request: () => load(accountId), isStillNeeded: isCurrentLoad })
    if (!result) return
    const orders = (result.response ?? []).filter(({ orderId }) => !idsToSkip.has(String(orderId)))
    if (areOrdersClosed) for (const { orderId } of orders) idsToSkip.add(String(orderId))
    update_chart_order_list(orders)
  }

  const allLoads = Promise.all([loadAndShowOrders(loadOpenOrders, false), loadAndShowOrders(loadPastOrders, true)])
  newestLoad = allLoads.then(() => (newestIdsToSkip === idsToSkip ? undefined : newestLoad))
  return newestLoad
}
