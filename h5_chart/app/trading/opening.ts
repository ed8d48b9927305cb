/** Opens and changes orders of the simulated account. Screens come here through the order store. */
import type { Stock } from '../records'
import { type Journal, replayTradeJournal } from './journal'
import {
  checkDepositRates,
  checkOrderCount,
  checkRemainMargin,
  checkStopsLevel,
  checkTradeRight,
  OrderRefusal,
} from './orderChecks'
import { isTrade, OrderStatus, type ReplayOrder } from './records'
import { openedEntry, tell } from './review'
import type { OrderBook, ReplayDesk } from './tradingContext'
import { lotsOf, replayOrderMargin, replayOrderProfit } from './valuation'

/** What may be changed on a held order. */
interface OrderWishes {
  takeProfit?: number | null
  stopLoss?: number | null
  comment?: string
  expirationType?: number
  expiration?: number | string
  overTrade?: number
}

/** A new order as the screens send it, to the simulated account or to the trading service. */
export interface OrderRequest extends OrderWishes {
  orderType: number
  price: number | string
  /** Units, not lots. */
  ticketAmount: number
  digits?: number
  slippage?: number | string
  /** Read by the trading service alone: the side, the lots, and the kind of an order from the quick-trade bar. */
  direction?: number
  count?: number
  operation?: number
}

export interface EditRequest extends OrderWishes {
  orderId: ReplayOrder['orderId']
  /** Lots, as the screen shows them; they stay. */
  ticket?: number
}

/** The deposit counts, so the first order is 10001. */
const newReplayOrderId = ({ userHoldOrderList, userHistoryOrderList }: OrderBook): number =>
  10_000 + userHoldOrderList.length + userHistoryOrderList.length

const volumeRules = ({ volumeStep, contractSize, minVolume, maxVolume }: Readonly<Stock>) => ({
  volumeStep,
  contractSize,
  minVolume,
  maxVolume,
})

/** A held order that begins on the bar on show; what is left of another one overrides what it keeps of it. */
export function newOrder(
  desk: ReplayDesk,
  request: OrderRequest,
  { margin, commissions }: Pick<ReplayOrder, 'margin' | 'commissions'>,
  kept: Partial<ReplayOrder> = {},
): ReplayOrder {
  const { symbol, account, bar, period, orders } = desk
  const { orderType, ticketAmount } = request
  const trade = { realOpenPrice: Number(request.price), orderType, ticketAmount, commissions, swap: 0 }
  return {
    ...trade,
    ...replayOrderProfit(desk, trade),
    ...volumeRules(symbol),
    accountId: account.accountNum,
    symbolId: symbol.symbolId ?? '',
    symbolCode: symbol.symbolCode,
    uniqueCode: symbol.uniqueCode,
    name: symbol.name,
    symbolType: symbol.symbolType,
    profitCurrency: symbol.profitCurrency,
    orderId: newReplayOrderId(orders),
    orderStatus: OrderStatus.held,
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
    ...kept,
  }
}

export async function replayOpenOrder(request: OrderRequest, desk: ReplayDesk): Promise<ReplayOrder & Journal> {
  const { orders, replay, symbol } = desk
  const { orderType, ticketAmount } = request
  const cost = replayOrderMargin(desk, Number(request.price), orderType, ticketAmount)
  const fault =
    checkOrderCount(orders.userHoldOrderList.length, ticketAmount) ??
    checkDepositRates(symbol) ??
    checkTradeRight('open', symbol, request) ??
    checkRemainMargin(desk, cost.mainMargin) ??
    checkStopsLevel(desk, request)
  const order = newOrder(desk, request, cost)
  if (fault) throw new OrderRefusal(fault, symbol, replayTradeJournal.open({ ...order, orderId: 0 }, symbol))
  orders.updateOrderItem({ type: 'hold', data: order })
  replay.calculateAccount()
  tell('reviewAddorder', openedEntry(order, desk))
  return { ...order, ...replayTradeJournal.open(order, symbol) }
}

/** Takes the wishes as they come: a level that is missing is taken off. */
export async function replayEditOrder(request: EditRequest, desk: ReplayDesk): Promise<Journal> {
  const { account, bar, orders, symbol } = desk
  const order = findOrder(orders.userHoldOrderList, request.orderId)
  if (!order) throw new OrderRefusal('noSuchOrder', symbol, { req: `Modify #${request.orderId}` })
  const { comment, expiration, expirationType, overTrade, takeProfit = null, stopLoss = null } = request
  const changes = { comment, expiration, expirationType, overTrade, takeProfit, stopLoss, pendingPrice: null }
  const changed = { ...order, ...changes }
  const journal = replayTradeJournal.modify(changed, symbol)
  const fault = checkTradeRight('edit', symbol, changed) ?? checkStopsLevel(desk, changed)
  if (fault) throw new OrderRefusal(fault, symbol, { req: journal.req })
  orders.updateOrderItem({ type: 'hold', data: { ...changed, since: bar.endTime } })
  const { orderId, symbolId } = order
  tell('reviewUpdateOrder', { ...changes, orderId, symbolId, reviewId: account.reviewId })
  return journal
}

/** A number and its text name the same order. */
export const findOrder = (orders: readonly ReplayOrder[], orderId: ReplayOrder['orderId']): ReplayOrder | undefined =>
  orders.find((order) => String(order.orderId) === String(orderId))

/** An order, held or closed, with the volumes that its symbol allows now. */
export async function replayGetOrderDetail(
  { orderId }: Pick<ReplayOrder, 'orderId'>,
  { orders, symbol }: ReplayDesk,
): Promise<ReplayOrder> {
  const order =
    findOrder(orders.userHoldOrderList, orderId) ?? findOrder(orders.userHistoryOrderList.filter(isTrade), orderId)
  if (!order) return Promise.reject()
  return Object.assign(order, volumeRules(symbol))
}
