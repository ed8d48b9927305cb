/**
 * Updates the open orders of a replay when a new bar appears. Compares the orders with the open, high, low and close of
 * the bar. An order closes when it reaches its take profit or stop loss. If the margin level is too low, the orders
 * with the largest margin are closed by force.
 *
 * This runs for every bar, so it works on plain values, and updates the stores and the chart only once.
 */
import { DecimalAdd } from '../../webchart/engine'
import { accountTotals } from './account'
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
function checkTakeProfitStopLossHit({ orderType, takeProfit, stopLoss }: ReplayOrder, price: number) {
  const isBuy = !isSell(orderType)
  if (takeProfit && (isBuy ? price >= takeProfit : price <= takeProfit)) return { level: takeProfit, comment: 'TP' }
  if (stopLoss && (isBuy ? price <= stopLoss : price >= stopLoss)) return { level: stopLoss, comment: 'SL' }
  return undefined
}

/** The state of the account while the prices of a bar are checked. `closePosition` updates it. */
interface BarCheck {
  readonly context: TradingContext
  /** The orders that are still open. */
  positions: readonly Position[]
  balance: number
  readonly closings: Closing[]
}

function createPosition(order: ReplayOrder, { bar, symbol }: TradingContext): Position {
  const { symbolId, orderType, margin, totalProfit, since = 0 } = order
  const profitAt = createProfitCalculator(symbol, order)
  return { order, symbolId, orderType, margin, totalProfit, profitAt, isNewerThanBar: bar.startTime < since }
}

/** Closes the open orders that must close on the newest bar, and updates the profits of the others. */
export function replayCheckTakeProfitStopLoss(context: TradingContext): void {
  const { account, orders } = context
  const positions = orders.userHoldOrderList.map((order) => createPosition(order, context))
  const check: BarCheck = { context, positions, balance: account.balance, closings: [] }
  for (const barPrice of barPrices) {
    // Both functions move each position that they close from `check.positions` to `check.closings`.
    for (const position of check.positions) closeOrRevalue(check, position, barPrice)
    replayStopOut(check, barPrice)
  }

  for (const { order } of check.positions) Object.assign(order, replayOrderProfit(context, order))
  const closedOrders = bookClosings(context, check.closings)
  reportClosedOrders(context, closedOrders)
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

/**
 * Closes a position if it reaches its take profit or stop loss at a price of the bar. Otherwise, updates its profit.
 */
function closeOrRevalue(check: BarCheck, position: Position, barPrice: BarPrice): void {
  const price = exitPriceAt(position, barPrice, check.context.bar)
  // The open, high and low may be older than a new position, so only the close counts for it. For all other positions,
  // the close is between the high and the low, which have been checked before.
  const isClose = barPrice.name === 'close'
  const isChecked = position.isNewerThanBar ? isClose : !isClose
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

/** Removes a position from the open ones, and adds its profit to the balance. */
function closePosition(check: BarCheck, position: Position, price: number, comment: string): void {
  const { context } = check
  const { order } = position
  const valuation = replayOrderProfit(context, order, price)
  check.closings.push({
    ...valuation,
    ...closingValues(context, price),
    orderId: order.orderId,
    // Closed orders contain the symbol's latest price in both fields.
    currentPrice: valuation.latestPrice,
    comment,
  })
  check.balance = DecimalAdd(check.balance, valuation.totalProfit)
  check.positions = check.positions.filter((openPosition) => openPosition !== position)
}

/** Closes the positions with the largest margins until the margin level is high enough. */
function replayStopOut(check: BarCheck, barPrice: BarPrice): void {
  const { account, bar } = check.context
  for (let count = 0; count < maxStopOuts && check.positions.length > 0; count++) {
    const { netWorth, usedMargin } = accountTotals(check.positions, check.balance)
    const marginLevel = (netWorth / usedMargin) * 100
    const isTooLow = marginLevel < account.openPositionRatio
    if (!isTooLow) return

    const largest = check.positions.reduce((max, position) => (position.margin > max.margin ? position : max))
    const comment = `so: ${marginLevel.toFixed(2)}% / ${netWorth.toFixed(2)} / ${usedMargin.toFixed(2)}`
    closePosition(check, largest, exitPriceAt(largest, barPrice, bar), comment)
  }
}
