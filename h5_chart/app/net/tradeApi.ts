/** The calls of the trading and replay-review service, but for new orders: see `newOrder.ts`. */
import { env } from '../../env'
import type { AccountInfo, OrderRecord, Stock } from '../records'
import type { RankingEntry, ReviewEntry, ReviewOrders, ReviewResult } from '../replayRecords'
import { ClientKind, createClient } from './client'
import { anythingIn, listOrNull, needed, pageIn, rowsOrNull } from './responses'

export const client = createClient(ClientKind.TRADE, () => env.proxyApi)

type Params = Readonly<Record<string, unknown>>
type Id = string | number

export const tradeApi = {
  getTradeSymbol: (params: Params, signal?: AbortSignal) =>
    client.get<Stock>('/trade/symbol', params, signal).then(anythingIn),
  getOrderList: (params: { accountId: Id; orderStatus: 2 }) =>
    client.get<OrderRecord[]>('/trade/order/list', params).then(listOrNull),
  getHistoryOrderList: (params: Params) =>
    client.get<{ pageDatas: OrderRecord[] }>('/trade/order/page', params).then(rowsOrNull),
  getTradeSymbolInReplay: (params: Params, signal?: AbortSignal) =>
    client.get<Stock>('/symbol/rate', params, signal).then(needed),
  reviewAddorder: (order: Params) => client.ask<void>('/review/addOrder', order),
  getReplayId: (settings: Params, signal?: AbortSignal) =>
    client.ask<Id>('/review/addViewInfo', settings, signal).then(needed),
  getReplayIdFromLoadSave: (archive: Params) => client.ask<Id>('/review/addReviewArchive', archive).then(needed),
  getOrderListByReviewId: (params: { isPage: 0; reviewId: Id }) =>
    client.get<ReviewOrders>('/review/getOrderListByReviewId', params).then(needed).then(pageIn),
  reviewCloseOrder: (request: Params) => client.ask<void>('/review/closeOrderBatch', request),
  reviewUpdateOrder: (order: Params) => client.ask<void>('/review/updateOrder', order),
  getReviewResult: (request: Params) => client.ask<ReviewResult>('/review/finish', request).then(needed),
  addReviewShareLinks: (request: Params) => client.post<void>('/review/addShareLinks', request),
  getInfoList: (params: Params) =>
    client.get<{ pageDatas: ReviewEntry[]; totalCount: number }>('/review/getInfoList', params).then(pageIn),
  getRanking: (params: Params, signal?: AbortSignal) =>
    client.get<{ pageDatas: RankingEntry[]; totalCount: number }>('/review/getRanking', params, signal).then(pageIn),
  delReplayHistory: ({ reviewId }: { reviewId: Id }) =>
    client.delete<void>(`/review/delInfoByViewId/${encodeURIComponent(reviewId)}`),
  getAccountInfo: (params: { accountId: Id }) => client.get<AccountInfo>('/account/account', params),
}
