/**
 * Updates the open orders of a replay when a new bar appears. Compares the orders with the open, high, low and close of
 * the bar. An order closes when it reaches its take profit or stop loss. If the margin level is too low, the orders
 * with the largest margin are closed by force.
 *
 * This runs for every bar, so it works on plain values, and updates the stores and the chart only once.
 */
import { DecimalAdd } from '../../webchart/engine'
import { accountTotals, usedMarginOf } from './account'
import { bookClosings, closingValues, reportClosedOrders } from './closing'
import type { ReplayCurrentPrice, ReplayOrder } from './records'
import type { Closing, TradingContext } from './tradingContext'
import { createProfitCalculator, isSell, replayOrderProfit } from './valuation'

type PriceField = keyof ReplayCurrentPrice

/**
 * The prices of a bar, in the order in which they are checked. If a bar opens between the take profit and the stop loss
 * of an order, and reaches both, the higher one counts, because the high is checked first.
 */
const barPrices: readonly { name: 'open' | 'high' | 'low' | 'close'; sellPrice: PriceField; buyPrice: PriceField }[] = [
  { name: 'open', sellPrice: 'openSell', buyPrice: 'openBuy' },
  { name: 'high', sellPrice: 'highSell', buyPrice: 'highBuy' },
  { name: 'low', sellPrice: 'lowSell', buyPrice: 'lowBuy' },
  { name: 'close', sellPrice: 'sell', buyPrice: 'buy' },
]
type BarPrice = (typeof barPrices)[number]

/** Maximum number of orders that are closed by force at one price of a bar. */
const maxStopOuts = 5

interface Position extends Pick<ReplayOrder, 'symbolId' | 'orderType' | 'margin' | 'totalProfit'> {
  readonly order: ReplayOrder
  readonly profitAt: ReturnType<typeof createProfitCalculator>
  /**
   * Whether the order was opened or changed after the bar's start. This happens, for example, if the user places
   * an order and then changes to a longer period. The bar's high and low may be older than the order, so only
   * its closing price counts.
   */
  readonly isNewerThanBar: boolean
}

/** Returns the take profit or stop loss that an order reaches at a price. */
function checkTakeProfitStopLossHit(
  { orderType, takeProfit, stopLoss }: Pick<ReplayOrder, 'orderType' | 'takeProfit' | 'stopLoss'>,
  price: number,
): { level: number; comment: 'TP' | 'SL' } | undefined {
  const sign = isSell(orderType) ? -1 : 1
  if (takeProfit && sign * takeProfit <= sign * price) return { level: takeProfit, comment: 'TP' }
  if (stopLoss && sign * stopLoss >= sign * price) return { level: stopLoss, comment: 'SL' }
  return undefined
}

/** The state of the account while the prices of a bar are checked. */
interface BarCheck {
  readonly context: TradingContext
  /** The orders that are still open. */
  positions: readonly Position[]
  balance: number
  /** The margin that `positions` use. Undefined after an order has closed, until the margin is needed again. */
  usedMargin: number | undefined
  readonly closings: Closing[]
}

function createPosition(order: ReplayOrder, { bar, symbol }: TradingContext): Position {
  const { symbolId, orderType, margin, totalProfit, since = 0 } = order
  const profitAt = createProfitCalculator(symbol, order)
  return { order, symbolId, orderType, margin, totalProfit, profitAt, isNewerThanBar: bar.startTime < since }
}

export function replayCheckTakeProfitStopLoss(context: TradingContext): void {
  const { account, orders } = context
  const check: BarCheck = {
    context,
    positions: orders.userHoldOrderList.map((order) => createPosition(order, context)),
    balance: account.balance,
    usedMargin: undefined,
    closings: [],
  }
  for (const barPrice of barPrices) {
    for (const position of check.positions) updatePosition(check, position, barPrice)
    replayStopOut(check, barPrice)
  }

  for (const { order, profitAt } of check.positions)
    Object.assign(order, replayOrderProfit(context, order, undefined, profitAt))
  reportClosedOrders(context, bookClosings(context, check.closings))
}

/**
 * Returns the exit price of a position at the bar's open, high, low or close. The first three don't apply to a
 * position that is newer than the bar: its current price is returned instead.
 */
function exitPriceAt(
  { orderType, isNewerThanBar, order }: Position,
  { name, buyPrice, sellPrice }: BarPrice,
  bar: Readonly<ReplayCurrentPrice>,
): number {
  if (isNewerThanBar && name !== 'close') return order.currentPrice
  return isSell(orderType) ? bar[buyPrice] : bar[sellPrice]
}

/** Closes a position if it reaches its take profit or stop loss at a price of the bar. Otherwise, updates its profit. */
function updatePosition(check: BarCheck, position: Position, barPrice: BarPrice): void {
  const price = exitPriceAt(position, barPrice, check.context.bar)
  // An order that was opened or changed during the bar is only checked at the bar's closing price. All other orders
  // are only checked at the open, high and low.
  const isChecked = position.isNewerThanBar === (barPrice.name === 'close')
  const reachedLimit = isChecked ? checkTakeProfitStopLossHit(position.order, price) : undefined
  if (!reachedLimit) {
    position.totalProfit = position.profitAt(price).totalProfit
    return
  }

  // If the bar opens beyond the take profit or stop loss, there was no trade at that level, so the order
  // closes at the opening price.
  const closePrice = barPrice.name === 'open' ? price : reachedLimit.level
  closePosition(check, position, closePrice, reachedLimit.comment)
}

function closePosition(check: BarCheck, position: Position, price: number, comment: string): void {
  const { context } = check
  const { order, profitAt } = position
  const valuation = replayOrderProfit(context, order, price, profitAt)
  check.closings.push({
    ...valuation,
    ...closingValues(context, price),
    orderId: order.orderId,
    currentPrice: valuation.latestPrice,
    comment,
  })
  check.balance = DecimalAdd(check.balance, valuation.totalProfit)
  check.positions = check.positions.filter((openPosition) => openPosition !== position)
  check.usedMargin = undefined
}

/** Closes the positions with the largest margins until the margin level is high enough. */
function replayStopOut(check: BarCheck, barPrice: BarPrice): void {
  const { account, bar } = check.context
  for (let count = 0; count < maxStopOuts && check.positions.length > 0; count++) {
    const usedMargin = check.usedMargin ?? usedMarginOf(check.positions)
    check.usedMargin = usedMargin
    const { netWorth } = accountTotals(check.positions, check.balance, usedMargin)
    const marginLevel = (netWorth / usedMargin) * 100
    if (!(marginLevel < account.openPositionRatio)) return

    const largest = check.positions.reduce((current, position) =>
      position.margin > current.margin ? position : current,
    )
    const comment = `so: ${marginLevel.toFixed(2)}% / ${netWorth.toFixed(2)} / ${usedMargin.toFixed(2)}`
    closePosition(check, largest, exitPriceAt(largest, barPrice, bar), comment)
  }
}
