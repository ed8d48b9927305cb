/** A chart page on the stand-in's market, whose services answer in the test's own time. */
import { createPinia, setActivePinia } from 'pinia'
import { vi } from 'vitest'
import { symbolById } from '../../../standin/market/symbols'
import { barCalls } from '../../../standin/services/bars'
import type { Call } from '../../../standin/services/calls'
import { contractOf } from '../../../standin/services/contracts'
import { webChart_registerMsgHandler } from '../../webchart/engine'
import { startChartPage } from '../../webchart/testing/chartPage'
import { useChartController } from '../chart/controller'
import { useKLineLoader } from '../chart/historyLoader'
import { watchMissedTicks } from '../chart/missedTicks'
import { eventBus } from '../eventBus'
import { ApiError, requestCancel } from '../net/client'
import { quotesApi } from '../net/quotesApi'
import { tradeApi } from '../net/tradeApi'
import type { CustomKLineColumns, KLineColumns, Stock } from '../records'
import { replayController } from '../replay/lazyController'
import { useChartStore } from '../stores/chart'
import { useReplayStore } from '../stores/replay'
import { useVarietyStore } from '../stores/variety'

/** How the services answer now; a test may change it. */
export const services = {
  /** ms */
  answerTime: 700,
  /** What goes wrong with a page of bars, or with terms. */
  troubleWithBars: (): ApiError | undefined => undefined,
  answerWithTerms: (terms: Stock): Stock | undefined => terms,
}

/** Where the pages began that were asked for. */
export const asked: number[] = []

async function answer<Answer>(make: () => unknown, signal?: AbortSignal): Promise<Answer> {
  const { answerTime } = services
  return Promise.race([
    new Promise((done) => setTimeout(done, answerTime)).then(make) as Promise<Answer>,
    new Promise<never>((_, reject) => {
      signal?.addEventListener('abort', () => reject(new ApiError(requestCancel, '', '')))
    }),
  ])
}

function page<Columns>(path: string, request: Readonly<Record<string, unknown>>, signal?: AbortSignal) {
  asked.push(Number(request.beginTimestamp))
  return answer<Columns>(() => {
    const trouble = services.troubleWithBars()
    if (trouble) throw trouble
    try {
      return barCalls[path]({ body: request, clock: { now: Date.now } } as Call)
    } catch (refusal) {
      throw new ApiError('1', Object(refusal).subCode, '')
    }
  }, signal)
}

/** Takes the time of the page in hand, which the test gives back. */
export function startLivePage(now: number) {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'], now })
  vi.spyOn(quotesApi, 'getOrvKLineData').mockImplementation((request, signal) =>
    page<KLineColumns>('POST /quotes/quoteData/postOrvKline', request, signal),
  )
  vi.spyOn(quotesApi, 'getCustomIntervalKline').mockImplementation((request, signal) => {
    // Its pages go by blocks of their own.
    const beginTime = Number(request.beginTime) - (request.type ? 30 : 0)
    return page<CustomKLineColumns>(
      'POST /quotes/customCycle/getCustomIntervalKlineByTime',
      { ...request, beginTime },
      signal,
    )
  })
  vi.spyOn(quotesApi, 'getSnapshotByIds').mockResolvedValue([])
  vi.spyOn(tradeApi, 'getTradeSymbol').mockImplementation(({ symbolId }, signal) =>
    answer(() => services.answerWithTerms(contractOf(symbolById(String(symbolId))!) as unknown as Stock), signal),
  )
  setActivePinia(createPinia())
  startChartPage()
  const variety = useVarietyStore()
  vi.spyOn(variety, 'subscribeTicks').mockReturnValue()
  vi.spyOn(variety, 'getVarietyData').mockImplementation(() => variety.getSymbolData())
  const loader = useKLineLoader()
  const controller = useChartController(loader.getStockData, () => replayController.value?.replayReloadData())
  webChart_registerMsgHandler('chart', controller.onChartMsg)
  eventBus.on('reloadChart', () => useReplayStore().isReplay || controller.reloadBars())
  watchMissedTicks(loader.fillGap, controller.clearDataLoadNew)
  useChartStore().curUtc = { label: 'UTC', value: 0 }
  return { loader, controller }
}
