/**
 * The user's orders for the chart, and the way a new one goes out. Pushes keep the orders current; they are loaded anew
 * whenever a push may have been missed, and that is tried until it succeeds.
 */
import { update_chart_order_list } from '../../webchart/engine'
import { eventBus } from '../eventBus'
import { isUnanswered } from '../net/client'
import { tradeApi } from '../net/tradeApi'
import type { OrderRecord } from '../records'
import { useMainStore } from '../stores/main'
import { retryDelay } from './retries'

const allOrders = 99_999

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

  async function show(ask: () => Promise<OrderRecord[] | undefined>, areOver: boolean): Promise<void> {
    for (let failures = 0; isWanted(); failures++) {
      try {
        const answer = (await ask()) ?? []
        if (!isWanted()) return
        const orders = answer.filter(({ orderId }) => !own.has(String(orderId)))
        if (areOver) for (const { orderId } of orders) own.add(String(orderId))
        update_chart_order_list(orders)
        return
      } catch {
        // Until then the lines stay as they were.
        await new Promise((again) => setTimeout(again, retryDelay(failures)))
      }
    }
  }

  const past = { accountId, orderStatus: 1, orderType: 1, pageIndex: 1, pageSize: allOrders }
  const load = Promise.all([
    show(() => tradeApi.getOrderList({ accountId, orderStatus: 2 }), false),
    show(async () => (await tradeApi.getHistoryOrderList(past))?.pageDatas, true),
  ])
  newestLoad = load.then(() => (settled === own ? undefined : newestLoad))
  return newestLoad
}

/** Set while nobody knows whether an order was carried out; fails once the chart shows it. */
let openQuestion: Promise<never> | undefined

/**
 * Sends an order to the trading service. One whose answer was lost may have been carried out: it fails only when the
 * orders have been loaded anew, and until then no other goes out. Else a second try could double a position.
 */
export async function sendOrder(order: Parameters<typeof tradeApi.createOrder>[0]) {
  if (openQuestion) return openQuestion
  try {
    return await tradeApi.createOrder(order)
  } catch (error) {
    if (!isUnanswered(error)) throw error
    openQuestion = getOrderInfo().then(() => {
      openQuestion = undefined
      throw error
    })
    return openQuestion
  }
}
