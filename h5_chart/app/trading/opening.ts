/** Opens and changes orders of the simulated account. Screens call these functions through the order store. */
import type { NewOrderRequest } from '../net/requests'
import type { Stock } from '../records'
import { type Journal, replayTradeJournal } from './journal'
import { checkNewOrder, checkStopsLevel, checkTradeRight, OrderRefusal } from './orderChecks'
import { isReplayOrder, OrderStatus, type ReplayOrder } from './records'
import { openReport, sendToReviewService } from './review'
import type { OrderBook, TradingContext } from './tradingContext'
import { lotsOf, replayOrderMargin, replayOrderProfit } from './valuation'

/** The values of an order that the user can still change while the order is open. */
interface EditableValues {
  takeProfit?: number | null
  stopLoss?: number | null
  comment?: string
  expirationType?: number
  expiration?: number | string
  overTrade?: number
}

/** A new order from one of the order screens, for the simulated account or the trading service. */
export interface OrderRequest extends EditableValues, Omit<NewOrderRequest, 'symbolId' | 'accountId' | 'ts'> {
  slippage?: number | string
  /** 1 for a buy, 2 for a sell. The simulated account ignores this field. */
  direction?: number
  /** Size in lots. The simulated account ignores this field. */
  count?: number
}

export interface EditRequest extends EditableValues {
  orderId: ReplayOrder['orderId']
  /** Size in lots. It is ignored, because the size of an order can't be changed. */
  ticket?: number
}

/** Returns the number for a new order. The deposit is part of the history, so the first order gets the number 10001. */
const newReplayOrderId = ({ userHoldOrderList, userHistoryOrderList }: OrderBook): number =>
  10_000 + userHoldOrderList.length + userHistoryOrderList.length

const volumeRules = ({ volumeStep, contractSize, minVolume, maxVolume }: Readonly<Stock>) => ({
  volumeStep,
  contractSize,
  minVolume,
  maxVolume,
})

/**
 * Creates the record of an order that opens on the newest bar. If the order is the remainder of a partly closed one,
 * `keptValues` contains what it keeps from that order.
 */
export function createReplayOrder(
  context: TradingContext,
  request: OrderRequest,
  { margin, commissions }: Pick<ReplayOrder, 'margin' | 'commissions'>,
  keptValues: Partial<ReplayOrder> = {},
): ReplayOrder {
  const { symbol, account, bar, period, orders } = context
  const { orderType, ticketAmount } = request
  const trade = { realOpenPrice: Number(request.price), orderType, ticketAmount, commissions, swap: 0 }
  return {
    ...trade,
    ...replayOrderProfit(context, trade),
    ...volumeRules(symbol),
    accountId: account.accountNum,
    symbolId: symbol.symbolId ?? '',
    symbolCode: symbol.symbolCode,
    uniqueCode: symbol.uniqueCode,
    name: symbol.name,
    symbolType: symbol.symbolType,
    profitCurrency: symbol.profitCurrency,
    orderId: newReplayOrderId(orders),
    orderStatus: OrderStatus.open,
    ticket: lotsOf(symbol, ticketAmount).toNumber(),
    openTime: bar.endTime,
    createTime: bar.endTime,
    openStartTime: bar.startTime,
    openEndTime: bar.endTime,
    realClosePrice: null,
    takeProfit: request.takeProfit ?? null,
    stopLoss: request.stopLoss ?? null,
    since: bar.endTime,
    comment: request.comment,
    digits: request.digits,
    slippage: request.slippage || 0,
    expirationType: request.expirationType,
    expiration: request.expiration,
    overTrade: request.overTrade,
    margin,
    texes: 0,
    period: period.peiod,
    periodNum: period.periodNum,
    source: 'APP',
    ...keptValues,
  }
}

export async function replayOpenOrder(request: OrderRequest, context: TradingContext): Promise<ReplayOrder & Journal> {
  const { orders, replay, symbol } = context
  const { orderType, ticketAmount } = request
  const costs = replayOrderMargin(context, Number(request.price), orderType, ticketAmount)
  const openOrderCount = orders.userHoldOrderList.length
  const refusalReason = checkNewOrder(context, request, { openOrderCount, initialMargin: costs.mainMargin })
  // This is only a record. The account doesn't contain the order before `updateOrderItem`.
  const order = createReplayOrder(context, request, costs)
  if (refusalReason) {
    const journal = replayTradeJournal.describeOpening({ ...order, orderId: 0 }, symbol)
    throw new OrderRefusal(refusalReason, symbol, journal)
  }

  orders.updateOrderItem({ type: 'hold', data: order })
  replay.calculateAccount()
  sendToReviewService('reviewAddorder', openReport(order, context))
  return { ...order, ...replayTradeJournal.describeOpening(order, symbol) }
}

/** Replaces the editable values of an open order. Values that the request doesn't contain are removed. */
export async function replayEditOrder(request: EditRequest, context: TradingContext): Promise<Journal> {
  const { account, bar, orders, symbol } = context
  const order = findOrder(orders.userHoldOrderList, request.orderId)
  if (!order) throw new OrderRefusal('noSuchOrder', symbol, { req: `Modify #${request.orderId}` })

  const { comment, expiration, expirationType, overTrade, takeProfit = null, stopLoss = null } = request
  // Only pending orders have a `pendingPrice`.
  const newValues = { comment, expiration, expirationType, overTrade, takeProfit, stopLoss, pendingPrice: null }
  // The new take profit and stop loss don't apply to earlier prices.
  const changedOrder = { ...order, ...newValues, since: bar.endTime }
  const journal = replayTradeJournal.describeChange(changedOrder, symbol)
  const refusalReason = checkTradeRight('edit', symbol, changedOrder) ?? checkStopsLevel(context, changedOrder)
  if (refusalReason) throw new OrderRefusal(refusalReason, symbol, { req: journal.req })

  orders.updateOrderItem({ type: 'hold', data: changedOrder })
  const { orderId, symbolId } = order
  sendToReviewService('reviewUpdateOrder', { ...newValues, orderId, symbolId, reviewId: account.reviewId })
  return journal
}

/** Finds an order by its number. Also accepts the number as a text. */
export const findOrder = (orders: readonly ReplayOrder[], orderId: ReplayOrder['orderId']): ReplayOrder | undefined =>
  orders.find((order) => String(order.orderId) === String(orderId))

/** Returns an open or closed order. Updates its volume limits to those of the symbol. */
export async function replayGetOrderDetail(
  { orderId }: Pick<ReplayOrder, 'orderId'>,
  { orders, symbol }: TradingContext,
): Promise<ReplayOrder> {
  const order =
    findOrder(orders.userHoldOrderList, orderId) ??
    findOrder(orders.userHistoryOrderList.filter(isReplayOrder), orderId)
  if (!order) return Promise.reject()
  return Object.assign(order, volumeRules(symbol))
}
