/** The rules that refuse an order of the simulated account: rights, rates, margin and the distance of its levels. */
import { DecimalAdd, DecimalSub } from '../../webchart/engine'
import { type TextValues, t } from '../locales/translator'
import { ApiError } from '../net/client'
import type { Stock } from '../records'
import { OrderType } from '../tables/orders'
import type { Journal } from './journal'
import type { ReplayOrder } from './records'
import { closePriceOf, isSell, type Market, pointsToPrice } from './valuation'

export const maxReplayHoldOrders = 100

/** The codes are known to the host. */
const replayResultCodes = {
  st10000: { subCode: '10000', message: 'chart.tradeErrorByMargin' },
  st10001: { subCode: '10001', message: 'chart.takeProcessError' },
  st10002: { subCode: '10002', message: 'chart.stopLossError' },
  st10011: { subCode: '10011', message: 'chart.rightDisalbed' },
  st10012: { subCode: '10012', message: 'chart.rightDisalbed' },
  st10017: { subCode: '10017', message: 'chart.disMarketRight' },
  st10018: { subCode: '10018', message: 'chart.disTakeProfitRight' },
  st10019: { subCode: '10019', message: 'chart.disStopLossRight' },
  st10024: { subCode: '10024', message: 'chart.forbidSell' },
  st10025: { subCode: '10025', message: 'chart.forbidBuy' },
  st10026: { subCode: '10026', message: 'chart.OnlyClose' },
  st10027: { subCode: '10027', message: 'chart.getRateError' },
  st10028: { subCode: '10028', message: 'chart.orderTicketIncorrectly' },
  st10029: { subCode: '10029', message: 'chart.orderTicketMax' },
  noSuchOrder: { subCode: '0000', message: 'chart.invalidOrderId' },
} as const

/** Why an order is refused; nothing when it may pass. */
type Fault = keyof typeof replayResultCodes | undefined

/** A refused order. The screens show its message; the host gets the journal of the attempt. */
export class OrderRefusal extends ApiError {
  constructor(
    fault: keyof typeof replayResultCodes,
    { symbolId }: Readonly<Stock>,
    readonly bodyMessage: Partial<Journal>,
  ) {
    const { subCode, message } = replayResultCodes[fault]
    const values: TextValues = { x: fault === 'st10029' ? maxReplayHoldOrders : symbolId }
    super(subCode, subCode, t(message, values))
  }
}

export function checkOrderCount(heldOrders: number, ticketAmount: number): Fault {
  if (heldOrders >= maxReplayHoldOrders) return 'st10029'
  return ticketAmount > 0 ? undefined : 'st10028'
}

export function checkDepositRates(symbol: Readonly<Stock>): Fault {
  const { profit2DepositRate, margin2DepositRate, commissions2DepositRate } = symbol
  return profit2DepositRate && margin2DepositRate && commissions2DepositRate ? undefined : 'st10027'
}

const TradeRight = { long: 1, short: 2, closeOnly: 4, all: 7 }
const OrderRight = { market: 1, stopLoss: 16, takeProfit: 32, all: 127 }

type Levels = Partial<Pick<ReplayOrder, 'takeProfit' | 'stopLoss'>>

function checkTradeRightBits({ tradeRight = 0 }: Readonly<Stock>, orderType: number): Fault {
  if (tradeRight === TradeRight.all) return undefined
  if (tradeRight === TradeRight.closeOnly) return 'st10026'
  if (orderType === OrderType.sell && !(tradeRight & TradeRight.short)) return 'st10024'
  return orderType === OrderType.buy && !(tradeRight & TradeRight.long) ? 'st10025' : undefined
}

function checkOrderRight({ orderRight = 0 }: Readonly<Stock>, { takeProfit, stopLoss }: Levels): Fault {
  if (orderRight === OrderRight.all) return undefined
  if (!(orderRight & OrderRight.market)) return 'st10017'
  if (typeof takeProfit === 'number' && !(orderRight & OrderRight.takeProfit)) return 'st10018'
  return typeof stopLoss === 'number' && !(orderRight & OrderRight.stopLoss) ? 'st10019' : undefined
}

/** What is held may be changed whichever side the symbol still opens. */
export function checkTradeRight(
  action: 'open' | 'edit',
  symbol: Readonly<Stock>,
  order: Levels & { orderType: number },
): Fault {
  if (!symbol.tradeRight) return 'st10011'
  if (!symbol.orderRight) return 'st10012'
  return (action === 'open' && checkTradeRightBits(symbol, order.orderType)) || checkOrderRight(symbol, order)
}

/** The margin that is asked for is the initial one, in the symbol's currency. */
export const checkRemainMargin = ({ account }: Market, mainMargin: number): Fault =>
  account.remainMargin >= mainMargin ? undefined : 'st10000'

/** Take profit and stop loss keep the symbol's distance from the price at which the order would close now. */
export function checkStopsLevel({ symbol, bar }: Market, order: Levels & { orderType: number }): Fault {
  const { orderType, takeProfit, stopLoss } = order
  const price = closePriceOf(bar, orderType)
  const distance = pointsToPrice(symbol.stopsLevel, symbol.digits).toNumber()
  const [above, below] = [DecimalAdd(price, distance), DecimalSub(price, distance)]
  if (takeProfit && (isSell(orderType) ? takeProfit > below : takeProfit < above)) return 'st10001'
  return stopLoss && (isSell(orderType) ? stopLoss < above : stopLoss > below) ? 'st10002' : undefined
}
