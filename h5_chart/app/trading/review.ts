/**
 * What the review service is told of the simulated account, so that it can judge the training. Nobody waits for it: the
 * account goes on whatever becomes of a message.
 */
import type { ReplayDesk } from './desk'
import type { ReplayOrder } from './records'

/** Lets a message go its way. */
export function send(message: Promise<void>): void {
  message.catch(() => {
    // The review lacks this step; the trader's account doesn't.
  })
}

/** What every message says of an order. The period is that of the chart, not that of the opening. */
const common = (order: ReplayOrder, { replay, period }: ReplayDesk) => ({
  reviewId: replay.replayUserSetting.reviewId,
  orderId: order.orderId,
  orderStatus: order.orderStatus,
  orderType: order.orderType,
  symbolId: order.symbolId,
  ticket: order.ticket,
  ticketAmount: order.ticketAmount,
  openPrice: order.realOpenPrice,
  openTime: order.openTime,
  openStartTime: order.openStartTime,
  openEndTime: order.openEndTime,
  takeProfit: order.takeProfit,
  stopLoss: order.stopLoss,
  slippage: order.slippage,
  margin: order.margin,
  commissions: order.commissions,
  comment: order.comment,
  period: period.peiod,
  periodNum: period.periodNum,
})

/** An order that the review doesn't know yet. */
const heldEntry = (order: ReplayOrder, desk: ReplayDesk) => ({
  ...common(order, desk),
  closeStartTime: 0,
  closeEndTime: 0,
  digits: order.digits,
  uniqueCode: order.uniqueCode,
  symbolCode: order.symbolCode,
})

export const openedEntry = (order: ReplayOrder, desk: ReplayDesk) => ({
  ...heldEntry(order, desk),
  price: order.realOpenPrice,
})

/** What is left of an order that closed in part. */
export const remainderEntry = (order: ReplayOrder, desk: ReplayDesk) => ({
  ...heldEntry(order, desk),
  price: order.realClosePrice,
})

export const closedEntry = (order: ReplayOrder, desk: ReplayDesk) => ({
  ...common(order, desk),
  closePrice: order.realClosePrice,
  closeStartTime: order.closeStartTime,
  closeEndTime: order.closeEndTime,
  closeTime: order.closeEndTime,
  profit: order.profit,
  totalProfit: order.totalProfit,
})
