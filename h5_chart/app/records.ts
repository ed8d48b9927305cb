/** Types of records that services, stores and screens share. The names of their fields come from the services. */
import type { _PanelParam, DrawObj, OrderRecord, PanelStyle } from '../webchart/engine'
import type { Period } from './tables/periods'

/**
 * A tick. The service sends it as a text of 21 values in exactly this order, and the engine takes a
 * list of the same values.
 */
export interface TickRecord {
  symbolId: string
  prePrice: string | number
  /** The price at which users sell. Usually, this is called the bid price. */
  askPrice: string | number
  /** The price at which users buy. Usually, this is called the ask price. */
  bidPrice: string | number
  openPrice: string | number
  close: string | number
  high: string | number
  low: string | number
  spreads: string | number
  _time: string | number
  change: string | number
  changeRate: string | number
  utc: string | number
  precision: string | number
  vol: string | number
  turnOver: string | number
  tickType: string | number
  appVersion: string
  tickVol: string | number
  tickTurnOver: string | number
  /** Time of the tick, ms. */
  time: number
}

/** The current quote of a symbol, from a request. Differs from a tick in two fields, and its `time` is in seconds. */
export type SnapshotRecord = Omit<TickRecord, 'spreads'> & { spread?: number | string; marketDispStatus?: unknown }

/**
 * Bars from the service: each list has one value per bar, newest first. Times are in seconds, or in
 * ms for the period "Tick".
 */
export interface KLineColumns {
  t: number[]
  te: number[]
  o: (number | null)[]
  h: number[]
  l: number[]
  c: number[]
  vt?: number[]
  v?: number[]
  to?: number[]
  chg?: number[]
  chgRate?: number[]
  ask?: number[]
  bid?: number[]
  precision?: number
  beginTime?: number
  vol?: number
  volTick?: number
  turnOver?: number
}

/** Bars of a period that the user has created. `t` contains their end times, `st` their start times. */
export interface CustomKLineColumns extends KLineColumns {
  st: number[]
  aggregatedCount?: number[]
  nextStatus?: number
  nextTime?: number
}

/** A symbol with its prices and contract terms, merged from the host, the trading service, snapshots and ticks. */
export type Stock = Partial<TickRecord> & {
  symbolCode?: string
  uniqueCode?: string
  name?: string
  stockName?: string
  symbol?: string
  stockId?: string
  marketType?: number
  /** URL of the logo. A currency pair has two. Some may be empty texts. */
  logoUrl?: string[]
  symbolType?: number
  digits?: number
  /** Number of decimals of a volume. */
  volDigits?: number
  selected?: boolean | number
  active?: number
  stockStatus?: number
  tradeStatus?: number
  dataPlatform?: string | number
  createTime?: number
  kline?: KLineColumns
  tradeSessions?: string
  zoneId?: number | string
  timezone?: string
  dst?: boolean
  quotesCrossDay?: number
  spreadVal?: number
  /** 1 or 3 if the symbol's prices can be adjusted for dividends and splits. */
  exType?: number
  price52WeekHigh?: number | string
  price52WeekLow?: number | string
} & ContractTerms

/** The contract terms of a symbol, from the trading service. `tables/symbols.ts` explains the codes. */
interface ContractTerms {
  contractSize?: number
  stopsLevel?: number
  spread?: number
  chartMode?: number
  marginCurrency?: string
  profitCurrency?: string
  calculation?: number
  tickSize?: number
  tickPrice?: number
  initialMargin?: number
  maintenanceMargin?: number
  matchMode?: number
  tradeRight?: number
  orderRight?: number
  fillingType?: number
  expirationType?: number
  /** Minimum and maximum volume of an order in lots, and the step between two volumes. */
  minVolume?: number
  maxVolume?: number
  dispMinVolume?: number
  dispMaxVolume?: number
  volumeStep?: number
  commissionsConf?: readonly CommissionRule[]
  /** Commission per lot. Only in a replay. */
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
  swapStatus?: number
  swapType?: number
  swapLong?: number
  swapShort?: number
  swapCoefficient?: string
  market?: MarginRates
  limit?: MarginRates
  stop?: MarginRates
}

export interface CommissionRule {
  readonly commissionsMode?: number
  readonly commissionsTiming?: number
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

/** A saved chart. */
export interface SyncRecord {
  name: string
  /** The settings of the chart, and the change times of its drawings, indicators and settings. */
  panelInfo: Partial<_PanelParam> & {
    changeTimes?: Partial<StoredChangeTimes>
  }
  drawList: DrawObj[]
  sync: boolean
  share: boolean
  shareId?: string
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
 * An indicator in a template: its settings, and its place on the main panel or on a sub-panel. The templates of the
 * service only contain the options that differ from the defaults.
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
  /** The names of the indicators. In the templates of the service, a description. */
  desc?: string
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
  /** 1 for a live account. */
  type?: number
  isInvestor?: boolean
  depositCurrency?: string
}

export interface UserInfo {
  nickname?: string
  avatar?: string
  realNameAuth?: boolean
}

export type { OrderRecord, Period }
