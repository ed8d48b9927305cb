/**
 * Tests that a live chart has all its bars after interruptions: replays, lost connections, failed
 * requests and hidden pages.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { lastTick } from '../../../standin/market/market'
import type { Unit } from '../../../standin/market/slots'
import { symbolById } from '../../../standin/market/symbols'
import { standardBars } from '../../../standin/services/bars'
import { quoteOf } from '../../../standin/services/quotes'
import { webChart_ChangePanelRateLevel } from '../../webchart/axes/viewport'
import {
  createIndicator,
  handleChangeWebchartTheme,
  indexDataMap,
  loadLazyModules,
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
  webchart_kLine_theme_options,
} from '../../webchart/engine'
import { clearCharts } from '../../webchart/testing/fixtures'
import type { useChartController } from '../chart/controller'
import { applyPanelToPage } from '../chart/showSavedChart'
import { eventBus } from '../eventBus'
import { noResponseError } from '../net/client'
import { tradeApi } from '../net/tradeApi'
import { currentPanel, useChartStore } from '../stores/chart'
import { TermsState } from '../stores/panelData'
import { useReplayStore } from '../stores/replay'
import { useVarietyStore } from '../stores/variety'
import { ReplayMode } from '../tables/replay'
import { requestedTimes, services, startLivePage } from '../testing/livePage'
import { type LiveChart, loadMissingData, restoreLiveChart, suspendLiveChart } from './liveChart'

const bitcoin = symbolById('5701')!
const stock = { symbolId: bitcoin.id }
const minute = 60_000
const { responseTime } = services

let controller: ReturnType<typeof useChartController>
let suspendedChart: LiveChart | undefined
/**
 * Set by the step `failRequest`, and cleared by the first request that reads it.
 */
let failsNextRequest = false

// All tests share this page, its panel and its clock. Indicators, the period and the zoom carry
// over from one test to the next, so a test must undo what would disturb the later ones.
beforeAll(() => {
  // Clears the flag before it returns, so that one `failRequest` breaks one request and a retry
  // can succeed.
  services.nextBarsError = () => {
    const isFailure = failsNextRequest
    failsNextRequest = false
    return isFailure ? noResponseError() : undefined
  }
  controller = startLivePage(Date.UTC(2026, 2, 18, 14, 20)).controller
  // Each field gets its own copy, so that a change to the live symbol doesn't reach the symbol of
  // the replay.
  Object.assign(useVarietyStore(), { stock: { ...stock }, replayStock: { ...stock } })
  const chart = useChartStore()
  Object.assign(chart.panelData, { panelName: 'main', contractTerms: TermsState.known })
  const panel = webChart_CreatePanelParam('main', { period: 'M1', cur_utc: 0, stock })
  webChart_CreateKLineDrawObj(panel)
  applyPanelToPage(panel)
  chart.setShownVersion()
})
afterAll(() => {
  clearCharts()
  vi.restoreAllMocks()
  vi.useRealTimers()
})

/**
 * Takes the market's last tick at the current fake time, so a tick after a long pause has a much
 * later time than the one before it.
 */
function sendTick(): void {
  const tick = lastTick(bitcoin, Date.now())!
  useVarietyStore().updateStock({ ...quoteOf(bitcoin, tick), time: tick.time }, { isTick: true })
}

/** Advances the time without sending ticks. */
const passTime = (ms: number) => vi.advanceTimersByTimeAsync(ms)

/** Opens a replay, or closes the current one. */
function toggleReplay(): void {
  const replay = useReplayStore()
  // `suspendedChart` also tells whether a replay is open. Closing keeps the order of `quitReplay`:
  // leave the mode, delete the replay's panel, restore the live chart, and only then load what it
  // missed.
  if (suspendedChart) {
    replay.$patch({ replayMode: ReplayMode.NONE })
    webChart_DeletePanel('replay')
    restoreLiveChart(suspendedChart)
    loadMissingData(suspendedChart)
    suspendedChart = undefined
    return
  }
  // Must come before `panelName` changes, as in `openReplay`, because the live chart is still the
  // current one here.
  suspendedChart = suspendLiveChart()
  replay.$patch({ replayMode: ReplayMode.DRILL })
  useChartStore().panelData.panelName = 'replay'
  applyPanelToPage(webChart_CreatePanelParam('replay', { period: 'M1', cur_utc: 0, stock, isReplay: true }))
  // The replay gets its own array without the first 200 bars, so the array of the live chart stays
  // as it is.
  panelPointsMap.replay = suspendedChart!.bars.slice(200)
}

const steps = {
  /** Does nothing, because half of a response time passes after each step anyway. */
  pause: () => {},
  wait: () => passTime(5000),
  toggleReplay,
  loseConnection: async () => {
    // No ticks arrive during these ten minutes, so the bars of that time can only come from
    // requests after the reconnect.
    await passTime(10 * minute)
    eventBus.emit('tick_socket_opened')
  },
  hidePage: async () => {
    const hidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(true)
    document.dispatchEvent(new Event('visibilitychange'))
    await passTime(180 * minute)
    // The mock must be removed before the second event, so that its listeners see a visible page.
    // The reconnect comes last, as a separate trigger for loading.
    hidden.mockRestore()
    document.dispatchEvent(new Event('visibilitychange'))
    eventBus.emit('tick_socket_opened')
  },
  failRequest: () => {
    failsNextRequest = true
  },
  scrollBack: () => {
    const panel = currentPanel()!
    // Moves the chart by the width of 350 bars, and then asks the engine whether it needs older
    // ones.
    webChart_SetMainPanelXOffset(panel, panel.xOffset + 350 * panel.wItem)
    webChart_refresh_now(panel)
    webChart_TryNeedMoreData(panel)
  },
} satisfies Record<string, () => unknown>

/**
 * Returns the times of the bars that the chart lacks between its oldest and its newest bar. Only
 * checks the newest 1000 bars.
 */
function missingBars(): string[] {
  const { peiod, periodNum } = useChartStore().currentPeriod
  const request = { peiod: peiod as Unit, period: peiod as Unit, periodNum, size: 1000, symbolId: bitcoin.id } as const
  const chartTimes = panelPointsMap.main.map(({ t }) => t)
  // The service's bars serve as the reference. Their times are in seconds except for the period
  // unit -2, so the others are multiplied by 1000 to match the chart. Times before the chart's
  // last entry are not counted as missing.
  return standardBars({ ...request, type: 0 }, chartTimes[0], Date.now())
    .t.map((time) => (peiod === -2 ? time : time * 1000))
    .filter((time) => time >= chartTimes[chartTimes.length - 1] && !chartTimes.includes(time))
    .map((time) => new Date(time).toISOString())
}

/**
 * Changes the period and runs the steps. Half of a response time passes after each step, and then a tick arrives. In
 * the end, all pending responses arrive.
 */
async function runSteps(period: string, stepNames: string): Promise<void> {
  controller.changePeriod({ name: period })
  await steps.wait()
  // Forgets the requests of the first load, so that a test only sees those of its steps. The array
  // is emptied in place because it is shared with `livePage`.
  requestedTimes.length = 0
  for (const step of stepNames.split(' ') as (keyof typeof steps)[]) {
    await steps[step]()
    // A request made by one step is still unanswered when the next step begins. This makes the
    // steps overlap with loading, which is where bars could get lost.
    await passTime(responseTime / 2)
    sendTick()
  }
  await passTime(100 * responseTime)
}

// The order of the steps matters. In the first case, the replay opens while older bars are still
// loading, the connection is lost during the replay, and a request fails around its end.
test.each([
  ['M1', 'scrollBack toggleReplay loseConnection failRequest toggleReplay'],
  ['M1', 'failRequest loseConnection pause toggleReplay wait toggleReplay'],
  ['S9', 'hidePage pause scrollBack'],
  ['S9', 'toggleReplay hidePage toggleReplay pause scrollBack'],
])('no bar is missing on a chart with the period %s after the steps "%s"', async (period, stepNames) => {
  await runSteps(period, stepNames)
  expect(missingBars()).toEqual([])
})

test.each(['Tick', 'S9'])(
  'with the period %s, each batch of older bars loads once after the page was hidden for hours, and no bar is missing',
  async (period) => {
    await runSteps(period, 'scrollBack hidePage scrollBack')
    expect(missingBars()).toEqual([])
    // Asks for older bars once more. After that, no time may have been requested twice, and the
    // panel must not be stuck in its loading state.
    webChart_TryNeedMoreData(currentPanel()!)
    expect(requestedTimes).toEqual([...new Set(requestedTimes)])
    expect(useChartStore().panelData.loading).toBe(false)
  },
)

test('a moving average stays aligned with its bars while missed bars are loading', async () => {
  await loadLazyModules()
  const average = createIndicator(webChart_ToolType.INDEX_TREND_MA)
  webChart_NewIndexType(average, currentPanel()!, true, false)
  await runSteps('S9', 'scrollBack')
  const previousCount = panelPointsMap.main.length
  await steps.hidePage()
  await passTime(1.5 * responseTime)
  // Makes sure that missed bars have already been added. Otherwise the comparison below would
  // prove nothing.
  expect(panelPointsMap.main.length).toBeGreaterThan(previousCount)
  // A copy, because the full calculation may write into the same array, and the values would then
  // be compared with themselves.
  const values = [...indexDataMap[average.name].array]
  webChart_CalcAllIndexData('main', true)
  expect(values).toEqual(indexDataMap[average.name].array)
  // Lets the remaining responses arrive before the next test uses the same chart.
  await steps.wait()
})

test('a replay doesn’t change the width of the bars in any panel', async () => {
  await loadLazyModules()
  webChart_NewIndexType(createIndicator(webChart_ToolType.INDEX_SHOCK_MACD), currentPanel()!, true, false)
  // Changes the zoom first, so that a replay that resets the bars to a standard width makes the
  // test fail.
  webChart_ChangePanelRateLevel(currentPanel()!, true, -1, { rateLevel: 40 })
  const widths = () => [currentPanel()!, ...currentPanel()!.child].map(({ wItem }) => wItem)
  const previousWidths = widths()
  await runSteps('M1', 'toggleReplay toggleReplay')
  expect(widths()).toEqual(previousWidths)
})

test('a chart whose colours were replaced by those of dark mode is still dark after a replay', async () => {
  Object.assign(currentPanel()!, { _themeOption: webchart_kLine_theme_options(2) })
  handleChangeWebchartTheme(true, true)
  await runSteps('M1', 'toggleReplay toggleReplay')
  // The dark theme keeps the replaced one in `replacedTheme`. Both must survive the replay.
  expect(currentPanel()!._themeOption).toMatchObject({ type: 4, replacedTheme: { type: 2 } })
  // Returns to the light theme for the tests that follow.
  handleChangeWebchartTheme(false, true)
})

test('a chart that failed to load loads again after `barsMissed` or a reconnect, even if these events are repeated meanwhile', async () => {
  failsNextRequest = true
  controller.changePeriod({ name: 'M5' })
  await steps.wait()
  expect(panelPointsMap.main).toHaveLength(0)
  // The events come every half response time. If each of them restarted the load, no response
  // would arrive in time, and the chart would still be empty after the loop.
  for (let i = 0; i < 5; i++) {
    eventBus.emit('barsMissed')
    await passTime(responseTime / 2)
  }
  expect(panelPointsMap.main).toHaveLength(500)

  // This promise never settles, so a load that waits for it can't finish by itself. A later
  // reconnect has to get past it.
  const noResponse = new Promise<never>(() => {})
  // The first call fails and the next two hang. Calls after these use the mock's usual
  // implementation again.
  vi.mocked(tradeApi.getTradeSymbol)
    .mockRejectedValueOnce(noResponseError())
    .mockReturnValueOnce(noResponse)
    .mockReturnValueOnce(noResponse)
  controller.changeStock({ symbolId: '5625' })
  for (let reconnects = 0; reconnects < 2; reconnects++) {
    await steps.wait()
    // The chart must still be empty before each reconnect, which shows that the bars at the end
    // don't come from the first attempt.
    expect(panelPointsMap.main).toHaveLength(0)
    eventBus.emit('tick_socket_opened')
  }
  await passTime(3 * responseTime)
  expect(panelPointsMap.main).toHaveLength(500)
})
