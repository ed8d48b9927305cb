/**
 * The one way on which a new order goes out to the trading service. One whose answer is late or lost is unknown, not failed:
 * it may stand, and a second try would double the position. So it is looked for among the account's orders.
 */
import { chart_order_list } from '../../webchart/engine'
import { eventBus } from '../eventBus'
import { ApiError, isCancelled, isUnanswered, noAnswer, requestCancel } from '../net/client'
import { encryptOrderPayload } from '../net/orderCipher'
import { client } from '../net/tradeApi'
import type { OrderRecord } from '../records'
import { findOrder, getOrderInfo } from './accountOrders'
import { useMainStore } from './main'

/** ms without an answer, after which the order is looked for. */
const longestSilence = 15_000
const lookInterval = 3000
/** ms after the tap in which the order may still turn up. */
const longestWay = 60_000
/** ms by which the clocks of the services may differ. */
const clockSpread = 10_000

interface NewOrder {
  readonly symbolId?: string
  readonly orderType: number
  readonly [field: string]: unknown
}

interface Tap {
  /** The order's size as the service writes it. */
  readonly lots: number
  /** Of the price on show, ms: the services' time, whatever the phone's clock says. */
  readonly priceTime: number
}

/** By account, the order that is neither known to stand nor to have failed. */
const inDoubt = new Map<string, AbortController>()
/** Numbers of the orders that went out from here. None of them is the next one, however alike. */
const placed = new Set<string>()

const idOf = ({ orderId }: OrderRecord) => String(orderId)
const pause = (ms: number) => new Promise<undefined>((done) => setTimeout(done, ms))

/** What a service says to a signature that it doesn't take. */
const unauthorised = 401
/**
 * Whether an error says nothing of the order: no answer came, something failed on the way or in the service, or it has seen
 * the signature before. When a connection breaks, the browser itself sends the request again.
 */
const leavesOpen = (error: ApiError) =>
  isUnanswered(error) || isCancelled(error) || error.status === unauthorised || Number(error.status) >= 500

/** Tells the order that comes from this tap from all others of the account. */
function searchFor({ symbolId, orderType }: NewOrder, { lots, priceTime }: Tap) {
  // A waiting order whose price has come is one at market.
  const kinds = [orderType, orderType % 2]
  const isAlike = (order: OrderRecord) =>
    String(order.symbolId) === String(symbolId) &&
    kinds.includes(Number(order.orderType)) &&
    Math.abs(Number(order.ticket) / lots - 1) < 1e-9
  const known = new Set(chart_order_list.filter(isAlike).map(idOf))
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
  const isWanted = () => inDoubt.get(account) === request && String(main.acctId) === account
  /** Why there is no answer. */
  let loss: ApiError | undefined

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

  async function look(): Promise<OrderRecord> {
    while (isWanted()) {
      const isLast = request.signal.aborted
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
        // What hasn't left the phone by now must not go out behind the trader's back. One more look then decides, when
        // the service has had the time for what did leave. Without a network, nothing did.
        if (Date.now() - sentAt > longestWay || (wasOffline && loss)) request.abort()
      }
      await pause(lookInterval)
    }
    throw new ApiError(requestCancel, '', 'The account was left.')
  }

  let takePush = (_pushed: OrderRecord) => {}
  const push = new Promise<OrderRecord>((found) => {
    takePush = (pushed) => isWanted() && isThis(pushed) && found(pushed)
  })
  eventBus.on('order_socket', takePush)
  inDoubt.set(account, request)
  try {
    const answer = send()
    const placedOrder =
      (await Promise.race([answer, pause(longestSilence)])) ??
      (await Promise.race([answer.then((result) => result ?? push), push, look()]))
    placed.add(idOf(placedOrder))
    return placedOrder
  } finally {
    eventBus.off('order_socket', takePush)
    inDoubt.delete(account)
  }
}
