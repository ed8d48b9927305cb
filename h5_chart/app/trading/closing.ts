/** Closes orders of the simulated account: one, a part of one, or many. Screens come here through the order store. */
import { DecimalAdd, DecimalSub } from '../../webchart/engine'
import { ReplayState } from '../tables/replay'
import { type Journal, replayTradeJournal } from './journal'
import { findOrder, newOrder } from './opening'
import { OrderRefusal } from './orderChecks'
import { OrderStatus, type ReplayOrder } from './records'
import { closedEntry, remainderEntry, tell } from './review'
import type { Closing, ReplayDesk } from './tradingContext'
import { closePriceOf, lotsOf, replayOrderMargin, replayOrderProfit } from './valuation'

export interface CloseRequest {
  orderId: ReplayOrder['orderId']
  /** Units, not lots. */
  ticketAmount: number
  /** What the trader saw. The order closes at the price of the bar on show. */
  price?: number
}

/** What a close on the bar on show says on an order. */
export const closingAt = ({ bar: { startTime, endTime } }: ReplayDesk, realClosePrice: number) => ({
  orderStatus: OrderStatus.closed,
  realClosePrice,
  closeStartTime: startTime,
  closeEndTime: endTime,
  closeTime: endTime,
})

/** Books closed orders: their result joins the balance, and they become history. Gives their records. */
export function book(desk: ReplayDesk, closings: readonly Closing[]): readonly ReplayOrder[] {
  const { account, orders, replay } = desk
  const balance = closings.reduce((sum, { totalProfit }) => DecimalAdd(sum, totalProfit), account.balance)
  const closed = orders.moveToHistory(closings)
  replay.updateAccountInfo({ balance })
  replay.calculateAccount()
  return closed
}

/** At the end of a replay the review is told of all orders together. */
export function reportClosed(desk: ReplayDesk, closed: readonly ReplayOrder[], addList: object[] = []): void {
  if (closed.length === 0 || desk.replay.replayState === ReplayState.FINISH) return
  const { reviewId } = desk.account
  tell('reviewCloseOrder', { reviewId, updateList: closed.map((order) => closedEntry(order, desk)), addList })
}

export async function replayCloseOrder(request: CloseRequest, desk: ReplayDesk): Promise<ReplayOrder & Journal> {
  const { orders, symbol, bar } = desk
  const { orderId, ticketAmount } = request
  const order = findOrder(orders.userHoldOrderList, orderId)
  if (!order) throw new OrderRefusal('noSuchOrder', symbol, { req: `Close #${orderId}` })
  const whole = { ...order, ...closingAt(desk, closePriceOf(bar, order.orderType)) }
  if (ticketAmount === order.ticketAmount) {
    book(desk, [whole])
    reportClosed(desk, [whole])
    return { ...whole, ...replayTradeJournal.close(whole, symbol) }
  }
  // The profit of more than there is would be paid out, too.
  if (!(ticketAmount > 0 && ticketAmount < order.ticketAmount)) {
    throw new OrderRefusal('st10028', symbol, { req: replayTradeJournal.close(whole, symbol).req })
  }
  const { part, rest } = divide(desk, whole, ticketAmount)
  orders.updateOrderItem({ type: 'hold', data: rest })
  book(desk, [part])
  reportClosed(desk, [part], [remainderEntry(rest, desk)])
  return { ...part, ...replayTradeJournal.close(part, symbol, whole.ticket) }
}

/** The part that closes bears the commission of the whole; the rest is a new order that began with the old one. */
function divide(desk: ReplayDesk, whole: ReplayOrder, ticketAmount: number) {
  const { orderId, orderType, realOpenPrice, openStartTime, openEndTime, since } = whole
  const restAmount = DecimalSub(whole.ticketAmount, ticketAmount)
  const { margin } = replayOrderMargin(desk, realOpenPrice, orderType, restAmount)
  const { takeProfit, stopLoss, digits, slippage, expirationType, expiration, overTrade } = whole
  const rest = newOrder(
    desk,
    {
      ...{ orderType, takeProfit, stopLoss, digits, slippage, expirationType, expiration, overTrade },
      price: realOpenPrice,
      ticketAmount: restAmount,
      comment: `from ${orderId}`,
    },
    { margin, commissions: 0 },
    { openTime: openEndTime, createTime: openEndTime, openStartTime, openEndTime, since, source: 'SYSTEM' },
  )
  const { profitAsProfitCurrency, profit, totalProfit } = replayOrderProfit(desk, { ...whole, ticketAmount })
  const part: ReplayOrder = {
    ...whole,
    ...{ profitAsProfitCurrency, profit, totalProfit, ticketAmount },
    ticket: lotsOf(desk.symbol, ticketAmount).toNumber(),
    comment: `to ${rest.orderId}`,
  }
  return { part, rest }
}

const isChosen: Readonly<Record<number, (order: ReplayOrder) => boolean>> = {
  1: ({ totalProfit }) => totalProfit > 0,
  2: ({ totalProfit }) => totalProfit < 0,
  3: () => true,
}

/** Closes all held orders, or with type 1 those that win, with 2 those that lose. */
export async function replayCloseAll(closeType: number, desk: ReplayDesk): Promise<{ succCount: number }> {
  const { account, bar, orders } = desk
  const closed = orders.userHoldOrderList
    .filter(isChosen[closeType])
    .map((order) => ({ ...order, ...closingAt(desk, closePriceOf(bar, order.orderType)) }))
  if (closed.length === 0) return { succCount: 0 }
  book(desk, closed)
  const { reviewId } = account
  const updateList = closed.map((order) => ({ ...order, ...closedEntry(order, desk) }))
  tell('reviewCloseOrder', { reviewId, updateList, addList: [] })
  return { succCount: closed.length }
}
