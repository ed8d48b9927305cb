/** Whatever comes between a live chart and its newest bars: afterwards none is missing. */
import { createPinia, setActivePinia } from 'pinia'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { lastTick } from '../../../standin/market/market'
import type { Unit } from '../../../standin/market/slots'
import { symbolById } from '../../../standin/market/symbols'
import { barCalls, standardPage } from '../../../standin/services/bars'
import type { Call } from '../../../standin/services/calls'
import { contractOf } from '../../../standin/services/contracts'
import { quoteOf } from '../../../standin/services/quotes'
import { webChart_ChangePanelRateLevel } from '../../webchart/axes/viewport'
import {
  createIndicator,
  indexDataMap,
  loadKinds,
  panelPointsMap,
  webChart_CalcAllIndexData,
  webChart_CreateKLineDrawObj,
  webChart_CreatePanelParam,
  webChart_DeletePanel,
  webChart_NewIndexType,
  webChart_refresh_now,
  webChart_registerMsgHandler,
  webChart_SetMainPanelXOffset,
  webChart_ToolType,
  webChart_TryNeedMoreData,
} from '../../webchart/engine'
import { startChartPage } from '../../webchart/testing/chartPage'
import { clearCharts } from '../../webchart/testing/fixtures'
import { useChartController } from '../chart/controller'
import { useKLineLoader } from '../chart/historyLoader'
import { watchMissedTicks } from '../chart/missedTicks'
import { followPanel } from '../chart/showSaved'
import { eventBus } from '../eventBus'
import { ApiError, noAnswer, requestCancel } from '../net/client'
import { quotesApi } from '../net/quotesApi'
import { tradeApi } from '../net/tradeApi'
import type { CustomKLineColumns, KLineColumns } from '../records'
import { currentPanel, useChartStore } from '../stores/chart'
import { useReplayStore } from '../stores/replay'
import { useVarietyStore } from '../stores/variety'
import { ReplayMode } from '../tables/replay'
import { bringLiveChartBack, catchUp, type LiveChart, putLiveChartAside } from './liveChart'

const bitcoin = symbolById('5701')!
const stock = { symbolId: bitcoin.id }
const minute = 60_000
const answerTime = 700

let controller: ReturnType<typeof useChartController>
let live: LiveChart | undefined
let hasFailure = false
/** Where the pages began that were asked for. */
const asked: number[] = []

const answer = <Answer>(make: () => unknown, signal?: AbortSignal) =>
  Promise.race([
    new Promise((done) => setTimeout(done, answerTime)).then(make) as Promise<Answer>,
    new Promise<never>((_, reject) => {
      signal?.addEventListener('abort', () => reject(new ApiError(requestCancel, '', '')))
    }),
  ])

function page<Columns>(path: string, request: Readonly<Record<string, unknown>>, signal?: AbortSignal) {
  asked.push(Number(request.beginTimestamp))
  return answer<Columns>(() => {
    const fails = hasFailure
    hasFailure = false
    if (fails) throw noAnswer()
    return barCalls[path]({ body: request, clock: { now: Date.now } } as Call)
  }, signal)
}

beforeAll(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'], now: Date.UTC(2026, 2, 18, 14, 20) })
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
  vi.spyOn(tradeApi, 'getTradeSymbol').mockImplementation((_, signal) => answer(() => contractOf(bitcoin), signal))
  setActivePinia(createPinia())
  startChartPage()
  const variety = useVarietyStore()
  Object.assign(variety, { stock: { ...stock }, replayStock: { ...stock } })
  vi.spyOn(variety, 'getVarietyData').mockImplementation(() => variety.getSymbolData())
  const loader = useKLineLoader()
  controller = useChartController(loader.getStockData, () => {})
  webChart_registerMsgHandler('chart', controller.onChartMsg)
  eventBus.on('reloadChart', () => controller.reloadBars())
  watchMissedTicks(loader.fillGap, controller.clearDataLoadNew)
  const chart = useChartStore()
  chart.panelData.panelName = 'main'
  chart.curUtc = { label: 'UTC', value: 0 }
  const panel = webChart_CreatePanelParam('main', { period: 'M1', cur_utc: 0, stock })
  webChart_CreateKLineDrawObj(panel)
  followPanel(panel)
  chart.noteOpened()
})
afterAll(() => {
  clearCharts()
  vi.restoreAllMocks()
  vi.useRealTimers()
})

function tick(): void {
  const news = lastTick(bitcoin, Date.now())!
  useVarietyStore().updateStock({ ...quoteOf(bitcoin, news), time: news.time }, { isTick: true })
}

/** No tick comes meanwhile. */
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms)

function changeReplay(): void {
  const replay = useReplayStore()
  if (live) {
    replay.$patch({ replayMode: ReplayMode.NONE })
    webChart_DeletePanel('replay')
    bringLiveChartBack(live)
    catchUp(live)
    live = undefined
    return
  }
  live = putLiveChartAside()
  replay.$patch({ replayMode: ReplayMode.DRILL })
  useChartStore().panelData.panelName = 'replay'
  followPanel(webChart_CreatePanelParam('replay', { period: 'M1', cur_utc: 0, stock, isReplay: true }))
  panelPointsMap.replay = live!.bars.slice(200)
}

const steps = {
  /** Half of an answer's time, as after each step. */
  moment: () => {},
  wait: () => pass(5000),
  replay: changeReplay,
  cut: async () => {
    await pass(10 * minute)
    eventBus.emit('tick_socket_opened')
  },
  night: async () => {
    const hidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(true)
    document.dispatchEvent(new Event('visibilitychange'))
    await pass(180 * minute)
    hidden.mockRestore()
    document.dispatchEvent(new Event('visibilitychange'))
    eventBus.emit('tick_socket_opened')
  },
  failure: () => {
    hasFailure = true
  },
  back: () => {
    const panel = currentPanel()!
    webChart_SetMainPanelXOffset(panel, panel.xOffset + 350 * panel.wItem)
    webChart_refresh_now(panel)
    webChart_TryNeedMoreData(panel)
  },
} satisfies Record<string, () => unknown>

/** The market's last bars that the chart leaves out. */
function missingBars(): string[] {
  const { peiod, periodNum } = useChartStore().currentPeriod
  const request = { peiod: peiod as Unit, period: peiod as Unit, periodNum, size: 1000, symbolId: bitcoin.id } as const
  const shown = panelPointsMap.main.map(({ t }) => t)
  return standardPage({ ...request, type: 0 }, shown[0], Date.now())
    .t.map((time) => (peiod === -2 ? time : time * 1000))
    .filter((time) => time >= shown[shown.length - 1] && !shown.includes(time))
    .map((time) => new Date(time).toISOString())
}

/** Takes the steps at half the time of an answer, each with a tick after it, and lets what is under way come to its end. */
async function takeSteps(period: string, order: string): Promise<void> {
  controller.changePeriod({ name: period })
  await steps.wait()
  asked.length = 0
  for (const step of order.split(' ') as (keyof typeof steps)[]) {
    await steps[step]()
    await pass(answerTime / 2)
    tick()
  }
  await pass(100 * answerTime)
}

test.each([
  ['M1', 'back replay cut failure replay'],
  ['M1', 'failure cut moment replay wait replay'],
  ['S9', 'night moment back'],
  ['S9', 'replay night replay moment back'],
])('%s, %s: no bar is missing', async (period, order) => {
  await takeSteps(period, order)
  expect(missingBars()).toEqual([])
})

test.each(['Tick', 'S9'])(
  'after a night away from older bars on %s, each page comes once, and none is wanting',
  async (period) => {
    await takeSteps(period, 'back night back')
    expect(missingBars()).toEqual([])
    webChart_TryNeedMoreData(currentPanel()!)
    expect(asked).toEqual([...new Set(asked)])
    expect(useChartStore().panelData.loading).toBe(false)
  },
)

test('an average stays on its bars while more of a night are on their way', async () => {
  await loadKinds()
  const average = createIndicator(webChart_ToolType.INDEX_TREND_MA)
  webChart_NewIndexType(average, currentPanel()!, true, false)
  await takeSteps('S9', 'back')
  const before = panelPointsMap.main.length
  await steps.night()
  await pass(1.5 * answerTime)
  expect(panelPointsMap.main.length).toBeGreaterThan(before)
  const shown = [...indexDataMap[average.name].array]
  webChart_CalcAllIndexData('main', true)
  expect(shown).toEqual(indexDataMap[average.name].array)
  await steps.wait()
})

test('after a replay, the bars of all panels are as wide as before', async () => {
  await loadKinds()
  webChart_NewIndexType(createIndicator(webChart_ToolType.INDEX_SHOCK_MACD), currentPanel()!, true, false)
  webChart_ChangePanelRateLevel(currentPanel()!, true, -1, { rateLevel: 40 })
  const widths = () => [currentPanel()!, ...currentPanel()!.child].map(({ wItem }) => wItem)
  const before = widths()
  await takeSteps('M1', 'replay replay')
  expect(widths()).toEqual(before)
})

test('a chart that has failed comes back with the line, however often the price is told meanwhile', async () => {
  hasFailure = true
  controller.changePeriod({ name: 'M5' })
  await steps.wait()
  expect(panelPointsMap.main).toHaveLength(0)
  for (let news = 0; news < 5; news++) {
    eventBus.emit('barsMissed')
    await pass(answerTime / 2)
  }
  expect(panelPointsMap.main).toHaveLength(500)

  const dead = new Promise<never>(() => {})
  vi.mocked(tradeApi.getTradeSymbol)
    .mockRejectedValueOnce(noAnswer())
    .mockReturnValueOnce(dead)
    .mockReturnValueOnce(dead)
  controller.changeStock({ symbolId: '5625' })
  for (let returns = 0; returns < 2; returns++) {
    await steps.wait()
    expect(panelPointsMap.main).toHaveLength(0)
    eventBus.emit('tick_socket_opened')
  }
  await pass(3 * answerTime)
  expect(panelPointsMap.main).toHaveLength(500)
})
