/**
 * Orders of the simulated account of a replay, and the one door through which every order screen acts. In a replay the
 * simulated account carries out what is asked; outside it a new order goes to the trading service.
 */
import { defineStore } from 'pinia'
import { toRaw } from 'vue'
import { update_chart_review_order_list } from '../../webchart/engine'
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
import type { Closing, ReplayDesk } from '../trading/tradingContext'
import { replayCheckTakeProfitStopLoss } from '../trading/updateOrders'
import { lotsOf } from '../trading/valuation'
import { useChartStore } from './chart'
import { useMainStore } from './main'
import { createOrder } from './newOrder'
import { provideReplayParts, useReplayStore } from './replay'
import { useVarietyStore } from './variety'

type ListItem = { type: 'hold'; data: ReplayOrder } | { type: 'history'; data: HistoryEntry }

/** The calculations read plain records: a bar asks for them hundreds of times. */
function replayDesk(): ReplayDesk {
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

/** The chart keeps the very records, and reads them in every frame. */
const showOnChart = (orders: readonly HistoryEntry[]) =>
  update_chart_review_order_list(orders.map((order) => toRaw(order)))

export const useOrderStore = defineStore('order', {
  state: () => ({
    /** In the order of their opening. */
    userHoldOrderList: [] as ReplayOrder[],
    /** Closed orders and the account's deposit. */
    userHistoryOrderList: [] as HistoryEntry[],
  }),

  getters: {
    holdList: (state): readonly ReplayOrder[] => state.userHoldOrderList,
    historyList: (state): readonly HistoryEntry[] => state.userHistoryOrderList,
  },

  actions: {
    /** Merges into the order of that number, which the chart and open screens hold, or adds it. The chart learns of it. */
    updateOrderItem({ type, data }: ListItem): void {
      const list: HistoryEntry[] = type === 'hold' ? this.userHoldOrderList : this.userHistoryOrderList
      const known = list.find(({ orderId }) => String(orderId) === String(data.orderId))
      if (known) Object.assign(known, data)
      else list.push(data)
      showOnChart(list)
    },

    /** Orders that are over leave the held ones, with what their close changed. The chart learns of both lists at once. */
    moveToHistory(closings: readonly Closing[]): readonly ReplayOrder[] {
      const held = new Map(this.userHoldOrderList.map((order) => [order.orderId, order]))
      const over: ReplayOrder[] = []
      for (const closing of closings) {
        const order = held.get(closing.orderId)
        if (order) over.push(toRaw(Object.assign(order, closing)))
        held.delete(closing.orderId)
      }
      if (over.length > 0) {
        this.userHoldOrderList = [...held.values()]
        this.userHistoryOrderList.push(...over)
      }
      showOnChart([...over, ...this.userHoldOrderList])
      return over
    },

    createdOrder(order: OrderRequest): Promise<OrderRecord> {
      if (useReplayStore().isReplay) return replayOpenOrder(order, replayDesk())
      const symbol = useVarietyStore().currentStock
      const { symbolId, isStock, time } = symbol
      const accountId = useMainStore().acctId || 0
      const lots = isStock ? order.ticketAmount : lotsOf(symbol, order.ticketAmount).toNumber()
      return createOrder({ ...order, symbolId, accountId, ts: Date.now() }, { lots, priceTime: Number(time) })
    },

    closeOrder: (request: CloseRequest): Promise<ReplayOrder & Journal> => replayCloseOrder(request, replayDesk()),

    editOrder: (request: EditRequest): Promise<Journal> => replayEditOrder(request, replayDesk()),

    getOrderDetailById: (request: Pick<ReplayOrder, 'orderId'>): Promise<ReplayOrder> =>
      replayGetOrderDetail(request, replayDesk()),

    calcMarginByStock: async (request: EstimateRequest): Promise<MarginEstimate> =>
      replayMarginEstimate(request, replayDesk()),

    /** A simulated account has no pending orders to delete. */
    async closeOrDelectAll({
      type,
      closeType = 3,
    }: {
      type: 'closeAll' | 'deleteAll' | 'closeAndDelete'
      closeType?: number
    }): Promise<{ succCount: number }> {
      if (type === 'deleteAll') return { succCount: 0 }
      return replayCloseAll(type === 'closeAll' ? closeType : 3, replayDesk())
    },
  },
})

provideReplayParts(() => ({
  orders: useOrderStore(),
  variety: useVarietyStore(),
  sweep: () => replayCheckTakeProfitStopLoss(replayDesk()),
}))
