/**
 * What the screens of a replay ask of it, what it tells them at its end, and what the services keep of it. Times in ms where
 * nothing else is said.
 */
import type { DrawObj } from '../webchart/engine'
import type { ReplaySummary, Stock } from './records'
import type { HistoryEntry, ReplayAccountSetting, ReplayOrder } from './trading/records'

export interface ReplayTimes {
  readonly startTime: number
  readonly endTime: number
}

/** What the trader chose to begin with; without a mode it stays as it is. */
export interface ReplayStart extends ReplayTimes {
  readonly mode?: number
}

/** An event or a pattern to train on. */
export interface SpecialTraining extends ReplayTimes {
  readonly periodName: string
}

/** A symbol, and the time to train on it. */
export type Challenge = Partial<Stock> & ReplayTimes

/** A finished review, as the history lists it. */
export interface FinishedReview extends ReplayTimes {
  readonly stock: Partial<Stock>
  readonly reviewId: number | string
  readonly reviewMode: number
}

/** `type` 1 counts months, 2 years. */
export interface ExamDuration {
  readonly type: number
  readonly number: number
}

export interface ReplayFinishInfo extends ReplayTimes {
  /** s */
  readonly duration: number
  /** Nobody chooses the length of an exam yet. */
  readonly examDuration: ExamDuration | null
  /** Of the newest bar. */
  readonly closePrice: number
  readonly closeStartTime: number
  readonly closeEndTime: number
}

/** A saved replay. */
export interface ReplayArchive extends ReplaySummary {
  /** Within the newest bar that is over, mostly its start. */
  readonly replayTime: number
  /** s */
  readonly replayDuration: number
  readonly setting: ReplayAccountSetting
  readonly holdList: ReplayOrder[]
  readonly historyList: HistoryEntry[]
  readonly drawList: DrawObj[]
}

/** A finished review's trades, and its account at the end. */
export interface ReviewOrders {
  readonly pageDatas: HistoryEntry[]
  readonly attach: {
    readonly balance: number
    readonly initFund: number
    readonly spreads: number
    readonly lever: number
    readonly stopOutLevel: number
    readonly profitLossCurrency: string
    readonly commissionsCurrency: string
  }
}

/** What the trader picked for the next training; zeros before the first time, -1 for no quick range. */
export interface PickedTimes {
  startTime: number
  endTime: number
  quick: number
}

/** The review service's judgement of a finished replay. Rates are parts of one. */
export interface ReviewResult {
  readonly reviewStartTime: number
  readonly reviewEndTime: number
  readonly profitLoss: number
  readonly profitLossCurrency?: string
  /** Mean gain over mean loss. */
  readonly profitLossRatio?: number | null
  readonly numberOfTransactions: number
  readonly numberOfLotsTraded: number
  readonly winRate?: number | null
  /** The share of users who did worse. */
  readonly beyond?: number | null
  readonly ranking?: number
}

/** A finished replay in the user's history. */
export interface ReviewEntry extends Partial<Stock>, ReplayTimes {
  readonly reviewId: number
  readonly reviewMode: number
  readonly createdTime: number
  readonly finishTime: number
  /** Months of an exam. */
  readonly period: number | null
  readonly profitLoss: number
  readonly profitLossCurrency: string
  readonly transactionsNum: number
  /** A part of one. */
  readonly winRate: number
}

/** A user's best exam of one length; the list is in the order of rank. */
export interface RankingEntry {
  readonly nickname: string
  readonly avatar?: string
  readonly profitLoss: number
  readonly profitLossCurrency: string
  readonly winRate: number
}

/** An event that moved the markets, to train on. Users mark their favourites. */
export interface BigEvent {
  readonly id: number | string
  readonly title: string
  readonly flagUrl: string
  readonly startTime: number
  /** The unit's code. */
  readonly period: number
  readonly periodNum: number
  favour: boolean
}

export interface EventCategory {
  readonly catId: number
  readonly catName: string
}

interface ClassicForm {
  readonly formId: number
  readonly formDescription: string
  /** Pictures for the light and the dark theme. */
  readonly whiteImage: string
  readonly blackImage: string
}

/** The chart patterns of one class, to train on. */
export interface FormGroup {
  readonly catId: number
  readonly formList: readonly ClassicForm[]
}
