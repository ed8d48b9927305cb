/**
 * Creates the records with which the review service registers a replay: the settings, and the first entries of the
 * order history. Pure functions.
 */
import type { ReviewArchiveOrder, ReviewSettings } from '../net/requests'
import type { Period, Stock } from '../records'
import { OrderType } from '../tables/orders'
import { type HistoryEntry, OrderStatus, type ReplayAccountSetting, type ReplayDeposit } from '../trading/records'

/** The fields of the replay store that are needed to register a replay with the review service. */
interface ModeAndRange {
  readonly replayMode: number
  readonly startTime: number | ''
  readonly endTime: number | ''
}

/** Returns the settings with which the review service registers a new or a saved replay. */
export const reviewSettings = (
  account: Readonly<ReplayAccountSetting>,
  { replayMode, startTime, endTime }: ModeAndRange,
  { symbolId }: Readonly<Stock>,
  { millisecond }: Readonly<Period>,
): ReviewSettings => ({
  accountNum: account.accountNum,
  depositCurrency: account.currency,
  initFund: account.initAmount,
  lever: account.leverage,
  reviewMode: replayMode,
  stopOutLevel: account.openPositionRatio,
  commissions: account.commissions,
  commissionsCurrency: account.commissionCurrency,
  spreads: account.spreads,
  startTime,
  endTime: Number(endTime) + millisecond,
  symbolId,
  profitLossCurrency: account.currency,
  exType: 1,
})

/** The states of an order in the lists of the review service. */
export const checkFlag = { held: 1, closed: 3 } as const

/** Converts an order of a saved replay to the format in which the review service adds it to a new review. */
export const archivedOrder = (order: HistoryEntry): ReviewArchiveOrder => ({
  ...order,
  closePrice: order.realClosePrice,
  openPrice: order.realOpenPrice,
  checkFlag: order.orderStatus === OrderStatus.closed ? checkFlag.closed : checkFlag.held,
})

/**
 * The order fields that a deposit doesn't have. They are null in its record, because the review
 * service expects all fields.
 */
const emptyFields = [
  'ticket ticketAmount realOpenPrice realClosePrice currentPrice latestPrice margin profitAsProfitCurrency',
  'profitDigits slippage takeProfit stopLoss dynamicSlPoint dynamicSlPrice changeRate change profitRate expiration digits',
  'symbolName comment volumeStep commissionsCurrency minCommissions marginCurrency commissionsMode commissionsTiming',
  'symbolCommissions minVolume maxVolume symbolType pendingPrice contractSize',
]
  .join(' ')
  .split(' ')

/**
 * Returns the deposit of the initial fund, which begins the order history. `time` is the end of the newest bar, in ms.
 */
export const depositRow = (account: Readonly<ReplayAccountSetting>, time: number): ReplayDeposit => ({
  ...Object.fromEntries(emptyFields.map((field) => [field, null])),
  orderId: '10000',
  symbolId: null,
  orderType: OrderType.deposit,
  orderStatus: OrderStatus.closed,
  accountId: account.accountNum,
  profit: account.initAmount,
  totalProfit: account.initAmount,
  depositCurrency: account.currency,
  source: 'SYSTEM',
  swap: 0,
  commissions: 0,
  overTrade: 0,
  texes: 0,
  magicNumber: 0,
  expirationType: 1,
  openTime: time,
  closeTime: time,
  createTime: time,
  openStartTime: time,
  openEndTime: time,
  closeStartTime: time,
  closeEndTime: time,
})
