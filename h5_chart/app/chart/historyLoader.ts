/**
 * Loads the chart's bars, a page at a time, older or newer than what is there. Where loading stands is kept in the chart
 * store's `panelData`. An answer counts until the chart is led elsewhere.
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
import type { KLineColumns, Period } from '../records'
import { currentPanel, useChartStore } from '../stores/chart'
import { useVarietyStore } from '../stores/variety'
import { PeriodUnit } from '../tables/periods'
import { adjustCustomBarEnd, createdEndTime } from './barEnds'
import { customBars, outsideTheBar, outsideTheCustomBar, standardBars } from './parseBars'
import { keepPlace } from './view'

const pageSize = 500

export const Direction = { older: 0, newer: 1 } as const
export type Direction = (typeof Direction)[keyof typeof Direction]

/**
 * What a caller does with a page: at "front" just before it goes to the engine, at "behind" when it is in but not drawn
 * yet. `growth` tells by how many bars the series grew.
 */
type PageHandler = (stage: 'front' | 'behind', bars: readonly KLinePoint[], growth: number) => void

/** Asking again won't help. `nothing` is the page's own word for an answer without columns. */
export const SubCode = { noData: '1006804', unsupported: '1006805', nothing: 'nothing' } as const

/** A page as an answer gives it: bars, newest first, and how the cursor moves on. */
interface LoadedPage {
  readonly bars: KLinePoint[]
  /** None follows. The number of its bars doesn't tell: some may have been left out. */
  readonly isLast: boolean
  moveCursor(): void
}

const noBars = () => new ApiError('Error', SubCode.noData, '')
/** Columns without bars mean that there are none; no columns at all is a failure. */
const notAPage = (answer: unknown) => (answer ? noBars() : new ApiError('Error', SubCode.nothing, ''))

/** Nothing is beyond the time that was asked for. Any other failure doesn't tell. */
export const isNoData = (error: unknown): boolean => error instanceof ApiError && error.subCode === SubCode.noData

export type KLineLoader = ReturnType<typeof useKLineLoader>
export type GetStockData = KLineLoader['getStockData']

export function useKLineLoader() {
  const chart = useChartStore()
  const variety = useVarietyStore()
  const { panelData } = chart

  /** User-made periods have a second cursor, which the service sets (ms). */
  function requestOf(
    period: Period,
    panel: _PanelParam,
    type: Direction,
    beginTimestamp: number,
    customCursor: number,
  ) {
    return {
      ...(period.delete && { beginTime: Math.trunc(customCursor / 1000) }),
      beginTimestamp,
      peiod: period.peiod,
      period: period.peiod,
      periodNum: period.periodNum,
      size: pageSize,
      symbolId: variety.currentStock.symbolId,
      exType: panel.adjustment,
      type,
    }
  }

  type Request = ReturnType<typeof requestOf>

  /** Only the series' newest bar is asked for it, so it does no harm on others. */
  function markNewest(bars: KLinePoint[], rule: typeof outsideTheBar, columns: KLineColumns, period: Period): void {
    const day = { volume: columns.vol ?? columns.volTick ?? 0, turnOver: columns.turnOver ?? 0 }
    if (bars.length > 0) Object.assign(bars[0], rule(bars[0], day, period.peiod, period.periodNum))
  }

  async function loadStandardPage(request: Request, period: Period, panel: _PanelParam, signal: AbortSignal) {
    const columns = await quotesApi.getOrvKLineData(request, signal)
    if (!columns?.t) throw notAPage(columns)
    const isTick = period.peiod === PeriodUnit.tick
    const factor = isTick ? 1 : 1000
    const bars = standardBars(columns, isTick, (start) => createdEndTime(start, period, panel.name))
    markNewest(bars, outsideTheBar, columns, period)
    const isLast = columns.t.length < pageSize
    const page: LoadedPage = {
      bars,
      isLast,
      moveCursor() {
        if (request.type === Direction.newer) {
          panelData.firstTime = columns.te[0] * factor
          panelData.newFinish = isLast
        } else {
          panelData.lastTime = columns.t[columns.t.length - 1] * factor
          panelData.oldFinish = isLast
        }
      },
    }
    return { page, precision: columns.precision }
  }

  async function loadCustomPage(request: Request, period: Period, panel: _PanelParam, signal: AbortSignal) {
    const isNewer = request.type === Direction.newer
    const columns = await quotesApi.getCustomIntervalKline(request, signal)
    if (!columns?.st) throw notAPage(columns)
    const all = customBars(columns, (end, aggregated, isNewest) =>
      adjustCustomBarEnd(end, aggregated, columns.beginTime, isNewest, period, panel.name),
    )
    // The service pages by its own blocks, which may reach past the time asked for.
    const bars = all.filter(({ t, te }) => (isNewer ? te >= request.beginTimestamp : t <= request.beginTimestamp))
    markNewest(bars, outsideTheCustomBar, columns, period)
    const isLast = !columns.nextStatus
    const page: LoadedPage = {
      bars,
      isLast,
      moveCursor() {
        const next = (columns.nextTime ?? 0) * 1000
        if (isNewer) {
          panelData.newFinish = isLast
          panelData.customFirstTime = next
          if (bars.length > 0) panelData.firstTime = bars[0].te
        } else {
          panelData.oldFinish = isLast
          panelData.customLastTime = next
          if (bars.length > 0) panelData.lastTime = bars[bars.length - 1].t
        }
      },
    }
    return { page, precision: columns.precision }
  }

  /** One page by the period's own way; user-made periods have a service of their own. */
  const loadPage = (request: Request, period: Period, panel: _PanelParam, signal: AbortSignal) =>
    (period.delete ? loadCustomPage : loadStandardPage)(request, period, panel, signal)

  /**
   * Asks for one page. Nothing when it refuses; else a promise of the page's bars, of true for a request that was
   * cancelled, or a rejection. With `silent` the caller shows what went wrong.
   */
  function getStockData(
    type: Direction = Direction.older,
    handle?: PageHandler,
    silent = false,
  ): Promise<KLinePoint[] | true> | undefined {
    const isFinished = type === Direction.newer ? panelData.newFinish : panelData.oldFinish
    const panel = currentPanel()
    if (panelData.loading || isFinished || !panel || !panelData.init) return undefined
    panelData.loading = true
    showLoading(panel)
    return load(type, panel, panelData.signal, handle, silent)
  }

  /** What went wrong before counts no more. */
  function showLoading({ name }: _PanelParam): void {
    webChart_ShowNoData(name, noDataType.none)
    webChart_ShowLoading(name, true, panelData.fLoading ? loadType.first : loadType.loadMore)
  }

  /** Asks for a page once there may be one. Nothing when the chart has been led elsewhere. */
  async function askForPage(type: Direction, panel: _PanelParam, signal: AbortSignal) {
    await variety.untilBarsMayCome()
    if (signal.aborted) return undefined
    if (webChart_HasLoadFailed(panel.name)) showLoading(panel)
    // Another device may have brought another period meanwhile.
    const period = chart.getPeriodByName()
    const isNewer = type === Direction.newer
    const upTo = (time: number) => Math.min(time, variety.marketTime())
    const from = isNewer ? panelData.firstTime : upTo(panelData.lastTime)
    const customFrom = isNewer ? panelData.customFirstTime : upTo(panelData.customLastTime)
    const answer = await loadPage(requestOf(period, panel, type, from, customFrom), period, panel, signal)
    return signal.aborted ? undefined : { ...answer, period }
  }

  async function load(
    type: Direction,
    panel: _PanelParam,
    signal: AbortSignal,
    handle: PageHandler | undefined,
    silent: boolean,
  ): Promise<KLinePoint[] | true> {
    try {
      const answer = await askForPage(type, panel, signal)
      if (!answer) return true
      const { page, precision, period } = answer
      page.moveCursor()
      if (precision !== undefined) webChart_PanelChangePrecision(panel.name, precision)
      if (page.bars.length === 0) throw noBars()
      addPage(page.bars, type, panel, period, handle)
      variety.noteBars()
      return page.bars
    } catch (error) {
      if (signal.aborted) return true
      const failure = error instanceof ApiError ? error : new ApiError('Error', '', String(error))
      if (!(error instanceof ApiError)) console.error(error)
      showFailure(failure, type, panel, silent)
      throw failure
    } finally {
      if (!signal.aborted) {
        panelData.loading = false
        panelData.fLoading = false
        panel.period = chart.currentPeriod.name
        variety.addHeldTicks()
        if (!silent) webChart_ShowLoading(panel.name, false)
      }
    }
  }

  function addPage(
    bars: KLinePoint[],
    type: Direction,
    panel: _PanelParam,
    period: Period,
    handle?: PageHandler,
    gapStart?: number,
  ): void {
    panelData.dataCount += bars.length
    panelData.newestTime = Math.max(panelData.newestTime, bars[0].t)
    handle?.('front', bars, 0)
    panel.period = period.name
    const before = webChart_GetPanelPoints(panel.name).length
    webChart_addPoints(panel, bars, type, gapStart)
    markFirstBar(panel)
    webChart_CalcAllIndexData(panel.name, true)
    webChart_CalcAllDrawObj(panel.name)
    const isFirst = !panelData.initLoaded
    panelData.initLoaded = true
    panelData.spot = undefined
    handle?.('behind', bars, webChart_GetPanelPoints(panel.name).length - before)
    webChart_refresh_now(panel)
    // The redraw tells what is visible, and so whether the view needs the next page.
    setTimeout(() => webChart_TryNeedMoreData(panel), 10)
    webChart_ShowNoData(panel.name, noDataType.none)
    if (isFirst) pageHooks.webChart_create_boundaryLine?.()
  }

  /** Once nothing is older, whichever page has brought the market's first bar. */
  function markFirstBar({ name }: _PanelParam): void {
    const oldest = webChart_GetPanelPoints(name).at(-1)
    if (oldest && panelData.oldFinish) oldest.isFirst = true
  }

  function showFailure(error: ApiError, type: Direction, panel: _PanelParam, silent: boolean): void {
    const { code, subCode } = error
    // Behind a newer page that failed there are bars: ticks would leave them out if the chart counted as up to date.
    if (type === Direction.newer) panelData.newFinish = isNoData(error)
    else panelData.oldFinish = isNoData(error)
    if (subCode === SubCode.unsupported) chart.notSupport = true
    if (panelData.oldFinish && panelData.dataCount > 0) {
      markFirstBar(panel)
      webChart_CalcAllIndexData(panel.name, true)
      webChart_refresh_now(panel)
    }
    if (!silent && panelData.dataCount <= 1) {
      webChart_ClearPointsInPanel(panel.name)
      webChart_ShowNoData(panel.name, noDataKind(code, subCode))
    }
  }

  /** One page from a time on; it is empty when the market has been closed since. */
  async function pageSince(from: number, period: Period, panel: _PanelParam, signal: AbortSignal) {
    try {
      const request = requestOf(period, panel, Direction.newer, from, from)
      return (await loadPage(request, period, panel, signal)).page
    } catch (error) {
      if (isNoData(error)) return { bars: [], isLast: true }
      throw error
    }
  }

  const barsSince = async (...asked: Parameters<typeof pageSince>) => (await pageSince(...asked)).bars

  /**
   * Loads the bars from `gapStart` on, where ticks may have been missed, and merges them without a word on the screen.
   * Whoever looks at older bars stays on them. False when so many are missing that whoever looks at the newest ones has them
   * sooner from a chart that is loaded anew.
   */
  async function fillGap(gapStart: number): Promise<boolean> {
    const panel = currentPanel()
    if (!panel) return true
    const { signal } = panelData
    panelData.loading = true
    const period = chart.getPeriodByName()
    try {
      for (let from = gapStart; ; ) {
        const { bars, isLast } = await pageSince(from, period, panel, signal)
        if (signal.aborted || bars.length === 0) return true
        const looksBack = panel.first_element_idx > 0
        if (!isLast && !looksBack) return false
        const keepView: PageHandler = (stage, _, growth) => {
          if (stage === 'behind' && looksBack) keepPlace(panel, growth)
        }
        addPage(bars, Direction.newer, panel, period, keepView, gapStart)
        if (isLast || bars[0].t <= from) return true
        from = bars[0].t
      }
    } finally {
      if (!signal.aborted) {
        panelData.loading = false
        variety.addHeldTicks()
        // Who comes back from a replay sees that they are awaited.
        webChart_ShowLoading(panel.name, false)
        // Meanwhile the view may have wanted older ones.
        setTimeout(() => webChart_TryNeedMoreData(panel), 10)
      }
    }
  }

  return { getStockData, barsSince, fillGap }
}

/** Takes the bars off the chart, right before others come. */
export function clearBars(): void {
  const panel = currentPanel()
  if (panel) webChart_ClearPointsInPanel(panel.name)
}

/** Nobody waits for this load; what went wrong shows on the chart. */
export function unlessFailed(load: Promise<unknown> | undefined): void {
  load?.catch(() => {})
}

/** Which picture a failed first page shows. */
function noDataKind(code: string, subCode: string): NoDataType {
  if (subCode === SubCode.noData) return noDataType.noBars
  if (subCode === SubCode.unsupported) return noDataType.unsupported
  return code === 'Network' ? noDataType.offline : noDataType.failed
}
