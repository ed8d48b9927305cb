/**
 * Plays past bars onto the replay's panel: the clock, the queue, and the price at which the simulated account trades. The
 * controller and the archive tell it where to begin; `playNextBar` is one tick of the clock.
 */
import {
  delete_all_order_list,
  type KLinePoint,
  loadType,
  panelPointsMap,
  webChart_CalcAllIndexData,
  webChart_ClearPointsInPanel,
  webChart_clearKLineEventList,
  webChart_GetPanelPoints,
  webChart_refresh_now,
  webChart_replayAddOnePoint,
  webChart_ShowLoading,
} from '../../webchart/engine'
import { Direction, type KLineLoader, moveCursor } from '../chart/historyLoader'
import { eventBus } from '../eventBus'
import { showToast } from '../host/kit'
import { t } from '../locales/translator'
import { tradeApi } from '../net/tradeApi'
import { currentPanel, useChartStore } from '../stores/chart'
import { useOrderStore } from '../stores/order'
import { useReplayStore } from '../stores/replay'
import { useVarietyStore } from '../stores/variety'
import { comparePeriodNames } from '../tables/periods'
import { ReplayState } from '../tables/replay'
import { replaySpreadPrice } from '../trading/valuation'
import { BarQueue } from './barQueue'
import { depositRow, reviewSetting } from './registration'
import { barSoFar, progressAt } from './times'

export const usualSpeed = 1000
const restartDelay = 300

/** What holds from one reset to the next. Whoever waits for an answer compares it: that of an older training is dropped. */
interface Training {
  /** Of the archive that it was saved to, or came from. */
  archiveId?: number | string
  /** The symbol's terms of its time are known. */
  hasTerms?: boolean
  /** Its review is being registered. */
  registration?: AbortController
  /** It plays on as soon as it can: its review is being registered, or its bars are being loaded anew. */
  resumes?: boolean
  /**
   * A longer period was chosen in a pause. Its newest bar ends later than the replay's present, so it shows only what has
   * happened so far. `bar` is the whole one, as which it ends when the replay goes on, and `parts` are the bars that the chart
   * had in the `period` before.
   */
  held?: { readonly period: string; bar?: KLinePoint; parts?: readonly KLinePoint[] }
}

export type Player = ReturnType<typeof createPlayer>

export function createPlayer({ getStockData, barsSince }: KLineLoader) {
  const chart = useChartStore()
  const variety = useVarietyStore()
  const orders = useOrderStore()
  const replay = useReplayStore()

  const newestBar = () => panelPointsMap[chart.panelName ?? '']?.[0]

  const queue = new BarQueue(async (from, signal) => {
    const current = currentPanel()
    return current ? barsSince(from, chart.getPeriodByName(), current, signal) : []
  })
  let training: Training = {}
  /** The newest load of bars; none may be played while it is under way. */
  let loading: object | undefined
  /** Up to when bars were last asked for; nothing before a training has a beginning. */
  let askedTime: number | undefined
  let speed = usualSpeed
  let isWaiting = false
  let barTimer: ReturnType<typeof setInterval> | undefined
  let durationTimer: ReturnType<typeof setInterval> | undefined
  let restartTimer: ReturnType<typeof setTimeout> | undefined

  function stopBars(): void {
    clearInterval(barTimer)
    clearTimeout(restartTimer)
    showWaiting(false)
  }

  function stopTimers(): void {
    stopBars()
    clearInterval(durationTimer)
    durationTimer = undefined
  }

  /** Back to before the first start, with a new account. */
  function reset(): void {
    training.registration?.abort()
    training = {}
    replay.awaited = undefined
    loading = undefined
    askedTime = undefined
    queue.clear()
    stopTimers()
    Object.assign(replay, { duration: 0, percent: 0, replayTime: '', replayState: ReplayState.NOT_START })
    replay.resetReplayData()
    delete_all_order_list(true)
    eventBus.emit('cancelGetKLineData')
    // What is on the chart is about to be replaced: nothing may be added to it.
    chart.panelData.oldFinish = true
    const { panelName } = chart
    if (!panelName) return
    webChart_ShowLoading(panelName, false)
    webChart_clearKLineEventList(panelName)
  }

  /** The account trades at this bar's prices from now on. */
  function quote({ o, h, l, c, cha, char, t: startTime, te: endTime }: KLinePoint): void {
    const buyPrice = (price: number) => replaySpreadPrice(price, replay.replayUserSetting, variety.replayStock)
    replay.updateCurrentPrice({
      sell: c,
      buy: buyPrice(c),
      openSell: o,
      openBuy: buyPrice(o),
      highSell: h,
      highBuy: buyPrice(h),
      lowSell: l,
      lowBuy: buyPrice(l),
      change: cha,
      changeRate: char,
      startTime,
      endTime,
    })
  }

  /** The trader may have chosen another spread since the bar was loaded. */
  function quoteAgain(): void {
    const bar = newestBar()
    if (bar) quote(bar)
  }

  /** The account trades at this bar's prices from now on, and its orders meet them. */
  function setPrice(bar: KLinePoint): void {
    quote(bar)
    replay.calcForcedCloseOrder()
  }

  /** The newest bar becomes another one of the same time. */
  function changeNewestBar(bar: KLinePoint): void {
    const current = currentPanel()
    const newest = newestBar()
    if (!current || !newest) return
    Object.assign(newest, bar)
    const { sell, buy } = replay.currentPrice
    Object.assign(current._newPrice_obj, { c: bar.c, sell, buy })
    webChart_CalcAllIndexData(current.name, true)
    webChart_refresh_now(current)
  }

  /** The replay goes on at the end of its newest bar, which it may have held back. */
  function completeNewestBar(): void {
    const { held } = training
    training.held = undefined
    replay.replayTime = held?.bar?.te ?? newestBar()?.te ?? replay.replayTime
    if (!held?.bar) return
    setPrice(held.bar)
    changeNewestBar(held.bar)
  }

  /** Its beginning may be older than the bars that the chart had: the hours since then follow. */
  async function showBarSoFar(whole: KLinePoint, parts: readonly KLinePoint[]): Promise<void> {
    const show = (known: readonly KLinePoint[]) => changeNewestBar(barSoFar(whole, known, replay.currentPrice.sell))
    show(parts)
    const current = currentPanel()
    const oldest = parts.at(-1)
    if (!current || !oldest || oldest.t <= whole.t) return
    const request = barsSince(whole.t, chart.getPeriodByName('H1'), current, new AbortController().signal)
    const hours = await request.catch(() => [])
    if (training.held?.bar !== whole) return
    const over = hours.filter(({ te }) => te <= Number(replay.replayTime))
    if (over.length > 0) show([...parts.filter(({ t }) => t >= over[0].te), ...over])
  }

  const showProgress = ({ te }: KLinePoint) => {
    replay.percent = queue.isPlayedOut ? 100 : progressAt(te, Number(replay.startTime), Number(replay.endTime))
  }

  /**
   * Shows the bars up to a time, and gives the newest one; nothing when they can't be had or aren't wanted any more. With
   * `movesOn` the end of that bar becomes the replay's present.
   */
  async function loadHistory(time: number, movesOn: boolean): Promise<KLinePoint | undefined> {
    const own = loading
    const { panelName } = chart
    moveCursor(time, { newFinish: true, fLoading: true })
    try {
      const page = await getStockData(Direction.older, (stage, bars) => {
        if (stage !== 'front' || !panelName) return
        // At once: indicators ask the services for volumes up to the present.
        if (movesOn && !training.held) replay.replayTime = bars[0].te
        if (training.held) training.held.parts ??= [...webChart_GetPanelPoints(panelName)]
        webChart_ClearPointsInPanel(panelName)
      })
      if (!Array.isArray(page)) return undefined
    } catch {
      // The chart shows the picture for it.
      return undefined
    }
    const newest = newestBar()
    if (own !== loading || !newest) return undefined
    const { held } = training
    if (held && comparePeriodNames(chart.currentPeriod.name, held.period) > 0) {
      held.bar = { ...newest }
      showBarSoFar(held.bar, held.parts ?? [])
    } else {
      training.held = undefined
      setPrice(newest)
    }
    return newest
  }

  /** The same, with the bars after that time in the queue, unless the replay is over. */
  async function load(time: number, movesOn = replay.replayTime !== ''): Promise<KLinePoint | undefined> {
    const own = {}
    loading = own
    askedTime = time
    queue.clear()
    const goesOn = replay.replayTime !== ''
    const [newest] = await Promise.all([
      loadHistory(time, movesOn),
      goesOn && queue.begin(time, Number(replay.endTime)),
    ])
    if (own !== loading) return undefined
    loading = undefined
    if (newest && goesOn) showProgress(newest)
    return newest
  }

  /** Loads the bars anew, after a change of what they are. A replay that was playing plays on, and a new one can begin. */
  async function reload(mayBegin = true): Promise<void> {
    const own = training
    const time = replay.replayTime || newestBar()?.te || askedTime
    // The beginning that is being looked for will be in the new period.
    if (time === undefined) return
    if (replay.replayState === ReplayState.PLAYING) {
      own.resumes = true
      replay.replayState = ReplayState.PAUSE
    }
    const wasPlaying = Boolean(own.resumes && !own.registration)
    stopBars()
    const newest = await load(time - 100, wasPlaying)
    if (!newest || own !== training) return
    if (own.resumes) {
      restartTimer = setTimeout(startReplay, restartDelay)
    } else if (mayBegin && replay.replayTime !== '' && replay.replayState === ReplayState.NOT_START) {
      replay.replayState = ReplayState.READY
    }
  }

  /** Opens the account of a new training. False when it can't be had, or isn't wanted any more. */
  async function register(own: Training): Promise<boolean> {
    const registration = new AbortController()
    own.registration = registration
    const setting = reviewSetting(replay.replayUserSetting, replay, variety.replayStock, chart.currentPeriod)
    const answer = tradeApi.getReplayId(setting, registration.signal)
    const reviewId = await replay.waitFor('start', answer).catch(() => undefined)
    // Left, begun anew or paused meanwhile. The next start registers with what is chosen by then.
    if (own !== training || own.registration !== registration) return false
    own.registration = undefined
    if (!reviewId) {
      own.resumes = false
      showToast(t('chart.startFailed'))
      return false
    }
    replay.resetReplayData(reviewId)
    quoteAgain()
    const deposit = depositRow(replay.replayUserSetting, replay.currentPrice.endTime)
    orders.updateOrderItem({ type: 'history', data: deposit })
    return true
  }

  async function startReplay(): Promise<void> {
    const own = training
    const canStart = () => replay.replayState === ReplayState.READY || replay.replayState === ReplayState.PAUSE
    if (own.registration || !canStart()) return
    own.resumes = true
    if (!replay.replayUserSetting.reviewId && !(await register(own))) return
    completeNewestBar()
    own.resumes = false
    durationTimer ??= setInterval(() => {
      replay.duration += 1
    }, 1000)
    replay.replayState = ReplayState.PLAYING
    runClock()
  }

  function runClock(): void {
    stopBars()
    barTimer = setInterval(playNextBar, speed)
  }

  function pauseReplay(): void {
    training.resumes = false
    training.registration?.abort()
    training.registration = undefined
    stopBars()
    if (replay.replayState === ReplayState.PLAYING) replay.replayState = ReplayState.PAUSE
  }

  function changeSpeed(interval: number): void {
    speed = interval
    if (replay.replayState === ReplayState.PLAYING) runClock()
  }

  /** Tells the trader that the next bar is on its way. */
  function showWaiting(isOn: boolean): void {
    if (isOn === isWaiting || !chart.panelName) return
    isWaiting = isOn
    webChart_ShowLoading(chart.panelName, isOn, loadType.loadMore)
  }

  function playNextBar(): void {
    const { panelName } = chart
    if (loading || !panelName) return
    const bar = queue.take(newestBar()?.t ?? 0)
    showWaiting(!bar && !queue.isPlayedOut)
    if (bar) {
      replay.replayTime = bar.te
      setPrice(bar)
      const { sell, buy } = replay.currentPrice
      webChart_replayAddOnePoint(panelName, { ...bar, a: bar.to }, { sell, buy })
      showProgress(bar)
    }
    if (queue.isPlayedOut) finish()
    else queue.fillInTime()
  }

  async function finish(): Promise<void> {
    const own = training
    stopTimers()
    queue.clear()
    Object.assign(replay, { percent: 100, replayTime: '', replayState: ReplayState.FINISH })
    // Where the orders are closed. The rest of the bars may be on the chart before the service has confirmed that.
    const { sell, startTime, endTime } = replay.currentPrice
    await replay.waitFor('stop', orders.closeOrDelectAll({ type: 'closeAll' }))
    if (own !== training) return
    delete_all_order_list(true)
    eventBus.emit('replay_finish', {
      duration: replay.duration,
      startTime: Number(replay.startTime),
      endTime: Number(replay.endTime),
      examDuration: null,
      closePrice: sell,
      closeStartTime: startTime,
      closeEndTime: endTime,
    })
  }

  /** Shows the rest at once, and finishes. */
  function stopReplay(): void {
    if (!replay.isUnderWay) return
    training.held = undefined
    finish()
    load(Number(replay.endTime))
  }

  /** Gets ready to play on from the bar that is the newest on the chart. */
  async function beginAfter(bar: KLinePoint): Promise<void> {
    const own = training
    setPrice(bar)
    await queue.begin(bar.te, Number(replay.endTime))
    if (own === training) replay.replayState = ReplayState.READY
  }

  /** Before a change to a longer period: in a pause the trader must not see how its newest bar will end. */
  function holdPrice(from: string, to: string): void {
    const isLonger = comparePeriodNames(to, from) > 0
    if (replay.replayState === ReplayState.PAUSE && isLonger) training.held ??= { period: from }
  }

  return {
    get training() {
      return training
    },
    newestBar,
    reset,
    load,
    reload,
    beginAfter,
    holdPrice,
    quoteAgain,
    startReplay,
    pauseReplay,
    changeSpeed,
    stopReplay,
    playNextBar,
  }
}
