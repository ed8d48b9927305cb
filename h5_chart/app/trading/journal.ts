/**
 * Writes the journal of the simulated account: texts about the orders that the user opens, changes and closes. When the
 * page reports a new order to the host, it includes these texts. They are always in English.
 */
import { exactDecimal } from '../../webchart/engine'
import type { Stock } from '../records'
import type { ReplayOrder } from './records'
import { isSell } from './valuation'

export interface Journal {
  /** Text about the user's request. May contain HTML line breaks. */
  req: string
  /** Text about the result of the request. */
  res: string
}

type Order = Partial<Pick<ReplayOrder, 'orderId' | 'realOpenPrice' | 'realClosePrice' | 'takeProfit' | 'stopLoss'>> &
  Pick<ReplayOrder, 'orderType' | 'ticket'>

const priceText = ({ digits = 2 }: Readonly<Stock>, price: number | null | undefined) =>
  exactDecimal(price).toFixed(digits)

const tradeText = ({ orderType, ticket }: Order, symbol: Readonly<Stock>, lots: number | string = ticket) =>
  `${isSell(orderType) ? 'Sell' : 'Buy'} ${lots} ${symbol.symbolId}`

const openingText = (order: Order, symbol: Readonly<Stock>) =>
  `${tradeText(order, symbol)} at ${priceText(symbol, order.realOpenPrice)}`

const levelsText = ({ stopLoss, takeProfit }: Order, symbol: Readonly<Stock>) =>
  `sl: ${priceText(symbol, stopLoss)} tp: ${priceText(symbol, takeProfit)}`

export const replayTradeJournal = {
  /** Describes the opening of an order. A refused order has no number, so its text doesn't say that it succeeded. */
  describeOpening(order: Order, symbol: Readonly<Stock>): Journal {
    const [opening, levels] = [openingText(order, symbol), levelsText(order, symbol)]
    const outcome = order.orderId ? ` Succeeded (Order #${order.orderId})` : ''
    return { req: `${opening} <br/>${levels}`, res: `${opening} ${levels}${outcome}` }
  },

  /** Describes the close of an order. `previousLots` is the size before a partial close. */
  describeClose(order: Order, symbol: Readonly<Stock>, previousLots?: number): Journal {
    const lots = previousLots === undefined ? order.ticket : `${order.ticket} / ${previousLots}`
    const price = priceText(symbol, order.realClosePrice)
    const text = `Close #${order.orderId} ${tradeText(order, symbol, lots)} at price ${price}`
    return { req: text, res: text }
  },

  describeChange(order: Order, symbol: Readonly<Stock>): Journal {
    return {
      req: `Modify #${order.orderId} ${openingText(order, symbol)} <br/>${levelsText(order, symbol)}`,
      res: `Modify #${order.orderId} Succeeded`,
    }
  },
}
