/**
 * Calculates the margin, commission and profit of orders from the contract terms of their symbol. A buy opens at the
 * buy price, and is valued and closed at the sell price. For a sell, it's the other way round.
 */
import { DecimalAdd, exactDecimal, type KLinePoint } from '../../webchart/engine'
import type { MarginRates, Stock } from '../records'
import { OrderType } from '../tables/orders'
import type { OrderValuation, ReplayAccountSetting, ReplayCurrentPrice, ReplayOrder } from './records'

/** The symbol, the account and the current prices, on which the values of all orders depend. */
export interface ValuationContext {
  readonly symbol: Readonly<Stock>
  readonly account: Readonly<ReplayAccountSetting>
  /** Prices and times of the newest bar. */
  readonly bar: Readonly<ReplayCurrentPrice>
}

type ExactNumber = ReturnType<typeof exactDecimal>

/** Converts points to a price difference. A point is the last decimal of the symbol's prices. */
export const pointsToPrice = (points = 0, digits = 2): ExactNumber =>
  exactDecimal(points).times(exactDecimal(0.1).pow(digits))

/** Converts a price of a bar to the buy price, which is higher by the account's spread. */
export const replaySpreadPrice = (
  price: number,
  { spreads }: Pick<ReplayAccountSetting, 'spreads'>,
  { digits }: Pick<Stock, 'digits'>,
): number => pointsToPrice(spreads, digits).plus(price).toNumber()

/** Returns the prices at which the user can sell and buy on a bar. */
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

export const exitPriceOf = ({ buy, sell }: Readonly<ReplayCurrentPrice>, orderType: number): number =>
  isSell(orderType) ? buy : sell

export const lotsOf = ({ contractSize }: Readonly<Stock>, units: number): ExactNumber =>
  exactDecimal(units).div(exactDecimal(contractSize))

interface MarginInputs {
  readonly units: ExactNumber
  readonly lots: ExactNumber
  readonly price: number
  readonly symbol: Readonly<Stock>
}
interface MarginRule {
  calculateValue(inputs: MarginInputs): ExactNumber
  readonly isLeveraged?: boolean
}

/**
 * Whether the contract terms contain the size of a tick, which is the smallest price step, and its value. Otherwise,
 * margin and profit are calculated from units and prices.
 */
const hasTickPriceAndSize = ({ tickPrice, tickSize }: Readonly<Stock>) => Boolean(tickPrice && tickSize)

const fullValue = ({ units, price }: MarginInputs) => units.times(price)
const unitCount = ({ units }: MarginInputs) => units
function valueByTicks(inputs: MarginInputs): ExactNumber {
  const { symbol } = inputs
  if (!hasTickPriceAndSize(symbol)) return fullValue(inputs)
  return fullValue(inputs).times(exactDecimal(symbol.tickPrice)).div(exactDecimal(symbol.tickSize))
}

/**
 * The rules for the value from which the margin is calculated. The index is the symbol's `calculation`. An unknown
 * `calculation` uses the first rule: the full value of the order, without leverage.
 */
const marginRules: readonly MarginRule[] = [
  { calculateValue: fullValue },
  { calculateValue: fullValue, isLeveraged: true },
  { calculateValue: valueByTicks },
  { calculateValue: ({ lots, symbol }) => lots.times(exactDecimal(symbol.initialMargin)) },
  { calculateValue: unitCount, isLeveraged: true },
  { calculateValue: unitCount },
]
/** The `calculation` of symbols whose profit is calculated in ticks. */
const tickCalculation = 3

/** The names of the margin rates in the contract terms. Other types of orders need no margin. */
const rateNames: Readonly<
  Record<number, { readonly initial: keyof MarginRates; readonly maintenance: keyof MarginRates }>
> = {
  [OrderType.buy]: { initial: 'initBuy', maintenance: 'maintenanceBuy' },
  [OrderType.sell]: { initial: 'initSell', maintenance: 'maintenanceSell' },
}

const minCommission = 0.01

/**
 * Returns the margin, commission and value of an order. `mainMargin` is the free margin that is required to open the
 * order, in the symbol's currency. `margin` is the margin that the open order uses, in the account's currency.
 */
export function replayOrderMargin(
  { symbol, account }: ValuationContext,
  price: number,
  orderType: number,
  ticketAmount: number,
) {
  const lots = lotsOf(symbol, ticketAmount)
  const { calculateValue, isLeveraged } = marginRules[symbol.calculation ?? 0] ?? marginRules[0]
  const contractValue = calculateValue({ units: exactDecimal(ticketAmount), lots, price, symbol })
  const marginAtRate = (rateName: keyof MarginRates): ExactNumber => {
    const margin = contractValue.times(exactDecimal(symbol.market?.[rateName] || 1))
    return isLeveraged ? margin.div(account.leverage) : margin
  }

  const rates = rateNames[orderType]
  const initialMargin = rates ? marginAtRate(rates.initial) : exactDecimal(0)
  const maintenanceMargin = rates ? marginAtRate(rates.maintenance) : exactDecimal(0)
  const commission = lots
    .times(exactDecimal(account.commissions))
    .times(exactDecimal(symbol.commissions2DepositRate || 1))
  return {
    margin: maintenanceMargin.times(exactDecimal(symbol.margin2DepositRate || 1)).toNumber(),
    mainMargin: initialMargin.toNumber(),
    commissions: -Math.max(minCommission, commission.toNumber()),
    orderValue: contractValue.times(exactDecimal(symbol.profit2DepositRate || 1)).toNumber(),
  }
}

type Trade = Pick<ReplayOrder, 'realOpenPrice' | 'orderType' | 'ticketAmount' | 'commissions' | 'swap'>

/**
 * Returns a function that calculates an order's profit at a price. Everything that doesn't depend on the price is
 * calculated only once, because each bar needs the profit at four prices.
 */
export function createProfitCalculator(symbol: Readonly<Stock>, trade: Trade) {
  const { realOpenPrice, orderType, ticketAmount, commissions, swap } = trade
  const openPrice = exactDecimal(realOpenPrice)
  const conversionRate = exactDecimal(symbol.profit2DepositRate || 1)
  const usesTicks = symbol.calculation === tickCalculation && hasTickPriceAndSize(symbol)
  const units = exactDecimal(ticketAmount)
  const tickValue = lotsOf(symbol, ticketAmount).times(exactDecimal(symbol.tickPrice))
  const tickSize = exactDecimal(symbol.tickSize)

  return (closePrice: number) => {
    const priceGain = isSell(orderType) ? openPrice.minus(closePrice) : exactDecimal(closePrice).minus(openPrice)
    const profitAsProfitCurrency = usesTicks ? priceGain.times(tickValue).div(tickSize) : priceGain.times(units)
    // Rounds only the profit. The commission, which is added below, may contain fractions of a cent.
    const profit = profitAsProfitCurrency.times(conversionRate).toDecimalPlaces(2).toNumber()
    const totalProfit = DecimalAdd(DecimalAdd(profit, commissions), swap)
    return { priceGain, profitAsProfitCurrency, profit, totalProfit }
  }
}

/**
 * Returns the profit that an order would have at `closePrice`, together with the current prices. By default,
 * `closePrice` is the price at which the order would close now.
 */
export function replayOrderProfit(
  { symbol, bar }: ValuationContext,
  trade: Trade,
  closePrice = exitPriceOf(bar, trade.orderType),
  profitAt = createProfitCalculator(symbol, trade),
): OrderValuation {
  const { priceGain, profitAsProfitCurrency, profit, totalProfit } = profitAt(closePrice)
  return {
    profitAsProfitCurrency: profitAsProfitCurrency.toNumber(),
    profit,
    profitDigits: priceGain
      .times(10 ** (symbol.digits ?? 2))
      .round()
      .toNumber(),
    totalProfit,
    profitRate: priceGain.toNumber() / trade.realOpenPrice,
    change: bar.change,
    changeRate: bar.changeRate,
    latestPrice: bar.sell,
    currentPrice: exitPriceOf(bar, trade.orderType),
  }
}
