/** Whatever comes between a live chart and its newest bars: afterwards none is missing. */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { lastTick } from '../../../standin/market/market'
import type { Unit } from '../../../standin/market/slots'
import { symbolById } from '../../../standin/market/symbols'
import { standardPage } from '../../../standin/services/bars'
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
  webChart_SetMainPanelXOffset,
  webChart_ToolType,
  webChart_TryNeedMoreData,
} from '../../webchart/engine'
import { clearCharts } from '../../webchart/testing/fixtures'
import type { useChartController } from '../chart/controller'
import { followPanel } from '../chart/showSavedChart'
import { eventBus } from '../eventBus'
import { noAnswer } from '../net/client'
import { tradeApi } from '../net/tradeApi'
import { currentPanel, useChartStore } from '../stores/chart'
import { Terms } from '../stores/panelData'
import { useReplayStore } from '../stores/replay'
import { useVarietyStore } from '../stores/variety'
import { ReplayMode } from '../tables/replay'
import { asked, services, startLivePage } from '../testing/livePage'
import { bringLiveChartBack, catchUp, type LiveChart, putLiveChartAside } from './liveChart'

const bitcoin = symbolById('5701')!
const stock = { symbolId: bitcoin.id }
const minute = 60_000
const { answerTime } = services

let controller: ReturnType<typeof useChartController>
let live: LiveChart | undefined
let hasFailure = false

beforeAll(() => {
  services.troubleWithBars = () => {
    const fails = hasFailure
    hasFailure = false
    return fails ? noAnswer() : undefined
  }
  controller = startLivePage(Date.UTC(2026, 2, 18, 14, 20)).controller
  Object.assign(useVarietyStore(), { stock: { ...stock }, replayStock: { ...stock } })
  const chart = useChartStore()
  Object.assign(chart.panelData, { panelName: 'main', terms: Terms.known })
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
