/**
 * The page's one event emitter: stores, sockets, host hooks and screens meet here. Handlers run at once, in their order. The
 * table names each event with what it brings. Hosts may know these names; a new command with one listener is a plain call.
 */
import EventEmitter from 'eventemitter3'
import type { ChartStock } from '../webchart/engine'
import type { OrderRecord, PushedChart, ReplaySummary, Stock, SyncRecord, TickRecord } from './records'
import type {
  Challenge,
  ExamDuration,
  FinishedReview,
  ReplayFinishInfo,
  ReplayStart,
  SpecialTraining,
} from './replayRecords'

/** A tick, or a snapshot in its place, which may lack some of it. */
export type Tick = Pick<TickRecord, 'symbolId'> & Partial<TickRecord>

export interface PageEvents {
  // The session and the host
  login: []
  logout: []
  changeAccount: []
  /** The host goes back: every sheet, menu and picker closes. With `onlyChart`, another chart takes the place of the one on show. */
  closePopup: [onlyChart?: boolean]

  // The chart
  /** In H1, unless the trader goes on in another period. */
  createChart: [period?: string]
  changeStock: [stock: Partial<Stock> | Partial<ChartStock>]
  reloadChart: []
  /** Bars may be missing from the newest one on. */
  barsMissed: []
  /** Scrolls to a time, ms. */
  kLineJump: [time: number]
  changeAdjustment: [adjustment: number]
  clearIndexData: []
  /** Shows the bars in another way; `record` makes it a step for undo. */
  changeKLineStyle: [type: number, record?: boolean]
  /** The symbol in the legend was tapped. */
  showSearchStock: []
  showFullTypeSel: []
  /** A picture of the chart is being taken, or is done. */
  screenShots: [isOn: boolean]
  /** The specification of the symbol on show is wanted. */
  chart_showSpecification: []

  // Orders
  /** An order goes out from the bar. */
  hasCreateOrder: []
  /** A new order is wanted: its form opens. */
  createdOrder: []
  checkOrderList: []
  /** Another kind of order is wanted, and chosen. */
  orderTypeChange: [form: { direction: number; orderType: number }]
  changeTraderType: [orderType: number]
  tradeSuccess: [order: OrderRecord]

  // A replay
  /** Begins anew in this range. */
  chart_replayTimeSelect: [start: ReplayStart]
  replay_specialTraining: [training: SpecialTraining]
  replay_toChallenge: [challenge: Challenge]
  replay_pause: []
  chart_saveReplay: []
  chart_loadReplay: [archive: ReplaySummary]
  chart_replayHistory: [review: FinishedReview]
  replay_finish: [info: ReplayFinishInfo]
  replay_closeResult: []
  /** The ranking of exams of this length is wanted. */
  replay_showRankingList: [examDuration: ExamDuration | null]

  // What the services push
  quote_tick_socket: [tick: Tick]
  quote_status_socket: [status: { symbolId: string; marketStatus: number }]
  trade_initialize_socket: [message: { id: string; data: { stockIds: string[] } }]
  /** Ticks may come again, if only for a moment. */
  tick_socket_connected: []
  /** What a cut has left out is loaded now, as after `quote_socket_opened`. */
  tick_socket_opened: []
  /** Nothing has come for a while, with or without a connection. */
  tick_socket_missed: []
  tick_socket_heard: []
  quote_socket_opened: []
  order_socket: [order: OrderRecord]
  updateChart: [charts: PushedChart | SyncRecord[]]
  setChartSync: [isOn: boolean]
}

export const eventBus = new EventEmitter<PageEvents>()
