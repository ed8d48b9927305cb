/** Tells before an order what it would take, and how much the free margin allows. */
import { DecimalDiv, DecimalModulo, DecimalMul, DecimalSub } from '../../webchart/engine'
import { isBuySide } from '../tables/orders'
import { type Market, replayOrderMargin } from './valuation'

export interface EstimateRequest {
  orderType: number
  /** Units, not lots. */
  ticketAmount: number
}

export interface MarginEstimate {
  symbolId?: string
  orderValue: number
  margin: number
  /** The most that the free margin allows, in lots and in units. */
  maxTicket: number
  maxTicketAmount: number
}

export function replayMarginEstimate({ orderType, ticketAmount }: EstimateRequest, market: Market): MarginEstimate {
  const { symbol, account, bar } = market
  const { contractSize = 100, volumeStep, minVolume = 0, maxVolume = Number.POSITIVE_INFINITY } = symbol
  const price = isBuySide(orderType) ? bar.buy : bar.sell
  const { mainMargin: margin, orderValue } = replayOrderMargin(market, price, orderType, ticketAmount)
  const { mainMargin: marginOfLot } = replayOrderMargin(market, price, orderType, contractSize)
  const affordable = DecimalDiv(account.remainMargin, marginOfLot)
  const inSteps = DecimalSub(affordable, DecimalModulo(affordable, volumeStep))
  const maxTicket = inSteps >= minVolume ? Math.min(inSteps, maxVolume) : 0
  return {
    symbolId: symbol.symbolId,
    orderValue,
    margin,
    maxTicket,
    maxTicketAmount: DecimalMul(maxTicket, contractSize),
  }
}
