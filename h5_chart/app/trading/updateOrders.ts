/**
 * Takes the held orders through the bar on show: open, high, low and close. What reaches its take profit or stop loss closes
 * there, and when the account can't bear its orders any longer, the largest close by force. The replay does this for every
 * bar, so it works on plain figures, and tells the stores and the chart once.
 */
import { DecimalAdd } from '../../webchart/engine'
import { accountFigures, usedMarginOf } from './account'
import { book, closingAt, reportClosed } from './closing'
import type { ReplayCurrentPrice, ReplayOrder } from './records'
import type { Closing, ReplayDesk } from './tradingContext'
import { isSell, profitOf, replayOrderProfit } from './valuation'

type Price = keyof ReplayCurrentPrice

/** In this order: when a bar spans both levels of an order, the one above counts. */
const moments: readonly { name: 'open' | 'high' | 'low' | 'close'; sell: Price; buy: Price }[] = [
  { name: 'open', sell: 'openSell', buy: 'openBuy' },
  { name: 'high', sell: 'highSell', buy: 'highBuy' },
  { name: 'low', sell: 'lowSell', buy: 'lowBuy' },
  { name: 'close', sell: 'sell', buy: 'buy' },
]
type Moment = (typeof moments)[number]

const mostStopOuts = 5

interface Position extends Pick<ReplayOrder, 'symbolId' | 'orderType' | 'margin' | 'totalProfit'> {
  readonly order: ReplayOrder
  readonly profitAt: ReturnType<typeof profitOf>
  /**
   * The bar began before the order stood as it does, as when a longer period was chosen since. Nobody knows when its high and
   * low were, so only its close meets the order.
   */
  readonly isLate: boolean
}

/** The level that a price reaches. */
function checkTakeProfitStopLossHit(
  { orderType, takeProfit, stopLoss }: Pick<ReplayOrder, 'orderType' | 'takeProfit' | 'stopLoss'>,
  price: number,
): { level: number; comment: 'TP' | 'SL' } | undefined {
  const side = isSell(orderType) ? -1 : 1
  if (takeProfit && side * takeProfit <= side * price) return { level: takeProfit, comment: 'TP' }
  if (stopLoss && side * stopLoss >= side * price) return { level: stopLoss, comment: 'SL' }
  return undefined
}

export function replayCheckTakeProfitStopLoss(desk: ReplayDesk): void {
  const { account, bar, orders, symbol } = desk
  const closings: Closing[] = []
  let { balance } = account
  let held = orders.userHoldOrderList.map((order): Position => {
    const { symbolId, orderType, margin, totalProfit, since = 0 } = order
    const isLate = bar.startTime < since
    return { order, symbolId, orderType, margin, totalProfit, isLate, profitAt: profitOf(symbol, order) }
  })
  /** Until an order closes. */
  let usedMargin: number | undefined
  const priceOf = ({ orderType, isLate, order }: Position, { name, buy, sell }: Moment) =>
    isLate && name !== 'close' ? order.currentPrice : bar[isSell(orderType) ? buy : sell]

  function close(position: Position, price: number, comment: string): void {
    const { order, profitAt } = position
    const value = replayOrderProfit(desk, order, price, profitAt)
    closings.push({
      ...value,
      ...closingAt(desk, price),
      orderId: order.orderId,
      currentPrice: value.latestPrice,
      comment,
    })
    balance = DecimalAdd(balance, value.totalProfit)
    held = held.filter((other) => other !== position)
    usedMargin = undefined
  }

  function replayStopOut(moment: Moment): void {
    for (let count = 0; count < mostStopOuts && held.length > 0; count++) {
      usedMargin ??= usedMarginOf(held)
      const { netWorth } = accountFigures(held, balance, usedMargin)
      const level = (netWorth / usedMargin) * 100
      if (!(level < account.openPositionRatio)) return
      const largest = held.reduce((most, position) => (position.margin > most.margin ? position : most))
      const figures = [netWorth, usedMargin].map((figure) => figure.toFixed(2)).join(' / ')
      close(largest, priceOf(largest, moment), `so: ${level.toFixed(2)}% / ${figures}`)
    }
  }

  for (const moment of moments) {
    for (const position of held) {
      const price = priceOf(position, moment)
      const mayClose = position.isLate === (moment.name === 'close')
      const hit = mayClose ? checkTakeProfitStopLossHit(position.order, price) : undefined
      // A bar that opens beyond the level has no trade at it.
      if (hit) close(position, moment.name === 'open' ? price : hit.level, hit.comment)
      else position.totalProfit = position.profitAt(price).totalProfit
    }
    replayStopOut(moment)
  }

  for (const { order, profitAt } of held) Object.assign(order, replayOrderProfit(desk, order, undefined, profitAt))
  reportClosed(desk, book(desk, closings))
}
