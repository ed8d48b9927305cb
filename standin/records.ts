/** What the services keep for each user. */
import type { Unit } from './market/slots'

export interface OrderRecord {
  readonly orderId: number
  readonly accountId: number
  readonly symbolId: string
  /** 0 buy, 1 sell, 2 and 3 with a limit, 4 and 5 with a stop. */
  orderType: number
  orderStatus: number
  /** Lots. */
  readonly ticket: number
  readonly pendingPrice: number
  realOpenPrice: number
  readonly takeProfit: number
  readonly stopLoss: number
  realClosePrice: number
  openTime: number
  closeTime: number
  readonly profitDigits: number
  totalProfit: number
  readonly comment: string
}

export interface StoredPeriod {
  readonly id: number
  readonly name: string
  readonly peiod: Unit
  readonly periodNum: number
  /** May be deleted. */
  readonly delete: boolean
  selected: boolean
}

export interface Replay {
  readonly id: number
  readonly stock: Readonly<Record<string, unknown>>
  readonly [field: string]: unknown
}

/** A training in the past. */
export interface Review {
  readonly id: number
  setting: Readonly<{
    symbolId: string
    reviewMode: number
    startTime: number
    endTime: number
    initFund: number
    profitLossCurrency: string
    [field: string]: unknown
  }>
  readonly orders: Fields[]
  readonly createdTime: number
  finishTime?: number
}

type Fields = Record<string, unknown>

export interface UserData {
  nextId: number
  periods: StoredPeriod[]
  settings: Fields
  chartTemplates: (Fields & { id: number; name: string })[]
  drawTemplates: { id: number; name: string; type: number; content: string }[]
  chartSync: boolean
  charts: (Fields & { name: string })[]
  favourites: string[]
  orders: OrderRecord[]
  replays: Replay[]
  reviews: Review[]
  /** Ids of the events marked for training. */
  events: number[]
}
