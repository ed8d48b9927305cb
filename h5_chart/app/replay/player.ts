/**
 * Plays a replay: it starts with an account of its own, shows a bar with each tick of the clock, is paused, and ends. The
 * controller and the archive tell where it begins.
 */
import {
  delete_all_order_list,
  type KLinePoint,
  loadType,
  webChart_clearKLineEventList,
  webChart_replayAddOnePoint,
  webChart_ShowLoading,
} from '../../webchart/engine'
import type { KLineLoader } from '../chart/historyLoader'
import { eventBus } from '../eventBus'
import { showToast } from '../host/uiKit'
import { t } from '../locales/translator'
import { tradeApi } from '../net/tradeApi'
import { useChartStore } from '../stores/chart'
import { useOrderStore } from '../stores/order'
import { useReplayStore } from '../stores/replay'
import { useVarietyStore } from '../stores/variety'
import { ReplayState } from '../tables/replay'
import { Clock } from './clock'
import { changeNewestBar, newestBar, quoteAgain, setPrice } from './newestBar'
import { HeldBar } from './partialBar'
import { depositRow, reviewSetting } from './registration'
import { createReplayBars } from './replayBars'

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
}

export type Player = ReturnType<typeof createPlayer>

export function createPlayer(loader: KLineLoader) {
  const chart = useChartStore()
  const variety = useVarietyStore()
  const orders = useOrderStore()
  const replay = useReplayStore()

  const heldBar = new HeldBar(loader.barsSince)
  const bars = createReplayBars(loader, heldBar)
  const clock = new Clock(playNextBar)
  let training: Training = {}
  let restartTimer: ReturnType<typeof setTimeout> | undefined
  let isWaiting = false

  /** Tells the trader that the next bar is on its way. */
  function showWaiting(isOn: boolean): void {
    if (isOn === isWaiting || !chart.panelName) return
    isWaiting = isOn
    webChart_ShowLoading(chart.panelName, isOn, loadType.loadMore)
  }

  function stopBars(): void {
    clock.pause()
    clearTimeout(restartTimer)
    showWaiting(false)
  }

  /** Back to before the first start, with a new account. */
  function reset(): void {
    training.registration?.abort()
    training = {}
    replay.isAwaited = false
    heldBar.release()
    bars.clear()
    stopBars()
    clock.stop()
    Object.assign(replay, { duration: 0, percent: 0, replayTime: '', replayState: ReplayState.NOT_START })
    replay.resetReplayData()
    delete_all_order_list(true)
    // What is on the chart is about to be replaced: nothing may be added to it.
    chart.leadTo({ dataCount: chart.panelData.dataCount })
    const { panelName } = chart
    if (!panelName) return
    webChart_ShowLoading(panelName, false)
    webChart_clearKLineEventList(panelName)
  }

  /** Loads the bars anew, after a change of what they are. A replay that was playing plays on, and a new one can begin. */
  async function reload(mayBegin = true): Promise<void> {
    const own = training
    const time = replay.replayTime || newestBar()?.te || bars.askedTime
    // The beginning that is being looked for will be in the new period.
    if (time === undefined) return
    if (replay.replayState === ReplayState.PLAYING) {
      own.resumes = true
      replay.replayState = ReplayState.PAUSE
    }
    const wasPlaying = Boolean(own.resumes && !own.registration)
    stopBars()
    const newest = await bars.load(time - 100, wasPlaying)
    if (!newest || own !== training) return
    if (own.resumes) {
      restartTimer = setTimeout(startReplay, restartDelay)
    } else if (mayBegin && replay.replayTime !== '' && replay.replayState === ReplayState.NOT_START) {
      replay.replayState = ReplayState.READY
    }
  }

  /** Gets ready to play on from the bar that is the newest on the chart. */
  async function beginAfter(bar: KLinePoint): Promise<void> {
    const own = training
    setPrice(bar)
    await bars.queue.begin(bar.te, Number(replay.endTime))
    if (own === training) replay.replayState = ReplayState.READY
  }

  /** Opens the account of a new training. False when it can't be had, or isn't wanted any more. */
  async function register(own: Training): Promise<boolean> {
    const registration = new AbortController()
    own.registration = registration
    const setting = reviewSetting(replay.replayUserSetting, replay, variety.replayStock, chart.currentPeriod)
    const answer = tradeApi.getReplayId(setting, registration.signal)
    const reviewId = await replay.waitFor(answer).catch(() => undefined)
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

  /** The replay goes on at the end of its newest bar, which it may have held back. */
  function completeNewestBar(): void {
    const whole = heldBar.release()
    replay.replayTime = whole?.te ?? newestBar()?.te ?? replay.replayTime
    if (!whole) return
    setPrice(whole)
    changeNewestBar(whole)
  }

  async function startReplay(): Promise<void> {
    const own = training
    const canStart = replay.replayState === ReplayState.READY || replay.replayState === ReplayState.PAUSE
    if (own.registration || !canStart) return
    own.resumes = true
    if (!replay.replayUserSetting.reviewId && !(await register(own))) return
    // It plays on once the bars that are being loaded are there. Those that couldn't be had are asked for again.
    if (bars.isLoading) return
    if (!newestBar()) return reload()
    completeNewestBar()
    own.resumes = false
    replay.replayState = ReplayState.PLAYING
    clock.run()
  }

  function pauseReplay(): void {
    training.resumes = false
    training.registration?.abort()
    training.registration = undefined
    stopBars()
    if (replay.replayState === ReplayState.PLAYING) replay.replayState = ReplayState.PAUSE
  }

  /** ms between two bars. */
  function changeSpeed(interval: number): void {
    replay.speed = interval
    if (replay.replayState === ReplayState.PLAYING) clock.run()
  }

  function playNextBar(): void {
    const { panelName } = chart
    const { queue } = bars
    if (bars.isLoading || !panelName) return
    const bar = queue.take(newestBar()?.t ?? 0)
    showWaiting(!bar && !queue.isPlayedOut)
    if (bar) {
      replay.replayTime = bar.te
      setPrice(bar)
      const { sell, buy } = replay.currentPrice
      webChart_replayAddOnePoint(panelName, { ...bar, a: bar.to }, { sell, buy })
      bars.showProgress(bar)
    }
    if (queue.isPlayedOut) finish()
    else queue.fillInTime()
  }

  async function finish(): Promise<void> {
    const own = training
    stopBars()
    clock.stop()
    bars.queue.clear()
    Object.assign(replay, { percent: 100, replayTime: '', replayState: ReplayState.FINISH })
    // Where the orders are closed. After a stop the rest of the bars comes onto the chart.
    const { sell, startTime, endTime } = replay.currentPrice
    await orders.closeOrDelectAll({ type: 'closeAll' })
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
    heldBar.release()
    finish()
    bars.load(Number(replay.endTime))
  }

  return {
    get training() {
      return training
    },
    heldBar,
    reset,
    load: bars.load,
    reload,
    beginAfter,
    startReplay,
    pauseReplay,
    changeSpeed,
    stopReplay,
  }
}
