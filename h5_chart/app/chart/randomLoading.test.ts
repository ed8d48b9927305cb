/**
 * Random sequences of user actions, failures and replays, most of them while bars are loading. The chart must never
 * show bars of another symbol or period. In the end, it must show the bars of what the user chose last, without gaps.
 * Each sequence is created from a seed, so it is the same in every run.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { lastTick } from '../../../standin/market/market'
import type { Unit } from '../../../standin/market/slots'
import { symbolById } from '../../../standin/market/symbols'
import { standardBars } from '../../../standin/services/bars'
import { quoteOf } from '../../../standin/services/quotes'
import {
  engine,
  panelPointsMap,
  webChart_msgType,
  webChart_refresh_now,
  webChart_SetMainPanelXOffset,
  webChart_TryNeedMoreData,
} from '../../webchart/engine'
import { clearCharts } from '../../webchart/testing/fixtures'
import { eventBus } from '../eventBus'
import { ApiError, noResponseError } from '../net/client'
import { quotesApi } from '../net/quotesApi'
import { tradeApi } from '../net/tradeApi'
import type { SnapshotRecord, Stock } from '../records'
import { useReplayController } from '../replay/controller'
import { currentPanel, useChartStore } from '../stores/chart'
import { useMainStore } from '../stores/main'
import { TermsState, viewTargetOf } from '../stores/panelData'
import { usePriceFeed } from '../stores/priceFeed'
import { useReplayStore } from '../stores/replay'
import { useVarietyStore } from '../stores/variety'
import { Adjustment, FullType } from '../tables/chartSettings'
import { services, startLivePage } from '../testing/livePage'

const hour = 3_600_000
const symbols = ['5701', '5702', '5601']
const periods = ['M1', 'M5', 'H1']
/**
 * Because `known` stands twice among five entries, a random pick returns the terms in two of five
 * requests, and each of the other outcomes in one of five.
 */
const termsResponses = ['known', 'known', 'empty', 'lost', 'refused']
/** Delays after a step, in ms. The services take 700 ms to respond. */
const delays = [0, 100, 400, 800, 3000]
/**
 * Copied when the module loads, before a test replaces a property of `services`.
 * `Object.assign(services, defaultServices)` later ends the simulated failures, but it restores
 * only properties that exist at this moment.
 */
const defaultServices = { ...services }

/**
 * Set once in `beforeAll` and shared by all tests. The stores and the clock also carry over from
 * one test to the next, so each test begins with `steps.open()`.
 */
let controller: ReturnType<typeof startLivePage>['controller']
let replayController: ReturnType<typeof useReplayController>

beforeAll(() => {
  const page = startLivePage(Date.UTC(2026, 2, 18, 14, 20))
  controller = page.controller
  replayController = useReplayController(page.loader)
  useMainStore().uid = '1'
  vi.spyOn(quotesApi, 'getStockKLineTimeRange').mockResolvedValue([])
  vi.spyOn(tradeApi, 'getTradeSymbolInReplay').mockResolvedValue({ symbolId: '' })
})
afterAll(() => {
  clearCharts()
  vi.restoreAllMocks()
  vi.useRealTimers()
})

/**
 * Returns a generator whose numbers depend only on the seed. The state stays below 2 ** 31, so a
 * result is at least 0 and less than 1, and an index computed from it can't reach the length of a
 * list. With seed 1, the first state is 1,103,527,590 and the result about 0.514, which selects
 * index 1 of three symbols.
 */
function randomFrom(seed: number): () => number {
  let state = seed
  return () => {
    state = (state * 1_103_515_245 + 12_345) % 2 ** 31
    return state / 2 ** 31
  }
}

/** The chart that the user wants to see. */
interface ExpectedChart {
  symbolId: string
  period: string
  adjustment: number
  /** Undefined for the newest bars. */
  time?: number
}

/**
 * Creates the steps for random sequences, such as a change of the period or a reconnection. Steps that change what the
 * user wants to see also update `expected`.
 */
function createSteps(
  expected: ExpectedChart,
  pickFrom: <Item>(list: readonly Item[]) => Item,
): Record<string, () => unknown> {
  const symbolStore = useVarietyStore()
  // Changes `expected` in place and returns it. The time is cleared first, so a step that passes
  // no time expects the newest bars again. For example, a change of the period after a jump to a
  // date drops that date.
  const expectChart = (changes: Partial<ExpectedChart>) => Object.assign(expected, { time: undefined }, changes)
  // During a replay, the wrapped step does nothing and leaves `expected` as it is, so the chart
  // must return to that state when the replay ends.
  const onLiveChart = (step: () => unknown) => () => !useReplayStore().isReplay && step()
  return {
    open() {
      const stock = { symbolId: pickFrom(symbols), close: '7', time: Date.now() }
      // This step isn't wrapped in `onLiveChart`, so it can be chosen during a replay and has to
      // end it before it opens another symbol.
      replayController.quitReplay()
      useChartStore().resetPanelData()
      symbolStore.updateStock({}, { isChange: true })
      symbolStore.updateStock(stock, { isChange: true })
      controller.createPanelParam()
      // In full screen, the symbol opens with the period and the adjustment of its saved chart.
      const { period, adjustment } = currentPanel()!
      expectChart({ symbolId: stock.symbolId, period, adjustment })
    },
    symbol: onLiveChart(() => {
      // Choosing the symbol that is already expected isn't a change, so an expected time from an
      // earlier step remains valid.
      const symbolId = pickFrom(symbols)
      if (symbolId === expected.symbolId) return
      controller.changeStock({ symbolId })
      // The panel may still have the previous symbol.
      expectChart({
        symbolId,
        adjustment: symbolStore.isSymbolOnChart() ? currentPanel()!.adjustment : Adjustment.NONE,
      })
    }),
    period: onLiveChart(() => controller.changePeriod({ name: expectChart({ period: pickFrom(periods) }).period })),
    date: onLiveChart(() => {
      const time = Date.now() - pickFrom([30, 100, 400]) * hour
      expectChart({ time })
      controller.kLineJump(time)
    }),
    newest: onLiveChart(() => {
      const isLoaded = controller.onChartMsg(webChart_msgType.SCROLL_TO_NEW)
      // The expected time is cleared only if the controller returns a falsy value. Otherwise the
      // earlier target still counts.
      if (!isLoaded) expectChart({})
    }),
    adjustment: onLiveChart(() => {
      // Assigned directly instead of through `expectChart`, which would clear the time. A user who
      // is looking at older bars must still see them after a change of the adjustment.
      expected.adjustment = pickFrom([Adjustment.NONE, Adjustment.FORWARD])
      controller.changeAdjustment(expected.adjustment)
    }),
    // Changing the account, toggling a replay, retrying, reconnecting and reloading don't touch
    // `expected`. Whatever they load, the chart must end with the same symbol, period, adjustment
    // and position as before.
    account: () => symbolStore.changeAccount(true),
    replay: () => (useReplayStore().isReplay ? replayController.quitReplay() : replayController.openReplay()),
    older: onLiveChart(() => {
      const { panelData } = useChartStore()
      const panel = currentPanel()
      // Before the new bars arrive, this would only move the old ones.
      if (!panel || panelData.dataCount === 0) return
      webChart_SetMainPanelXOffset(panel, panel.xOffset + 100 * panel.wItem)
      webChart_refresh_now(panel)
      webChart_TryNeedMoreData(panel)
      // The target is read from the chart after it has moved, as the distance in time depends on
      // the bars. If there is no target, the newest bars are expected.
      expectChart({ time: viewTargetOf(panelData)?.time })
    }),
    retry: () => document.querySelector<HTMLElement>('.no-data button')?.click(),
    reconnection: () => eventBus.emit('tick_socket_opened'),
    reload: () => eventBus.emit('reloadChart'),
  }
}

/** Checks that the newest bars of the chart are those of the market for its symbol and period, without gaps. */
function expectMarketBars(message: string): void {
  const chart = useChartStore()
  const panel = currentPanel()
  // Without bars or during a replay there is nothing to compare, so the check passes. Tests that
  // need bars must also check `dataCount`.
  if (!panel?.stock || chart.panelData.dataCount === 0 || useReplayStore().isReplay) return
  const size = 300
  const shownTimes = panelPointsMap[panel.name].slice(0, size).map(({ t }) => t)
  const { peiod, periodNum } = chart.getPeriodByName(panel.period)
  const period = peiod as Unit
  const request = { peiod: period, period, periodNum, size, symbolId: panel.stock.symbolId, type: 0 } as const
  // The comparison begins at the newest bar on the chart, not at the current time, so bars that
  // are merely out of date pass here. The service counts in seconds, the chart in milliseconds.
  const marketTimes = standardBars(request, shownTimes[0] + 1, Date.now()).t.map((time) => time * 1000)
  // The chart may have fewer than 300 bars, so the market's list is cut to the same length. A gap
  // shifts all later entries: 14:20, 14:18 doesn't equal 14:20, 14:19.
  expect(shownTimes, message).toEqual(marketTimes.slice(0, shownTimes.length))
}

/**
 * The asynchronous variant also lets promises settle between timers, which the simulated responses
 * need to reach the chart.
 */
const wait = (ms: number) => vi.advanceTimersByTimeAsync(ms)

/** Sends the latest tick. Its time is wrong by `timeError` ms. */
function tick(timeError = 0): void {
  // Uses the symbol in the store, not the expected one, so a symbol must be open. Only the time is
  // falsified; the price remains that of the market.
  const { stock, updateStock } = useVarietyStore()
  const symbol = symbolById(stock.symbolId!)!
  const latestTick = lastTick(symbol, Date.now())
  if (latestTick) updateStock({ ...quoteOf(symbol, latestTick), time: latestTick.time + timeError }, { isTick: true })
}

const seeds = Array.from({ length: 40 }, (_, i) => i + 1)

test.each(seeds)('after random sequence %i, the chart shows what the user chose last', async (seed) => {
  const random = randomFrom(seed)
  // The application's own calls of `Math.random` take numbers from the same generator as the
  // steps. That keeps a sequence repeatable, but an additional call anywhere changes all steps
  // after it.
  vi.spyOn(Math, 'random').mockImplementation(random)
  const pickFrom = <Item>(list: readonly Item[]): Item => list[Math.floor(random() * list.length)]
  const stepLog: string[] = []
  const describeSteps = () => stepLog.join(' ')
  services.termsResponse = (terms: Stock) => {
    const response = pickFrom(termsResponses)
    // Logged in parentheses between the names of the steps, so that the message of a failed check
    // shows which response came after which step.
    stepLog.push(`(${response})`)
    if (response === 'lost') throw noResponseError()
    if (response === 'refused') throw new ApiError('1', '', '')
    return response === 'known' ? terms : undefined
  }
  services.nextBarsError = () => (random() < 0.1 ? noResponseError() : undefined)
  const expected: ExpectedChart = { symbolId: '', period: '', adjustment: Adjustment.NONE }
  const steps = createSteps(expected, pickFrom)
  useChartStore().toggleChartFull(FullType.NONE, false)
  steps.open()
  for (let i = 0; i < 12; i++) {
    const name = pickFrom(Object.keys(steps))
    stepLog.push(name)
    steps[name]()
    // Checked immediately after the step, while its response is still pending, and again after the
    // delay. After 0, 100 or 400 ms the next step overtakes the response; after 800 ms it has
    // usually arrived.
    expectMarketBars(describeSteps())
    await wait(pickFrom(delays))
    tick()
    expectMarketBars(describeSteps())
  }
  // From here on, no request fails on purpose. The wait gives the chart time to recover by itself
  // before the result is checked.
  Object.assign(services, defaultServices)
  replayController.quitReplay()
  await wait(40_000)
  const { panelData } = useChartStore()
  const canRetry = document.querySelector('.no-data button') !== null
  expect(panelData.dataCount > 0 || canRetry, `${describeSteps()}: neither bars nor a retry button`).toBe(true)
  steps.retry()
  await wait(10_000)
  // No tick has arrived for a while, so the newest bars must come from the service.
  const requestedAt = Date.now()
  eventBus.emit('barsMissed')
  await wait(10_000)
  const panel = currentPanel()!
  expect(panelData, describeSteps()).toMatchObject({
    contractTerms: TermsState.known,
    loading: false,
    initLoaded: true,
  })
  const { symbolId, period, adjustment, time } = expected
  expect([panel.stock?.symbolId, panel.period, panel.adjustment], describeSteps()).toEqual([
    symbolId,
    period,
    adjustment,
  ])
  expectMarketBars(describeSteps())
  const middleTime = viewTargetOf(panelData)?.time
  // If a time is expected but the chart has no target, `Number(undefined)` is NaN, and the
  // comparison in the other branch fails as intended.
  if (time === undefined) {
    expect(middleTime, describeSteps()).toBe(undefined)
    expect(panelPointsMap[panel.name][0].te, describeSteps()).toBeGreaterThan(requestedAt)
  } else {
    // The market may have been closed at that time.
    expect(Math.abs(Number(middleTime) - time), describeSteps()).toBeLessThan(60 * hour)
  }
})

test('bars that the service refused to one account are loaded after a change to another account', async () => {
  // This `pickFrom` returns the first entry, so `open` selects 5701 and `period` selects M1.
  const steps = createSteps({ symbolId: '', period: '', adjustment: Adjustment.NONE }, ([first]) => first)
  steps.open()
  await wait(5000)
  services.nextBarsError = () => new ApiError('1', '', '')
  steps.period()
  await wait(5000)
  const { panelData } = useChartStore()
  expect(panelData.dataCount).toBe(0)
  // The failures must end before the account changes, because that change is what has to trigger
  // the new request.
  Object.assign(services, defaultServices)
  steps.account()
  await wait(5000)
  expect(panelData.dataCount).toBeGreaterThan(0)
})

test('a tick with a wrong time stops the candles for at most ten seconds, and reloads the chart only once if the reload fails', async () => {
  const steps = createSteps({ symbolId: '', period: '', adjustment: Adjustment.NONE }, ([first]) => first)
  steps.open()
  steps.period()
  await wait(5000)
  /** Sends a tick each second. Only every tenth one arrives in time. */
  const sendTicks = async (seconds: number) => {
    for (let i = 1; i <= seconds; i++) {
      await wait(1000)
      tick(i % 10 === 0 ? 0 : -10_000)
    }
  }
  const onReload = vi.fn()
  eventBus.on('reloadChart', onReload)
  await sendTicks(60)
  expect(onReload, 'without a wrong time').not.toHaveBeenCalled()

  const panel = currentPanel()!
  // Remembered before `older` moves the chart, so that the test can return to the newest bars
  // later.
  const { xOffset } = panel
  steps.older()
  tick(8 * hour)
  await sendTicks(10)
  expect(onReload, 'while the user is looking at older bars').not.toHaveBeenCalled()
  webChart_SetMainPanelXOffset(panel, xOffset)
  webChart_refresh_now(panel)
  await sendTicks(10)
  expectMarketBars('after a wrong tick')
  expect(panelPointsMap[panel.name][0].c).toBe(Number(useVarietyStore().stock.close))
  expect(engine.clockLag).toBeLessThan(1000)

  tick(8 * hour)
  const symbolStore = useVarietyStore()
  const symbol = symbolById(symbolStore.stock.symbolId!)!
  vi.mocked(quotesApi.getSnapshotByIds).mockImplementation(async () => {
    const latestTick = lastTick(symbol, Date.now())!
    return [{ ...quoteOf(symbol, latestTick), time: Math.floor(latestTick.time / 1000) } as unknown as SnapshotRecord]
  })
  // No tick is sent during the next minute, so only the requested snapshots can correct the wrong
  // time.
  symbolStore.startPricePolling()
  await wait(60_000)
  expect(symbolStore.isPriceStale, 'if only requested prices arrive after a wrong tick').toBe(false)
  expectMarketBars('with requested prices')
  expect(panelPointsMap[panel.name][0].c).toBe(Number(symbolStore.stock.close))
  usePriceFeed().isTickFeedDown = false
  vi.mocked(quotesApi.getSnapshotByIds).mockResolvedValue([])

  services.nextBarsError = noResponseError
  tick(8 * hour)
  // Forgets the reloads of the earlier phases, so that only those during the next 120 seconds are
  // counted.
  onReload.mockClear()
  await sendTicks(120)
  expect(onReload, 'while each reload fails').toHaveBeenCalledOnce()
  Object.assign(services, defaultServices)
  eventBus.off('reloadChart', onReload)
})

test('a tick with a wrong time in a break in trading doesn’t keep the chart from opening bars', async () => {
  // Noon in New York.
  vi.setSystemTime(Date.UTC(2026, 2, 19, 16))
  const steps = createSteps({ symbolId: '', period: '', adjustment: Adjustment.NONE }, ([first]) => first)
  steps.open()
  steps.period()
  controller.changeStock({ symbolId: '5801' })
  await wait(70_000)
  tick()
  tick(8 * hour)
  // With M1 bars, 70 seconds include at least one start of a minute, so a new bar is due even
  // though no trade takes place.
  for (let i = 0; i < 70; i++) {
    await wait(1000)
    tick()
  }
  expectMarketBars('after a wrong tick')
  expect(panelPointsMap[currentPanel()!.name][0].te).toBeGreaterThan(Number(useVarietyStore().stock.time))
})
