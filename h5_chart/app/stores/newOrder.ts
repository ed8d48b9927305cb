/**
 * Places new orders at the trading service. All new orders go through this module.
 *
 * If the response is late or missing, the order may have been placed, and a second try would double the position. So
 * the page searches for the order among the account's orders until its result is known. The search pauses while the
 * user has switched to another account. If the phone closes the page, the next page of the app continues the search.
 */
import { shallowReactive } from 'vue'
import { chart_order_list, isOpenOrder, update_chart_order_list } from '../../webchart/engine'
import { eventBus } from '../eventBus'
import { isNumeric } from '../format/numbers'
import {
  type ApiError,
  isCancelled,
  isOutcomeUnknown,
  noResponseError,
  tooManyRequests,
  unauthorised,
} from '../net/client'
import { encryptOrderPayload } from '../net/orderCipher'
import type { NewOrderRequest } from '../net/requests'
import { client } from '../net/tradeApi'
import type { OrderRecord } from '../records'
import { isMarketOrder } from '../tables/orders'
import { waitUntil } from '../waitUntil'
import { findOrder, getOrderInfo, loadPastOrders } from './accountOrders'
import { useMainStore } from './main'
import {
  claimOrderReport,
  delay,
  isOver,
  isReported,
  refreshReportedOrders,
  reportedElsewhereError,
  reportedOrderIds,
  reportOrderToHost,
} from './reportedOrders'
import { type OrderTap, readUnconfirmedOrders, storeUnconfirmedOrder, type UnconfirmedOrder } from './unconfirmedOrders'

/** Maximum time to wait for the response before the page searches for the order, ms. */
const responseTimeout = 15_000
const searchInterval = 3000
/**
 * Time for which a loaded list of past orders is reused, ms, because the list is large. The last search for an order
 * loads a new list, because only a new one can prove that the order has failed.
 */
const pastOrdersCacheMs = 10_000
/** Maximum time between the response to an order and the push message about the same order, ms. */
const maxPushDelay = 500
/** Maximum time between the tap and the moment when the order leaves the phone, ms. */
const maxSendMs = 60_000
/**
 * Maximum time between the tap and the order's arrival at the trading service, ms. An order may arrive late, because
 * the phone repeats a request even after the page has aborted it, or after a change of the network. The service may
 * also place an order after a gateway has stopped waiting for the response.
 */
const maxArrivalMs = 102_500
/**
 * A null response means "no orders" or an error. Null counts as "no orders" only after this many null responses,
 * because they cover the whole time in which the order may still be sent.
 */
const minNullResponses = maxSendMs / searchInterval
/** Maximum difference between the clocks of the services, and usually also between them and the phone's clock, ms. */
const maxClockDifference = 10_000

/** Only orders from the order form, which the page opens in replays, have more fields than the type of the request. */
type NewOrder = NewOrderRequest & Pick<OrderRecord, 'takeProfit' | 'stopLoss' | 'comment'>

/** Prevents further orders on an account until the result of an order has been reported. */
interface OrderLock {
  readonly account: string
  /**
   * The only user to whom the lock applies. Undefined while the result of the order is unknown: the lock
   * then applies to all users.
   */
  readonly uid?: string
}

/**
 * Maps the orders that this page tracks to their locks: its own orders, and unconfirmed orders of other pages. The keys
 * are the orders' `sentAt`. The lock is undefined once the result has been reported.
 */
const trackedOrders = shallowReactive(new Map<number, OrderLock | undefined>())
/** Whether an order on this account is still unconfirmed, so that the current user can't place another one. */
export function hasUnconfirmedOrder(account: string): boolean {
  const user = String(useMainStore().uid)
  return [...trackedOrders.values()].some((order) => order?.account === account && (order.uid ?? user) === user)
}

const idOf = ({ orderId }: OrderRecord) => String(orderId)

/**
 * Whether an order was certainly opened before the user tapped BUY or SELL, so that it can't be the order that
 * was placed with this tap.
 */
const isOlderThan = ({ openTime }: OrderRecord, { priceTime }: OrderTap) =>
  Boolean(openTime) && Number(openTime) < priceTime - maxClockDifference

/**
 * Whether an order was closed before the user tapped BUY or SELL. The chart may not know such an order. On a quiet
 * market, the price that the user saw is old, so the phone's clock counts, too.
 */
function wasClosedBefore(order: OrderRecord, { tap, sentAt }: UnconfirmedOrder): boolean {
  const earliestTapTime = Math.max(tap.priceTime, sentAt - maxClockDifference)
  return !isOpenOrder(order) && Boolean(order.closeTime) && Number(order.closeTime) < earliestTapTime
}

/** Returns a function that recognises the unconfirmed order among the orders of its account. */
function createOrderMatcher(unconfirmedOrder: UnconfirmedOrder) {
  const {
    order: { symbolId, accountId, orderType },
    tap: orderTap,
    known: knownIds,
  } = unconfirmedOrder
  // A pending order becomes a market order when its price is reached.
  const possibleTypes = [orderType, orderType % 2]
  const hasSentValues = (order: OrderRecord) =>
    String(order.symbolId) === String(symbolId) &&
    // A push may still be about the previous account.
    String(order.accountId ?? accountId) === String(accountId) &&
    possibleTypes.includes(Number(order.orderType)) &&
    Math.abs(Number(order.ticket) / orderTap.lots - 1) < 1e-9
  return (order: OrderRecord) =>
    hasSentValues(order) &&
    !knownIds.includes(idOf(order)) &&
    !isOlderThan(order, orderTap) &&
    !wasClosedBefore(order, unconfirmedOrder) &&
    !isReported(accountId, order)
}

/** Adds the values that were sent with the order, because a service may only return the order's number. */
function addSentValues(response: OrderRecord, order: NewOrder, { lots }: OrderTap): OrderRecord {
  if (isNumeric(response.orderType) && isNumeric(response.ticket)) return response
  const { symbolId = null, accountId, orderType, takeProfit, stopLoss, comment } = order
  const sentValues = { symbolId, accountId, orderType, ticket: lots, takeProfit, stopLoss, comment }
  const returnedValues = Object.entries(response).filter(
    ([, value]) => value !== null && value !== undefined && value !== '',
  )
  return { ...response, ...sentValues, ...Object.fromEntries(returnedValues) }
}

/**
 * Places an order. Returns the placed order, or throws if the order has failed. The caller must report this result to
 * the user. If another page has already reported the result, throws a cancellation.
 *
 * No other order can be placed on the account until the result has been reported.
 */
export async function createOrder(order: NewOrder, orderTap: OrderTap): Promise<OrderRecord> {
  const { acctId, uid } = useMainStore()
  if (hasUnconfirmedOrder(String(acctId))) throw noResponseError()
  const { symbolId, accountId, orderType } = order
  // Includes older pending orders. Otherwise, one that is filled later could be mistaken for the new order.
  const existingOrders = chart_order_list.filter(
    (existing) => !isOlderThan(existing, orderTap) || !isMarketOrder(Number(existing.orderType)),
  )
  const knownIds = [...existingOrders.map(idOf), ...reportedOrderIds(accountId)]
  const unconfirmedOrder = {
    uid: String(uid),
    order: { symbolId, accountId, orderType },
    tap: orderTap,
    sentAt: Date.now(),
    known: knownIds,
  }
  storeUnconfirmedOrder(unconfirmedOrder)
  return awaitOrderResult(unconfirmedOrder, async (signal) => {
    const param = encryptOrderPayload(order)
    const response = await client.post<OrderRecord | null>('/trade/order', { param }, signal)
    return response && addSentValues(response, order, orderTap)
  })
}

/**
 * Returns unconfirmed orders that this page doesn't track yet. Another page has sent them, and may have been closed
 * before it knew the result.
 */
export const untrackedOrders = (): readonly UnconfirmedOrder[] =>
  readUnconfirmedOrders().filter(({ sentAt }) => !trackedOrders.has(sentAt))

/**
 * Waits for the result of an unconfirmed order. Sends the order with `postOrder`. Without `postOrder`, only searches
 * for the order, because another page has sent it.
 */
export async function awaitOrderResult(
  unconfirmedOrder: UnconfirmedOrder,
  postOrder?: (signal: AbortSignal) => Promise<OrderRecord | null>,
): Promise<OrderRecord> {
  const main = useMainStore()
  const account = String(unconfirmedOrder.order.accountId)
  const abortController = new AbortController()
  const wasOffline = !navigator.onLine
  const isThisOrder = createOrderMatcher(unconfirmedOrder)
  /** Whether the account of the order is the current one. The service doesn't return the orders of other accounts. */
  const isCurrentAccount = () => String(main.acctId) === account
  /** The error of the request, if it doesn't tell whether the order was placed. */
  let unknownOutcomeError: ApiError | undefined
  let isSettled = false
  /** Whether the order can't arrive at the trading service any more. */
  let isExpired = false
  const abandonRequest = () => {
    abortController.abort()
    isExpired = true
  }

  /** Sends the order. Returns null if the response is missing or has no order number. */
  async function send(): Promise<OrderRecord | null> {
    try {
      const result = await postOrder?.(abortController.signal)
      return result && Number(result.orderId) > 0 ? result : null
    } catch (error) {
      if (!isCancelled(error)) {
        if (!isOutcomeUnknown(error)) throw error
        unknownOutcomeError = error as ApiError
      }
      return null
    }
  }

  async function searchOrder(): Promise<OrderRecord> {
    /**
     * Whether the next successful search is the last one: if it doesn't find the order either, the order has
     * failed. This search doesn't use `cachedOrders`, because the order may have been opened and closed
     * since these were loaded.
     */
    let isFinalSearch = false
    let refusalsInARow = 0
    let nullResponseCount = 0
    /** The newest list of past orders, as long as it may be reused. */
    let cachedOrders: OrderRecord[] | null = null
    async function loadCachedOrders(): Promise<OrderRecord[] | null> {
      if (cachedOrders) return cachedOrders
      cachedOrders = await loadPastOrders(account)
      setTimeout(() => {
        cachedOrders = null
      }, pastOrdersCacheMs)
      return cachedOrders
    }
    await waitUntil(isCurrentAccount)
    while (!isSettled) {
      await refreshReportedOrders()
      const searchResult = await findOrder(
        account,
        isThisOrder,
        isFinalSearch ? loadPastOrders : loadCachedOrders,
      ).catch((error) => {
        // If the service refuses the order and then two searches in a row as unauthorised, the user isn't signed in any
        // more, and the order has failed. Fewer refusals prove nothing: when a connection breaks, the browser may send
        // a request twice, and the second one is refused.
        const isRefused = unknownOutcomeError?.status === unauthorised && error.status === unauthorised
        refusalsInARow = isRefused ? refusalsInARow + 1 : 0
        if (refusalsInARow > 1) throw unknownOutcomeError
        return undefined
      })
      if (searchResult) refusalsInARow = 0
      if (searchResult?.found) return searchResult.found
      if (searchResult && (searchResult.isComplete || ++nullResponseCount >= minNullResponses)) {
        if (isFinalSearch) throw unknownOutcomeError ?? noResponseError()
        // Stops waiting for an order that probably doesn't exist: either the phone was offline and hasn't
        // sent it, or an overloaded service has refused it. A refused order can only exist if the browser
        // has sent the request twice.
        if (unknownOutcomeError && (wasOffline || unknownOutcomeError.status === tooManyRequests)) abandonRequest()
        // If the order can't reach the service any more, searches once more before the order counts as failed, because
        // the service lists new orders with a delay.
        isFinalSearch = isExpired
      }
      await delay(searchInterval)
      await waitUntil(isCurrentAccount)
    }
    throw noResponseError()
  }

  let handlePush = (_pushed: OrderRecord) => {}
  const pushPromise = new Promise<OrderRecord>((resolve) => {
    handlePush = (pushed) => isCurrentAccount() && isThisOrder(pushed) && resolve(pushed)
  })
  const responsePromise = send()
  const waitForOrder = async () =>
    (await Promise.race([responsePromise, delay(responseTimeout)])) ??
    (await Promise.race([responsePromise.then((result) => result ?? pushPromise), pushPromise, searchOrder()]))
  async function rejectWhenReportedElsewhere(): Promise<never> {
    await waitUntil(() => isOver(unconfirmedOrder))
    throw reportedElsewhereError()
  }
  async function waitForOutcome(): Promise<OrderRecord> {
    try {
      return await Promise.race([waitForOrder(), rejectWhenReportedElsewhere()])
    } finally {
      isSettled = true
      eventBus.off('order_socket', handlePush)
      trackedOrders.set(unconfirmedOrder.sentAt, { account, uid: unconfirmedOrder.uid })
    }
  }

  // Aborts the request after `maxSendMs`, so that an order that is still on the phone isn't sent without
  // the user's knowledge. Checks the clock every second, because timers stop while the phone sleeps. The
  // clock may also be set back.
  const sendTimer = setInterval(
    () => Math.abs(Date.now() - unconfirmedOrder.sentAt) >= maxSendMs && abortController.abort(),
    1000,
  )
  // Unlike `sendTimer`, this timer needn't check the clock, because a sleeping phone doesn't repeat requests. If
  // another page has sent the order, part of the time has already passed.
  setTimeout(abandonRequest, postOrder ? maxArrivalMs : maxArrivalMs - Math.abs(Date.now() - unconfirmedOrder.sentAt))
  eventBus.on('order_socket', handlePush)
  trackedOrders.set(unconfirmedOrder.sentAt, { account })
  const outcome = claimOrderReport(waitForOutcome(), unconfirmedOrder)
  /**
   * Unlocks the account after the result has been reported. Then waits for the response, and reports it if it differs
   * from that result, because the page may have mistaken an order from the host's own order screen for this one.
   */
  async function reportLateResponse(reportedResult: unknown): Promise<void> {
    trackedOrders.set(unconfirmedOrder.sentAt, undefined)
    const lateResponse = await responsePromise.catch((error) => error)
    clearInterval(sendTimer)
    if (lateResponse && lateResponse !== reportedResult)
      reportOrderToHost(claimOrderReport(responsePromise as Promise<OrderRecord>, unconfirmedOrder, true))
  }
  outcome.catch((error) => error).then(reportLateResponse)
  /**
   * Shows the order on the chart. Loads the account's orders only if no push message about the order arrives: the
   * connection may be broken then, and other orders may be missing, too.
   */
  async function showOrderOnChart(order: OrderRecord): Promise<void> {
    if (!isCurrentAccount() || chart_order_list.some((entry) => idOf(entry) === idOf(order))) return
    update_chart_order_list([order])
    await delay(maxPushDelay)
    if (chart_order_list.includes(order)) getOrderInfo()
  }
  outcome.then(showOrderOnChart, () => {})
  return outcome
}
