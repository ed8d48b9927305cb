/** The requests to the service for quotes, users and their saved charts. */
import { env, pageSettings } from '../../env'
import type { DeltaBar, FootprintBar } from '../../webchart/engine'
import type { EventItem } from '../information/events'
import type {
  ChartSettings,
  ChartTemplate,
  CustomKLineColumns,
  DrawTemplate,
  KLineColumns,
  Period,
  ReplaySummary,
  SnapshotRecord,
  Stock,
  SyncRecord,
  UserInfo,
} from '../records'
import type { PeriodRange } from '../replay/times'
import type { BigEvent, FormGroup, ReplayArchive, ReplayTimes } from '../replayRecords'
import { ClientKind, createClient } from './client'
import type { BarsRequest } from './requests'
import { idOrUndefined, listOrEmpty, pageOrEmpty, requireData } from './responses'

const client = createClient(ClientKind.QUOTES, () => env.tlApi)

type Params = Readonly<Record<string, unknown>>
type Id = string | number

interface Page<Item> {
  readonly pageDatas: Item[]
  readonly totalCount: number
  readonly attach?: string
}

export const quotesApi = {
  getUserInfo: (params: { id: Id }) => client.get<UserInfo>('/customer/user/getUserById', params),
  getUserAuth: (params: { userId: Id; productId: Id }) =>
    client.get<{ authStatus: number }[]>('/customer/user/getAuthList', params).then(listOrEmpty),

  getChgRateStats: (params: { symbolId: string }, signal?: AbortSignal) =>
    client.get<Record<string, number>>('/quotes/symbol/getChgRateStats', params, signal),
  getVarietyCategory: () =>
    client.get<{ categoryId: Id; categoryName: string }[]>('/quotes/symbol/getPlate').then(listOrEmpty),
  getVarietyList: (params: Params, signal?: AbortSignal) =>
    client.get<Page<Stock>>('/quotes/symbol/marketListByKey', params, signal).then(pageOrEmpty),
  getOrvKLineData: (request: BarsRequest, signal?: AbortSignal) =>
    client.postWithTimeout<KLineColumns>('/quotes/quoteData/postOrvKline', request, signal),
  getSnapshotByIds: (request: { symbolIdList: string[] }, signal?: AbortSignal) =>
    client.postWithTimeout<SnapshotRecord[]>('/quotes/quoteData/getSnapshot', request, signal).then(listOrEmpty),

  getPeriodList: () => client.get<Period[]>('/quotes/syncLine/getUserPeriod').then(listOrEmpty),
  putUserPeriodSelected: (form: { periodId: Id; selected: 0 | 1 }) =>
    client.put<void>('/quotes/syncLine/putUserPeriodSelected', form),
  addCustomPeriod: (period: Partial<Period>) => client.postWithTimeout<void>('/quotes/syncLine/postUserPeriod', period),
  deleteUserPeriod: (params: { idList: Id[] }) => client.delete<void>('/quotes/syncLine/deleteUserPeriod', params),

  getUseChartConfig: () =>
    client.get<Partial<ChartSettings> & { indicator?: number[]; drawTool?: number[] }>(
      '/quotes/syncLine/getUseChartConfig',
    ),
  postUserChartConfig: (config: Partial<ChartSettings> | { indicator: number[] } | { drawTool: number[] }) =>
    client.postWithTimeout<void>('/quotes/syncLine/postUseChartConfig', config),

  getChartTemplate: () =>
    client.get<ChartTemplate[]>('/quotes/syncLine/getUserChartTemplate', { isDefault: true }).then(listOrEmpty),
  /** The response may contain the id of the new template. */
  addChartTemplate: (template: ChartTemplate) =>
    client.post<Id>('/quotes/syncLine/postUserChartTemplate', template).then(idOrUndefined),
  delChartTemplate: (params: { idList: Id[] }) =>
    client.delete<void>('/quotes/syncLine/deleteUserChartTemplate', params),
  getDrawTemplate: (params: { type: number }) =>
    client.get<DrawTemplate[]>('/quotes/syncLine/getUserDrawTemplate', params).then(listOrEmpty),
  /** The response may contain the id of the new template. */
  addDrawTemplate: (template: Params) =>
    client.post<Id>('/quotes/syncLine/postUserDrawTemplate', template).then(idOrUndefined),
  delDrawTemplate: (params: { idList: Id[] }) => client.delete<void>('/quotes/syncLine/deleteUserDrawTemplate', params),

  switchChartSync: (form: { enabled: 0 | 1 }) => client.put<void>('/quotes/syncLine/putEnableSyncStock', form),
  /** With `overwrite` 1, the list replaces the one on the server. The response may contain the id of the share link. */
  syncUserChart: (request: { overwrite: 0 | 1; userSyncLineList: SyncRecord[] }) =>
    client.post<string>('/quotes/syncLine/v2/postUserSyncLine', request).then(idOrUndefined),
  postChartImgUrl: (request: { imgUrl: string; shareId: string }) =>
    client.post<void>('/quotes/syncLine/postImgUrlByShareId', request),
  getUserSyncChart: () =>
    client.get<{ enabled: boolean | number; userSyncLineList: SyncRecord[] }>('/quotes/syncLine/getUserSyncInfo'),
  closeUserChart: (name: string) => client.put<void>('/quotes/syncLine/putEnableSyncName', { name, enabled: 0 }),

  getOptionalList: (params?: Params) =>
    client.get<Params[]>('/quotes/userOperate/getOptionalList', params).then(listOrEmpty),
  modifyOptional: (request: {
    optional: 0 | 1
    deleteAll?: 1
    stockArr: { groupId: number; symbolId: string | undefined }[]
  }) => client.post<void>('/quotes/userOperate/modifyOptional', request),

  getAboutIndexTime: (params: { stockId: string }) =>
    client.get<Record<string, number>>('/quotes/chart/getAboutIndexTime', params),
  getStockKLineTimeRange: (params: { symbolId: string }) =>
    client
      .get<{ periodList: PeriodRange[] }>('/quotes/chart/getKlineTime', params)
      .then((response) => listOrEmpty(response?.periodList)),
  saveReplayInfo: (archive: Params) => client.postWithTimeout<void>('/quotes/chart/saveReplayInfo', archive),
  deleteReplay: (params: { id: Id }) => client.delete<void>('/quotes/chart/deleteReplayById', params),
  getReplayList: () => client.get<ReplaySummary[]>('/quotes/chart/getReplayList').then(listOrEmpty),
  getReplayInfo: (params: { id: Id }) =>
    client.get<ReplayArchive>('/quotes/chart/getReplayDetail', params).then(requireData),
  getEventItemByTime: (request: Params) =>
    client
      .postWithTimeout<{ list: EventItem[]; nextPage: boolean }>(pageSettings.eventListPath, request)
      .then((response) => ({ ...response, list: listOrEmpty(response?.list) })),
  getBigEvents: (params: Params, signal?: AbortSignal) =>
    client.get<Page<BigEvent>>('/quotes/chart/getBigEvents', params, signal).then(pageOrEmpty),
  postFavourEvent: (request: { id: Id; status: 0 | 1 }) => client.post<void>('/quotes/chart/postFavourEvent', request),
  getClassicForm: (params: Params, signal?: AbortSignal) =>
    client.get<FormGroup[]>('/quotes/chart/getClassicForm', params, signal).then(listOrEmpty),
  getRandomClassicForm: (params: Params) =>
    client.get<ReplayTimes>('/quotes/chart/getRandomClassicForm', params).then(requireData),

  getCustomIntervalKline: (request: BarsRequest, signal?: AbortSignal) =>
    client.postWithTimeout<CustomKLineColumns>('/quotes/customCycle/getCustomIntervalKlineByTime', request, signal),
  getCountByYear: (params: Params) => client.get<{ count: number }>('/quotes/customCycle/getCountByYear', params),
  getVolDistInfo: (params: Params, signal?: AbortSignal) =>
    client.get<Params>('/quotes/customCycle/getVolDistInfo', params, signal),
  /** The response contains one JSON text per time range. */
  batchGetVolDistInfo: (request: Params, signal?: AbortSignal) =>
    client.postWithTimeout<string[]>('/quotes/customCycle/batchGetVolDistInfo', request, signal),
  batchTimePriceOpportunity: (request: Params, signal?: AbortSignal) =>
    client.postWithTimeout<Params[]>('/quotes/customCycle/batchTimePriceOpportunity', request, signal),
  getVolKline: (request: Params, headers: Record<string, string>, signal?: AbortSignal) =>
    client.postWithTimeout<Record<'delta' | 'cvdDelta', Omit<DeltaBar, 'state'>[]>>(
      '/quotes/volKLine/vol',
      request,
      signal,
      headers,
    ),
  /** Has a longer timeout, because the service reads every trade of the bars. */
  getVolFootPrint: (request: Params, headers: Record<string, string>, signal?: AbortSignal) =>
    client.postWithTimeout<Omit<FootprintBar, 'state'>[]>('/quotes/volKLine/volFp', request, signal, headers, 60_000),
}
