/** The data that the services store for each user. */
import type { Unit } from './market/slots'

export interface OrderRecord {
  readonly orderId: number
  readonly accountId: number
  readonly symbolId: string
  /** 0 buy, 1 sell, 2 buy limit, 3 sell limit, 4 buy stop, 5 sell stop. */
  orderType: number
  /** One of the codes of `orderStatus` in `services/orders.ts`. */
  orderStatus: number
  /** Size in lots. */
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
  /** Whether the user can delete the period. */
  readonly delete: boolean
  selected: boolean
}

export interface Replay {
  readonly id: number
  readonly stock: Readonly<Record<string, unknown>>
  readonly [field: string]: unknown
}

/** A training on past bars, with the user's orders. */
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
  /** Ids of the events that the user has marked as favourites. */
  events: number[]
}
