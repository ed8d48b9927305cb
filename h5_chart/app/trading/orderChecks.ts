/**
 * Checks whether the simulated account may open or change an order. The checks cover the trading rights, the exchange
 * rates, the free margin, and the distance of take profit and stop loss from the price.
 */
import { DecimalAdd, DecimalSub } from '../../webchart/engine'
import { type TextValues, t } from '../locales/translator'
import { ApiError } from '../net/client'
import type { Stock } from '../records'
import { OrderType } from '../tables/orders'
import type { Journal } from './journal'
import type { ReplayOrder } from './records'
import { exitPriceOf, isSell, pointsToPrice, type ValuationContext } from './valuation'

export const maxReplayHoldOrders = 100

/** Maps the reasons for a refusal to the codes that the host knows, and to the keys of the messages. */
const replayResultCodes = {
  notEnoughMargin: { subCode: '10000', message: 'chart.tradeErrorByMargin' },
  invalidTakeProfit: { subCode: '10001', message: 'chart.takeProcessError' },
  invalidStopLoss: { subCode: '10002', message: 'chart.stopLossError' },
  noTradeRight: { subCode: '10011', message: 'chart.rightDisalbed' },
  noOrderRight: { subCode: '10012', message: 'chart.rightDisalbed' },
  noMarketOrders: { subCode: '10017', message: 'chart.disMarketRight' },
  noTakeProfit: { subCode: '10018', message: 'chart.disTakeProfitRight' },
  noStopLoss: { subCode: '10019', message: 'chart.disStopLossRight' },
  noSells: { subCode: '10024', message: 'chart.forbidSell' },
  noBuys: { subCode: '10025', message: 'chart.forbidBuy' },
  closeOnly: { subCode: '10026', message: 'chart.OnlyClose' },
  noExchangeRate: { subCode: '10027', message: 'chart.getRateError' },
  invalidAmount: { subCode: '10028', message: 'chart.orderTicketIncorrectly' },
  tooManyOrders: { subCode: '10029', message: 'chart.orderTicketMax' },
  noSuchOrder: { subCode: '0000', message: 'chart.invalidOrderId' },
} as const

/** The reason to refuse an order, or undefined if the order has passed the check. */
type CheckResult = keyof typeof replayResultCodes | undefined

/**
 * The error for a refused order. Screens show its message. `bodyMessage` is the entry about the order in the journal
 * of the simulated account.
 */
export class OrderRefusal extends ApiError {
  constructor(
    reason: keyof typeof replayResultCodes,
    { symbolId }: Readonly<Stock>,
    readonly bodyMessage: Partial<Journal>,
  ) {
    const { subCode, message } = replayResultCodes[reason]
    // The only value in a message is the maximum number of orders, or the symbol.
    const values: TextValues = { x: reason === 'tooManyOrders' ? maxReplayHoldOrders : symbolId }
    super(subCode, subCode, t(message, values))
  }
}

const checkOrderCount = (openOrderCount: number): CheckResult =>
  openOrderCount >= maxReplayHoldOrders ? 'tooManyOrders' : undefined

const checkAmount = (ticketAmount: number): CheckResult => (ticketAmount > 0 ? undefined : 'invalidAmount')

function checkDepositRates(symbol: Readonly<Stock>): CheckResult {
  const { profit2DepositRate, margin2DepositRate, commissions2DepositRate } = symbol
  return profit2DepositRate && margin2DepositRate && commissions2DepositRate ? undefined : 'noExchangeRate'
}

const TradeRight = { long: 1, short: 2, closeOnly: 4 }
const OrderRight = { market: 1, stopLoss: 16, takeProfit: 32 }

type Levels = Partial<Pick<ReplayOrder, 'takeProfit' | 'stopLoss'>>

function checkTradeRightBits({ tradeRight = 0 }: Readonly<Stock>, orderType: number): CheckResult {
  if (tradeRight === TradeRight.closeOnly) return 'closeOnly'
  if (orderType === OrderType.sell && !(tradeRight & TradeRight.short)) return 'noSells'
  if (orderType === OrderType.buy && !(tradeRight & TradeRight.long)) return 'noBuys'
  return undefined
}

function checkOrderRight({ orderRight = 0 }: Readonly<Stock>, { takeProfit, stopLoss }: Levels): CheckResult {
  if (!(orderRight & OrderRight.market)) return 'noMarketOrders'
  if (typeof takeProfit === 'number' && !(orderRight & OrderRight.takeProfit)) return 'noTakeProfit'
  if (typeof stopLoss === 'number' && !(orderRight & OrderRight.stopLoss)) return 'noStopLoss'
  return undefined
}

/**
 * Checks the user's rights for the symbol. An open order may be changed even if the symbol doesn't
 * allow new orders on its side.
 */
export function checkTradeRight(
  action: 'open' | 'edit',
  symbol: Readonly<Stock>,
  order: Levels & { orderType: number },
): CheckResult {
  if (!symbol.tradeRight) return 'noTradeRight'
  if (!symbol.orderRight) return 'noOrderRight'
  const sideRefusal = action === 'open' ? checkTradeRightBits(symbol, order.orderType) : undefined
  return sideRefusal ?? checkOrderRight(symbol, order)
}

/** Compares the free margin with the order's initial margin, which isn't converted to the account's currency. */
const checkRemainMargin = ({ account }: ValuationContext, initialMargin: number): CheckResult =>
  account.remainMargin >= initialMargin ? undefined : 'notEnoughMargin'

/**
 * Checks that take profit and stop loss have the symbol's minimum distance from the price at which
 * the order would close now.
 */
export function checkStopsLevel({ symbol, bar }: ValuationContext, order: Levels & { orderType: number }): CheckResult {
  const { orderType, takeProfit, stopLoss } = order
  const price = exitPriceOf(bar, orderType)
  const minDistance = pointsToPrice(symbol.stopsLevel, symbol.digits).toNumber()
  const minLevelAbove = DecimalAdd(price, minDistance)
  const maxLevelBelow = DecimalSub(price, minDistance)
  const isTooClose = (level: number, side: 'above' | 'below') =>
    side === 'above' ? level < minLevelAbove : level > maxLevelBelow

  if (takeProfit && isTooClose(takeProfit, isSell(orderType) ? 'below' : 'above')) return 'invalidTakeProfit'
  if (stopLoss && isTooClose(stopLoss, isSell(orderType) ? 'above' : 'below')) return 'invalidStopLoss'
  return undefined
}

/** Checks an order that the user wants to open. Returns the first reason to refuse it. */
export const checkNewOrder = (
  context: ValuationContext,
  order: Levels & { orderType: number; ticketAmount: number },
  { openOrderCount, initialMargin }: { openOrderCount: number; initialMargin: number },
): CheckResult =>
  checkOrderCount(openOrderCount) ??
  checkAmount(order.ticketAmount) ??
  checkDepositRates(context.symbol) ??
  checkTradeRight('open', context.symbol, order) ??
  checkRemainMargin(context, initialMargin) ??
  checkStopsLevel(context, order)
