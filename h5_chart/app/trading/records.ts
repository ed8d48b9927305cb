/** The records of the simulated account: its settings and figures, its orders and deposit, and the prices of the bar on show. */
import type { OrderRecord } from '../records'
import { OrderType } from '../tables/orders'

/** Settings and figures of a simulated account. */
export interface ReplayAccountSetting {
  accountNum: number
  accountName: string
  currency: string
  commissionCurrency: string
  initAmount: number
  /** Points added to the price of a buy. */
  spreads: number
  /** 1: the symbol's live spread, 2 to 7: a fixed one. */
  spreadsId: number
  leverage: number
  /** Percent at which orders are closed by force. */
  openPositionRatio: number
  orderType: number
  /** Per lot. */
  commissions: number
  swap: number
  /** Free margin. */
  remainMargin: number
  balance: number
  /** The balance with the profit of the held orders. */
  netWorth: number
  usedMargin: number
  /** Profit of the held orders. */
  position: number
  /** The review on the server; empty before the first start. */
  reviewId?: number | string
}

/** What traders get and pay on one bar: `sell…` are the bar's own prices, `buy…` lie above them by the spread. */
export interface ReplayCurrentPrice {
  sell: number
  buy: number
  openSell: number
  openBuy: number
  highSell: number
  highBuy: number
  lowSell: number
  lowBuy: number
  change: number
  changeRate: number
  /** Of the bar, ms. */
  startTime: number
  endTime: number
}

/** What an order is worth at a price. */
export interface OrderValuation {
  profitAsProfitCurrency: number
  /** In the account's currency, to the cent, before commission and swap. */
  profit: number
  /** The way of the price in points. */
  profitDigits: number
  totalProfit: number
  profitRate: number
  change: number
  changeRate: number
  /** What a seller gets. */
  latestPrice: number
  /** At which this order would close. */
  currentPrice: number
}

/** One order of the simulated account. The chart draws from the very same record. */
export type ReplayOrder = OrderTerms & OrderValuation

interface OrderTerms extends OrderRecord {
  accountId: number
  symbolCode?: string
  uniqueCode?: string
  name?: string
  symbolType?: number
  profitCurrency?: string
  /** Its size in lots and in units. */
  ticket: number
  ticketAmount: number
  /** End of the bar at which it opened, ms. */
  openTime: number
  createTime: number
  openStartTime: number
  openEndTime: number
  realOpenPrice: number
  realClosePrice: number | null
  closeTime?: number
  closeStartTime?: number
  closeEndTime?: number
  takeProfit: number | null
  stopLoss: number | null
  /** From when it stands as it does: its opening, or the last change of its levels (ms). The review doesn't know it. */
  since?: number
  comment?: string
  digits?: number
  slippage?: number | string
  expirationType?: number
  expiration?: number | string
  overTrade?: number
  margin: number
  /** Below zero. */
  commissions: number
  swap: number
  /** Unit and count of the chart's period. */
  period: number
  periodNum: number
  /** "SYSTEM": what was left of an order that closed in part. */
  source: 'APP' | 'SYSTEM'
  volumeStep?: number
  contractSize?: number
  minVolume?: number
  maxVolume?: number
}

/** The initial fund, the first row of a review's closed orders. Most fields of an order are null here. */
export interface ReplayDeposit extends OrderRecord {
  orderType: typeof OrderType.deposit
  profit: number
  totalProfit: number
}

export type HistoryEntry = ReplayOrder | ReplayDeposit
export const isTrade = (entry: HistoryEntry): entry is ReplayOrder => entry.orderType !== OrderType.deposit

export const OrderStatus = { held: 5, closed: 9 } as const
