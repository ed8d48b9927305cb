/**
 * Closes orders of the simulated account: a whole order, a part of one, or several at once. Screens call these
 * functions through the order store.
 */
import { DecimalAdd, DecimalSub } from '../../webchart/engine'
import type { OpenedReviewOrder } from '../net/requests'
import { ReplayState } from '../tables/replay'
import { type Journal, replayTradeJournal } from './journal'
import { createReplayOrder, findOrder } from './opening'
import { OrderRefusal } from './orderChecks'
import { OrderStatus, type ReplayOrder } from './records'
import { closeReport, remainderReport, sendToReviewService } from './review'
import type { Closing, TradingContext } from './tradingContext'
import { exitPriceOf, lotsOf, replayOrderMargin, replayOrderProfit } from './valuation'

export interface CloseRequest {
  orderId: ReplayOrder['orderId']
  /** Size to close, in units. */
  ticketAmount: number
  /** The price that the user saw. It is ignored: the order closes at the price of the newest bar. */
  price?: number
}

/** Returns the values of an order that change when it closes on the newest bar. */
export const closingValues = ({ bar: { startTime, endTime } }: TradingContext, realClosePrice: number) => ({
  orderStatus: OrderStatus.closed,
  realClosePrice,
  closeStartTime: startTime,
  closeEndTime: endTime,
  closeTime: endTime,
})

/** Moves closed orders to the history, and adds their profits to the balance. Returns their records. */
export function bookClosings(context: TradingContext, closings: readonly Closing[]): readonly ReplayOrder[] {
  const { account, orders, replay } = context
  const balance = closings.reduce((sum, { totalProfit }) => DecimalAdd(sum, totalProfit), account.balance)
  const closedOrders = orders.moveToHistory(closings)
  replay.updateAccountInfo({ balance })
  replay.calculateAccount()
  return closedOrders
}

/**
 * Reports closed orders to the review service. `addList` contains the new order for the remainder of a partly closed
 * one. Does nothing after the end of a replay, because `replayCloseAll` then reports all orders that were still open.
 */
export function reportClosedOrders(
  context: TradingContext,
  orders: readonly ReplayOrder[],
  addList: readonly OpenedReviewOrder[] = [],
) {
  if (orders.length === 0 || context.replay.replayState === ReplayState.FINISH) return
  const { reviewId } = context.account
  const updateList = orders.map((order) => closeReport(order, context))
  sendToReviewService('reviewCloseOrder', { reviewId, updateList, addList })
}

/** Returns an order as it will be after it has closed on the newest bar. Doesn't change the open order. */
const closedCopyOf = (order: ReplayOrder, context: TradingContext): ReplayOrder => ({
  ...order,
  ...closingValues(context, exitPriceOf(context.bar, order.orderType)),
})

export async function replayCloseOrder(request: CloseRequest, context: TradingContext): Promise<ReplayOrder & Journal> {
  const { orders, symbol } = context
  const { orderId, ticketAmount } = request
  const order = findOrder(orders.userHoldOrderList, orderId)
  if (!order) throw new OrderRefusal('noSuchOrder', symbol, { req: `Close #${orderId}` })

  const closedOrder = closedCopyOf(order, context)
  const journal = replayTradeJournal.describeClose(closedOrder, symbol)
  if (ticketAmount === order.ticketAmount) {
    bookClosings(context, [closedOrder])
    reportClosedOrders(context, [closedOrder])
    return { ...closedOrder, ...journal }
  }

  // Without this check, the account would also get the profit for units that the order doesn't have.
  const isPartOfOrder = ticketAmount > 0 && ticketAmount < order.ticketAmount
  if (!isPartOfOrder) throw new OrderRefusal('invalidAmount', symbol, { req: journal.req })

  const remainder = createRemainder(order, ticketAmount, context)
  const closedPart = { ...createClosedPart(order, ticketAmount, context), comment: `to ${remainder.orderId}` }
  orders.updateOrderItem({ type: 'hold', data: remainder })
  bookClosings(context, [closedPart])
  reportClosedOrders(context, [closedPart], [remainderReport(remainder, context)])
  return { ...closedPart, ...replayTradeJournal.describeClose(closedPart, symbol, closedOrder.ticket) }
}

/** Creates a new order for the units that stay open when a part of an order closes. */
function createRemainder(order: ReplayOrder, closedAmount: number, context: TradingContext): ReplayOrder {
  const { orderId, orderType, realOpenPrice, openStartTime, openEndTime, since } = order
  const ticketAmount = DecimalSub(order.ticketAmount, closedAmount)
  const request = { ...order, price: realOpenPrice, ticketAmount, comment: `from ${orderId}` }
  const { margin } = replayOrderMargin(context, realOpenPrice, orderType, ticketAmount)
  // The closed part pays the whole commission.
  const costs = { margin, commissions: 0 }
  // The remainder has been open since the original order opened.
  const openTimes = { openTime: openEndTime, createTime: openEndTime, openStartTime, openEndTime, since }
  return createReplayOrder(context, request, costs, { ...openTimes, source: 'SYSTEM' })
}

/** Returns the part of an order that closes, as a closed order. It has the number of the original order. */
function createClosedPart(order: ReplayOrder, ticketAmount: number, context: TradingContext): ReplayOrder {
  const closedPart = { ...closedCopyOf(order, context), ticketAmount }
  const { profitAsProfitCurrency, profit, totalProfit } = replayOrderProfit(context, closedPart)
  const ticket = lotsOf(context.symbol, ticketAmount).toNumber()
  return { ...closedPart, ticket, profitAsProfitCurrency, profit, totalProfit }
}

const closeFilters: Readonly<Record<number, (order: ReplayOrder) => boolean>> = {
  1: ({ totalProfit }) => totalProfit > 0,
  2: ({ totalProfit }) => totalProfit < 0,
  3: () => true,
}

/** Closes all orders with a profit if `closeType` is 1, with a loss if it is 2, or all orders if it is 3. */
export async function replayCloseAll(closeType: number, context: TradingContext): Promise<{ succCount: number }> {
  const closedOrders = context.orders.userHoldOrderList
    .filter(closeFilters[closeType])
    .map((order) => closedCopyOf(order, context))
  if (closedOrders.length === 0) return { succCount: 0 }

  bookClosings(context, closedOrders)
  const { reviewId } = context.account
  // Unlike other reports, this one also contains all fields of the orders themselves.
  const updateList = closedOrders.map((order) => ({ ...order, ...closeReport(order, context) }))
  sendToReviewService('reviewCloseOrder', { reviewId, updateList, addList: [] })
  return { succCount: closedOrders.length }
}
