/** The records that the host passes to a news page: the article, its authors and symbols, and an analyst's opinion. */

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
  /** A fraction: 0.0123 means 1.23 %. */
  changeRate?: number | string | null
  /** 1 before the market opens, 0 or missing while it is open, any other value after it has closed. */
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
  /** In ms since 1970. */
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

/**
 * `up` and `down` are the colours for rising and falling prices. `type` is 2 if `up` is green, otherwise `up` is red.
 */
export interface NewsColorScheme {
  type: number
  up: string
  down: string
  mainColor: string
}

/**
 * An analyst's opinion: to buy or sell a symbol, with an entry price, a stop and a target. `tradeDirection`: 1 buy, 2
 * sell. `tradeStatus`: 1 pending, 2 in trade, 3 closed, 4 expired.
 */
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
  /** The last price. Only for display: the profit or loss of the opinion depends on `askPrice` or `bidPrice`. */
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

/** The state of an analyst's opinion on the page: the values that decide its status and its profit or loss. */
export interface AnalystOrderState {
  /** Empty if the trade was never entered. */
  entryTime: string
  entryPrice: number
  profitPrice: number
  stopPrice: number
  /** The number of decimals of the symbol's prices, or null if unknown. */
  precision: number | null
  tradeDirection: number
  tradeStatus: number
  /** The price at which the trade has closed, limited to the range between stop and target. Null if unknown. */
  endPrice: number | null
  /**
   * The price that decides the profit or loss: `askPrice` for a buy, `bidPrice` for a sell. Not the last price, despite
   * its name. Null if unknown.
   */
  close: number | null
  stockId: string
}

/** The price history for the chart on the opinion card. */
export interface MiniKlineData {
  precision?: number | null
  /** Bar times in seconds. */
  t: number[]
  /** Closing prices. A missing price is null or an empty text. */
  c: (number | string | null)[]
  /** Highest prices. Only the length of this list is used: it is the number of bars. */
  h: (number | string)[]
}
