/**
 * Loads the account's orders and shows them on the chart. Pushes keep the orders current. They are loaded again when a
 * push may have been missed. Failed requests are repeated.
 *
 * The list of past orders may be so long that it delays the prices on a slow line. So it is only loaded if the chart
 * shows past orders, or to find out what became of an order.
 */
import { chart_order_list, isOpenOrder, update_chart_order_list } from '../../webchart/engine'
import { eventBus } from '../eventBus'
import { noResponseError } from '../net/client'
import { requestUntilAnswered } from '../net/persistentRequest'
import { tradeApi } from '../net/tradeApi'
import type { OrderRecord } from '../records'
import { currentPanel } from './chart'
import { useMainStore } from './main'
import { useReplayStore } from './replay'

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
  for (const orderId of pastIds) newestIdsToSkip.add(orderId)
  update_chart_order_list(pastOrders)
  if (chart_order_list.some((order) => isOpenOrder(order) && !pastIds.has(String(order.orderId))))
    throw noResponseError()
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

/** Whether the page has requested the past orders since the last call of `getOrderInfo`. */
let arePastOrdersRequested = false
/** Whether the chart shows the account's past orders. A replay shows only its own orders. */
export const showsPastOrders = (): boolean =>
  !useReplayStore().isReplay && Boolean(currentPanel()?._history_trade_visibility)
/** Loads the past orders if the page hasn't done so yet. Call when the chart begins to show them. */
export function loadMissingPastOrders(): void {
  if (newestLoad && !arePastOrdersRequested) getOrderInfo()
}

/**
 * Loads the account's open orders, and its past orders if they are needed. Shows them on the chart. Resolves when the
 * newest call is done, or when the user has changed the account.
 */
export async function getOrderInfo(): Promise<void> {
  const main = useMainStore()
  const { acctId: accountId, uid } = main
  // The chart ignores live orders during a replay. They are loaded when it ends.
  if (!main.isLogin || !main.accountConnectState || useReplayStore().isReplay) return
  const idsToSkip = new Set<string>()
  newestIdsToSkip = idsToSkip
  arePastOrdersRequested = false
  const isCurrentLoad = () => newestIdsToSkip === idsToSkip && main.acctId === accountId && main.uid === uid

  /**
   * Loads orders and updates them on the chart, which keeps its previous orders until the response arrives. Returns the
   * ids of the loaded orders, or undefined if they aren't needed any more.
   */
  async function loadAndShowOrders(load: LoadOrders): Promise<Set<string> | undefined> {
    const result = await requestUntilAnswered({ request: () => load(accountId), isStillNeeded: isCurrentLoad })
    if (!result) return undefined
    const orders = result.response ?? []
    update_chart_order_list(orders.filter(({ orderId }) => !idsToSkip.has(String(orderId))))
    return new Set(orders.map(({ orderId }) => String(orderId)))
  }

  async function loadOrders(): Promise<void> {
    const openIds = await loadAndShowOrders(loadOpenOrders)
    if (!openIds) return
    const isMissing = (order: OrderRecord) => {
      const id = String(order.orderId)
      return isOpenOrder(order) && !openIds.has(id) && !idsToSkip.has(id)
    }
    if (!showsPastOrders() && !chart_order_list.some(isMissing)) return
    arePastOrdersRequested = true
    await loadAndShowOrders(loadPastOrders)
  }
  newestLoad = loadOrders().then(() => (newestIdsToSkip === idsToSkip ? undefined : newestLoad))
  return newestLoad
}
