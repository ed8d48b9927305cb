/**
 * The data that the functions of the simulated account work with. The order store creates a new context for each call.
 */
import type { Period } from '../records'
import type { useReplayStore } from '../stores/replay'
import type { HistoryEntry, ReplayOrder } from './records'
import type { ValuationContext } from './valuation'

/** The number of an order that closes, and the values that the close changes. */
export type Closing = Pick<ReplayOrder, 'orderId' | 'totalProfit'> & Partial<ReplayOrder>

/** The part of the order store that the simulated account uses. */
export interface OrderBook {
  readonly userHoldOrderList: readonly ReplayOrder[]
  readonly userHistoryOrderList: readonly HistoryEntry[]
  updateOrderItem(item: { type: 'hold'; data: ReplayOrder }): void
  /** Moves closed orders to the history. Returns their updated records. */
  moveToHistory(closings: readonly Closing[]): readonly ReplayOrder[]
}

export interface TradingContext extends ValuationContext {
  readonly orders: OrderBook
  readonly replay: ReturnType<typeof useReplayStore>
  /** The current period of the chart. */
  readonly period: Pick<Period, 'peiod' | 'periodNum'>
}
