/**
 * What an order costs and what it is worth: margin, commission and profit by the rules of the symbol. A buy opens at the buy
 * price and is valued and closed at the sell price; a sell the other way round.
 */
import { DecimalAdd, exactDecimal, type KLinePoint } from '../../webchart/engine'
import type { MarginRates, Stock } from '../records'
import { OrderType } from '../tables/orders'
import type { OrderValuation, ReplayAccountSetting, ReplayCurrentPrice, ReplayOrder } from './records'

/** What the prices of all orders depend on. */
export interface Market {
  readonly symbol: Readonly<Stock>
  readonly account: Readonly<ReplayAccountSetting>
  readonly bar: Readonly<ReplayCurrentPrice>
}

type Exact = ReturnType<typeof exactDecimal>

/** So many points of a symbol as a difference in price. */
export const pointsToPrice = (points = 0, digits = 2): Exact =>
  exactDecimal(points).times(exactDecimal(0.1).pow(digits))

/** The price of a buy, from the bar's own and the account's spread. */
export const replaySpreadPrice = (
  price: number,
  { spreads }: Pick<ReplayAccountSetting, 'spreads'>,
  { digits }: Pick<Stock, 'digits'>,
): number => pointsToPrice(spreads, digits).plus(price).toNumber()

/** What traders get and pay on a bar. */
export function pricesOf(
  { o, h, l, c, cha, char, t, te }: Readonly<KLinePoint>,
  account: Readonly<ReplayAccountSetting>,
  symbol: Readonly<Stock>,
): ReplayCurrentPrice {
  const buyPrice = (price: number) => replaySpreadPrice(price, account, symbol)
  return {
    sell: c,
    buy: buyPrice(c),
    openSell: o,
    openBuy: buyPrice(o),
    highSell: h,
    highBuy: buyPrice(h),
    lowSell: l,
    lowBuy: buyPrice(l),
    change: cha,
    changeRate: char,
    startTime: t,
    endTime: te,
  }
}

export const isSell = (orderType: number): boolean => orderType === OrderType.sell

export const closePriceOf = ({ buy, sell }: Readonly<ReplayCurrentPrice>, orderType: number): number =>
  isSell(orderType) ? buy : sell

export const lotsOf = ({ contractSize }: Readonly<Stock>, units: number): Exact =>
  exactDecimal(units).div(exactDecimal(contractSize))

interface Size {
  readonly units: Exact
  readonly lots: Exact
  readonly price: number
  readonly symbol: Readonly<Stock>
}
interface Calculation {
  value(size: Size): Exact
  readonly isLeveraged?: boolean
}

/** Terms may come without the ticks. Then units count, as they do for other symbols. */
const hasTicks = ({ tickPrice, tickSize }: Readonly<Stock>) => Boolean(tickPrice && tickSize)

const fullPrice = ({ units, price }: Size) => units.times(price)
const unitsAlone = ({ units }: Size) => units
const priceOfTicks = (size: Size) => {
  const { tickPrice, tickSize } = size.symbol
  return hasTicks(size.symbol)
    ? fullPrice(size).times(exactDecimal(tickPrice)).div(exactDecimal(tickSize))
    : fullPrice(size)
}
/** The value that takes margin, by the symbol's `calculation`. One that isn't known here takes the whole price, the most. */
const calculations: readonly Calculation[] = [
  { value: fullPrice },
  { value: fullPrice, isLeveraged: true },
  { value: priceOfTicks },
  { value: ({ lots, symbol }) => lots.times(exactDecimal(symbol.initialMargin)) },
  { value: unitsAlone, isLeveraged: true },
  { value: unitsAlone },
]
const byTicks = 3

const rateNames: Readonly<Record<number, readonly [initial: keyof MarginRates, maintenance: keyof MarginRates]>> = {
  [OrderType.buy]: ['initBuy', 'maintenanceBuy'],
  [OrderType.sell]: ['initSell', 'maintenanceSell'],
}

const leastCommission = 0.01

/** What it takes to open an order. `mainMargin` must be free, in the symbol's currency; `margin` is then held. */
export function replayOrderMargin({ symbol, account }: Market, price: number, orderType: number, ticketAmount: number) {
  const size = { units: exactDecimal(ticketAmount), lots: lotsOf(symbol, ticketAmount), price, symbol }
  const { value, isLeveraged } = calculations[symbol.calculation ?? 0] ?? calculations[0]
  const worth = value(size)
  const [initial, maintenance] = (rateNames[orderType] ?? []).map((name) => {
    const margin = worth.times(exactDecimal(symbol.market?.[name] || 1))
    return isLeveraged ? margin.div(account.leverage) : margin
  })
  const commission = size.lots
    .times(exactDecimal(account.commissions))
    .times(exactDecimal(symbol.commissions2DepositRate || 1))
  return {
    margin: (maintenance ?? exactDecimal(0)).times(exactDecimal(symbol.margin2DepositRate || 1)).toNumber(),
    mainMargin: (initial ?? exactDecimal(0)).toNumber(),
    commissions: -Math.max(leastCommission, commission.toNumber()),
    orderValue: worth.times(exactDecimal(symbol.profit2DepositRate || 1)).toNumber(),
  }
}

type Trade = Pick<ReplayOrder, 'realOpenPrice' | 'orderType' | 'ticketAmount' | 'commissions' | 'swap'>

/** A held order's profit at any price. What doesn't change with the price is worked out once: a bar asks four times. */
export function profitOf(symbol: Readonly<Stock>, trade: Trade) {
  const { realOpenPrice, orderType, ticketAmount, commissions, swap } = trade
  const open = exactDecimal(realOpenPrice)
  const rate = exactDecimal(symbol.profit2DepositRate || 1)
  const countsTicks = symbol.calculation === byTicks && hasTicks(symbol)
  const units = countsTicks
    ? lotsOf(symbol, ticketAmount).times(exactDecimal(symbol.tickPrice))
    : exactDecimal(ticketAmount)
  const tickSize = countsTicks ? exactDecimal(symbol.tickSize) : undefined

  return (closePrice: number) => {
    const way = isSell(orderType) ? open.minus(closePrice) : exactDecimal(closePrice).minus(open)
    const inProfitCurrency = tickSize ? way.times(units).div(tickSize) : way.times(units)
    // Rounded before the commission, which may have parts of a cent.
    const profit = inProfitCurrency.times(rate).toDecimalPlaces(2).toNumber()
    return { way, inProfitCurrency, profit, totalProfit: DecimalAdd(DecimalAdd(profit, commissions), swap) }
  }
}

/** All that an order tells of its worth. Without a price it is the one at which it would close now. */
export function replayOrderProfit(
  { symbol, bar }: Market,
  trade: Trade,
  closePrice = closePriceOf(bar, trade.orderType),
  profitAt = profitOf(symbol, trade),
): OrderValuation {
  const { way, inProfitCurrency, profit, totalProfit } = profitAt(closePrice)
  return {
    profitAsProfitCurrency: inProfitCurrency.toNumber(),
    profit,
    profitDigits: way
      .times(10 ** (symbol.digits ?? 2))
      .round()
      .toNumber(),
    totalProfit,
    profitRate: way.toNumber() / trade.realOpenPrice,
    change: bar.change,
    changeRate: bar.changeRate,
    latestPrice: bar.sell,
    currentPrice: closePriceOf(bar, trade.orderType),
  }
}
