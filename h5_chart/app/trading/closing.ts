/**
 * Closes orders of the simulated account: a whole order, a part of one, or several at once. Screens call these
 * functions through the order store.
 */
import { DecimalAdd, DecimalSub } from '../../webchart/engine'
import { ReplayState } from '../tables/replay'
import { type Journal, replayTradeJournal } from './journal'
import { createReplayOrder, findOrder } from './opening'
import { OrderRefusal } from './orderChecks'
import { OrderStatus, type ReplayOrder } from './records'
import { closedOrderFields, remainderOrderFields, sendToReviewService } from './review'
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
  closedOrders: readonly ReplayOrder[],
  addList: object[] = [],
): void {
  if (closedOrders.length === 0 || context.replay.replayState === ReplayState.FINISH) return
  const { reviewId } = context.account
  sendToReviewService('reviewCloseOrder', {
    reviewId,
    updateList: closedOrders.map((order) => closedOrderFields(order, context)),
    addList,
  })
}

export async function replayCloseOrder(request: CloseRequest, context: TradingContext): Promise<ReplayOrder & Journal> {
  const { orders, symbol, bar } = context
  const { orderId, ticketAmount } = request
  const order = findOrder(orders.userHoldOrderList, orderId)
  if (!order) throw new OrderRefusal('noSuchOrder', symbol, { req: `Close #${orderId}` })
  const closedOrder = { ...order, ...closingValues(context, exitPriceOf(bar, order.orderType)) }
  if (ticketAmount === order.ticketAmount) {
    bookClosings(context, [closedOrder])
    reportClosedOrders(context, [closedOrder])
    return { ...closedOrder, ...replayTradeJournal.describeClose(closedOrder, symbol) }
  }
  // Without this check, the account would also get the profit for units that the order doesn't have.
  if (!(ticketAmount > 0 && ticketAmount < order.ticketAmount)) {
    throw new OrderRefusal('st10028', symbol, { req: replayTradeJournal.describeClose(closedOrder, symbol).req })
  }
  const { closedPart, remainder } = splitOrder(context, closedOrder, ticketAmount)
  orders.updateOrderItem({ type: 'hold', data: remainder })
  bookClosings(context, [closedPart])
  reportClosedOrders(context, [closedPart], [remainderOrderFields(remainder, context)])
  return { ...closedPart, ...replayTradeJournal.describeClose(closedPart, symbol, closedOrder.ticket) }
}

/**
 * Splits an order that is partly closed. The closed part pays the whole commission. The remainder becomes a new order
 * with the opening price and time of the old one.
 */
function splitOrder(context: TradingContext, order: ReplayOrder, closedAmount: number) {
  const { orderType, realOpenPrice, openStartTime, openEndTime, since } = order
  const remainingAmount = DecimalSub(order.ticketAmount, closedAmount)
  const { margin } = replayOrderMargin(context, realOpenPrice, orderType, remainingAmount)
  const remainder = createReplayOrder(
    context,
    { ...order, price: realOpenPrice, ticketAmount: remainingAmount, comment: `from ${order.orderId}` },
    { margin, commissions: 0 },
    { openTime: openEndTime, createTime: openEndTime, openStartTime, openEndTime, since, source: 'SYSTEM' },
  )

  const partialOrder = { ...order, ticketAmount: closedAmount }
  const { profitAsProfitCurrency, profit, totalProfit } = replayOrderProfit(context, partialOrder)
  const closedPart: ReplayOrder = {
    ...partialOrder,
    profitAsProfitCurrency,
    profit,
    totalProfit,
    ticket: lotsOf(context.symbol, closedAmount).toNumber(),
    comment: `to ${remainder.orderId}`,
  }
  return { closedPart, remainder }
}

const closeFilters: Readonly<Record<number, (order: ReplayOrder) => boolean>> = {
  1: ({ totalProfit }) => totalProfit > 0,
  2: ({ totalProfit }) => totalProfit < 0,
  3: () => true,
}

/** Closes all orders with a profit if `closeType` is 1, with a loss if it is 2, or all orders if it is 3. */
export async function replayCloseAll(closeType: number, context: TradingContext): Promise<{ succCount: number }> {
  const { account, bar, orders } = context
  const closedOrders = orders.userHoldOrderList
    .filter(closeFilters[closeType])
    .map((order) => ({ ...order, ...closingValues(context, exitPriceOf(bar, order.orderType)) }))
  if (closedOrders.length === 0) return { succCount: 0 }
  bookClosings(context, closedOrders)
  const { reviewId } = account
  const updateList = closedOrders.map((order) => ({ ...order, ...closedOrderFields(order, context) }))
  sendToReviewService('reviewCloseOrder', { reviewId, updateList, addList: [] })
  return { succCount: closedOrders.length }
}
