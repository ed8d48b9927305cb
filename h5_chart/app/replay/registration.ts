/** What the review service is told of a training before it plays: its terms, and the orders that it begins with. Pure. */
import type { Period, Stock } from '../records'
import { OrderType } from '../tables/orders'
import { type HistoryEntry, OrderStatus, type ReplayAccountSetting, type ReplayDeposit } from '../trading/records'

/** As the replay store has it. */
interface ModeAndRange {
  readonly replayMode: number
  readonly startTime: number | ''
  readonly endTime: number | ''
}

/** Registers a training, a new one or one that goes on from an archive. */
export const reviewSetting = (
  account: Readonly<ReplayAccountSetting>,
  { replayMode, startTime, endTime }: ModeAndRange,
  { symbolId }: Readonly<Stock>,
  { millisecond }: Readonly<Period>,
) => ({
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

/** What becomes of an order in the service's own list. */
export const checkFlag = { held: 1, closed: 3 } as const

/** An order of an archive, which the new review doesn't know yet. */
export const archivedOrder = (order: HistoryEntry) => ({
  ...order,
  closePrice: order.realClosePrice,
  openPrice: order.realOpenPrice,
  checkFlag: order.orderStatus === OrderStatus.closed ? checkFlag.closed : checkFlag.held,
})

/** The fields of an order that a deposit doesn't have. The review service wants them all the same. */
const emptyFields = [
  'ticket ticketAmount realOpenPrice realClosePrice currentPrice latestPrice margin profitAsProfitCurrency',
  'profitDigits slippage takeProfit stopLoss dynamicSlPoint dynamicSlPrice changeRate change profitRate expiration digits',
  'symbolName comment volumeStep commissionsCurrency minCommissions marginCurrency commissionsMode commissionsTiming',
  'symbolCommissions minVolume maxVolume symbolType pendingPrice contractSize',
]
  .join(' ')
  .split(' ')

/** The initial fund, paid in at the end of the bar on show (ms). */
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
