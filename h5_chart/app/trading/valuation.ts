/**
 * Calculates the margin, commission and profit of orders from the contract terms of their symbol. A buy opens at the
 * buy price, and is valued and closed at the sell price. For a sell, it's the other way round.
 */
import { DecimalAdd, exactDecimal, type KLinePoint } from '../../webchart/engine'
import type { Stock } from '../records'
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

/** Returns the parts of an order's value that are needed as margin: to open the order, and to keep it open. */
function marginRatesOf({ market }: Readonly<Stock>, orderType: number) {
  if (orderType === OrderType.buy) return { initial: market?.initBuy || 1, maintenance: market?.maintenanceBuy || 1 }
  if (orderType === OrderType.sell) return { initial: market?.initSell || 1, maintenance: market?.maintenanceSell || 1 }
  // A pending order needs no margin.
  return { initial: 0, maintenance: 0 }
}

/** Converts an amount to the account's currency. The rate is missing if the amount is already in this currency. */
const convert = (amount: ExactNumber, rate: number | undefined): ExactNumber => amount.times(exactDecimal(rate || 1))

const minCommission = 0.01

/**
 * Returns the margin, commission and value of an order. `mainMargin` is the initial margin, which must be free to open
 * the order. It is in the symbol's currency, all other amounts are in the account's currency.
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
  const marginAtRate = (rate: number | string): ExactNumber => {
    const margin = contractValue.times(exactDecimal(rate))
    return isLeveraged ? margin.div(account.leverage) : margin
  }

  const marginRates = marginRatesOf(symbol, orderType)
  const maintenanceMargin = marginAtRate(marginRates.maintenance)
  const commission = convert(lots.times(exactDecimal(account.commissions)), symbol.commissions2DepositRate).toNumber()
  return {
    margin: convert(maintenanceMargin, symbol.margin2DepositRate).toNumber(),
    mainMargin: marginAtRate(marginRates.initial).toNumber(),
    // Negative, because the user pays this amount.
    commissions: -Math.max(commission, minCommission),
    orderValue: convert(contractValue, symbol.profit2DepositRate).toNumber(),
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
): OrderValuation {
  const profitAt = createProfitCalculator(symbol, trade)
  const { priceGain, profitAsProfitCurrency, profit, totalProfit } = profitAt(closePrice)
  const points = priceGain.times(10 ** (symbol.digits ?? 2)).round()
  return {
    profitAsProfitCurrency: profitAsProfitCurrency.toNumber(),
    profit,
    profitDigits: points.toNumber(),
    totalProfit,
    profitRate: priceGain.toNumber() / trade.realOpenPrice,
    change: bar.change,
    changeRate: bar.changeRate,
    latestPrice: bar.sell,
    currentPrice: exitPriceOf(bar, trade.orderType),
  }
}
