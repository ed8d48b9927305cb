/**
 * The user's orders for the chart. Pushes keep them current; they are loaded anew whenever a push may have been missed, and
 * that is tried until it succeeds.
 */
import { chart_order_list, isHeld, update_chart_order_list } from '../../webchart/engine'
import { eventBus } from '../eventBus'
import { noAnswer } from '../net/client'
import { askUntilAnswered } from '../net/persistentRequest'
import { tradeApi } from '../net/tradeApi'
import type { OrderRecord } from '../records'
import { useMainStore } from './main'

const allOrders = 99_999

type AccountId = number | string
type Load = (accountId: AccountId) => Promise<OrderRecord[] | null>

export const pastOrders: Load = (accountId) =>
  tradeApi.getHistoryOrderList({ accountId, orderStatus: 1, orderType: 1, pageIndex: 1, pageSize: allOrders })

async function openOrders(accountId: AccountId, loadPast = pastOrders): ReturnType<Load> {
  const orders = await tradeApi.getOrderList({ accountId, orderStatus: 2 })
  if (orders || !chart_order_list.some(isHeld)) return orders
  // The service has told of one: null means that there are none only when that one is among the past orders.
  const past = (await loadPast(accountId)) ?? []
  if (String(useMainStore().acctId) !== String(accountId)) throw noAnswer()
  const over = new Set(past.map(({ orderId }) => String(orderId)))
  if (chart_order_list.some((order) => isHeld(order) && !over.has(String(order.orderId)))) throw noAnswer()
  for (const orderId of over) settled.add(orderId)
  update_chart_order_list(past)
  return null
}

interface Look {
  readonly found?: OrderRecord
  /** Whether the service has given both lists. */
  readonly isWhole: boolean
}

/** Looks through the open ones first: an order that closes meanwhile is among the past ones then. */
export async function findOrder(
  accountId: AccountId,
  isWanted: (order: OrderRecord) => boolean,
  loadPast: Load,
): Promise<Look> {
  let isWhole = true
  for (const load of [() => openOrders(accountId, loadPast), () => loadPast(accountId)]) {
    // The service would answer another account with nothing, which isn't true of this one.
    if (String(useMainStore().acctId) !== String(accountId)) throw noAnswer()
    const orders = await load()
    const found = orders?.find(isWanted)
    if (found) return { found, isWhole }
    isWhole &&= orders !== null
  }
  return { isWhole }
}

let newestLoad: Promise<void> | undefined
/** Orders of which the newest load may bring nothing newer: those pushed since it began, and those that are over. */
let settled = new Set<string>()

eventBus.on('order_socket', (order) => {
  settled.add(String(order.orderId))
  update_chart_order_list([order])
})
// Nobody told the page of changes before.
eventBus.on('quote_socket_opened', () => {
  if (newestLoad) getOrderInfo()
})

/** Loads open and past orders side by side. Settles with the newest load, or when the account has been left. */
export async function getOrderInfo(): Promise<void> {
  const main = useMainStore()
  const { acctId: accountId, uid } = main
  if (!main.isLogin || !main.accountConnectState) return
  const own = new Set<string>()
  settled = own
  const isWanted = () => settled === own && main.acctId === accountId && main.uid === uid

  /** Until the answer comes, the lines stay as they were. */
  async function show(load: Load, areOver: boolean): Promise<void> {
    const known = await askUntilAnswered({ ask: () => load(accountId), isWanted })
    if (!known) return
    const orders = (known.answer ?? []).filter(({ orderId }) => !own.has(String(orderId)))
    if (areOver) for (const { orderId } of orders) own.add(String(orderId))
    update_chart_order_list(orders)
  }

  const load = Promise.all([show(openOrders, false), show(pastOrders, true)])
  newestLoad = load.then(() => (settled === own ? undefined : newestLoad))
  return newestLoad
}
