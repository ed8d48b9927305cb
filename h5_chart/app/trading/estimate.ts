/**
 * Estimates the margin that an order would use, and the size of the largest possible order. Used by
 * the form for new orders.
 */
import { DecimalDiv, DecimalModulo, DecimalMul, DecimalSub } from '../../webchart/engine'
import { isBuySide } from '../tables/orders'
import { replayOrderMargin, type ValuationContext } from './valuation'

export interface EstimateRequest {
  orderType: number
  /** Size in units, not in lots. */
  ticketAmount: number
}

export interface MarginEstimate {
  symbolId?: string
  orderValue: number
  margin: number
  /** Size of the largest order that the free margin and the symbol allow, in lots. */
  maxTicket: number
  /** `maxTicket` in units instead of lots. */
  maxTicketAmount: number
}

export function replayMarginEstimate(
  { orderType, ticketAmount }: EstimateRequest,
  context: ValuationContext,
): MarginEstimate {
  const { symbol, account, bar } = context
  const { contractSize = 100, volumeStep, minVolume = 0, maxVolume = Number.POSITIVE_INFINITY } = symbol
  const price = isBuySide(orderType) ? bar.buy : bar.sell
  const { mainMargin: margin, orderValue } = replayOrderMargin(context, price, orderType, ticketAmount)
  const { mainMargin: marginPerLot } = replayOrderMargin(context, price, orderType, contractSize)
  const affordableLots = DecimalDiv(account.remainMargin, marginPerLot)
  const roundedLots = DecimalSub(affordableLots, DecimalModulo(affordableLots, volumeStep))
  const maxTicket = roundedLots >= minVolume ? Math.min(roundedLots, maxVolume) : 0
  return {
    symbolId: symbol.symbolId,
    orderValue,
    margin,
    maxTicket,
    maxTicketAmount: DecimalMul(maxTicket, contractSize),
  }
}
