/**
 * The replay: it takes the symbol on show into the past, lets the trader choose where to begin and in which period, and
 * brings the live chart back at the end. `entry.ts` makes the page's one controller when the first replay is opened.
 */
import {
  type _PanelParam,
  type ChartStock,
  type KLinePoint,
  loadType,
  panelPointsMap,
  tryNeedMoreFutureTradingTimeInXAaxis,
  webChart_addPoints,
  webChart_CreateKLineDrawObj,
  webChart_CreatePanelParam,
  webChart_DeletePanel,
  webChart_PanelChangePrecision,
  webChart_PanelChangeStock,
  webChart_refresh_now,
  webChart_ShowLoading,
  webChart_TryNeedMoreData,
  webchart_history_center,
} from '../../webchart/engine'
import { Direction, type KLineLoader, moveCursor } from '../chart/historyLoader'
import { followPanel } from '../chart/savedCharts'
import { eventBus } from '../eventBus'
import { callNative } from '../host/bridge'
import { showToast } from '../host/kit'
import { t } from '../locales/translator'
import { quotesApi } from '../net/quotesApi'
import { retryDelay } from '../net/retries'
import type { Stock } from '../records'
import { currentPanel, useChartStore } from '../stores/chart'
import { useMainStore } from '../stores/main'
import { useReplayStore } from '../stores/replay'
import { useVarietyStore } from '../stores/variety'
import { FullType } from '../tables/chartSettings'
import { comparePeriodNames, PeriodUnit } from '../tables/periods'
import { ReplayMode, ReplayState, usualSpeed } from '../tables/replay'
import { useArchive } from './archive'
import { bringLiveChartBack, type LiveChart, putLiveChartAside } from './liveChart'
import { HintKind, showHint } from './periodHint'
import { createPlayer } from './player'
import type { Challenge, SpecialTraining } from './records'
import { listenForShareText } from './shareText'
import { isOutside, type PeriodRange, randomStart, rangeOfPeriod } from './times'

/** With fewer bars there is nothing to replay; with so many, the replay begins in their middle. */
const leastBars = 3
const manyBars = 50

/** What is true of a symbol today: a replay tells none of it. The prices and terms of its own time follow. */
const todaysFields: readonly string[] = [
  ...['close', 'change', 'changeRate', 'askPrice', 'bidPrice', 'openPrice', 'prePrice', 'high', 'low', 'spreads'],
  ...['vol', 'turnOver', 'tickVol', 'tickTurnOver', 'time', '_time', 'price52WeekHigh', 'price52WeekLow', 'tradeRight'],
]
const withoutToday = (stock: Partial<Stock>): Partial<Stock> =>
  Object.fromEntries(Object.entries(stock).filter(([field]) => !todaysFields.includes(field)))

export type ReplayController = ReturnType<typeof useReplayController>

export function useReplayController(loader: KLineLoader) {
  const main = useMainStore()
  const chart = useChartStore()
  const variety = useVarietyStore()
  const replay = useReplayStore()
  const player = createPlayer(loader)
  let live: LiveChart | undefined

  function takeStock(stock: Partial<Stock>): void {
    variety.setReplayStock(withoutToday(stock))
    replay.kLineTimeRange = []
  }

  /** Which times each period has bars of. Without them no other times can be chosen, so it is tried until they are there. */
  async function loadTimeRanges(failures = 0): Promise<readonly PeriodRange[] | undefined> {
    const { symbolId = '' } = variety.replayStock
    const isWanted = () => replay.isReplay && variety.replayStock.symbolId === symbolId
    try {
      const { periodList } = await quotesApi.getStockKLineTimeRange({ symbolId })
      if (isWanted()) replay.kLineTimeRange = periodList
      return periodList
    } catch {
      setTimeout(() => isWanted() && loadTimeRanges(failures + 1), retryDelay(failures))
      return undefined
    }
  }

  /** The symbol's terms at the start of the replay. False when they can't be had, or another training has begun. */
  async function loadTerms(time = Number(replay.startTime)): Promise<boolean> {
    const own = player.training
    try {
      await replay.waitFor('start', variety.getSymbolData({ time: Math.floor(time / 1000) }))
    } catch {
      // The store has told the trader.
      return false
    }
    own.hasTerms = true
    return own === player.training
  }

  /** Shows the bars anew. A replay can't begin without its terms: where they are missing, they are asked for again. */
  async function reload(): Promise<void> {
    const own = player.training
    const isBeginning = replay.replayState === ReplayState.NOT_START && replay.replayTime !== ''
    if (isBeginning && !own.hasTerms) await loadTerms()
    if (own === player.training) await player.reload(!isBeginning || own.hasTerms === true)
  }

  const setRange = (startTime: number, endTime = Date.now()) =>
    Object.assign(replay, { startTime, replayTime: startTime, endTime: Math.min(endTime, Date.now()) })

  /** Gets ready to play on from the start that is set. */
  async function loadStart(): Promise<void> {
    if (!(await loadTerms())) return
    const newest = await player.load(Number(replay.replayTime))
    if (!newest) return
    Object.assign(replay, { startTime: newest.te, replayTime: newest.te, replayState: ReplayState.READY })
  }

  async function startAnywhere(): Promise<void> {
    const own = player.training
    const ranges = await loadTimeRanges()
    if (own !== player.training) return
    if (!ranges) {
      showToast(t('chart.openReplayAgain'))
      return
    }
    setRange(randomStart(rangeOfPeriod(ranges, chart.currentPeriod.name), Date.now()))
    await loadStart()
  }

  /** Begins with the older half of what the live chart showed. */
  async function startInTheMiddle(panel: _PanelParam, bars: readonly KLinePoint[]): Promise<void> {
    // What a replay does to its bars must not reach those of the live chart.
    const past = bars.slice(Math.round(bars.length / 2)).map((bar) => ({ ...bar }))
    const [newest] = past
    setRange(newest.te)
    moveCursor(newest.te, { newFinish: true, fLoading: false })
    Object.assign(chart.panelData, { lastTime: past[past.length - 1].t, dataCount: past.length, initLoaded: true })
    webChart_addPoints(panel, past, Direction.older)
    webChart_refresh_now(panel)
    loadTimeRanges()
    if (!(await loadTerms())) return
    tryNeedMoreFutureTradingTimeInXAaxis(panel, true)
    webChart_TryNeedMoreData(panel)
    await player.beginAfter(newest)
  }

  function createPanel(precision: number): _PanelParam {
    const stock = { ...variety.replayStock }
    const name = `panel_${stock.symbolCode}_${Date.now()}`
    Object.assign(chart.panelData, { panelName: name, share: false, shareId: '' })
    const { name: period, peiod, delete: isOwn } = chart.currentPeriod
    const panel = webChart_CreatePanelParam(name, {
      cur_utc: chart.curUtc?.value,
      stock: stock as ChartStock,
      period: !isOwn && peiod >= PeriodUnit.min ? period : 'H1',
      isReplay: true,
    })
    webChart_PanelChangePrecision(name, precision)
    webChart_CreateKLineDrawObj(panel)
    followPanel(panel)
    return panel
  }

  async function openReplay(): Promise<void> {
    if (replay.isReplay || !main.hasLogin()) return
    if ((panelPointsMap[chart.panelName ?? '']?.length ?? 0) < leastBars) {
      showToast(t('chart.dataLess'))
      return
    }
    live = putLiveChartAside()
    if (!live) return
    if (chart.fullStatus === FullType.NONE) chart.toggleChartFull(FullType.VERTICAL)
    callNative('switchReplay', { open: true })
    player.changeSpeed(usualSpeed)
    replay.setReplayMode(ReplayMode.DRILL)
    takeStock(variety.stock)
    player.reset()
    const panel = createPanel(live.precision)
    webchart_history_center.changePanel(panel.name)
    // Right after a change of symbol or period the bars are still those of the one before.
    const isUsable = !live.panelData.fLoading && live.record.panelInfo.period === panel.period
    if (isUsable && live.bars.length >= manyBars) await startInTheMiddle(panel, live.bars)
    else await startAnywhere()
  }

  /** Leaves the replay. The live chart is back at once; its newest bars follow. */
  function quitReplay(): void {
    if (!replay.isReplay || !live) return
    const { panelName } = chart
    player.reset()
    callNative('switchReplay', { open: false })
    replay.setReplayMode(ReplayMode.NONE)
    if (panelName) {
      webChart_DeletePanel(panelName)
      webchart_history_center.cleanPanel(panelName)
    }
    // The engine forgot the live symbol, and has to know it before it draws.
    variety.updateStock({})
    bringLiveChartBack(live)
    const { bars, panelData, record } = live
    live = undefined
    const terms = variety.getVarietyData().catch(() => {
      // Loading the bars shows what is wrong.
    })
    const isOfOtherSymbol = record.panelInfo.stock?.symbolId !== variety.stock.symbolId
    if (panelData.dataCount === 0 || isOfOtherSymbol) loadFirstBars(terms)
    // Nothing is missing from a chart that shows an older time.
    else if (panelData.newFinish) addMissedBars(bars[0].t)
  }

  /** Tells whether the chart still shows what it shows now. */
  function stillShown(): () => boolean {
    const { panelName } = chart
    const { symbolId } = variety.stock
    return () => chart.panelName === panelName && variety.stock.symbolId === symbolId
  }

  /** The replay began while the chart waited for another symbol or period. */
  async function loadFirstBars(terms: Promise<unknown>): Promise<void> {
    const isShown = stillShown()
    await terms
    const panel = currentPanel()
    if (!panel || !isShown()) return
    if (panel.stock?.symbolId !== variety.stock.symbolId) {
      variety.giveToChart()
      chart.syncUserChart()
    }
    eventBus.emit('reloadChart')
  }

  /** Adds what has traded during the replay, or loads the chart anew when that can't be had. */
  async function addMissedBars(since: number): Promise<void> {
    const { panelName = '' } = chart
    const isShown = stillShown()
    webChart_ShowLoading(panelName, true, loadType.first)
    const isWhole = await loader.fillGap(since).catch(() => false)
    // Whoever loads other bars meanwhile shows a sign of their own.
    if (!isShown() || chart.panelData.loading) return
    webChart_ShowLoading(panelName, false)
    if (!isWhole) eventBus.emit('reloadChart')
  }

  async function changeStart(startTime: number, endTime: number): Promise<void> {
    player.reset()
    setRange(startTime, endTime)
    // It may go on to bars that weren't there when the last one began.
    loadTimeRanges()
    await loadStart()
  }

  /** False when the period stays. */
  async function changePeriod(name: string): Promise<boolean> {
    const own = player.training
    const from = chart.currentPeriod.name
    const period = chart.getPeriodByName(name)
    if (comparePeriodNames(period.name, from) === 0) return false
    const range = rangeOfPeriod(replay.kLineTimeRange, period.name)
    const time = replay.replayTime
    // The newest bar may end later than the replay, where no period has any.
    const hasNoBars = range && time !== '' && isOutside(range, period, Math.min(time, Number(replay.endTime)))
    try {
      if (hasNoBars) await showHint(HintKind.outside, { ...range, period: period.name, currentPeriod: from })
      else if (time !== '') await showHint(HintKind.warning)
    } catch {
      return false
    }
    if (own !== player.training) return false
    if (hasNoBars) {
      replay.replayTime = range.firstTime + 100
      player.heldBar.release()
    } else {
      player.heldBar.prepare(from, period.name)
    }
    chart.setPeriod(period.name)
    await reload()
    return true
  }

  /** Trains on an event or a pattern. Who keeps the period sees it in that one. */
  async function trainOn({ periodName, startTime, endTime }: SpecialTraining): Promise<void> {
    player.reset()
    const own = player.training
    setRange(startTime, endTime)
    if (!(await loadTerms())) return
    const hasChanged = await changePeriod(periodName)
    // Who leaves the replay refuses the question about the period with it.
    if (!hasChanged && own === player.training) await player.reload()
  }

  function changeStock(stock: Partial<Stock>): void {
    takeStock(stock)
    if (chart.panelName) webChart_PanelChangeStock(chart.panelName, { ...variety.replayStock } as ChartStock)
  }

  function challenge({ startTime, endTime, ...stock }: Challenge): Promise<void> {
    changeStock(stock)
    return changeStart(startTime - 100, endTime)
  }

  listenForShareText()
  const archive = useArchive({ player, changeStock, loadTimeRanges, loadTerms })
  eventBus.on('chart_replayTimeSelect', ({ startTime, endTime }) => changeStart(startTime, endTime))
  eventBus.on('replay_specialTraining', trainOn)
  eventBus.on('replay_toChallenge', challenge)
  eventBus.on('replay_pause', player.pauseReplay)
  eventBus.on('chart_saveReplay', archive.save)
  eventBus.on('chart_loadReplay', archive.load)
  eventBus.on('chart_replayHistory', archive.reopen)
  document.addEventListener('visibilitychange', () => {
    if (document.hidden) player.pauseReplay()
  })

  const { startReplay, pauseReplay, stopReplay, changeSpeed } = player
  return {
    openReplay,
    startReplay,
    pauseReplay,
    stopReplay,
    changeSpeed,
    replayChangePeriod: changePeriod,
    replayReloadData: reload,
    quitReplay,
  }
}
