/**
 * Types of the requests to the services, for `quotesApi.ts` and `tradeApi.ts`. The names of the fields are given by the
 * services.
 */
import type { DeltaParams, FootprintParams, RowLayout, TimePair } from '../../webchart/engine'
import type { HistoryEntry, ReplayOrder } from '../trading/records'

type Id = string | number

/** A request for one page of a long list. The first page has the index 1. */
export interface PageRequest {
  readonly pageIndex: number
  /** The maximum number of items in the response. */
  readonly pageSize: number
}

/** A request for a batch of bars. The response contains them newest first. */
export interface BarsRequest {
  readonly symbolId: string | undefined
  /** The unit of the period, a value of `PeriodUnit`: 0 for minutes, 2 for days … */
  readonly peiod: number
  /** The same value as `peiod`. */
  readonly period: number
  /** The number of units in the period, such as 15 for M15. */
  readonly periodNum: number
  /**
   * 0 for the last bars that begin at or before `beginTimestamp`, 1 for the bar that contains `beginTimestamp` and those
   * directly after it, not the newest ones.
   */
  readonly type: 0 | 1
  /** Time in ms. */
  readonly beginTimestamp: number
  /** The maximum number of bars. If the response contains fewer, there are no more in this direction. */
  readonly size: number
  /** 1 if the prices must be adjusted for dividends and splits, otherwise 0. */
  readonly exType: number
  /**
   * Only for periods that users can delete. Replaces `beginTimestamp`, in seconds: the `nextTime` of the previous
   * response, or the requested time if the batch doesn't continue an earlier one.
   */
  readonly beginTime?: number
}

/** A request for the symbols of a market, with the name or the code that the user searches for. */
export interface SymbolListRequest extends PageRequest {
  /** Empty if the user hasn't searched for anything. */
  readonly key: string
  /** A `categoryId` from `/quotes/symbol/getPlate`, or "optional" for the user's watchlist. */
  readonly categoryId: Id
}

/** A request for the events behind a marker on the chart. */
export interface EventListRequest {
  readonly symbolId: string | undefined
  /**
   * The time range in ms, without `endTime` itself. For dividends, splits and reports, the range consists of whole days
   * at the exchange.
   */
  readonly startTime: number
  readonly endTime: number
  readonly pageIndex: number
  /** A value of `EventListType`: 0 for the economic calendar, 1 for dividends … */
  readonly type: number
  /** 1 in a replay, otherwise 0. */
  readonly review: 0 | 1
  /** Only for news: a value of `NewsSubType`. */
  readonly subType?: number
}

/** A request for past events to train on. */
export interface BigEventsRequest extends PageRequest {
  /** A `catId` from the response's `attach`. 0 for all events, 1 for the user's favourites. */
  readonly catId: number
}

/** A request for the chart patterns that a symbol has in a period. */
export interface ClassicFormRequest {
  readonly symbolId: string | undefined
  /** The unit of the period, a value of `PeriodUnit`. */
  readonly period: number
  readonly periodNum: number
}

/** A request for the number of bars from the start of a year up to a certain bar, which is counted, too. */
export interface BarCountRequest {
  /** Start of the year, in s. */
  readonly startTime: number
  /** Start of the last bar, in s. */
  readonly endTime: number
  /**
   * A value of `PeriodUnit`: the unit that the user has selected for the volume profile, or that of the chart's period.
   */
  readonly period: number
  /** The number of units in the chart's period. */
  readonly periodNum: number
  readonly symbolId: string
}

/** What the requests for profiles have in common. */
interface ProfileRequest {
  readonly symbolId: string
  /** As in `BarsRequest`. */
  readonly exType: number
  /** The unit of the period, a value of `PeriodUnit`. For volumes, this is the chart's period. */
  readonly period: number
  readonly periodNum: number
  /** The number of decimals of the prices. */
  readonly digits: number
}

/** A request for the volume at each price in one time range. */
export interface VolumeProfileRequest extends ProfileRequest, RowLayout {
  /** In s. */
  readonly startTime: number
  readonly endTime: number
}

/** A request for the volume at each price in each of up to 20 time ranges. */
export interface VolumeProfilesRequest extends VolumeProfileRequest {
  /** Start and end of each range in s, newest first. The response has the same order. */
  readonly timeRange: readonly TimePair[]
  /** The page's own records of the ranges. Services can ignore them. */
  readonly group?: readonly object[]
}

/** A request for the prices that were reached in each block of time, for up to 20 time ranges. */
export interface MarketProfilesRequest extends ProfileRequest {
  /** The height of a row, in price units. */
  readonly priceStep: number
  /** Start and end of each range in s, newest first. The response has the same order. */
  readonly timeRange: readonly TimePair[]
}

/** The bars whose volumes are requested. Unlike in the response, all times are in ms. */
interface BarVolumesRequest {
  /** The `symbolId`. */
  readonly symbol: string
  /** As in `BarsRequest`. */
  readonly exType: number
  /** Start and end of each requested bar, newest first. */
  readonly timeQuantum: readonly TimePair[]
  /** The same list as `timeQuantum`. */
  readonly timeRange: readonly TimePair[]
  /** Start of the oldest requested bar, and end of the newest one. */
  readonly startTime: number
  readonly endTime: number
  /** The page's own records of the requested bars. Services can ignore them. */
  readonly group: readonly object[]
}

export interface VolumeDeltasRequest extends BarVolumesRequest, DeltaParams {}

export interface FootprintsRequest extends BarVolumesRequest, FootprintParams {
  /** The unit of the chart's period, a value of `PeriodUnit`. */
  readonly period: number
  readonly periodNum: number
}

/**
 * A new order. The page sends it as JSON, encrypted by `orderCipher.ts`. The response is an `OrderRecord`, of which only
 * `orderId` is required.
 */
export interface NewOrderRequest {
  readonly symbolId: string | undefined
  readonly accountId: Id
  /** A value of `OrderType`. Outside a replay, the page only sends market orders: 0 to buy, 1 to sell. */
  readonly orderType: number
  /** The same value as `orderType`. */
  readonly operation?: number
  /**
   * The volume in units: the lots that the user has chosen, times `contractSize`. In the response, `ticket` is in lots.
   * If the contract terms have `isStock`, both are in shares.
   */
  readonly ticketAmount: number
  /** The price that the user saw. A market order is filled at the service's current price. */
  readonly price: number | string
  /** The number of decimals of the price. */
  readonly digits?: number
  /** Time of the order by the phone's clock, which may be wrong, in ms. */
  readonly ts: number
}

/** A request for all orders of an account that are closed, deleted or expired. */
export interface PastOrdersRequest extends PageRequest {
  readonly accountId: Id
  /** Always 1. This isn't a status of `OrderRecord`, and `orderType` doesn't exclude any orders either. */
  readonly orderStatus: 1
  readonly orderType: 1
}

/** A request for the contract terms that a symbol had at a certain time, with exchange rates for a simulated account. */
export interface ReplayTermsRequest {
  readonly symbolId: string | undefined
  /** A value of `ReplayMode`: 1 for a training, 2 for an exam. */
  readonly reviewMode: number
  readonly commissionsCurrency: string
  readonly depositCurrency: string
  /** Commission per lot, which the user has chosen. */
  readonly commissions: number
  /** In s. */
  readonly time: number
}

/** The settings of a replay and of its simulated account. Times are in ms. */
export interface ReviewSettings {
  readonly accountNum: number
  readonly depositCurrency: string
  /** The balance at the start. */
  readonly initFund: number
  /** The leverage, such as 400 for 1:400. */
  readonly lever: number
  /** A value of `ReplayMode`: 1 for a training, 2 for an exam. */
  readonly reviewMode: number
  /** The margin level below which orders are closed by force, in percent. */
  readonly stopOutLevel: number
  /** Commission per lot. */
  readonly commissions: number
  readonly commissionsCurrency: string
  /** In points, the units of the price's last decimal. */
  readonly spreads: number
  /** Never empty, although the page uses an empty text until the user has chosen a start. */
  readonly startTime: number | ''
  /** The end of the time range, plus the length of one bar. */
  readonly endTime: number
  readonly symbolId: string | undefined
  readonly profitLossCurrency: string
  readonly exType: number
}

/** A saved replay that the user continues. It becomes a new replay at the review service. */
export interface ReviewArchive extends ReviewSettings {
  /**
   * The closed orders, followed by the open ones. The first entry is the deposit of the initial fund, as a closed order
   * with the `orderType` 21. The deposit isn't part of the replay's result.
   */
  readonly orderList: readonly ReviewArchiveOrder[]
}
export type ReviewArchiveOrder = HistoryEntry & {
  /** The same values as `realOpenPrice` and `realClosePrice`. */
  readonly openPrice: unknown
  readonly closePrice: unknown
  /** 1 for an open order, 3 for a closed one. */
  readonly checkFlag: number
}

type ReviewId = Id | undefined

/** The fields of all orders in reports to the review service. */
interface ReviewOrder
  extends Pick<ReplayOrder, 'orderId' | 'orderStatus' | 'orderType' | 'symbolId' | 'ticket' | 'ticketAmount'>,
    Pick<ReplayOrder, 'openTime' | 'openStartTime' | 'openEndTime' | 'takeProfit' | 'stopLoss' | 'slippage'>,
    Pick<ReplayOrder, 'margin' | 'commissions' | 'comment' | 'period' | 'periodNum'> {
  readonly reviewId: ReviewId
  readonly openPrice: number
}

/** An order that has opened in a replay. */
export interface OpenedReviewOrder
  extends ReviewOrder,
    Pick<ReplayOrder, 'digits' | 'uniqueCode' | 'symbolCode' | 'closeStartTime' | 'closeEndTime'> {
  /** The same value as `openPrice`. For the remainder of a partly closed order, null. */
  readonly price: number | null
}

/** An order that has closed in a replay. */
export interface ClosedReviewOrder
  extends ReviewOrder,
    Pick<ReplayOrder, 'closeTime' | 'closeStartTime' | 'closeEndTime' | 'profit' | 'totalProfit'> {
  readonly closePrice: number | null
}

/** The orders that have closed at the same time in a replay. */
export interface ClosedOrdersReport {
  readonly reviewId: ReviewId
  readonly updateList: readonly ClosedReviewOrder[]
  /** If only a part of an order was closed, a new order for the remainder. Otherwise empty. */
  readonly addList: readonly OpenedReviewOrder[]
}

/** New values of an open order in a replay. Null removes a value. */
export interface ReviewOrderChange
  extends Pick<ReplayOrder, 'orderId' | 'symbolId' | 'takeProfit' | 'stopLoss' | 'comment'>,
    Pick<ReplayOrder, 'expiration' | 'expirationType' | 'overTrade'> {
  readonly reviewId: ReviewId
  readonly pendingPrice: null
}

/** The end of a replay. The service responds with its result, and adds the replay to the user's history. */
export interface ReviewEndReport {
  readonly reviewId: ReviewId
  /** The time on the chart at which the replay has ended, in ms. */
  readonly reviewEndTime: number
  /** How long the user has replayed, in s, including pauses. */
  readonly duration: number
}
