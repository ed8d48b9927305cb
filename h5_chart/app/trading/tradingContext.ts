/** All that the operations of the simulated account work on. The order store lays it out anew for each of them. */
import type { Period } from '../records'
import type { useReplayStore } from '../stores/replay'
import type { HistoryEntry, ReplayOrder } from './records'
import type { Market } from './valuation'

/** What the close of an order changes on its record. */
export type Closing = Pick<ReplayOrder, 'orderId' | 'totalProfit'> & Partial<ReplayOrder>

export interface OrderBook {
  readonly userHoldOrderList: readonly ReplayOrder[]
  readonly userHistoryOrderList: readonly HistoryEntry[]
  updateOrderItem(item: { type: 'hold'; data: ReplayOrder }): void
  /** Takes closed orders from the held ones, and gives their records as they are now. */
  moveToHistory(closings: readonly Closing[]): readonly ReplayOrder[]
}

export interface ReplayDesk extends Market {
  readonly orders: OrderBook
  readonly replay: ReturnType<typeof useReplayStore>
  readonly period: Pick<Period, 'peiod' | 'periodNum'>
}
