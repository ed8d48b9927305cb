/**
 * Types of the requests to the services, for `quotesApi.ts` and `tradeApi.ts`. The names of the fields are given by the
 * services.
 */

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
