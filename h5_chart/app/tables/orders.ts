/** Kinds of orders and account deals, and the rights that a symbol grants. */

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

/** Order kinds read the same in every language. */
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

/** The flags of a mask: 0 for none, the sum of all when all are set, else the list of those that are. */
function splitMask(mask: number, flags: readonly number[]): number | number[] {
  const set = flags.filter((flag) => mask & flag)
  if (set.length === 0) return 0
  return set.length === flags.length ? flags.reduce((sum, flag) => sum + flag) : set
}

export const splitOrderRights = (mask: number) => splitMask(mask, orderRightFlags.slice(0, -1))
export const splitTradeRights = (mask: number) => splitMask(mask, tradeRightFlags)

const buySide: readonly number[] = [OrderType.buy, OrderType.buyLimit, OrderType.buyStop]
export const isBuySide = (orderType: number): boolean => buySide.includes(orderType)
export const isMarketOrder = (orderType: number): boolean => orderType === OrderType.buy || orderType === OrderType.sell

/** Orders always count in lots, never in shares. */
export const isStockType = (_symbolType: number): boolean => false

/** What a trader typed into a price or lot field; nothing for an empty one. */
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

/** The kinds of one group; group 3 means all of them. */
export const orderTypeOptions = (direction = 1): OrderTypeOption[] =>
  allOrderTypes.filter(({ type }) => direction === 3 || type === direction)
