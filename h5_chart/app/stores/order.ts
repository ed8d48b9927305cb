/**
 * The orders of a replay's simulated account, and the actions of all order screens. In a replay, the simulated account
 * carries out these actions. Otherwise, new orders are sent to the trading service.
 */
import { defineStore } from 'pinia'
import { toRaw } from 'vue'
import { update_chart_review_order_list } from '../../webchart/engine'
import { priceTimeToMs } from '../format/dates'
import type { OrderRecord } from '../records'
import { type CloseRequest, replayCloseAll, replayCloseOrder } from '../trading/closing'
import { type EstimateRequest, type MarginEstimate, replayMarginEstimate } from '../trading/estimate'
import type { Journal } from '../trading/journal'
import {
  type EditRequest,
  type OrderRequest,
  replayEditOrder,
  replayGetOrderDetail,
  replayOpenOrder,
} from '../trading/opening'
import type { HistoryEntry, ReplayOrder } from '../trading/records'
import type { Closing, TradingContext } from '../trading/tradingContext'
import { replayCheckTakeProfitStopLoss } from '../trading/updateOrders'
import { lotsOf } from '../trading/valuation'
import { useChartStore } from './chart'
import { useMainStore } from './main'
import { createOrder } from './newOrder'
import { provideReplayDependencies, useReplayStore } from './replay'
import { useVarietyStore } from './variety'

type ListItem = { type: 'hold'; data: ReplayOrder } | { type: 'history'; data: HistoryEntry }

/**
 * Returns the records that the simulated account works with. These are plain records, because they are read
 * hundreds of times for each bar.
 */
function createTradingContext(): TradingContext {
  const replay = useReplayStore()
  return {
    replay,
    orders: useOrderStore(),
    account: toRaw(replay.replayUserSetting),
    bar: toRaw(replay.currentPrice),
    symbol: toRaw(useVarietyStore().replayStock),
    period: useChartStore().currentPeriod,
  }
}

/** Shows orders on the chart. The chart keeps the plain records themselves, and reads them in every frame. */
const showOrdersOnChart = (orders: readonly HistoryEntry[]) =>
  update_chart_review_order_list(orders.map((order) => toRaw(order)))

export const useOrderStore = defineStore('order', {
  state: () => ({
    /** Open orders, in the sequence in which they were created. */
    userHoldOrderList: [] as ReplayOrder[],
    /** Closed orders, and the deposit of the account. */
    userHistoryOrderList: [] as HistoryEntry[],
  }),

  getters: {
    holdList: (state): readonly ReplayOrder[] => state.userHoldOrderList,
    historyList: (state): readonly HistoryEntry[] => state.userHistoryOrderList,
  },

  actions: {
    /**
     * Updates the order with the same number, or adds a new one, and shows it on the chart. An existing record is
     * changed instead of replaced, because the chart and open screens use it.
     */
    updateOrderItem({ type, data }: ListItem): void {
      const list: HistoryEntry[] = type === 'hold' ? this.userHoldOrderList : this.userHistoryOrderList
      const order = list.find(({ orderId }) => String(orderId) === String(data.orderId))
      if (order) Object.assign(order, data)
      else list.push(data)
      showOrdersOnChart(list)
    },

    /**
     * Moves closed orders to the history, and adds the values of `closings` to them, for example the profit. Updates
     * the chart, and returns the closed orders.
     */
    moveToHistory(closings: readonly Closing[]): readonly ReplayOrder[] {
      const openOrders = new Map(this.userHoldOrderList.map((order) => [order.orderId, order]))
      const closedOrders: ReplayOrder[] = []
      for (const closing of closings) {
        const order = openOrders.get(closing.orderId)
        if (order) closedOrders.push(toRaw(Object.assign(order, closing)))
        openOrders.delete(closing.orderId)
      }
      if (closedOrders.length > 0) {
        this.userHoldOrderList = [...openOrders.values()]
        this.userHistoryOrderList.push(...closedOrders)
      }
      showOrdersOnChart([...closedOrders, ...this.userHoldOrderList])
      return closedOrders
    },

    createdOrder(order: OrderRequest): Promise<OrderRecord> {
      if (useReplayStore().isReplay) return replayOpenOrder(order, createTradingContext())
      const symbol = useVarietyStore().currentStock
      const { symbolId, isStock, time, createTime } = symbol
      const accountId = useMainStore().acctId || 0
      const lots = isStock ? order.ticketAmount : lotsOf(symbol, order.ticketAmount).toNumber()
      // Before the first tick, the host may have passed either field.
      const priceTime = priceTimeToMs(Number(time || createTime))
      return createOrder({ ...order, symbolId, accountId, ts: Date.now() }, { lots, priceTime })
    },

    closeOrder: (request: CloseRequest): Promise<ReplayOrder & Journal> =>
      replayCloseOrder(request, createTradingContext()),

    editOrder: (request: EditRequest): Promise<Journal> => replayEditOrder(request, createTradingContext()),

    getOrderDetailById: (request: Pick<ReplayOrder, 'orderId'>): Promise<ReplayOrder> =>
      replayGetOrderDetail(request, createTradingContext()),

    calcMarginByStock: async (request: EstimateRequest): Promise<MarginEstimate> =>
      replayMarginEstimate(request, createTradingContext()),

    /**
     * Closes the orders that `closeType` selects, or all orders with "closeAndDelete". Deletes nothing, because a
     * simulated account has no pending orders.
     */
    async closeOrDelectAll({
      type,
      closeType = 3,
    }: {
      type: 'closeAll' | 'deleteAll' | 'closeAndDelete'
      closeType?: number
    }): Promise<{ succCount: number }> {
      if (type === 'deleteAll') return { succCount: 0 }
      return replayCloseAll(type === 'closeAll' ? closeType : 3, createTradingContext())
    },
  },
})

provideReplayDependencies(() => ({
  orders: useOrderStore(),
  symbolStore: useVarietyStore(),
  updateOrders: () => replayCheckTakeProfitStopLoss(createTradingContext()),
}))
