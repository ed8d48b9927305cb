/**
 * The user's orders, live and of a running replay. The app hands over every change; an order keeps its place in its list,
 * and what is over stays with its new status.
 */
import { engine } from './engine'
import type { OrderRecord } from './records'

class OrderList {
  readonly records: OrderRecord[] = []
  private readonly places = new Map<string, number>()
  /** Choices of records by symbol and status, until the list changes: every frame asks for them. */
  private readonly chosen = new Map<string, readonly OrderRecord[]>()

  store(order: OrderRecord): void {
    const id = String(order.orderId)
    const place = this.places.get(id) ?? this.records.length
    this.places.set(id, place)
    this.records[place] = order
    this.chosen.clear()
  }

  clear(): void {
    this.records.length = 0
    this.places.clear()
    this.chosen.clear()
  }

  find(orderId: OrderRecord['orderId']): OrderRecord | undefined {
    return this.records[this.places.get(String(orderId)) ?? -1]
  }

  choose(symbolId: OrderRecord['symbolId'] | undefined, statuses: readonly number[]): readonly OrderRecord[] {
    if (symbolId === undefined || symbolId === '') return []
    const key = `${symbolId} ${statuses}`
    const known = this.chosen.get(key)
    if (known) return known
    const orders = this.records.filter(
      (order) => String(order.symbolId) === String(symbolId) && statuses.includes(Number(order.orderStatus)),
    )
    this.chosen.set(key, orders)
    return orders
  }
}

const liveOrders = new OrderList()
const reviewOrders = new OrderList()

export const chart_order_list: readonly OrderRecord[] = liveOrders.records
export const chart_order_review_list: readonly OrderRecord[] = reviewOrders.records

/** The orders that belong to what the chart shows: those of the replay while one runs. */
export const currentOrders = (): OrderList => (engine.webChart_ReplayMode === 0 ? liveOrders : reviewOrders)
export const getWebchartOrderList = (): readonly OrderRecord[] => currentOrders().records

/** A live order; while a replay runs they are dropped. */
export function upload_order_item(order: OrderRecord): void {
  if (engine.webChart_ReplayMode === 0) liveOrders.store(order)
}

export const upload_review_order_item = (order: OrderRecord): void => reviewOrders.store(order)

export const clearOrders = (ofReplay: boolean): void => (ofReplay ? reviewOrders : liveOrders).clear()

export const get_orderlist_by_symbol = (symbolId: OrderRecord['symbolId']): OrderRecord[] =>
  getWebchartOrderList().filter((order) => order.symbolId === symbolId)
