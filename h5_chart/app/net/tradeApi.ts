/** The requests to the services for trading and for the review of replays. `stores/newOrder.ts` sends new orders. */
import { env } from '../../env'
import type { AccountInfo, OrderRecord, Stock } from '../records'
import type { RankingEntry, ReviewEntry, ReviewOrders, ReviewResult } from '../replayRecords'
import { ClientKind, createClient } from './client'
import { itemsOrNull, pageOrEmpty, requireData, requireListOrNull, undefinedIfEmpty } from './responses'

export const client = createClient(ClientKind.TRADE, () => env.proxyApi)

type Params = Readonly<Record<string, unknown>>
type Id = string | number

export const tradeApi = {
  getTradeSymbol: (params: Params, signal?: AbortSignal) =>
    client.get<Stock>('/trade/symbol', params, signal).then(undefinedIfEmpty),
  getOrderList: (params: { accountId: Id; orderStatus: 2 }) =>
    client.get<OrderRecord[]>('/trade/order/list', params).then(requireListOrNull),
  getHistoryOrderList: (params: Params) =>
    client.get<{ pageDatas: OrderRecord[] }>('/trade/order/page', params).then(itemsOrNull),
  getTradeSymbolInReplay: (params: Params, signal?: AbortSignal) =>
    client.get<Stock>('/symbol/rate', params, signal).then(requireData),
  reviewAddorder: (order: Params) => client.postWithTimeout<void>('/review/addOrder', order),
  getReplayId: (settings: Params, signal?: AbortSignal) =>
    client.postWithTimeout<Id>('/review/addViewInfo', settings, signal).then(requireData),
  getReplayIdFromLoadSave: (archive: Params) =>
    client.postWithTimeout<Id>('/review/addReviewArchive', archive).then(requireData),
  getOrderListByReviewId: (params: { isPage: 0; reviewId: Id }) =>
    client.get<ReviewOrders>('/review/getOrderListByReviewId', params).then(requireData).then(pageOrEmpty),
  reviewCloseOrder: (request: Params) => client.postWithTimeout<void>('/review/closeOrderBatch', request),
  reviewUpdateOrder: (order: Params) => client.postWithTimeout<void>('/review/updateOrder', order),
  getReviewResult: (request: Params) =>
    client.postWithTimeout<ReviewResult>('/review/finish', request).then(requireData),
  addReviewShareLinks: (request: Params) => client.post<void>('/review/addShareLinks', request),
  getInfoList: (params: Params) =>
    client.get<{ pageDatas: ReviewEntry[]; totalCount: number }>('/review/getInfoList', params).then(pageOrEmpty),
  getRanking: (params: Params, signal?: AbortSignal) =>
    client
      .get<{ pageDatas: RankingEntry[]; totalCount: number }>('/review/getRanking', params, signal)
      .then(pageOrEmpty),
  delReplayHistory: ({ reviewId }: { reviewId: Id }) =>
    client.delete<void>(`/review/delInfoByViewId/${encodeURIComponent(reviewId)}`),
  getAccountInfo: (params: { accountId: Id }) => client.get<AccountInfo>('/account/account', params),
}
