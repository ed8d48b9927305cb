/**
 * The one way on which a new order goes out to the trading service. One whose answer is late or lost is unknown, not failed:
 * it may stand, and a second try would double the position. So it is looked for among the account's orders, for as long as it
 * takes: the trader may go on with another account meanwhile, and come back.
 */
import { watch } from 'vue'
import { chart_order_list } from '../../webchart/engine'
import { eventBus } from '../eventBus'
import { ApiError, isCancelled, isUnanswered, noAnswer } from '../net/client'
import { encryptOrderPayload } from '../net/orderCipher'
import { client } from '../net/tradeApi'
import type { OrderRecord } from '../records'
import { findOrder, getOrderInfo } from './accountOrders'
import { useMainStore } from './main'

/** ms without an answer, after which the order is looked for. */
const longestSilence = 15_000
const lookInterval = 3000
/** ms after the tap in which the order may still leave the phone. */
const longestWay = 60_000
/** ms by which the clocks of the services may differ. */
const clockSpread = 10_000

interface NewOrder {
  readonly symbolId?: string
  readonly accountId: number | string
  readonly orderType: number
  readonly [field: string]: unknown
}

interface Tap {
  /** The order's size as the service writes it. */
  readonly lots: number
  /** Of the price on show, ms: the services' time, whatever the phone's clock says. */
  readonly priceTime: number
}

/** Accounts with an order that is neither known to stand nor to have failed. */
const inDoubt = new Set<string>()
/** Numbers of the orders that went out from here. None of them is the next one, however alike. */
const placed = new Set<string>()

const idOf = ({ orderId }: OrderRecord) => String(orderId)
const pause = (ms: number) => new Promise<undefined>((done) => setTimeout(done, ms))
export async function until(holds: () => boolean): Promise<void> {
  if (!holds()) await new Promise<void>((done) => watch(holds, () => done(), { once: true }))
}

/** What a service says to a signature that it doesn't take. */
const unauthorised = 401
/**
 * Whether an error says nothing of the order: no answer came, something failed on the way or in the service, or it has seen
 * the signature before. When a connection breaks, the browser itself sends the request again.
 */
const leavesOpen = (error: ApiError) =>
  isUnanswered(error) || isCancelled(error) || error.status === unauthorised || Number(error.status) >= 500

/** Tells the order that comes from this tap from all others of the account. */
function searchFor({ symbolId, accountId, orderType }: NewOrder, { lots, priceTime }: Tap) {
  // A waiting order whose price has come is one at market.
  const kinds = [orderType, orderType % 2]
  const isAlike = (order: OrderRecord) =>
    String(order.symbolId) === String(symbolId) &&
    // A push may still be of the account that was on show before.
    String(order.accountId ?? accountId) === String(accountId) &&
    kinds.includes(Number(order.orderType)) &&
    Math.abs(Number(order.ticket) / lots - 1) < 1e-9
  // Whatever they were at the tap: one that waited then may look like this one by now.
  const known = new Set(chart_order_list.map(idOf))
  // The page may not have heard of all older ones yet.
  const isOlder = ({ openTime }: OrderRecord) => Boolean(openTime) && Number(openTime) < priceTime - clockSpread
  return (order: OrderRecord) =>
    isAlike(order) && !known.has(idOf(order)) && !placed.has(idOf(order)) && !isOlder(order)
}

/** Settles when it is known what became of the order. Until then no other goes out to its account. */
export async function createOrder(order: NewOrder, tap: Tap): Promise<OrderRecord> {
  const main = useMainStore()
  const account = String(main.acctId)
  if (inDoubt.has(account)) throw noAnswer()
  const request = new AbortController()
  const sentAt = Date.now()
  const wasOffline = !navigator.onLine
  const isThis = searchFor(order, tap)
  /** No other account may ask for its orders. */
  const isOnShow = () => String(main.acctId) === account
  /** Why there is no answer. */
  let loss: ApiError | undefined
  let isSettled = false

  /** Null when the answer is lost, or doesn't tell of the order. */
  async function send(): Promise<OrderRecord | null> {
    try {
      const result = await client.post<OrderRecord | null>(
        '/trade/order',
        { param: encryptOrderPayload(order) },
        request.signal,
      )
      if (result) placed.add(idOf(result))
      return result
    } catch (error) {
      if (!(error instanceof ApiError && leavesOpen(error))) throw error
      if (!isCancelled(error)) loss = error
      return null
    }
  }

  async function search(): Promise<OrderRecord> {
    let isLast = false
    await until(isOnShow)
    while (!isSettled) {
      const found = await findOrder(account, isThis).catch((error) => {
        // Who may not see the orders either isn't signed in any more: the refusal was meant.
        if (loss?.status === unauthorised && error.status === unauthorised) throw loss
        return null
      })
      if (found) {
        getOrderInfo()
        return found
      }
      if (found === undefined) {
        if (isLast) throw loss ?? noAnswer()
        // Without a network, nothing has left the phone.
        if (wasOffline && loss) request.abort()
      }
      // Once the request is over, one more look decides, when the service has had the time for what did leave.
      isLast = request.signal.aborted
      await pause(lookInterval)
      await until(isOnShow)
    }
    throw noAnswer()
  }

  // What hasn't left the phone by then must not go out behind the trader's back. Timers stand still while the phone sleeps.
  const timer = setInterval(() => Date.now() - sentAt >= longestWay && request.abort(), 1000)
  let takePush = (_pushed: OrderRecord) => {}
  const push = new Promise<OrderRecord>((found) => {
    takePush = (pushed) => isOnShow() && isThis(pushed) && found(pushed)
  })
  eventBus.on('order_socket', takePush)
  inDoubt.add(account)
  try {
    const answer = send()
    const placedOrder =
      (await Promise.race([answer, pause(longestSilence)])) ??
      (await Promise.race([answer.then((result) => result ?? push), push, search()]))
    placed.add(idOf(placedOrder))
    return placedOrder
  } finally {
    isSettled = true
    clearInterval(timer)
    eventBus.off('order_socket', takePush)
    inDoubt.delete(account)
  }
}
