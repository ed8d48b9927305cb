/** All that the operations of the simulated account work on. The order store lays it out anew for each of them. */
import type { Period } from '../records'
import type { useReplayStore } from '../stores/replay'
import type { HistoryEntry, ReplayOrder } from './records'
import type { ReviewCalls } from './review'
import type { Market } from './valuation'

export interface OrderBook {
  readonly userHoldOrderList: readonly ReplayOrder[]
  readonly userHistoryOrderList: readonly HistoryEntry[]
  updateOrderItem(item: { type: 'hold'; data: ReplayOrder }): void
  /** The orders, already with what their close changed, leave the held ones. */
  moveToHistory(closed: readonly ReplayOrder[]): void
}

export interface ReplayDesk extends Market {
  readonly api: ReviewCalls
  readonly orders: OrderBook
  readonly replay: ReturnType<typeof useReplayStore>
  readonly period: Pick<Period, 'peiod' | 'periodNum'>
}
