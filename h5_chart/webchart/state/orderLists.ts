/**
 * The orders that the chart shows: live ones, and those of the current replay. The page reports every change of an
 * order to this module. An order keeps its position in the list when it changes, even when it is closed.
 */
import { engine } from './engine'
import type { OrderRecord } from './records'

class OrderList {
  readonly records: OrderRecord[] = []
  private readonly indexes = new Map<string, number>()
  /** Orders by symbol and status. Cached until the list changes, because every frame needs them. */
  private readonly filteredOrders = new Map<string, readonly OrderRecord[]>()

  store(order: OrderRecord): void {
    const id = String(order.orderId)
    const index = this.indexes.get(id) ?? this.records.length
    this.indexes.set(id, index)
    this.records[index] = order
    this.filteredOrders.clear()
  }

  clear(): void {
    this.records.length = 0
    this.indexes.clear()
    this.filteredOrders.clear()
  }

  find(orderId: OrderRecord['orderId']): OrderRecord | undefined {
    // An unknown order gets the index -1, at which there is no record.
    return this.records[this.indexes.get(String(orderId)) ?? -1]
  }

  select(symbolId: OrderRecord['symbolId'] | undefined, statuses: readonly number[]): readonly OrderRecord[] {
    if (symbolId === undefined || symbolId === '') return []
    const key = `${symbolId} ${statuses}`
    const cached = this.filteredOrders.get(key)
    if (cached) return cached
    const orders = this.records.filter((order) => {
      const isOfSymbol = String(order.symbolId) === String(symbolId)
      return isOfSymbol && statuses.includes(Number(order.orderStatus))
    })
    this.filteredOrders.set(key, orders)
    return orders
  }
}

const liveOrders = new OrderList()
const replayOrders = new OrderList()

export const chart_order_list: readonly OrderRecord[] = liveOrders.records
export const chart_order_review_list: readonly OrderRecord[] = replayOrders.records

export const currentOrders = (): OrderList => (engine.webChart_ReplayMode === 0 ? liveOrders : replayOrders)
export const getWebchartOrderList = (): readonly OrderRecord[] => currentOrders().records

/** Adds or updates a live order. Ignored during a replay. */
export function upload_order_item(order: OrderRecord): void {
  if (engine.webChart_ReplayMode === 0) liveOrders.store(order)
}

export const upload_review_order_item = (order: OrderRecord): void => replayOrders.store(order)

export const clearOrders = (isReplay: boolean): void => (isReplay ? replayOrders : liveOrders).clear()

export const get_orderlist_by_symbol = (symbolId: OrderRecord['symbolId']): OrderRecord[] =>
  getWebchartOrderList().filter((order) => order.symbolId === symbolId)
