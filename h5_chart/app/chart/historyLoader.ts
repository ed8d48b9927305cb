/**
 * Loads the bars of the chart in batches, older or newer than the loaded ones. In names of functions, a "page" is a
 * batch. The state of the loading is in `panelData` of the chart store. Responses are ignored if the chart has been
 * switched to other bars in the meantime. Live charts and replays use this module.
 */
import {
  type _PanelParam,
  type KLinePoint,
  loadType,
  type NoDataType,
  noDataType,
  page as pageHooks,
  webChart_addPoints,
  webChart_CalcAllDrawObj,
  webChart_CalcAllIndexData,
  webChart_ClearPointsInPanel,
  webChart_GetPanelPoints,
  webChart_HasLoadFailed,
  webChart_PanelChangePrecision,
  webChart_refresh_now,
  webChart_ShowLoading,
  webChart_ShowNoData,
  webChart_TryNeedMoreData,
} from '../../webchart/engine'
import { ApiError } from '../net/client'
import { quotesApi } from '../net/quotesApi'
import type { BarsRequest } from '../net/requests'
import type { BarColumns, Period } from '../records'
import { currentPanel, useChartStore } from '../stores/chart'
import { useVarietyStore } from '../stores/variety'
import { PeriodUnit } from '../tables/periods'
import { adjustCustomBarEnd, createdEndTime } from './barEnds'
import { customPeriodBars, customPeriodOffsets, standardPeriodBars, volumeOffsets } from './parseBars'
import { keepVisibleBars } from './view'

/** Number of bars in a full batch. */
const pageSize = 500
/**
 * The clock of a phone may be behind by this time, ms. The page only knows the exact time after it has received a
 * current quote.
 */
const maxClockError = 600_000

export const Direction = { older: 0, newer: 1 } as const
export type Direction = (typeof Direction)[keyof typeof Direction]

/**
 * Called twice for each batch: at "front" just before the bars are added to the chart, and at "behind" when they have
 * been added but not drawn yet. `addedCount` is the number of bars by which the series has grown, 0 at "front".
 */
type BatchHandler = (stage: 'front' | 'behind', bars: readonly KLinePoint[], addedCount: number) => void

/** Codes of failed requests for bars. The page itself sets `noColumns`, for an empty response. */
export const SubCode = { noData: '1006804', unsupported: '1006805', noColumns: 'nothing' } as const

/** The bars of one response, newest first. */
interface Batch {
  readonly bars: KLinePoint[]
  /**
   * Whether there are no more bars in this direction. Don't derive this from the number of `bars`:
   * some may have been omitted.
   */
  readonly isLast: boolean
  /** Stores where the next batch begins, and whether there is one. */
  storeLoadedRange(): void
}

const noBarsError = () => new ApiError('Error', SubCode.noData, '')
/**
 * Creates the error for a response without the expected columns. A record without them means that there are no bars; no
 * record at all means that the request has failed.
 */
const emptyResponseError = (record: unknown) => (record ? noBarsError() : new ApiError('Error', SubCode.noColumns, ''))

/**
 * Whether an error means that there are no bars beyond the requested time. After any other error, there may be some.
 */
export const isNoDataError = (error: unknown): boolean => error instanceof ApiError && error.subCode === SubCode.noData

export type KLineLoader = ReturnType<typeof useKLineLoader>
export type GetStockData = KLineLoader['getStockData']

export function useKLineLoader() {
  const chart = useChartStore()
  const symbolStore = useVarietyStore()
  const { panelData } = chart

  /**
   * Creates the parameters of a request for bars. `customPeriodBeginTime` (ms) is only used for user-made
   * periods: the time from which the service continues in the given direction. After the first batch, this time
   * comes from the previous response.
   */
  function createRequest(
    period: Period,
    panel: _PanelParam,
    direction: Direction,
    beginTimestamp: number,
    customPeriodBeginTime: number,
  ): BarsRequest {
    return {
      ...(period.delete && { beginTime: Math.trunc(customPeriodBeginTime / 1000) }),
      beginTimestamp,
      peiod: period.peiod,
      period: period.peiod,
      periodNum: period.periodNum,
      size: pageSize,
      symbolId: symbolStore.currentStock.symbolId,
      exType: panel.adjustment,
      type: direction,
    }
  }

  /**
   * Removes the bars that begin in the future, because a trade with a wrong time has opened them. Bars of days and
   * longer may begin later than their first trade.
   */
  function withoutFutureBars(bars: KLinePoint[], { peiod }: Period): KLinePoint[] {
    const maxTime = symbolStore.maxRequestTime() + maxClockError
    return peiod < PeriodUnit.day ? bars.filter(({ t }) => t <= maxTime) : bars
  }

  /**
   * Sets `lastVol` and `lastTurnOver` of the newest bar in a batch. Only the newest bar of the whole series needs them,
   * but they do no harm in others.
   */
  function setVolumeOffsets(
    bars: KLinePoint[],
    computeOffsets: typeof volumeOffsets,
    columns: BarColumns,
    period: Period,
  ): void {
    const dayTotals = { volume: columns.vol || columns.volTick || 0, turnOver: columns.turnOver ?? 0 }
    if (bars.length > 0) Object.assign(bars[0], computeOffsets(bars[0], dayTotals, period.peiod, period.periodNum))
  }

  async function loadStandardPage(request: BarsRequest, period: Period, panel: _PanelParam, signal: AbortSignal) {
    const columns = await quotesApi.getOrvKLineData(request, signal)
    if (!columns?.t) throw emptyResponseError(columns)
    const isTick = period.peiod === PeriodUnit.tick
    const msPerUnit = isTick ? 1 : 1000
    const allBars = standardPeriodBars(columns, isTick, (start) => createdEndTime(start, period, panel.name))
    const bars = withoutFutureBars(allBars, period)
    setVolumeOffsets(bars, volumeOffsets, columns, period)
    const isLastBatch = columns.t.length < pageSize
    const batch: Batch = {
      bars,
      isLast: isLastBatch,
      storeLoadedRange() {
        if (request.type === Direction.newer) {
          panelData.firstTime = columns.te[0] * msPerUnit
          panelData.newFinish = isLastBatch
        } else {
          panelData.lastTime = columns.t[columns.t.length - 1] * msPerUnit
          panelData.oldFinish = isLastBatch
        }
      },
    }
    return { batch, precision: columns.precision }
  }

  async function loadCustomPeriodPage(request: BarsRequest, period: Period, panel: _PanelParam, signal: AbortSignal) {
    const isNewer = request.type === Direction.newer
    const columns = await quotesApi.getCustomIntervalKline(request, signal)
    if (!columns?.st) throw emptyResponseError(columns)
    const allBars = customPeriodBars(columns, (end, unitCount, isNewest) =>
      adjustCustomBarEnd(end, unitCount, columns.beginTime, isNewest, period, panel.name),
    )
    // The service returns whole blocks of bars, which may extend beyond the requested time.
    const requestedBars = allBars.filter(({ t, te }) =>
      isNewer ? te >= request.beginTimestamp : t <= request.beginTimestamp,
    )
    const bars = withoutFutureBars(requestedBars, period)
    setVolumeOffsets(bars, customPeriodOffsets, columns, period)
    const isLastBatch = !columns.nextStatus
    const batch: Batch = {
      bars,
      isLast: isLastBatch,
      storeLoadedRange() {
        const nextTime = (columns.nextTime ?? 0) * 1000
        if (isNewer) {
          panelData.newFinish = isLastBatch
          panelData.customFirstTime = nextTime
          if (bars.length > 0) panelData.firstTime = bars[0].te
        } else {
          panelData.oldFinish = isLastBatch
          panelData.customLastTime = nextTime
          if (bars.length > 0) panelData.lastTime = bars[bars.length - 1].t
        }
      },
    }
    return { batch, precision: columns.precision }
  }

  /** Loads one batch. The bars of user-made periods come from a separate service. */
  const loadPage = (request: BarsRequest, period: Period, panel: _PanelParam, signal: AbortSignal) =>
    (period.delete ? loadCustomPeriodPage : loadStandardPage)(request, period, panel, signal)

  /**
   * Loads one batch of bars. Returns undefined and sends no request if the chart isn't open, if another batch is
   * loading, or if there are no more bars in this direction. Otherwise, the promise resolves with the bars, or with
   * true if the request was cancelled. It rejects after a failure. With `silent`, the caller must show the failure and
   * hide the loading overlay.
   */
  function getStockData(
    direction: Direction = Direction.older,
    onBatch?: BatchHandler,
    silent = false,
  ): Promise<KLinePoint[] | true> | undefined {
    const hasAllBars = direction === Direction.newer ? panelData.newFinish : panelData.oldFinish
    const panel = currentPanel()
    if (panelData.loading || hasAllBars || !panel || !panelData.init) return undefined
    panelData.loading = true
    showLoading(panel)
    return loadAndAddBatch(direction, panel, panelData.signal, onBatch, silent)
  }

  /** Shows the loading overlay and removes the message of an earlier failure. */
  function showLoading({ name }: _PanelParam): void {
    webChart_ShowNoData(name, noDataType.none)
    webChart_ShowLoading(name, true, panelData.fLoading ? loadType.first : loadType.loadMore)
  }

  /**
   * Waits until the chart is ready for bars, and then requests one batch. Returns undefined if the chart has been
   * switched to other bars in the meantime.
   */
  async function requestBatch(direction: Direction, panel: _PanelParam, signal: AbortSignal) {
    await symbolStore.waitUntilReadyForBars()
    if (signal.aborted) return undefined
    if (webChart_HasLoadFailed(panel.name)) showLoading(panel)
    // The period may have changed during the wait, for example on another device of the user.
    const period = chart.getPeriodByName()
    const isNewer = direction === Direction.newer
    const limitToMarketTime = (time: number) => Math.min(time, symbolStore.maxRequestTime())
    const beginTimestamp = isNewer ? panelData.firstTime : limitToMarketTime(panelData.lastTime)
    const customPeriodBeginTime = isNewer ? panelData.customFirstTime : limitToMarketTime(panelData.customLastTime)
    const response = await loadPage(
      createRequest(period, panel, direction, beginTimestamp, customPeriodBeginTime),
      period,
      panel,
      signal,
    )
    return signal.aborted ? undefined : { ...response, period }
  }

  async function loadAndAddBatch(
    direction: Direction,
    panel: _PanelParam,
    signal: AbortSignal,
    onBatch: BatchHandler | undefined,
    silent: boolean,
  ): Promise<KLinePoint[] | true> {
    try {
      const response = await requestBatch(direction, panel, signal)
      if (!response) return true
      const { batch, precision, period } = response
      batch.storeLoadedRange()
      if (precision !== undefined) webChart_PanelChangePrecision(panel.name, precision)
      if (batch.bars.length === 0) throw noBarsError()
      addBatch(batch.bars, direction, panel, period, onBatch)
      symbolStore.requestMissingTerms()
      return batch.bars
    } catch (error) {
      if (signal.aborted) return true
      const failure = error instanceof ApiError ? error : new ApiError('Error', '', String(error))
      if (!(error instanceof ApiError)) console.error(error)
      handleFailure(failure, direction, panel, silent)
      throw failure
    } finally {
      if (!signal.aborted) {
        panelData.loading = false
        panelData.fLoading = false
        panel.period = chart.currentPeriod.name
        symbolStore.addQueuedTicks()
        if (!silent) webChart_ShowLoading(panel.name, false)
      }
    }
  }

  function addBatch(
    bars: KLinePoint[],
    direction: Direction,
    panel: _PanelParam,
    period: Period,
    onBatch?: BatchHandler,
    gapStart?: number,
  ): void {
    panelData.dataCount += bars.length
    panelData.newestBarTime = Math.max(panelData.newestBarTime, bars[0].t)
    onBatch?.('front', bars, 0)
    panel.period = period.name
    const previousCount = webChart_GetPanelPoints(panel.name).length
    webChart_addPoints(panel, bars, direction, gapStart)
    markOldestBar(panel)
    webChart_CalcAllIndexData(panel.name, true)
    webChart_CalcAllDrawObj(panel.name)
    const isFirstBatch = !panelData.initLoaded
    panelData.initLoaded = true
    panelData.viewTarget = undefined
    onBatch?.('behind', bars, webChart_GetPanelPoints(panel.name).length - previousCount)
    webChart_refresh_now(panel)
    // Requests the next batch if the view needs it. The visible range is only known after the redraw.
    setTimeout(() => webChart_TryNeedMoreData(panel), 10)
    webChart_ShowNoData(panel.name, noDataType.none)
    if (isFirstBatch) pageHooks.webChart_create_boundaryLine?.()
  }

  /** Marks the oldest loaded bar as the first one of the market, if there are no older bars. */
  function markOldestBar({ name }: _PanelParam): void {
    const oldestBar = webChart_GetPanelPoints(name).at(-1)
    if (oldestBar && panelData.oldFinish) oldestBar.isFirst = true
  }

  function handleFailure(error: ApiError, direction: Direction, panel: _PanelParam, silent: boolean): void {
    const { code, subCode } = error
    // Only the error "no data" means that there are no more bars. After any other error, the chart must not count as up
    // to date, because ticks would be added behind a gap.
    if (direction === Direction.newer) panelData.newFinish = isNoDataError(error)
    else panelData.oldFinish = isNoDataError(error)
    if (subCode === SubCode.unsupported) chart.notSupport = true
    if (panelData.oldFinish && panelData.dataCount > 0) {
      markOldestBar(panel)
      webChart_CalcAllIndexData(panel.name, true)
      webChart_refresh_now(panel)
    }
    if (!silent && panelData.dataCount <= 1) {
      webChart_ClearPointsInPanel(panel.name)
      webChart_ShowNoData(panel.name, noDataTypeOf(code, subCode))
    }
  }

  /** Loads one batch of bars that begins at `startTime`. The batch is empty if the market has been closed since. */
  async function loadBatchSince(startTime: number, period: Period, panel: _PanelParam, signal: AbortSignal) {
    try {
      const request = createRequest(period, panel, Direction.newer, startTime, startTime)
      return (await loadPage(request, period, panel, signal)).batch
    } catch (error) {
      if (isNoDataError(error)) return { bars: [], isLast: true }
      throw error
    }
  }

  const loadBarsSince = async (...args: Parameters<typeof loadBatchSince>) => (await loadBatchSince(...args)).bars

  /**
   * Loads the bars from `gapStart` on, because ticks may have been missed, and merges them into the chart. Shows no
   * loading overlay, and keeps the view if the user is looking at older bars. Returns false if more than one batch is
   * missing and the user is looking at the newest bars: reloading the chart is faster then.
   */
  async function tryFillGap(gapStart: number): Promise<boolean> {
    const panel = currentPanel()
    if (!panel) return true
    const { signal } = panelData
    panelData.loading = true
    const period = chart.getPeriodByName()
    try {
      for (let batchStart = gapStart; ; ) {
        const { bars, isLast } = await loadBatchSince(batchStart, period, panel, signal)
        if (signal.aborted || bars.length === 0) return true
        const isViewingOlderBars = panel.first_element_idx > 0
        if (!isLast && !isViewingOlderBars) return false
        const keepView: BatchHandler = (stage, _, addedCount) => {
          if (stage === 'behind' && isViewingOlderBars) keepVisibleBars(panel, addedCount)
        }
        addBatch(bars, Direction.newer, panel, period, keepView, batchStart)
        if (isLast || bars[0].t <= batchStart) return true
        batchStart = bars[0].t
      }
    } finally {
      if (!signal.aborted) {
        panelData.loading = false
        symbolStore.addQueuedTicks()
        // Hides the loading overlay that is shown after a replay.
        webChart_ShowLoading(panel.name, false)
        // Requests older bars if the view needs them. While other bars were loading, such requests were ignored.
        setTimeout(() => webChart_TryNeedMoreData(panel), 10)
      }
    }
  }

  return { getStockData, loadBarsSince, tryFillGap }
}

/** Removes all bars from the chart. Call right before others are added. */
export function clearBars(): void {
  const panel = currentPanel()
  if (panel) webChart_ClearPointsInPanel(panel.name)
}

/** Ignores the failure of a load, because the chart already shows it. For callers that don't need the result. */
export function ignoreFailure(pendingLoad: Promise<unknown> | undefined): void {
  pendingLoad?.catch(() => {})
}

/** Returns the message that the chart shows after its first batch has failed. */
function noDataTypeOf(code: string, subCode: string): NoDataType {
  if (subCode === SubCode.noData) return noDataType.noBars
  if (subCode === SubCode.unsupported) return noDataType.unsupported
  return code === 'Network' ? noDataType.offline : noDataType.failed
}
