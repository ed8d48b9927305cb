/** Records that the services, the stores and the screens share. Field names are the services' own. */
import type { _PanelParam, DrawObj, OrderRecord, PanelStyle } from '../webchart/engine'
import type { Period } from './tables/periods'

/** One tick. On the wire a text of 21 fields in exactly this order; the engine takes the same list. */
export interface TickRecord {
  symbolId: string
  prePrice: string | number
  /** What a seller gets. */
  askPrice: string | number
  /** What a buyer pays. */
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
  /** ms */
  time: number
}

/** A quote asked for instead of pushed: a tick with two fields of its own. */
export type SnapshotRecord = Omit<TickRecord, 'spreads'> & { spread?: number | string; marketDispStatus?: unknown }

/** Bars in columns, newest first, times in seconds (ms in the Tick period). */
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

/** Pages of user-made periods: `t` holds the ends of the bars, `st` their starts. */
export interface CustomKLineColumns extends KLineColumns {
  st: number[]
  aggregatedCount?: number[]
  nextStatus?: number
  nextTime?: number
}

/** The symbol on the chart: what the host, the trading service, snapshots and ticks say of it, merged. */
export type Stock = Partial<TickRecord> & {
  symbolCode?: string
  uniqueCode?: string
  name?: string
  stockName?: string
  symbol?: string
  stockId?: string
  marketType?: number
  /** One address, two for a pair; some may be empty. */
  logoUrl?: string[]
  symbolType?: number
  digits?: number
  /** Decimals of volumes. */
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
  /** 1 and 3: prices can be adjusted. */
  exType?: number
  price52WeekHigh?: number | string
  price52WeekLow?: number | string
} & ContractTerms

/** What the trading service says of a symbol's contract; `tables/symbols.ts` names the codes. */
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
  /** Lots of one order: the least, the most and the step between. */
  minVolume?: number
  maxVolume?: number
  dispMinVolume?: number
  dispMaxVolume?: number
  volumeStep?: number
  commissionsConf?: readonly CommissionRule[]
  /** Per lot, in a replay. */
  commissions?: number
  /** What one unit of the currency of profits, margins and commissions is worth in the account's; a replay asks for them. */
  profit2DepositRate?: number
  margin2DepositRate?: number
  commissions2DepositRate?: number
  /** Orders count shares, not lots. */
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

/**
 * The time of the change, ms. A page that knows no times passes a thing on, and nobody can tell whether it has changed it: the
 * second number is the version in which it did so last, and decides when the first ones are the same.
 */
export type ChangeTime = readonly [at: number, passedOn: number]

type StoredTimes = Readonly<Record<string, number | ChangeTime>>

/** How a chart brings its times along, beside its settings: services and older pages pass on what they don't know there. */
export interface StoredChangeTimes {
  /** The `updateTime` that they belong to, with a fraction that tells two versions of the same ms apart. */
  readonly version: number
  readonly since: number
  readonly changed: StoredTimes
  readonly deleted: StoredTimes
}

/** One saved chart. */
export interface SyncRecord {
  name: string
  /** Its settings, and beside them the times at which its user has changed things. */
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
   * The symbol for which it was begun before the user's own chart for that was known. It goes along to that one, unless it comes to the
   * server first. Only this device knows it.
   */
  begunFor?: string
}

/** What another device says of a chart: a whole record, or that it is gone. */
export type PushedChart = Pick<SyncRecord, 'name' | 'sync'> & Partial<SyncRecord>

/** The user's chart habits; see `tables/chartSettings.ts` for the values. */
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
 * An indicator in a template, with its settings and whether it was among the bars or which panel it had below them. The
 * service's own templates name the options that differ from the usual ones instead.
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
  /** The names of the indicators; of the service's own templates, a text. */
  desc?: string
  isDefault?: boolean
  drawList?: DrawObj[]
  indexList?: TemplateIndicator[]
  panelInfo?: Partial<PanelStyle>
}

/** A saved style of a drawing tool. */
export interface DrawTemplate {
  readonly id: string | number
  readonly name: string
  readonly type: number
  /** The style as JSON. */
  readonly content: string
}

/** A saved replay as the list shows it. */
export interface ReplaySummary {
  id: string | number
  stock: Stock
  period: Period
  /** ms */
  saveTime: number
  startTime: number
  endTime: number
  /** Percent. */
  schedule: number
}

export interface AccountInfo {
  /** 1 is a live account. */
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
