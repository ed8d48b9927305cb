/**
 * Types of the requests to the services, for `quotesApi.ts` and `tradeApi.ts`. The names of the fields are given by the
 * services.
 */
import type { DeltaParams, FootprintParams, RowLayout, TimePair } from '../../webchart/engine'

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
   * Only for periods that the user has created. Replaces `beginTimestamp`, in seconds: the `nextTime` of the previous
   * response, or the requested time for the first batch.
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
  /** The time range in ms, without `endTime` itself. Dividends, splits and reports are requested for whole days. */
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
  /** A value of `PeriodUnit`: the unit that the user has selected for the volume profile, or that of the chart's period. */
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
