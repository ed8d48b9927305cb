/** The calls of the quotes and user service. */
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
import { idIn, listIn, needed, pageIn } from './responses'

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
    client.get<{ authStatus: number }[]>('/customer/user/getAuthList', params).then(listIn),

  getChgRateStats: (params: { symbolId: string }, signal?: AbortSignal) =>
    client.get<Record<string, number>>('/quotes/symbol/getChgRateStats', params, signal),
  getVarietyCategory: () =>
    client.get<{ categoryId: Id; categoryName: string }[]>('/quotes/symbol/getPlate').then(listIn),
  getVarietyList: (params: Params, signal?: AbortSignal) =>
    client.get<Page<Stock>>('/quotes/symbol/marketListByKey', params, signal).then(pageIn),
  getOrvKLineData: (request: Params, signal?: AbortSignal) =>
    client.ask<KLineColumns>('/quotes/quoteData/postOrvKline', request, signal),
  getSnapshotByIds: (request: { symbolIdList: string[] }, signal?: AbortSignal) =>
    client.ask<SnapshotRecord[]>('/quotes/quoteData/getSnapshot', request, signal).then(listIn),

  getPeriodList: () => client.get<Period[]>('/quotes/syncLine/getUserPeriod').then(listIn),
  putUserPeriodSelected: (form: { periodId: Id; selected: 0 | 1 }) =>
    client.put<void>('/quotes/syncLine/putUserPeriodSelected', form),
  addCustomPeriod: (period: Partial<Period>) => client.ask<void>('/quotes/syncLine/postUserPeriod', period),
  deleteUserPeriod: (params: { idList: Id[] }) => client.delete<void>('/quotes/syncLine/deleteUserPeriod', params),

  getUseChartConfig: () =>
    client.get<Partial<ChartSettings> & { indicator?: number[]; drawTool?: number[] }>(
      '/quotes/syncLine/getUseChartConfig',
    ),
  postUserChartConfig: (config: Partial<ChartSettings> | { indicator: number[] } | { drawTool: number[] }) =>
    client.ask<void>('/quotes/syncLine/postUseChartConfig', config),

  getChartTemplate: () =>
    client.get<ChartTemplate[]>('/quotes/syncLine/getUserChartTemplate', { isDefault: true }).then(listIn),
  /** May answer the new template's id. */
  addChartTemplate: (template: ChartTemplate) =>
    client.post<Id>('/quotes/syncLine/postUserChartTemplate', template).then(idIn),
  delChartTemplate: (params: { idList: Id[] }) =>
    client.delete<void>('/quotes/syncLine/deleteUserChartTemplate', params),
  getDrawTemplate: (params: { type: number }) =>
    client.get<DrawTemplate[]>('/quotes/syncLine/getUserDrawTemplate', params).then(listIn),
  /** May answer the new template's id. */
  addDrawTemplate: (template: Params) => client.post<Id>('/quotes/syncLine/postUserDrawTemplate', template).then(idIn),
  delDrawTemplate: (params: { idList: Id[] }) => client.delete<void>('/quotes/syncLine/deleteUserDrawTemplate', params),

  switchChartSync: (form: { enabled: 0 | 1 }) => client.put<void>('/quotes/syncLine/putEnableSyncStock', form),
  /** With `overwrite` 1 the list replaces the server's. May answer the share id. */
  syncUserChart: (request: { overwrite: 0 | 1; userSyncLineList: SyncRecord[] }) =>
    client.post<string>('/quotes/syncLine/v2/postUserSyncLine', request).then(idIn),
  postChartImgUrl: (request: { imgUrl: string; shareId: string }) =>
    client.post<void>('/quotes/syncLine/postImgUrlByShareId', request),
  getUserSyncChart: () =>
    client.get<{ enabled: boolean | number; userSyncLineList: SyncRecord[] }>('/quotes/syncLine/getUserSyncInfo'),
  closeUserChart: (name: string) => client.put<void>('/quotes/syncLine/putEnableSyncName', { name, enabled: 0 }),

  getOptionalList: (params?: Params) =>
    client.get<Params[]>('/quotes/userOperate/getOptionalList', params).then(listIn),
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
      .then((answer) => listIn(answer?.periodList)),
  saveReplayInfo: (archive: Params) => client.ask<void>('/quotes/chart/saveReplayInfo', archive),
  deleteReplay: (params: { id: Id }) => client.delete<void>('/quotes/chart/deleteReplayById', params),
  getReplayList: () => client.get<ReplaySummary[]>('/quotes/chart/getReplayList').then(listIn),
  getReplayInfo: (params: { id: Id }) =>
    client.get<ReplayArchive>('/quotes/chart/getReplayDetail', params).then(needed),
  getEventItemByTime: (request: Params) =>
    client
      .ask<{ list: EventItem[]; nextPage: boolean }>(pageSettings.eventListPath, request)
      .then((answer) => ({ ...answer, list: listIn(answer?.list) })),
  getBigEvents: (params: Params, signal?: AbortSignal) =>
    client.get<Page<BigEvent>>('/quotes/chart/getBigEvents', params, signal).then(pageIn),
  postFavourEvent: (request: { id: Id; status: 0 | 1 }) => client.post<void>('/quotes/chart/postFavourEvent', request),
  getClassicForm: (params: Params, signal?: AbortSignal) =>
    client.get<FormGroup[]>('/quotes/chart/getClassicForm', params, signal).then(listIn),
  getRandomClassicForm: (params: Params) =>
    client.get<ReplayTimes>('/quotes/chart/getRandomClassicForm', params).then(needed),

  getCustomIntervalKline: (request: Params, signal?: AbortSignal) =>
    client.ask<CustomKLineColumns>('/quotes/customCycle/getCustomIntervalKlineByTime', request, signal),
  getCountByYear: (params: Params) => client.get<{ count: number }>('/quotes/customCycle/getCountByYear', params),
  getVolDistInfo: (params: Params, signal?: AbortSignal) =>
    client.get<Params>('/quotes/customCycle/getVolDistInfo', params, signal),
  /** One JSON text for each time range. */
  batchGetVolDistInfo: (request: Params, signal?: AbortSignal) =>
    client.ask<string[]>('/quotes/customCycle/batchGetVolDistInfo', request, signal),
  batchTimePriceOpportunity: (request: Params, signal?: AbortSignal) =>
    client.ask<Params[]>('/quotes/customCycle/batchTimePriceOpportunity', request, signal),
  getVolKline: (request: Params, headers: Record<string, string>, signal?: AbortSignal) =>
    client.ask<Record<'delta' | 'cvdDelta', Omit<DeltaBar, 'state'>[]>>(
      '/quotes/volKLine/vol',
      request,
      signal,
      headers,
    ),
  /** The service goes through every trade of the bars, which may take it long. */
  getVolFootPrint: (request: Params, headers: Record<string, string>, signal?: AbortSignal) =>
    client.ask<Omit<FootprintBar, 'state'>[]>('/quotes/volKLine/volFp', request, signal, headers, 60_000),
}
