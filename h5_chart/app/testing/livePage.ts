/**
 * Starts a chart page in a test. The market and the services are those of the stand-in, and respond
 * in the test's fake time.
 */
import { createPinia, setActivePinia } from 'pinia'
import { expect, vi } from 'vitest'
import { lastTick } from '../../../standin/market/market'
import { symbolById } from '../../../standin/market/symbols'
import { barCalls } from '../../../standin/services/bars'
import type { Call } from '../../../standin/services/calls'
import { contractOf } from '../../../standin/services/contracts'
import { quoteOf } from '../../../standin/services/quotes'
import { webChart_registerMsgHandler } from '../../webchart/engine'
import { startChartPage } from '../../webchart/testing/chartPage'
import { useChartController } from '../chart/controller'
import { useKLineLoader } from '../chart/historyLoader'
import { watchMissedTicks } from '../chart/missedTicks'
import { eventBus } from '../eventBus'
import { ApiError, requestCancel } from '../net/client'
import { quotesApi } from '../net/quotesApi'
import type { BarsRequest } from '../net/requests'
import { tradeApi } from '../net/tradeApi'
import type { CustomKLineColumns, KLineColumns, Stock } from '../records'
import { replayController } from '../replay/lazyController'
import { useChartStore } from '../stores/chart'
import { useReplayStore } from '../stores/replay'
import { useVarietyStore } from '../stores/variety'

/** How the services respond. Tests may change it. */
export const services = {
  /** Time until a response arrives, ms. */
  responseTime: 700,
  /** Returns the error of the next request for bars, or undefined if it should succeed. */
  nextBarsError: (): ApiError | undefined => undefined,
  /**
   * Creates the response from the contract terms. A test can replace this function by one that returns undefined, for
   * an empty response, or throws, to make the request fail.
   */
  termsResponse: (terms: Stock): Stock | undefined => terms,
}

/** The start times of all requested batches of bars. */
export const requestedTimes: number[] = []

async function respond<Response>(createResponse: () => unknown, signal?: AbortSignal): Promise<Response> {
  const { responseTime } = services
  return Promise.race([
    new Promise((done) => setTimeout(done, responseTime)).then(createResponse) as Promise<Response>,
    new Promise<never>((_, reject) => {
      signal?.addEventListener('abort', () => reject(new ApiError(requestCancel, '', '')))
    }),
  ])
}

function respondWithBars<Columns>(path: string, request: BarsRequest, signal?: AbortSignal) {
  requestedTimes.push(request.beginTimestamp)
  return respond<Columns>(() => {
    const error = services.nextBarsError()
    if (error) throw error
    try {
      return barCalls[path]({ body: request, clock: { now: Date.now } } as Call)
    } catch (refusal) {
      throw new ApiError('1', Object(refusal).subCode, '')
    }
  }, signal)
}

/** Starts the page at the time `now`, with fake timers that the test has to restore. */
export function startLivePage(now: number) {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date', 'performance'], now })
  vi.spyOn(quotesApi, 'getOrvKLineData').mockImplementation((request, signal) =>
    respondWithBars<KLineColumns>('POST /quotes/quoteData/postOrvKline', request, signal),
  )
  vi.spyOn(quotesApi, 'getCustomIntervalKline').mockImplementation((request, signal) => {
    // The service returns whole blocks of time, which may begin before the requested time.
    const beginTime = Number(request.beginTime) - (request.type ? 30 : 0)
    return respondWithBars<CustomKLineColumns>(
      'POST /quotes/customCycle/getCustomIntervalKlineByTime',
      { ...request, beginTime },
      signal,
    )
  })
  vi.spyOn(quotesApi, 'getSnapshotByIds').mockResolvedValue([])
  vi.spyOn(tradeApi, 'getTradeSymbol').mockImplementation(({ symbolId }, signal) =>
    respond(() => services.termsResponse(contractOf(symbolById(String(symbolId))!) as unknown as Stock), signal),
  )
  setActivePinia(createPinia())
  startChartPage()
  const symbolStore = useVarietyStore()
  vi.spyOn(symbolStore, 'subscribeTicks').mockReturnValue()
  vi.spyOn(symbolStore, 'getVarietyData').mockImplementation(() => symbolStore.getSymbolData())
  const loader = useKLineLoader()
  const controller = useChartController(loader.getStockData, () => replayController.value?.replayReloadData())
  webChart_registerMsgHandler('chart', controller.onChartMsg)
  eventBus.on('reloadChart', () => useReplayStore().isReplay || controller.reloadBars())
  watchMissedTicks(loader.tryFillGap, controller.clearDataLoadNew)
  useChartStore().curUtc = { label: 'UTC', value: 0 }
  return { loader, controller }
}

/** Opens a symbol at the time `now`, and waits until its bars are loaded. */
export async function openChartAt(
  now: number,
  { controller }: ReturnType<typeof startLivePage>,
  symbolId: string,
  period: string,
): Promise<void> {
  vi.setSystemTime(now)
  useChartStore().resetPanelData()
  useVarietyStore().updateStock({ symbolId }, { isChange: true })
  controller.createPanelParam(period)
  useChartStore().setPeriod(period)
  await vi.advanceTimersByTimeAsync(5000)
  expect(useChartStore().panelData.initLoaded).toBe(true)
}

/** Returns the quote of the latest trade at `time`. */
export function quoteAt(time: number) {
  const symbol = symbolById(useVarietyStore().stock.symbolId!)!
  const trade = lastTick(symbol, time)!
  return { ...quoteOf(symbol, trade), time: trade.time }
}

/** Sends a tick each second. The ticks arrive `delay` ms late. */
export async function sendTicks(seconds: number, delay = 0): Promise<void> {
  for (let i = 0; i < seconds; i++) {
    await vi.advanceTimersByTimeAsync(1000)
    useVarietyStore().updateStock(quoteAt(Date.now() - delay), { isTick: true })
  }
}
