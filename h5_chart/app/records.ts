/** Types of records that services, stores and screens share. The names of their fields come from the services. */
import type { _PanelParam, DrawObj, OrderRecord, PanelStyle } from '../webchart/engine'
import type { Period } from './tables/periods'

/**
 * A tick. The price service sends it as a text of 21 values in exactly this order, separated by commas. The engine
 * takes a list of the same values. An empty value keeps the previous one, except for the ask and the bid price.
 */
export interface TickRecord {
  symbolId: string
  /** The last price of the previous trading day. */
  prePrice: string | number
  /** The price at which users sell. Usually, this is called the bid price. If it is empty or 0, users can't sell. */
  askPrice: string | number
  /** The price at which users buy. Usually, this is called the ask price. If it is empty or 0, users can't buy. */
  bidPrice: string | number
  /** The first price of the trading day. `high` and `low` are also those of the day. */
  openPrice: string | number
  /** The last price. */
  close: string | number
  high: string | number
  low: string | number
  /** The difference between the ask and the bid price in points, the units of the price's last decimal. */
  spreads: string | number
  /** Not used. */
  _time: string | number
  /** The change since `prePrice`. */
  change: string | number
  /** The change as a fraction: 0.01 for 1 %. */
  changeRate: string | number
  /** The offset of the exchange from UTC in hours at the time of the tick. The header shows that time with it. */
  utc: string | number
  /** The number of decimals of the prices, for symbols without `digits`. */
  precision: string | number
  /** Volume and turnover of the trading day so far. Bars must count the same volume. */
  vol: string | number
  turnOver: string | number
  /** A value of `TickType`. */
  tickType: string | number
  /** Not used. */
  appVersion: string
  /** Volume and turnover of this tick alone. */
  tickVol: string | number
  tickTurnOver: string | number
  /** Time of the tick, ms. */
  time: number
}

/**
 * The current quote of a symbol, from a request. It has the fields of a tick, but its `time` is in seconds, and
 * `spread` replaces `spreads`. The page ignores `marketDispStatus`.
 */
export type SnapshotRecord = Omit<TickRecord, 'spreads'> & { spread?: number | string; marketDispStatus?: unknown }

/**
 * Bars from the service: each list has one value per bar, newest first. The page removes bars whose `o` is 0 or null.
 */
export interface BarColumns {
  o: (number | null)[]
  h: number[]
  l: number[]
  c: number[]
  /** Volume of each bar. */
  vt?: number[]
  /** Replaces `vt` in bars for which that is 0 or missing. */
  v?: number[]
  /** Turnover of each bar. */
  to?: number[]
  /** Change since the last price of the previous bar, absolute and as a fraction. Without them, the page shows 0. */
  chg?: number[]
  chgRate?: number[]
  /** The last ask and bid price of each bar, with the same meaning as in `TickRecord`. */
  ask?: number[]
  bid?: number[]
  /** The number of decimals of the prices. Without it, the page keeps the previous one. */
  precision?: number
  /**
   * Time at which the newest trading day has opened, even if all bars are older. Until the market opens, this is the
   * previous trading day. In the same unit as `t`.
   */
  beginTime?: number
  /**
   * Volume of the current trading day so far, like `vol` in ticks. From the two values, the page computes the volume of
   * the newest bar.
   */
  vol?: number
  /** Replaces `vol` if that is 0 or missing. */
  volTick?: number
  /** Turnover of the current trading day so far. */
  turnOver?: number
}

/** Bars of a standard period. Times are in seconds, or in ms for the period "Tick". */
export interface KLineColumns extends BarColumns {
  /** Start of each bar. "Trading hours" in `SERVICES.md` describes when bars begin. */
  t: number[]
  /**
   * End of each bar, which is the start of the next one if there is no break. An unfinished bar has its future end. A
   * bar of a day or longer ends when its last trading day closes. If that is at midnight, it ends at 23:59:59: with an
   * end at 24:00, it has the date of the next day if the user has chosen "End Time" for "Candle Time". If the end is
   * equal to `t`, the page computes it from the trading hours, except for ticks.
   */
  te: number[]
}

/** Bars of a period that users can delete, such as D5. Times are in seconds. */
export interface CustomKLineColumns extends BarColumns {
  /** Start of each bar. */
  st: number[]
  /**
   * Time of the last day, minute or other unit in each bar. In an unfinished bar, this is the current one. The page
   * computes the end of the bar from this time and `aggregatedCount`.
   * - Days, weeks and months: the start of the unit. The current one must not start after `beginTime`. With the end
   *   instead of the start, the next bar would open too late. A new year always begins a new bar.
   * - Minutes and hours: the end of the unit. A bar continues after a lunch break and after midnight, but not on the
   *   next trading day. For example, an M7 bar begins at 11:29, a minute before the break, and the market reopens at
   *   13:00. At 13:02:30, the bar has four minutes, and `t` is 13:03.
   * - Seconds: the end of the whole bar, even if the bar isn't finished.
   */
  t: number[]
  /**
   * The number of days, minutes or other units in each bar so far, including the current one. From this number, the
   * page computes when an unfinished bar ends. Without it, the number is 1.
   */
  aggregatedCount?: number[]
  /** Whether there are more bars in the requested direction. Without it, the page requests no more. */
  nextStatus?: boolean | number
  /** The `beginTime` of the next request: the start of the oldest bar, or the end of the newest one for type 1. */
  nextTime?: number
}

/**
 * A symbol with its prices and contract terms, merged from the host, the trading service, snapshots and ticks. In lists
 * of symbols, `time` may be in seconds.
 */
export type Stock = Partial<TickRecord> & {
  symbolCode?: string
  /** The code that users see. Without it, they see `symbolCode`, but no code in the search. */
  uniqueCode?: string
  name?: string
  /** Replaces `name` in lists of symbols. */
  stockName?: string
  symbol?: string
  stockId?: string
  /** Not used, but stored with replays. */
  marketType?: number
  /** URL of the logo. A currency pair has two. Some may be empty texts. */
  logoUrl?: string[]
  /** A value of `SymbolType`. */
  symbolType?: number
  /** The number of decimals of the prices. */
  digits?: number
  /** Number of decimals of a volume. */
  volDigits?: number
  /** Whether the symbol is in the user's watchlist. */
  selected?: boolean | number
  /** A value of `SymbolActive`. */
  active?: number
  /** A value of `StockStatus`. */
  stockStatus?: number
  /** Whether the market is open, a code of `marketStatusTable`. */
  tradeStatus?: number
  /**
   * Where the prices come from. The page returns this value in the header `dataPlatform` of requests to
   * `/quotes/volKLine/`.
   */
  dataPlatform?: string | number
  /** Replaces `time` if that is missing. */
  createTime?: number
  kline?: KLineColumns
  /**
   * The trading hours of a week as JSON text, for example `{"monday":{"trade":[{"open":930,"close":1600}]}}`. The days
   * are "sunday" to "saturday". `sessionsByKind` in `tables/tradeSessions.ts` lists the kinds of sessions.
   *
   * Times are HHMM numbers in the time zone of the exchange. 2400 is midnight at the end of a day. If a trading day
   * crosses midnight, it has a session before and another one after midnight, both under its own weekday. The one that
   * begins first comes first: `[{"open":1800,"close":2400},{"open":0,"close":1700}]`.
   */
  tradeSessions?: string
  /** Only for trading days that cross midnight: 2 if they begin on the evening before their date, otherwise 1. */
  quotesCrossDay?: number
  /** The exchange's offset from UTC in winter, as an HHMM number: 800, -500 or -930. */
  zoneId?: number | string
  /**
   * The time zone of the exchange, such as "America/New_York", or "velmarsh" for the server's own one (see
   * `serverClock.ts`). Without it, days begin at midnight in another time zone.
   */
  timezone?: string
  /** Whether this time zone has summer time. */
  dst?: boolean
  /** The spread in points, the units of the price's last decimal. A replay adds it to the price at which users buy. */
  spreadVal?: number
  /** 1 or 3 if the symbol's prices can be adjusted for dividends and splits. */
  exType?: number
  /** The highest and the lowest price of the last 52 weeks. */
  price52WeekHigh?: number | string
  price52WeekLow?: number | string
} & ContractTerms

/**
 * The contract terms of a symbol, from the trading service. `tables/symbols.ts` explains the codes. The page only shows
 * most of them. For orders, it needs `tradeRight`, `contractSize` and the volumes, and in a replay also `orderRight` and
 * `calculation`.
 */
interface ContractTerms {
  /** The number of units in a lot, such as 100 ounces of gold. */
  contractSize?: number
  /** The minimum distance of take profit and stop loss from the price, in points. */
  stopsLevel?: number
  /** 1 if the spread changes, 2 if it is fixed. The spread itself is `spreadVal`. */
  spread?: number
  chartMode?: number
  marginCurrency?: string
  profitCurrency?: string
  /**
   * How a replay calculates the margin of an order:
   * - 0: price × units. Also used without a code.
   * - 1: price × units, divided by the leverage
   * - 2: price × units × `tickPrice` / `tickSize`
   * - 3: lots × `initialMargin`. The profit is then calculated from `tickPrice` and `tickSize`, too.
   * - 4: units, divided by the leverage, for currency pairs
   * - 5: units
   */
  calculation?: number
  /** The smallest step between two prices, and its value for one lot in `profitCurrency`. */
  tickSize?: number
  tickPrice?: number
  /** Margin for one lot. */
  initialMargin?: number
  maintenanceMargin?: number
  matchMode?: number
  /**
   * The sum of 1 if users may buy, 2 if they may sell, and 4 if they may close orders. If it is 0 or missing, BUY and
   * SELL are disabled.
   */
  tradeRight?: number
  /** The sum of codes in `orderRightLabels`. Without it, orders are refused in a replay. */
  orderRight?: number
  fillingType?: number
  /** The sum of codes in `expirationTypeLabels`. */
  expirationType?: number
  /** Minimum and maximum volume of an order in lots, and the step between two volumes. */
  minVolume?: number
  maxVolume?: number
  volumeStep?: number
  /** The same limits, as the contract terms show them. Without them, the terms show 0. */
  dispMinVolume?: number
  dispMaxVolume?: number
  commissionsConf?: readonly CommissionRule[]
  /** Commission per lot, which the user has chosen. Replaces `commissionsConf` in a replay. */
  commissions?: number
  /**
   * Exchange rates for profits, margins and commissions: the value of one unit of their currency in the currency of the
   * account. Only requested in a replay.
   */
  profit2DepositRate?: number
  margin2DepositRate?: number
  commissions2DepositRate?: number
  /** Whether the volume of an order is in shares instead of lots. */
  isStock?: boolean
  /** 1 if orders that stay open overnight cost or earn a fee. */
  swapStatus?: number
  swapType?: number
  swapLong?: number
  swapShort?: number
  /** The factors of the fee for the days from Sunday to Saturday, as a text that the page shows. */
  swapCoefficient?: string
  /** The factors by which the margin of market orders, limit orders and stop orders is multiplied. Usually 1. */
  market?: MarginRates
  limit?: MarginRates
  stop?: MarginRates
}

export interface CommissionRule {
  /** A value of `CommissionMode`. */
  readonly commissionsMode?: number
  /** A value of `CommissionTiming`. */
  readonly commissionsTiming?: number
  /** An amount or points per lot, or a fraction of the price: 0.01 for 1 %. */
  readonly commissions?: number
  readonly commissionsCurrency?: string
  readonly minCommissions?: number | string
  readonly minCommissionsCurrency?: string
}

export type MarginRates = Partial<
  Readonly<Record<'initBuy' | 'initSell' | 'maintenanceBuy' | 'maintenanceSell', number | string>>
>

/** How the price of a symbol has changed until now. All values are fractions: 0.05 means 5 %. Any may be missing. */
export interface ChangeStats {
  /** The changes in the last 5 days, 1 and 6 months, and 1 and 5 years. */
  readonly day5?: number
  readonly mon1?: number
  readonly mon6?: number
  readonly year1?: number
  readonly year5?: number
  /** The change since the first bar. */
  readonly all?: number
  /** The largest decline after a peak, as a positive number. */
  readonly maxDrawDown?: number
}

/**
 * Times of a symbol in ms, 0 or missing if there is none. A volume profile can begin at the latest event of each kind.
 */
export interface EventTimes {
  /** Time of the latest price. */
  readonly snapshotTime?: number
  /** The latest financial report, dividend and split. */
  readonly statementIncomeTime?: number
  readonly dividendsTime?: number
  readonly distShareholdersTime?: number
}

/**
 * When an item of a saved chart was last changed: `at`, in ms. An older release of the app doesn't update these times
 * when it saves a chart, so the item may have changed later than `at`. `copiedAt` is then the time of that save (its
 * `updateTime`), otherwise 0. If two times have the same `at`, the one with the larger `copiedAt` is later.
 */
export type ChangeTime = readonly [at: number, copiedAt: number]

type StoredTimes = Readonly<Record<string, number | ChangeTime>>

/**
 * The change times of a saved chart. They are stored in `panelInfo`, because services and older releases
 * keep unknown fields there.
 */
export interface StoredChangeTimes {
  /**
   * The id of the chart version for which the times were recorded: its `updateTime`, with a fraction that distinguishes
   * versions saved in the same ms.
   */
  readonly version: number
  /**
   * The change time of all items that `changed` and `deleted` don't list. Older releases don't record change times, so
   * this is the `updateTime` of the last version that such a release saved, or 0.
   */
  readonly since: number
  /** Maps the keys of items on the chart to their change times. */
  readonly changed: StoredTimes
  /** Maps the keys of deleted items to the times of their deletion. */
  readonly deleted: StoredTimes
}

/** A saved chart. The service must return it unchanged, except for `shareId`. */
export interface SyncRecord {
  /** Identifies the chart among those of the user. */
  name: string
  /** The settings of the chart, and the change times of its drawings, indicators and settings. */
  panelInfo: Partial<_PanelParam> & {
    changeTimes?: Partial<StoredChangeTimes>
  }
  drawList: DrawObj[]
  /** Whether the user has turned on Sync. Otherwise, the page only uploads charts that are or were shared by a link. */
  sync: boolean
  /** Whether the user shares the chart by a link. */
  share: boolean
  /** The id of the public link, which the service creates. Empty or missing until then. */
  shareId?: string
  /** Time of the last change, ms. */
  updateTime: number
  source: string
  /**
   * Only for provisional charts, which were first saved in full screen: the symbol for which the chart was created. The
   * user may have a saved chart for the symbol that the page doesn't know yet. The provisional chart is then merged into
   * it, unless it is uploaded first. This field is never uploaded.
   */
  begunFor?: string
}

/** A broadcast from another device: a changed chart, or the name of a deleted one (`sync` is false). */
export type PushedChart = Pick<SyncRecord, 'name' | 'sync'> & Partial<SyncRecord>

/** The user's settings for all charts. `tables/chartSettings.ts` explains the values. */
export interface ChartSettings {
  kLineTime: number
  chartHeightLevel: number
  ohlcDisplay: number
  onlyShowCross: boolean
  indDataDisplay: number
  periodChange: number
  fullType: number
  showDrawTool: number | boolean
  showIndicators: boolean
  quickTradePos: number
}

/**
 * An indicator in a template: its settings, and its place on the main panel or on a sub-panel. In a template for
 * everybody, the record only contains the type and the options that differ from the defaults:
 * `{ type: 203, period: 50 }`.
 */
export interface TemplateIndicator {
  type: number | string
  setting?: DrawObj['strandOption']
  drawInMain?: boolean
  panelName?: string
  yInMain?: boolean
  [option: string]: unknown
}

export interface ChartTemplate {
  id?: string | number
  name: string
  /** The names of the indicators. In templates for everybody, a text that follows the word "Including". */
  desc?: string
  /** Whether the template is for everybody. */
  isDefault?: boolean
  drawList?: DrawObj[]
  indexList?: TemplateIndicator[]
  panelInfo?: Partial<PanelStyle>
}

/** A saved style for a drawing tool. */
export interface DrawTemplate {
  readonly id: string | number
  readonly name: string
  readonly type: number
  /** The style as JSON text. */
  readonly content: string
}

/** A saved replay in the list of replays. */
export interface ReplaySummary {
  id: string | number
  stock: Stock
  period: Period
  /** Time when the replay was saved, ms. */
  saveTime: number
  startTime: number
  endTime: number
  /** Progress in percent. */
  schedule: number
}

export interface AccountInfo {
  /** 1 for a live account. On Android, its orders need a verified user. */
  type?: number
  /** Whether the account can't trade. */
  isInvestor?: boolean
  depositCurrency?: string
}

/** The profile of a user, which pictures of the chart show. */
export interface UserInfo {
  nickname?: string
  /** A URL, or a path at the image host. */
  avatar?: string
  /** Whether the user is verified. The page sets this field after `getUserAuth`, so the profile must not contain it. */
  realNameAuth?: boolean
}

export type { OrderRecord, Period }
