/**
 * The one way on which a new order goes out to the trading service. One whose answer is late or lost is unknown, not failed:
 * it may stand, and a second try would double the position. So it is looked for among the account's orders, for as long as it
 * takes: the trader may go on with another account meanwhile, and come back, or the phone may end the page.
 */
import { shallowReactive } from 'vue'
import { chart_order_list, update_chart_order_list } from '../../webchart/engine'
import { eventBus } from '../eventBus'
import { isNumeric } from '../format/numbers'
import { type ApiError, isCancelled, leavesOpen, noAnswer, overloaded, unauthorised } from '../net/client'
import { encryptOrderPayload } from '../net/orderCipher'
import { client } from '../net/tradeApi'
import type { OrderRecord } from '../records'
import { isMarketOrder } from '../tables/orders'
import { until } from '../waitUntil'
import { findOrder, getOrderInfo, pastOrders } from './accountOrders'
import { useMainStore } from './main'
import { hearTold, isOver, isTold, pause, report, tellOnce, toldElsewhere, toldOf } from './reportedOrders'
import { type OrderInDoubt, type OrderWish, readDoubts, storeDoubt, type Tap } from './unconfirmedOrders'

/** ms without an answer, after which the order is looked for. */
const longestSilence = 15_000
const lookInterval = 3000
/** ms for which a list of the past orders is used again: they are a lot to load. Only a new one tells a failure. */
const longestUse = 10_000
/** ms by which an order's push may come later than its answer. */
const pushTime = 500
/** ms after the tap in which the order may still leave the phone. */
const longestWay = 60_000
/**
 * ms. What has left the browser, the phone itself sends again for so long, though the page has given it up, and though it has another
 * network meanwhile. What a gateway has given up, the service may still carry out.
 */
const lastRepeat = 102_500
/** So often must the service have null in place of the orders until that means "none": for as long as an order may take. */
const nullsForNone = longestWay / lookInterval
/** ms by which the clocks of the services may differ. */
const clockSpread = 10_000

interface NewOrder extends OrderWish, Pick<OrderRecord, 'takeProfit' | 'stopLoss' | 'comment'> {
  readonly [field: string]: unknown
}

/** Whom an order holds up on its account: everybody until it is known what became of it, then its user until he has heard. */
interface Hold {
  readonly account: string
  readonly uid?: string
}

/** The orders that this page has sent or looked for, by the time of their sending. */
const followed = shallowReactive(new Map<number, Hold | undefined>())
export function isHeldUp(account: string): boolean {
  const user = String(useMainStore().uid)
  return [...followed.values()].some((hold) => hold?.account === account && (hold.uid ?? user) === user)
}

const idOf = ({ orderId }: OrderRecord) => String(orderId)

/** The page may not have heard of all older orders at the tap. */
const isOlder = ({ openTime }: OrderRecord, { priceTime }: Tap) =>
  Boolean(openTime) && Number(openTime) < priceTime - clockSpread

/** Tells the order that comes from this tap from all others of the account. */
function searchFor({ order: { symbolId, accountId, orderType }, tap, known }: OrderInDoubt) {
  // A waiting order whose price has come is one at market.
  const kinds = [orderType, orderType % 2]
  const isAlike = (order: OrderRecord) =>
    String(order.symbolId) === String(symbolId) &&
    // A push may still be of the account that was on show before.
    String(order.accountId ?? accountId) === String(accountId) &&
    kinds.includes(Number(order.orderType)) &&
    Math.abs(Number(order.ticket) / tap.lots - 1) < 1e-9
  return (order: OrderRecord) =>
    isAlike(order) && !known.includes(idOf(order)) && !isOlder(order, tap) && !isTold(accountId, order)
}

/** A service may tell no more of an order than its number: the trader has sent the rest. */
function complete(told: OrderRecord, order: NewOrder, { lots }: Tap): OrderRecord {
  if (isNumeric(told.orderType) && isNumeric(told.ticket)) return told
  const { symbolId = null, accountId, orderType, takeProfit, stopLoss, comment } = order
  const sent = { symbolId, accountId, orderType, ticket: lots, takeProfit, stopLoss, comment }
  const known = Object.entries(told).filter(([, value]) => value !== null && value !== undefined && value !== '')
  return { ...told, ...sent, ...Object.fromEntries(known) }
}

/** Settles when this page is to tell what became of the order. Until then, no other goes out to its account. */
export async function createOrder(order: NewOrder, tap: Tap): Promise<OrderRecord> {
  const { acctId, uid } = useMainStore()
  if (isHeldUp(String(acctId))) throw noAnswer()
  const { symbolId, accountId, orderType } = order
  // One that waits at the tap may look like this one by the time that it is looked for.
  const recent = chart_order_list.filter((old) => !isOlder(old, tap) || !isMarketOrder(Number(old.orderType)))
  const known = [...recent.map(idOf), ...toldOf(accountId)]
  const doubt = { uid: String(uid), order: { symbolId, accountId, orderType }, tap, sentAt: Date.now(), known }
  storeDoubt(doubt)
  return settle(doubt, async (signal) => {
    const param = encryptOrderPayload(order)
    const told = await client.post<OrderRecord | null>('/trade/order', { param }, signal)
    return told && complete(told, order, tap)
  })
}

/** Orders of which the last page on this phone didn't learn what became. */
export const ordersLeft = (): readonly OrderInDoubt[] => readDoubts().filter(({ sentAt }) => !followed.has(sentAt))

/** The order itself goes out with `post`, unless it is one that was left. */
export async function settle(
  doubt: OrderInDoubt,
  post?: (signal: AbortSignal) => Promise<OrderRecord | null>,
): Promise<OrderRecord> {
  const main = useMainStore()
  const account = String(doubt.order.accountId)
  const request = new AbortController()
  const wasOffline = !navigator.onLine
  const isThis = searchFor(doubt)
  /** No other account may ask for its orders. */
  const isOnShow = () => String(main.acctId) === account
  /** Why there is no answer. */
  let loss: ApiError | undefined
  let isKnown = false
  /** Nothing of the order is on its way any more. */
  let isGone = false
  const giveUp = () => {
    request.abort()
    isGone = true
  }

  /** Null when the answer is lost, or doesn't tell of an order: one has a number. */
  async function send(): Promise<OrderRecord | null> {
    try {
      const result = await post?.(request.signal)
      return result && Number(result.orderId) > 0 ? result : null
    } catch (error) {
      if (!isCancelled(error)) {
        if (!leavesOpen(error)) throw error
        loss = error as ApiError
      }
      return null
    }
  }

  async function search(): Promise<OrderRecord> {
    /** Whether the next look decides. It loads both lists again: an order may have been opened and closed since the cached one. */
    let isLast = false
    let refusals = 0
    let nulls = 0
    /** The newest list of them, as long as it is of use. */
    let past: OrderRecord[] | null = null
    async function loadPast(): Promise<OrderRecord[] | null> {
      if (past) return past
      past = await pastOrders(account)
      setTimeout(() => {
        past = null
      }, longestUse)
      return past
    }
    await until(isOnShow)
    while (!isKnown) {
      await hearTold()
      const look = await findOrder(account, isThis, isLast ? pastOrders : loadPast).catch((error) => {
        // Who may not see the orders either isn't signed in any more: the refusal was meant. A line that breaks can make the
        // browser send this question twice, too, but not the next one.
        if (loss?.status === unauthorised && error.status === unauthorised && ++refusals > 1) throw loss
        return undefined
      })
      if (look) refusals = 0
      if (look?.found) return look.found
      if (look && (look.isWhole || ++nulls >= nullsForNone)) {
        if (isLast) throw loss ?? noAnswer()
        // Without a network, nothing has left the phone. What is turned away can only stand if the browser has sent it twice.
        if (loss && (wasOffline || loss.status === overloaded)) giveUp()
        // One more look decides, when the service has had the time for what came with this one.
        isLast = isGone
      }
      await pause(lookInterval)
      await until(isOnShow)
    }
    throw noAnswer()
  }

  let takePush = (_pushed: OrderRecord) => {}
  const push = new Promise<OrderRecord>((found) => {
    takePush = (pushed) => isOnShow() && isThis(pushed) && found(pushed)
  })
  const answer = send()
  const find = async () =>
    (await Promise.race([answer, pause(longestSilence)])) ??
    (await Promise.race([answer.then((result) => result ?? push), push, search()]))
  async function hearElsewhere(): Promise<never> {
    await until(() => isOver(doubt))
    throw toldElsewhere()
  }
  async function hear(): Promise<OrderRecord> {
    try {
      return await Promise.race([find(), hearElsewhere()])
    } finally {
      isKnown = true
      eventBus.off('order_socket', takePush)
      followed.set(doubt.sentAt, { account, uid: doubt.uid })
    }
  }

  // What hasn't left the phone by then must not go out behind the trader's back. Timers stand still while the phone sleeps, and its
  // clock may be set back.
  const timer = setInterval(() => Math.abs(Date.now() - doubt.sentAt) >= longestWay && request.abort(), 1000)
  // What has left it is right with a timer: a phone that sleeps sends nothing, and goes on when it wakes. Of an order that was left, only
  // the clock knows how long ago that was.
  setTimeout(giveUp, post ? lastRepeat : lastRepeat - Math.abs(Date.now() - doubt.sentAt))
  eventBus.on('order_socket', takePush)
  followed.set(doubt.sentAt, { account })
  const fate = tellOnce(hear(), doubt)
  /** What was found may have been another order, from the host's own screen. */
  async function hearLate(told: unknown): Promise<void> {
    followed.set(doubt.sentAt, undefined)
    const late = await answer.catch((error) => error)
    clearInterval(timer)
    if (late && late !== told) report(tellOnce(answer as Promise<OrderRecord>, doubt, true))
  }
  fate.catch((error) => error).then(hearLate)
  /** Where its push doesn't come, the line has died without a word, and the chart may lack more. All orders are a lot to load. */
  async function show(order: OrderRecord): Promise<void> {
    if (!isOnShow() || chart_order_list.some((known) => idOf(known) === idOf(order))) return
    update_chart_order_list([order])
    await pause(pushTime)
    if (chart_order_list.includes(order)) getOrderInfo()
  }
  fate.then(show, () => {})
  return fate
}
