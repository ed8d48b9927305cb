/** The requests to the services for trading and for the review of replays. `stores/newOrder.ts` sends new orders. */
import { env } from '../../env'
import type { AccountInfo, OrderRecord, Stock } from '../records'
import type { RankingEntry, ReviewEntry, ReviewOrders, ReviewResult } from '../replayRecords'
import { ClientKind, createClient } from './client'
import type {
  ClosedOrdersReport,
  OpenedReviewOrder,
  PageRequest,
  PastOrdersRequest,
  ReplayTermsRequest,
  ReviewArchive,
  ReviewEndReport,
  ReviewOrderChange,
  ReviewSettings,
} from './requests'
import { itemsOrNull, pageOrEmpty, requireData, requireListOrNull, undefinedIfEmpty } from './responses'

export const client = createClient(ClientKind.TRADE, () => env.proxyApi)

type Id = string | number

export const tradeApi = {
  getTradeSymbol: (params: { symbolId: string | undefined; accountId?: Id }, signal?: AbortSignal) =>
    client.get<Stock>('/trade/symbol', params, signal).then(undefinedIfEmpty),
  /** Returns all open and pending orders. `orderStatus` is always 2, and excludes none of them. */
  getOrderList: (params: { accountId: Id; orderStatus: 2 }) =>
    client.get<OrderRecord[]>('/trade/order/list', params).then(requireListOrNull),
  getHistoryOrderList: (params: PastOrdersRequest) =>
    client.get<{ pageDatas: OrderRecord[] }>('/trade/order/page', params).then(itemsOrNull),
  /** The response must not contain current prices, because the replay would show them. */
  getTradeSymbolInReplay: (params: ReplayTermsRequest, signal?: AbortSignal) =>
    client.get<Stock>('/symbol/rate', params, signal).then(requireData),
  reviewAddorder: (order: OpenedReviewOrder) => client.postWithTimeout<void>('/review/addOrder', order),
  /** The response is the id of the new replay, a `reviewId`. */
  getReplayId: (settings: ReviewSettings, signal?: AbortSignal) =>
    client.postWithTimeout<Id>('/review/addViewInfo', settings, signal).then(requireData),
  getReplayIdFromLoadSave: (archive: ReviewArchive) =>
    client.postWithTimeout<Id>('/review/addReviewArchive', archive).then(requireData),
  getOrderListByReviewId: (params: { isPage: 0; reviewId: Id }) =>
    client.get<ReviewOrders>('/review/getOrderListByReviewId', params).then(requireData).then(pageOrEmpty),
  reviewCloseOrder: (request: ClosedOrdersReport) => client.postWithTimeout<void>('/review/closeOrderBatch', request),
  reviewUpdateOrder: (order: ReviewOrderChange) => client.postWithTimeout<void>('/review/updateOrder', order),
  getReviewResult: (request: ReviewEndReport) =>
    client.postWithTimeout<ReviewResult>('/review/finish', request).then(requireData),
  /** The page doesn't use this request. */
  addReviewShareLinks: (request: object) => client.post<void>('/review/addShareLinks', request),
  /** Returns the user's finished replays. The page requests all of them at once, with a `pageSize` of 9999. */
  getInfoList: (params: PageRequest) =>
    client.get<{ pageDatas: ReviewEntry[]; totalCount: number }>('/review/getInfoList', params).then(pageOrEmpty),
  /** `type` is the length of the exams in months. */
  getRanking: (params: PageRequest & { type: number }, signal?: AbortSignal) =>
    client
      .get<{ pageDatas: RankingEntry[]; totalCount: number }>('/review/getRanking', params, signal)
      .then(pageOrEmpty),
  delReplayHistory: ({ reviewId }: { reviewId: Id }) =>
    client.delete<void>(`/review/delInfoByViewId/${encodeURIComponent(reviewId)}`),
  getAccountInfo: (params: { accountId: Id }) => client.get<AccountInfo>('/account/account', params),
}
