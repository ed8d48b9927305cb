/**
 * Records of replays: the arguments of events on the page, and the requests and responses of the services. Times are in
 * ms unless a comment says otherwise.
 */
import type { DrawObj } from '../webchart/engine'
import type { ReviewArchiveOrder, ReviewSettings } from './net/requests'
import type { ReplaySummary, Stock } from './records'
import type { HistoryEntry, ReplayAccountSetting, ReplayOrder } from './trading/records'

export interface ReplayTimes {
  readonly startTime: number
  readonly endTime: number
}

/** The bars that the quotes service has in a period. */
export interface PeriodRange {
  /** The name of the period, such as "M15". The service calls a month "MN". */
  readonly period: string
  /** The starts of the first and the last bar. */
  readonly firstTime: number
  readonly lastTime: number
}

/** The time range and the mode of a new replay. Without `mode`, the current mode stays. */
export interface ReplayStart extends ReplayTimes {
  readonly mode?: number
}

/** The time range of a market event or a chart pattern to train on. */
export interface SpecialTraining extends ReplayTimes {
  readonly periodName: string
}

/** A symbol and a time range to replay. */
export type Challenge = Partial<Stock> & ReplayTimes

/** A finished replay from the user's history, to be opened again. */
export interface FinishedReview extends ReplayTimes {
  readonly stock: Partial<Stock>
  readonly reviewId: number | string
  readonly reviewMode: number
}

/** The length of an exam: a `number` of months if `type` is 1, or of years if it is 2. */
export interface ExamDuration {
  readonly type: number
  readonly number: number
}

export interface ReplayFinishInfo extends ReplayTimes {
  /** In seconds, including pauses. */
  readonly duration: number
  /** Always null so far, because users can't choose the length of an exam yet. */
  readonly examDuration: ExamDuration | null
  /** The sell price of the newest bar. */
  readonly closePrice: number
  /** The start and the end of the newest bar. */
  readonly closeStartTime: number
  readonly closeEndTime: number
}

/** A saved replay. */
export interface ReplayArchive extends ReplaySummary {
  /** A time within the newest complete bar, usually its start. */
  readonly replayTime: number
  /** In seconds, including pauses. */
  readonly replayDuration: number
  readonly setting: ReplayAccountSetting
  readonly holdList: ReplayOrder[]
  readonly historyList: HistoryEntry[]
  readonly drawList: DrawObj[]
}

/** The trades of a finished replay, and its account at the end. */
export interface ReviewOrders {
  /**
   * All orders. The page shows those with the `checkFlag` 3, which means that they are closed. Their prices must be in
   * `realOpenPrice` and `realClosePrice`, although the reports name them `openPrice` and `closePrice`.
   */
  readonly pageDatas: (HistoryEntry & Partial<Pick<ReviewArchiveOrder, 'checkFlag'>>)[]
  /** The balance at the end. The other fields are as in `ReviewSettings`. */
  readonly attach: Pick<
    ReviewSettings,
    'initFund' | 'spreads' | 'lever' | 'stopOutLevel' | 'profitLossCurrency' | 'commissionsCurrency'
  > & { readonly balance: number }
}

/**
 * The time range that the user picked last for a training. The times are 0 until the sheet for picking them first
 * opens. `quickRange` is the number of a quick range such as "last 3 months", or -1.
 */
export interface PickedTimes {
  startTime: number
  endTime: number
  quickRange: number
}

/** The result of a finished replay, calculated by the review service. Rates are fractions from 0 to 1. */
export interface ReviewResult {
  readonly reviewStartTime: number
  readonly reviewEndTime: number
  /** The sum of `totalProfit` of all closed orders, without the deposit. */
  readonly profitLoss: number
  readonly profitLossCurrency?: string
  /** The average profit divided by the average loss. */
  readonly profitLossRatio?: number | null
  readonly numberOfTransactions: number
  readonly numberOfLotsTraded: number
  readonly winRate?: number | null
  /** The fraction of users who had a worse result. */
  readonly beyond?: number | null
  readonly ranking?: number
}

/**
 * A finished replay in the user's history. The service sends the newest one first. `endTime` is the `reviewEndTime`
 * from the request `/review/finish`: the chart shows the bars and trades until then.
 */
export interface ReviewEntry extends Partial<Stock>, ReplayTimes {
  readonly reviewId: number
  /** A value of `ReplayMode`: 1 for a training, 2 for an exam. */
  readonly reviewMode: number
  readonly createdTime: number
  readonly finishTime: number
  /** The length of an exam in months, null for a training. */
  readonly period: number | null
  readonly profitLoss: number
  readonly profitLossCurrency: string
  /** The number of closed orders. */
  readonly transactionsNum: number
  /** A fraction from 0 to 1. */
  readonly winRate: number
}

/** A user's best exam of one length. The ranking lists the best user first. */
export interface RankingEntry {
  readonly nickname: string
  readonly avatar?: string
  readonly profitLoss: number
  readonly profitLossCurrency: string
  readonly winRate: number
}

/** An event that moved the markets, to train on. `favour`: the user has marked it as a favourite. */
export interface BigEvent {
  readonly id: number | string
  readonly title: string
  /** A complete URL. */
  readonly flagUrl: string
  readonly startTime: number
  /** The unit of the period, a value of `PeriodUnit`. Users can only open events whose period is in `defaultPeriods`. */
  readonly period: number
  readonly periodNum: number
  favour: boolean
}

export interface EventCategory {
  readonly catId: number
  readonly catName: string
}

/** A chart pattern to train on. `patternNames` in `replay/special/themes.ts` lists the ids. */
interface ClassicForm {
  readonly formId: number
  readonly formDescription: string
  /** The complete URLs of the pictures for the light and the dark theme. */
  readonly whiteImage: string
  readonly blackImage: string
}

/** The chart patterns of one class. `patternClasses` in `replay/special/themes.ts` lists the ids. */
export interface FormGroup {
  readonly catId: number
  readonly formList: readonly ClassicForm[]
}
