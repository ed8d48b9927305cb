/**
 * The records of the simulated account: its settings and values, its orders and deposit, and the current prices. Saved
 * replays contain them, except the prices.
 */
import type { OrderRecord } from '../records'
import { OrderType } from '../tables/orders'

/** Settings and current values of a simulated account. */
export interface ReplayAccountSetting {
  accountNum: number
  accountName: string
  currency: string
  commissionCurrency: string
  initAmount: number
  /** The spread in points, which is added to the price of a buy. */
  spreads: number
  /** 1 for the symbol's live spread, 2 to 7 for a fixed spread. */
  spreadsId: number
  leverage: number
  /** The margin level (net worth / used margin) below which orders are closed by force, in percent. */
  openPositionRatio: number
  orderType: number
  /** Commission per lot. */
  commissions: number
  swap: number
  /** Free margin: the net worth without the used margin. */
  remainMargin: number
  balance: number
  /** The balance plus the profit of the open orders. */
  netWorth: number
  usedMargin: number
  /** Total profit of the open orders. */
  position: number
  /** The id of this replay at the review service. Empty before the replay starts. */
  reviewId?: number | string
}

/**
 * The prices at which the user can sell and buy on a bar. The sell prices are the bar's own prices. The buy prices
 * are higher by the spread.
 */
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
  /** Start of the bar, ms. */
  startTime: number
  /** End of the bar, ms. */
  endTime: number
}

/** The value of an order at a price. */
export interface OrderValuation {
  profitAsProfitCurrency: number
  /** Profit in the account's currency, rounded to cents, without commission and swap. */
  profit: number
  /** Price change since the order opened, in points. Positive for a profit. */
  profitDigits: number
  /** `profit` with commission and swap. */
  totalProfit: number
  profitRate: number
  change: number
  changeRate: number
  /** The current sell price. */
  latestPrice: number
  /** The price at which this order would close now. */
  currentPrice: number
}

/** An order of the simulated account. The chart uses the same record to draw the order. */
export type ReplayOrder = OrderDetails & OrderValuation

interface OrderDetails extends OrderRecord {
  accountId: number
  symbolCode?: string
  uniqueCode?: string
  name?: string
  symbolType?: number
  profitCurrency?: string
  /** Size in lots. */
  ticket: number
  /** Size in units. */
  ticketAmount: number
  /** End of the bar on which the order opened, ms. */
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
  /**
   * When the order opened, or when its take profit and stop loss last changed, in ms. The review
   * service has no such field.
   */
  since?: number
  comment?: string
  digits?: number
  slippage?: number | string
  expirationType?: number
  expiration?: number | string
  overTrade?: number
  margin: number
  /** The commission as a negative amount, or 0. */
  commissions: number
  swap: number
  /** Unit of the chart's period when this record was created. */
  period: number
  /** Number of units in the chart's period. */
  periodNum: number
  /** "SYSTEM" for the remainder of a partly closed order. */
  source: 'APP' | 'SYSTEM'
  volumeStep?: number
  contractSize?: number
  minVolume?: number
  maxVolume?: number
}

/**
 * The deposit of the initial fund. Its record is the first one in the list of closed orders. Most fields
 * of an order are null here.
 */
export interface ReplayDeposit extends OrderRecord {
  orderType: typeof OrderType.deposit
  profit: number
  totalProfit: number
}

export type HistoryEntry = ReplayOrder | ReplayDeposit
export const isReplayOrder = (entry: HistoryEntry): entry is ReplayOrder => entry.orderType !== OrderType.deposit

export const OrderStatus = { open: 5, closed: 9 } as const
