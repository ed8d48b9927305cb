/**
 * Plays a replay: starts, pauses and ends it, and shows one more bar with each tick of its clock. The controller
 * creates the player. `startReplay.ts` and `archive.ts` set the time at which a replay begins.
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
import { newestBar, refreshPrices, replaceNewestBar, updatePricesAndOrders } from './newestBar'
import { PartialBar } from './partialBar'
import { depositRow, reviewSettings } from './registration'
import { createReplayBars, justBefore } from './replayBars'

const restartDelayMs = 300

/**
 * The state of one training or exam. Each reset replaces this object, so that code after an
 * `await` can detect the reset.
 */
interface Training {
  /** The id under which this training is saved. Undefined if it has never been saved. */
  archiveId?: number | string
  /** Whether the contract terms of the replay's time have loaded. */
  hasContractTerms?: boolean
  /** Cancels the registration with the review service. Set only while the registration is pending. */
  pendingRegistration?: AbortController
  /**
   * Whether the user has started the replay, but it must still be registered with the review service or load its bars.
   */
  isStartPending?: boolean
}

export type Player = ReturnType<typeof createPlayer>

export function createPlayer(loader: KLineLoader) {
  const chart = useChartStore()
  const symbolStore = useVarietyStore()
  const orders = useOrderStore()
  const replay = useReplayStore()

  const partialBar = new PartialBar(loader.loadBarsSince)
  const bars = createReplayBars(loader, partialBar)
  const clock = new Clock(playNextBar)
  let currentTraining: Training = {}
  let restartTimer: ReturnType<typeof setTimeout> | undefined
  let isLoadingVisible = false

  /** Shows or hides the loading indicator for the next bar. */
  function showLoading(isVisible: boolean): void {
    if (isVisible === isLoadingVisible || !chart.panelName) return
    isLoadingVisible = isVisible
    webChart_ShowLoading(chart.panelName, isVisible, loadType.loadMore)
  }

  function stopPlayback(): void {
    clock.pause()
    clearTimeout(restartTimer)
    showLoading(false)
  }

  /** Resets the replay to its state before the first start, with a new account. */
  function reset(): void {
    currentTraining.pendingRegistration?.abort()
    currentTraining = {}
    replay.isWaiting = false
    partialBar.endPeriodSwitch()
    bars.clear()
    stopPlayback()
    clock.stop()
    Object.assign(replay, { duration: 0, percent: 0, replayTime: '', replayState: ReplayState.NOT_START })
    replay.resetReplayData()
    // Removes the orders of the replay from the chart, not the live ones.
    delete_all_order_list(true)
    // Cancels pending requests for bars. The chart keeps its bars until others have loaded, so their number stays.
    chart.resetLoading({ dataCount: chart.panelData.dataCount })
    const { panelName } = chart
    if (!panelName) return
    webChart_ShowLoading(panelName, false)
    webChart_clearKLineEventList(panelName)
  }

  /**
   * Loads the bars again, for example in another period. A playing replay then continues. A new replay becomes ready to
   * start if it also has its contract terms.
   */
  async function reload(): Promise<void> {
    const training = currentTraining
    // Without a replay time, loads the same bars as before, even if they failed to load.
    const time = replay.replayTime || newestBar()?.te || bars.requestedTime
    // The replay has no start time yet. Its bars will load in the new period as soon as it has one.
    if (time === undefined) return

    // Pauses a playing replay until its bars have loaded.
    if (replay.replayState === ReplayState.PLAYING) {
      training.isStartPending = true
      replay.replayState = ReplayState.PAUSE
    }
    stopPlayback()
    const willResume = training.isStartPending && !training.pendingRegistration
    const newest = await bars.load(justBefore(time), { keepsReplayTime: !willResume })
    if (!newest || training !== currentTraining) return

    // The user may have started or paused the replay meanwhile, which changes `isStartPending`.
    const isBeforeStart = replay.replayTime !== '' && replay.replayState === ReplayState.NOT_START
    if (training.isStartPending) restartTimer = setTimeout(startReplay, restartDelayMs)
    else if (isBeforeStart && training.hasContractTerms) replay.replayState = ReplayState.READY
  }

  /** Prepares the replay to continue after `bar`, the newest bar on the chart. */
  async function prepareReplayAfter(bar: KLinePoint): Promise<void> {
    const training = currentTraining
    updatePricesAndOrders(bar)
    await bars.queue.begin(bar.te, Number(replay.endTime))
    if (training === currentTraining) replay.replayState = ReplayState.READY
  }

  /**
   * Registers the training with the review service, and opens its account. Returns false if that fails, or if the
   * replay was paused or reset meanwhile.
   */
  async function registerTraining(training: Training): Promise<boolean> {
    const abortController = new AbortController()
    training.pendingRegistration = abortController
    const settings = reviewSettings(replay.replayUserSetting, replay, symbolStore.replayStock, chart.currentPeriod)
    const request = tradeApi.getReplayId(settings, abortController.signal)
    const reviewId = await replay.waitFor(request).catch(() => undefined)
    // The replay was paused or reset meanwhile. Its next start registers it with the settings of that time.
    if (abortController.signal.aborted) return false
    training.pendingRegistration = undefined
    if (!reviewId) {
      training.isStartPending = false
      showToast(t('chart.startFailed'))
      return false
    }
    replay.resetReplayData(reviewId)
    refreshPrices()
    const deposit = depositRow(replay.replayUserSetting, replay.currentPrice.endTime)
    orders.updateOrderItem({ type: 'history', data: deposit })
    return true
  }

  /** Shows the whole newest bar if the chart has only a part of it. Moves the replay time to the end of the bar. */
  function completeNewestBar(newest: KLinePoint): void {
    // Undefined if the chart already shows the whole bar.
    const completeBar = partialBar.endPeriodSwitch()
    replay.replayTime = (completeBar ?? newest).te
    if (!completeBar) return
    updatePricesAndOrders(completeBar)
    replaceNewestBar(completeBar)
  }

  async function startReplay(): Promise<void> {
    const training = currentTraining
    const canStart = replay.replayState === ReplayState.READY || replay.replayState === ReplayState.PAUSE
    const isRegistering = training.pendingRegistration !== undefined
    if (isRegistering || !canStart) return

    // If bars are missing, this stays true, and `reload` starts the replay as soon as they have loaded.
    training.isStartPending = true
    const isRegistered = replay.replayUserSetting.reviewId || (await registerTraining(training))
    if (!isRegistered || bars.isLoading) return
    const newest = newestBar()
    if (!newest) return reload()

    completeNewestBar(newest)
    training.isStartPending = false
    replay.replayState = ReplayState.PLAYING
    clock.run()
  }

  function pauseReplay(): void {
    currentTraining.isStartPending = false
    currentTraining.pendingRegistration?.abort()
    currentTraining.pendingRegistration = undefined
    stopPlayback()
    if (replay.replayState === ReplayState.PLAYING) replay.replayState = ReplayState.PAUSE
  }

  /** Sets the time between two bars, in ms. */
  function changeSpeed(intervalMs: number): void {
    replay.barIntervalMs = intervalMs
    if (replay.replayState === ReplayState.PLAYING) clock.run()
  }

  function playNextBar(): void {
    const { panelName } = chart
    const { queue } = bars
    if (bars.isLoading || !panelName) return
    const bar = queue.takeBarAfter(newestBar()?.t ?? 0)
    showLoading(!bar && !queue.isExhausted)
    if (bar) {
      replay.replayTime = bar.te
      updatePricesAndOrders(bar)
      const { sell, buy } = replay.currentPrice
      webChart_replayAddOnePoint(panelName, bar, { sell, buy })
      bars.updateProgress(bar)
    }
    if (queue.isExhausted) finishReplay()
    else queue.loadAhead()
  }

  async function finishReplay(): Promise<void> {
    const training = currentTraining
    stopPlayback()
    clock.stop()
    bars.queue.clear()
    Object.assign(replay, { percent: 100, replayTime: '', replayState: ReplayState.FINISH })
    // The current price may change during the `await`: if the user stops the replay, its remaining bars load.
    const closingPrice = replay.currentPrice
    await orders.closeOrDelectAll({ type: 'closeAll' })
    if (training !== currentTraining) return
    delete_all_order_list(true)
    eventBus.emit('replay_finish', {
      duration: replay.duration,
      startTime: Number(replay.startTime),
      endTime: Number(replay.endTime),
      examDuration: null,
      closePrice: closingPrice.sell,
      closeStartTime: closingPrice.startTime,
      closeEndTime: closingPrice.endTime,
    })
  }

  /** Finishes the replay early, and shows all remaining bars at once. */
  function stopReplay(): void {
    if (!replay.isInProgress) return
    partialBar.endPeriodSwitch()
    finishReplay()
    bars.load(Number(replay.endTime))
  }

  return {
    get training() {
      return currentTraining
    },
    partialBar,
    reset,
    load: bars.load,
    reload,
    prepareReplayAfter,
    startReplay,
    pauseReplay,
    changeSpeed,
    stopReplay,
  }
}
