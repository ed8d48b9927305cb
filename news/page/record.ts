/** What the host passes to a news page: the article, its people and symbols, and the opinion inside it. */

export interface Picture {
  url?: string
}

export interface NewsAuthor {
  id: string | number
  authorType: number
  headImage?: Picture
  authorName: string
}

export interface TopicColumn {
  id: string | number
  headImage?: Picture
  authorName: string
}

export interface StockModel {
  stockId: string | number
  symbol: string
  stockName?: string | null
  mainType: string
  precision?: number
  close?: number | string | null
  change?: number | string | null
  /** A fraction: 0.0123 is 1.23 %. */
  changeRate?: number | string | null
  /** 1 before the market opens, any other value but 0 after it has closed. */
  marketStatusMore?: number | string | null
  preMarketPrice?: number | string | null
  preMarketChangeRate?: number | string | null
  afterMarketPrice?: number | string | null
  afterMarketChangeRate?: number | string | null
}

export interface NewsDetail {
  newsId: string | number
  type?: number | null
  memberStatus?: number
  selectionStatus?: number
  title?: string
  brief?: string
  summary?: string
  content?: string
  pubTime?: number | string
  showNewsType?: number
  source?: string
  authorList?: NewsAuthor[] | null
  topicColumnList?: TopicColumn[] | null
  hasCalendar?: number
  stockModelList?: StockModel[] | null
  imageInfoModel?: Picture | null
  stockInfo?: AnalystOrder | null
  serverTime?: number
}

/** `up` and `down` are the colours of rises and falls; `type` names the page class that holds them. */
export interface NewsColorScheme {
  type: number
  up: string
  down: string
  mainColor: string
}

/** `tradeDirection`: 1 buy, 2 sell. `tradeStatus`: 1 pending, 2 in trade, 3 closed, 4 expired. */
export interface AnalystOrder {
  tradeDirection: number
  entryPrice: number
  stopPrice: number
  profitPrice: number
  precision?: number | null
  tradeStatus: number
  entryTime?: string | number | null
  endTime?: number | string | null
  endPrice?: number | null
  askPrice?: number | string | null
  bidPrice?: number | string | null
  /** The last price; evaluation goes by ask and bid. */
  close?: number | string | null
  change?: number | string | null
  changeRate?: number | string | null
  stockId: string | number
  symbol: string
  stockName: string
  mainType: string
  successStatus?: number
  point?: number | null
}

/** An opinion on the page, as quotes evaluate it. */
export interface AnalystOrderState {
  /** Empty while the order was never entered. */
  entryTime: string
  entryPrice: number
  profitPrice: number
  stopPrice: number
  /** Null while nobody knows the decimals. */
  precision: number | null
  tradeDirection: number
  tradeStatus: number
  /** Where a closed opinion ended, inside the range from stop to target; null while nobody knows. */
  endPrice: number | null
  /** The evaluation price, not the last one: the ask for a buy, the bid for a sell; null while nobody knows. */
  close: number | null
  stockId: string
}

/** The price history for the opinion card's chart. */
export interface MiniKlineData {
  precision?: number | null
  /** Bar times in seconds. */
  t: number[]
  /** The closes. A missing one may be null or empty. */
  c: (number | string | null)[]
  /** The highs say how many points there are. */
  h: (number | string)[]
}
