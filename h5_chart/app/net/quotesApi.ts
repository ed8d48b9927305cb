/** The requests to the service for quotes, users and their saved charts. */
import { env, pageSettings } from '../../env'
import type { DeltaBar, FootprintBar, TpoRows } from '../../webchart/engine'
import type { VolDistResult } from '../chart/profileResponses'
import type { EventItem } from '../information/events'
import type {
  ChangeStats,
  ChartSettings,
  ChartTemplate,
  CustomKLineColumns,
  DrawTemplate,
  EventTimes,
  KLineColumns,
  Period,
  ReplaySummary,
  SnapshotRecord,
  Stock,
  SyncRecord,
  UserInfo,
} from '../records'
import type { BigEvent, FormGroup, PeriodRange, ReplayArchive, ReplayTimes } from '../replayRecords'
import { ClientKind, createClient } from './client'
import type {
  BarCountRequest,
  BarsRequest,
  BigEventsRequest,
  ClassicFormRequest,
  EventListRequest,
  FootprintsRequest,
  MarketProfilesRequest,
  SymbolListRequest,
  VolumeDeltasRequest,
  VolumeProfileRequest,
  VolumeProfilesRequest,
} from './requests'
import { idOrUndefined, listOrEmpty, pageOrEmpty, requireData } from './responses'

const client = createClient(ClientKind.QUOTES, () => env.tlApi)

type Id = string | number

interface Page<Item> {
  readonly pageDatas: Item[]
  /** The number of items on all pages together. */
  readonly totalCount: number
  /** A text whose meaning depends on the request. */
  readonly attach?: string
}

export const quotesApi = {
  getUserInfo: (params: { id: Id }) => client.get<UserInfo>('/customer/user/getUserById', params),
  /** The user is verified if one of the entries has an `authStatus` of 2. */
  getUserAuth: (params: { userId: Id; productId: Id }) =>
    client.get<{ authStatus: number }[]>('/customer/user/getAuthList', params).then(listOrEmpty),

  getChgRateStats: (params: { symbolId: string }, signal?: AbortSignal) =>
    client.get<ChangeStats>('/quotes/symbol/getChgRateStats', params, signal),
  /** The response contains the markets in the search, in the order of their tabs. */
  getVarietyCategory: () =>
    client.get<{ categoryId: Id; categoryName: string }[]>('/quotes/symbol/getPlate').then(listOrEmpty),
  /**
   * If the user's watchlist is requested but empty, the service returns trending symbols instead, with "1" in `attach`.
   */
  getVarietyList: (params: SymbolListRequest, signal?: AbortSignal) =>
    client.get<Page<Stock>>('/quotes/symbol/marketListByKey', params, signal).then(pageOrEmpty),
  getOrvKLineData: (request: BarsRequest, signal?: AbortSignal) =>
    client.postWithTimeout<KLineColumns>('/quotes/quoteData/postOrvKline', request, signal),
  /** The response omits symbols without a price. */
  getSnapshotByIds: (request: { symbolIdList: string[] }, signal?: AbortSignal) =>
    client.postWithTimeout<SnapshotRecord[]>('/quotes/quoteData/getSnapshot', request, signal).then(listOrEmpty),

  /**
   * For a new user, the service returns `defaultPeriods`. Each period needs an `id`, or the user's changes of it aren't
   * saved.
   */
  getPeriodList: () => client.get<Period[]>('/quotes/syncLine/getUserPeriod').then(listOrEmpty),
  putUserPeriodSelected: (form: { periodId: Id; selected: 0 | 1 }) =>
    client.put<void>('/quotes/syncLine/putUserPeriodSelected', form),
  addCustomPeriod: (period: Pick<Period, 'peiod' | 'periodNum'>) =>
    client.postWithTimeout<void>('/quotes/syncLine/postUserPeriod', period),
  deleteUserPeriod: (params: { idList: Id[] }) => client.delete<void>('/quotes/syncLine/deleteUserPeriod', params),

  /**
   * The response may also contain the user's favourites: the type codes of indicators and drawing tools, in the order of
   * the menus.
   */
  getUseChartConfig: () =>
    client.get<Partial<ChartSettings> & { indicator?: number[]; drawTool?: number[] }>(
      '/quotes/syncLine/getUseChartConfig',
    ),
  /** Contains only some of the settings. The service must keep the others. */
  postUserChartConfig: (config: Partial<ChartSettings> | { indicator: number[] } | { drawTool: number[] }) =>
    client.postWithTimeout<void>('/quotes/syncLine/postUseChartConfig', config),

  /**
   * The response contains the user's templates, and those for everybody, which have `isDefault`. Guests only get the
   * latter. The parameter `isDefault` is always true, and excludes no templates.
   */
  getChartTemplate: () =>
    client.get<ChartTemplate[]>('/quotes/syncLine/getUserChartTemplate', { isDefault: true }).then(listOrEmpty),
  /** Replaces the user's template with the same `name`. The response may contain the id of the new template. */
  addChartTemplate: (template: ChartTemplate) =>
    client.post<Id>('/quotes/syncLine/postUserChartTemplate', template).then(idOrUndefined),
  /** Users can also delete a template for everybody. The service must then hide it only from this user. */
  delChartTemplate: (params: { idList: Id[] }) =>
    client.delete<void>('/quotes/syncLine/deleteUserChartTemplate', params),
  getDrawTemplate: (params: { type: number }) =>
    client.get<DrawTemplate[]>('/quotes/syncLine/getUserDrawTemplate', params).then(listOrEmpty),
  /**
   * Replaces the user's template with the same `name` and `type`. The response may contain the id of the new template.
   */
  addDrawTemplate: (template: Omit<DrawTemplate, 'id'>) =>
    client.post<Id>('/quotes/syncLine/postUserDrawTemplate', template).then(idOrUndefined),
  delDrawTemplate: (params: { idList: Id[] }) => client.delete<void>('/quotes/syncLine/deleteUserDrawTemplate', params),

  switchChartSync: (form: { enabled: 0 | 1 }) => client.put<void>('/quotes/syncLine/putEnableSyncStock', form),
  /**
   * The service must keep the user's other charts: `overwrite` is always 0. The response may contain the id of the
   * share link.
   */
  syncUserChart: (request: { overwrite: 0 | 1; userSyncLineList: SyncRecord[] }) =>
    client.post<string>('/quotes/syncLine/v2/postUserSyncLine', request).then(idOrUndefined),
  postChartImgUrl: (request: { imgUrl: string; shareId: string }) =>
    client.post<void>('/quotes/syncLine/postImgUrlByShareId', request),
  getUserSyncChart: () =>
    client.get<{ enabled: boolean | number; userSyncLineList: SyncRecord[] }>('/quotes/syncLine/getUserSyncInfo'),
  closeUserChart: (name: string) => client.put<void>('/quotes/syncLine/putEnableSyncName', { name, enabled: 0 }),

  /** The page doesn't use this request. It gets the watchlist with `getVarietyList`. */
  getOptionalList: (params?: object) =>
    client.get<unknown[]>('/quotes/userOperate/getOptionalList', params).then(listOrEmpty),
  modifyOptional: (request: {
    /** 0 adds the symbols to the watchlist, 1 removes them. */
    optional: 0 | 1
    /** Sent with `optional` 1: removes the symbols from all groups of the watchlist. */
    deleteAll?: 1
    stockArr: { groupId: number; symbolId: string | undefined }[]
  }) => client.post<void>('/quotes/userOperate/modifyOptional', request),

  getAboutIndexTime: (params: { stockId: string }) => client.get<EventTimes>('/quotes/chart/getAboutIndexTime', params),
  getStockKLineTimeRange: (params: { symbolId: string }) =>
    client
      .get<{ periodList: PeriodRange[] }>('/quotes/chart/getKlineTime', params)
      .then((response) => listOrEmpty(response?.periodList)),
  /**
   * Replaces the user's saved replay with the same `id`. The page creates the ids, so two users may have replays with
   * the same one.
   */
  saveReplayInfo: (archive: ReplayArchive) => client.postWithTimeout<void>('/quotes/chart/saveReplayInfo', archive),
  deleteReplay: (params: { id: Id }) => client.delete<void>('/quotes/chart/deleteReplayById', params),
  /** Returns the user's saved replays, newest first. */
  getReplayList: () => client.get<ReplaySummary[]>('/quotes/chart/getReplayList').then(listOrEmpty),
  getReplayInfo: (params: { id: Id }) =>
    client.get<ReplayArchive>('/quotes/chart/getReplayDetail', params).then(requireData),
  getEventItemByTime: (request: EventListRequest) =>
    client
      .postWithTimeout<{ list: EventItem[]; nextPage: boolean }>(pageSettings.eventListPath, request)
      .then((response) => ({ ...response, list: listOrEmpty(response?.list) })),
  /**
   * `attach` contains the JSON text of a list of `EventCategory`, which the page shows as tabs. The list must begin
   * with the categories 0 (all events) and 1 (events that the user has marked with `postFavourEvent`).
   */
  getBigEvents: (params: BigEventsRequest, signal?: AbortSignal) =>
    client.get<Page<BigEvent>>('/quotes/chart/getBigEvents', params, signal).then(pageOrEmpty),
  /** `status` 1 marks the event, and 0 removes the mark. */
  postFavourEvent: (request: { id: Id; status: 0 | 1 }) => client.post<void>('/quotes/chart/postFavourEvent', request),
  getClassicForm: (params: ClassicFormRequest, signal?: AbortSignal) =>
    client.get<FormGroup[]>('/quotes/chart/getClassicForm', params, signal).then(listOrEmpty),
  /** The response contains a random time range in which the symbol has the pattern. */
  getRandomClassicForm: (params: ClassicFormRequest & { formId: number }) =>
    client.get<ReplayTimes>('/quotes/chart/getRandomClassicForm', params).then(requireData),

  getCustomIntervalKline: (request: BarsRequest, signal?: AbortSignal) =>
    client.postWithTimeout<CustomKLineColumns>('/quotes/customCycle/getCustomIntervalKlineByTime', request, signal),
  getCountByYear: (params: BarCountRequest) =>
    client.get<{ count: number }>('/quotes/customCycle/getCountByYear', params),
  getVolDistInfo: (params: VolumeProfileRequest, signal?: AbortSignal) =>
    client.get<VolDistResult>('/quotes/customCycle/getVolDistInfo', params, signal),
  /** The response contains the JSON text of a `VolDistResult` for each time range, in the order of the request. */
  batchGetVolDistInfo: (request: VolumeProfilesRequest, signal?: AbortSignal) =>
    client.postWithTimeout<string[]>('/quotes/customCycle/batchGetVolDistInfo', request, signal),
  batchTimePriceOpportunity: (request: MarketProfilesRequest, signal?: AbortSignal) =>
    client.postWithTimeout<TpoRows[]>('/quotes/customCycle/batchTimePriceOpportunity', request, signal),
  /**
   * `delta` contains the bought minus the sold volume of each bar, `cvdDelta` the sums since the start of the anchor
   * period. The sums also include bars that aren't requested. The response needs `delta` even if `flag` asks for the
   * sums. Unlike in the request, times are in s.
   */
  getVolKline: (request: VolumeDeltasRequest, headers: Record<string, string>, signal?: AbortSignal) =>
    client.postWithTimeout<Record<'delta' | 'cvdDelta', Omit<DeltaBar, 'state'>[]>>(
      '/quotes/volKLine/vol',
      request,
      signal,
      headers,
    ),
  /**
   * Unlike in the request, times in the response are in s. Has a longer timeout, because the service reads every trade
   * of the bars.
   */
  getVolFootPrint: (request: FootprintsRequest, headers: Record<string, string>, signal?: AbortSignal) =>
    client.postWithTimeout<Omit<FootprintBar, 'state' | 'volumns'>[]>(
      '/quotes/volKLine/volFp',
      request,
      signal,
      headers,
      60_000,
    ),
}
