/** The journal of the simulated account: what was asked and what came of it, for the host. Always in English. */
import { exactDecimal } from '../../webchart/engine'
import type { Stock } from '../records'
import type { ReplayOrder } from './records'
import { isSell } from './valuation'

export interface Journal {
  req: string
  res: string
}

type Entry = Partial<Pick<ReplayOrder, 'orderId' | 'realOpenPrice' | 'realClosePrice' | 'takeProfit' | 'stopLoss'>> &
  Pick<ReplayOrder, 'orderType' | 'ticket'>

const priceText = ({ digits = 2 }: Readonly<Stock>, price: number | null | undefined) =>
  exactDecimal(price).toFixed(digits)

const sizeText = ({ orderType, ticket }: Entry, symbol: Readonly<Stock>, lots: number | string = ticket) =>
  `${isSell(orderType) ? 'Sell' : 'Buy'} ${lots} ${symbol.symbolId}`

const openText = (order: Entry, symbol: Readonly<Stock>) =>
  `${sizeText(order, symbol)} at ${priceText(symbol, order.realOpenPrice)}`

const levelsText = ({ stopLoss, takeProfit }: Entry, symbol: Readonly<Stock>) =>
  `sl: ${priceText(symbol, stopLoss)} tp: ${priceText(symbol, takeProfit)}`

export const replayTradeJournal = {
  /** An order that was refused has no number, and doesn't claim to have succeeded. */
  open(order: Entry, symbol: Readonly<Stock>): Journal {
    const [opening, levels] = [openText(order, symbol), levelsText(order, symbol)]
    const outcome = order.orderId ? ` Succeeded (Order #${order.orderId})` : ''
    return { req: `${opening} <br/>${levels}`, res: `${opening} ${levels}${outcome}` }
  },

  /** With `lotsBefore` the order closed in part. */
  close(order: Entry, symbol: Readonly<Stock>, lotsBefore?: number): Journal {
    const lots = lotsBefore === undefined ? order.ticket : `${order.ticket} / ${lotsBefore}`
    const price = priceText(symbol, order.realClosePrice)
    const text = `Close #${order.orderId} ${sizeText(order, symbol, lots)} at price ${price}`
    return { req: text, res: text }
  },

  modify(order: Entry, symbol: Readonly<Stock>): Journal {
    return {
      req: `Modify #${order.orderId} ${openText(order, symbol)} <br/>${levelsText(order, symbol)}`,
      res: `Modify #${order.orderId} Succeeded`,
    }
  },
}
