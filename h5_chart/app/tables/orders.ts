/** Types of orders and of account deals, and the trading rights that a symbol grants. */
import type { TickRecord } from '../records'

export const OrderType = {
  buy: 0,
  sell: 1,
  buyLimit: 2,
  sellLimit: 3,
  buyStop: 4,
  sellStop: 5,
  deposit: 21,
  creditIn: 23,
  creditOut: 24,
} as const

/** The labels of order types. They are the same in every language. */
export const orderTypeLabels: Readonly<Record<number, string>> = {
  [OrderType.buy]: 'Buy',
  [OrderType.sell]: 'Sell',
  [OrderType.buyLimit]: 'Buy Limit',
  [OrderType.sellLimit]: 'Sell Limit',
  [OrderType.buyStop]: 'Buy Stop',
  [OrderType.sellStop]: 'Sell Stop',
}

const orderRightFlags = [1, 2, 4, 8, 16, 32, 64, 127] as const
export const orderRightLabels: Readonly<Record<number, string>> = {
  1: 'Market',
  2: 'Limit',
  4: 'Stop',
  8: 'Stop Limit',
  16: 'StopLoss',
  32: 'TakeProfit',
  64: 'Close By',
  127: 'All Type',
}

const tradeRightFlags = [1, 2, 4] as const
export const tradeRightLabels: Readonly<Record<number, string>> = {
  0: 'chart.disabledTrade',
  1: 'chart.onlyLong',
  2: 'chart.onltShort',
  4: 'chart.OnlyClose',
  7: 'chart.fullAcces',
}

/** Returns 0 if `mask` has none of the flags, the sum of all flags if it has all, otherwise the list of its flags. */
function flagsInMask(mask: number, flags: readonly number[]): number | number[] {
  const matchingFlags = flags.filter((flag) => mask & flag)
  if (matchingFlags.length === 0) return 0
  return matchingFlags.length === flags.length ? flags.reduce((sum, flag) => sum + flag) : matchingFlags
}

export const splitOrderRights = (mask: number) => flagsInMask(mask, orderRightFlags.slice(0, -1))
export const splitTradeRights = (mask: number) => flagsInMask(mask, tradeRightFlags)

const buyTypes: readonly number[] = [OrderType.buy, OrderType.buyLimit, OrderType.buyStop]
export const isBuySide = (orderType: number): boolean => buyTypes.includes(orderType)
export const isMarketOrder = (orderType: number): boolean => orderType === OrderType.buy || orderType === OrderType.sell

/**
 * Returns the price at which the user buys or sells at the moment. In the quotes of the service, users buy at
 * `bidPrice` and sell at `askPrice`. Usually, these two names have the opposite meaning.
 */
export const marketPrice = (orderType: number, { bidPrice, askPrice }: Partial<TickRecord>) =>
  isBuySide(orderType) ? bidPrice : askPrice

/** Always false. `isStock` of the contract terms says whether the volume of an order is in shares. */
export const isStockType = (_symbolType: number): boolean => false

/** Converts the text of a price or lot field to a number. An empty field becomes undefined. */
export const toNumberOrUndefined = (text: string): number | undefined => (text === '' ? undefined : Number(text))

interface OrderTypeOption {
  readonly label: string
  readonly value: number
  readonly tip: string
  /** 1 buy, 2 sell, 3 deposit, 4 credit. */
  readonly type: number
}

const option = (value: number, label: string, type: number, tip = ''): OrderTypeOption => ({ label, value, tip, type })

/** The tips are the same in every language. */
const allOrderTypes: readonly OrderTypeOption[] = [
  option(OrderType.buy, 'chart.marketOrder', 1, 'Buy，以当前市价买入'),
  option(OrderType.buyLimit, 'chart.limitOrder', 1, 'Buy Limit，价格下跌至触发价时，以市价买入'),
  option(OrderType.buyStop, 'chart.breakOrder', 1, 'Buy Stop，价格上涨至触发价时，以市价买入'),
  option(OrderType.sell, 'chart.marketOrder', 2, 'Sell，以当前市价卖出'),
  option(OrderType.sellLimit, 'chart.limitOrder', 2, 'Sell Limit，价格上涨至触发价时，以市价卖出'),
  option(OrderType.sellStop, 'chart.breakOrder', 2, 'Sell Stop，价格下跌至触发价时，以市价卖出'),
  option(OrderType.deposit, 'chart.depositandwithdrawal', 3),
  option(OrderType.creditIn, 'chart.creditlimit', 4),
  option(OrderType.creditOut, 'chart.creditlimit', 4),
]

/** Returns the order types whose `type` is `requestedType`, or all order types if `requestedType` is 3. */
export const orderTypeOptions = (requestedType = 1): OrderTypeOption[] =>
  allOrderTypes.filter(({ type }) => requestedType === 3 || type === requestedType)
