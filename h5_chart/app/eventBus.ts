/**
 * The page's only event emitter, which connects stores, sockets, host calls and screens. Handlers run synchronously
 * in the order in which they were added. `PageEvents` lists all events with their arguments.
 *
 * The names must stay, because hosts may use them. Don't add an event for a command that only one module handles:
 * call its function instead.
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

/** A tick, or a snapshot that was converted to a tick. A snapshot may lack some fields. */
export type Tick = Pick<TickRecord, 'symbolId'> & Partial<TickRecord>

export interface PageEvents {
  // The session and the host
  login: []
  logout: []
  changeAccount: []
  /**
   * Closes all sheets, menus and pickers, for example when the user goes back. With `isChartChange`, the reason is that
   * another chart replaces the current one, and the symbol search stays open.
   */
  closePopup: [isChartChange?: boolean]

  // The chart
  /** Creates the chart of the current symbol. The default period is H1. */
  createChart: [period?: string]
  changeStock: [stock: Partial<Stock> | Partial<ChartStock>]
  /**
   * Emit when the chart has no bars yet, or when its newest bars must be loaded again. `reloadBars` does this.
   * Ignored during a replay.
   */
  reloadChart: []
  /**
   * Emit when the newest bar may be incomplete or later bars may be missing, for example after lost ticks.
   * `chart/missedTicks.ts` loads only these bars, but reloads the chart if too many are missing or if it has failed to
   * load. Ignored during a replay.
   */
  barsMissed: []
  /** Scrolls to a time in ms. */
  kLineJump: [time: number]
  changeAdjustment: [adjustment: number]
  clearIndexData: []
  /** Changes the bar display. If `record` is false, the user can't undo the change. */
  changeKLineStyle: [type: number, record?: boolean]
  /** The user has tapped the symbol in the legend. */
  showSearchStock: []
  showFullTypeSel: []
  /** True before a picture of the chart is taken, false afterwards. */
  screenShots: [isOn: boolean]
  /** Opens the contract terms of the current symbol. */
  chart_showSpecification: []

  // Orders
  /** The user has sent an order with one tap. */
  hasCreateOrder: []
  /** Opens the form for a new order. */
  createdOrder: []
  checkOrderList: []
  /** Opens the list of order types. `changeTraderType` returns the selected one. */
  orderTypeChange: [form: { direction: number; orderType: number }]
  changeTraderType: [orderType: number]
  tradeSuccess: [order: OrderRecord]

  // A replay
  /** Starts a replay with the time range in `start`. */
  chart_replayTimeSelect: [start: ReplayStart]
  replay_specialTraining: [training: SpecialTraining]
  replay_toChallenge: [challenge: Challenge]
  replay_pause: []
  chart_saveReplay: []
  chart_loadReplay: [archive: ReplaySummary]
  chart_replayHistory: [review: FinishedReview]
  replay_finish: [info: ReplayFinishInfo]
  replay_closeResult: []
  /** Opens the ranking of exams with this duration. */
  replay_showRankingList: [examDuration: ExamDuration | null]

  // What the services push
  quote_tick_socket: [tick: Tick]
  quote_status_socket: [status: { symbolId: string; marketStatus: number }]
  trade_initialize_socket: [message: { id: string; data: { stockIds: string[] } }]
  /** A new connection for ticks has opened. It may be unstable. */
  tick_socket_connected: []
  /** The connection for ticks is stable. Missed data is loaded now, as after `quote_socket_opened`. */
  tick_socket_opened: []
  /** The server has sent nothing for some time, so ticks may be missing. Also emitted while there is no connection. */
  tick_socket_missed: []
  /** The server has sent something on the connection for ticks. */
  tick_socket_heard: []
  quote_socket_opened: []
  order_socket: [order: OrderRecord]
  updateChart: [charts: PushedChart | SyncRecord[]]
  setChartSync: [isOn: boolean]
}

export const eventBus = new EventEmitter<PageEvents>()
