/**
 * Loads the bars that the chart has missed. Ticks are missing after the tick connection was lost, after a replay,
 * after the page was hidden, and if the symbol's trading hours were unknown. This module requests the newest quote
 * at once, and the missing bars as soon as no other bars are loading. If the chart has failed to load in the
 * meantime, the module reloads it.
 */
import { watch } from 'vue'
import { panelPointsMap, webChart_HasLoadFailed } from '../../webchart/engine'
import { eventBus } from '../eventBus'
import { retryDelay } from '../net/retryDelay'
import { TickSocket } from '../net/TickSocket'
import { useChartStore } from '../stores/chart'
import { newPriceTimeout, usePriceFeed } from '../stores/priceFeed'
import { useReplayStore } from '../stores/replay'
import { useVarietyStore } from '../stores/variety'
import { PeriodUnit } from '../tables/periods'

/**
 * The price counts as stale if the page was hidden for at least this time, ms. A system message, for example, hides the
 * page for a shorter time.
 */
const staleAfterHiddenMs = 1500
/**
 * The shortest time for which a user can hide the page, ms. If a shorter time is measured, the phone reported the
 * hiding only when it woke up, or its clock was set back.
 */
const minHiddenMs = 200

const requestPrice = () => useVarietyStore().getSnapshotData()
/**
 * Requests the price, but waits for a few seconds if this has just happened: a failing service may close each connection
 * after one message.
 */
const requestPriceWhenDue = () => usePriceFeed().requestWhenDue(requestPrice)

/**
 * Starts to watch for missed ticks. `reload` must send its request at once: if another load started first, the bars
 * with the gap could stay on the chart.
 */
export function watchMissedTicks(
  tryFillGap: (from: number) => Promise<boolean>,
  reload: () => Promise<unknown> | undefined,
): void {
  const chart = useChartStore()
  const { panelData } = chart
  const replay = useReplayStore()
  /**
   * Where ticks may be missing. `since` is the start of the bar that was the newest one when the gap began. It is a
   * time of the services, because the clock of a phone may be wrong by minutes. Ticks that are missed while a gap is
   * being filled make a new gap.
   */
  let gap: { readonly since: number } | undefined
  let retryTimer: ReturnType<typeof setTimeout> | undefined
  let failureCount = 0
  /**
   * Whether the gap can only be filled after another load has ended. If that load was requested before ticks arrived
   * again, it doesn't fill the gap itself.
   */
  let isWaitingForLoad = false

  /**
   * Returns the start of the first bar to load for a gap. Bars that another request has loaded in the meantime are no
   * longer missing.
   */
  function startOfMissingBars(gapStart: number): number {
    const { newestBarTime } = panelData
    // On long periods, all bars that ticks have opened are loaded again, because the service may begin the same day or
    // hour at another time. Short periods may have too many of these bars.
    if (newestBarTime > 0 && chart.currentPeriod.peiod >= PeriodUnit.hour) return newestBarTime
    return Math.max(gapStart, newestBarTime)
  }

  async function fillGapWhenIdle(): Promise<void> {
    clearTimeout(retryTimer)
    if (!gap || document.hidden || replay.isReplay) return
    isWaitingForLoad = panelData.loading
    if (isWaitingForLoad) return
    const hasFailed = webChart_HasLoadFailed(chart.panelName)
    // If the newest bars aren't loaded, the chart loads them anyway when the view reaches them.
    if (!hasFailed && (!panelData.newFinish || panelData.dataCount === 0)) {
      gap = undefined
      return
    }
    const gapToFill = gap
    try {
      const isFilled = !hasFailed && (await tryFillGap(startOfMissingBars(gapToFill.since)))
      if (!isFilled) await reload()
      failureCount = 0
      if (gap === gapToFill) gap = undefined
    } catch {
      retryTimer = setTimeout(fillGapWhenIdle, retryDelay(failureCount++))
    }
  }

  /**
   * Stores where the gap in the bars begins. Call at once: the next ticks may open new bars, and the gap would then
   * seem to begin after them.
   */
  function markGap(): void {
    // The live chart reports its missing bars when the replay ends.
    if (replay.isReplay) return
    const newestBarStart = panelPointsMap[chart.panelName ?? '']?.[0]?.t ?? 0
    // The period may have changed since an older gap was marked. The newest bar of the new
    // period may have begun earlier.
    gap = { since: Math.min(gap?.since ?? newestBarStart, newestBarStart) }
  }
  /**
   * Handles the event `barsMissed`. Loads the bars since the newest loaded one as soon as no other bars are loading,
   * and adds them to the chart. If too many are missing, or if the chart has failed to load, calls `reload` instead.
   */
  function loadMissedBars(): void {
    markGap()
    fillGapWhenIdle()
  }
  /**
   * Handles a new tick connection, which may not last. Requests the price on the first message, because the user trades
   * by it and the response is small. The bars are only loaded when the connection is stable (`tick_socket_opened`).
   */
  function requestPriceOnFirstMessage(): void {
    markGap()
    eventBus.off('tick_socket_heard', requestPriceWhenDue).once('tick_socket_heard', requestPriceWhenDue)
  }
  /**
   * Requests everything that may have been missed: the price, the bars and, if the chart has failed to
   * load, the contract terms.
   */
  function loadMissedData(): void {
    const symbolStore = useVarietyStore()
    eventBus.off('tick_socket_heard', requestPriceWhenDue)
    requestPrice()
    // The response with the contract terms may have been lost with the connection.
    if (!replay.isReplay && webChart_HasLoadFailed(chart.panelName)) symbolStore.getSymbolData()
    failureCount = 0
    loadMissedBars()
  }

  watch(
    () => panelData.loading,
    () => {
      // Begins in a new task, so that code that awaits the other load runs first.
      if (isWaitingForLoad) retryTimer = setTimeout(fillGapWhenIdle)
    },
  )
  eventBus
    .on('tick_socket_connected', requestPriceOnFirstMessage)
    .on('tick_socket_opened', loadMissedData)
    .on('barsMissed', loadMissedBars)
  // Some hosts show the page only after it has loaded, or at the same moment. This must not count
  // as a phone that wakes up.
  let hiddenAt = Date.now() - minHiddenMs
  document.addEventListener('visibilitychange', () => {
    if (document.hidden) {
      hiddenAt = Date.now()
      return
    }
    const hiddenMs = Date.now() - hiddenAt
    if (hiddenMs < minHiddenMs || hiddenMs >= staleAfterHiddenMs) {
      usePriceFeed().discardPrice()
      usePriceFeed().markPriceStaleAfter(newPriceTimeout)
      TickSocket.renewConnection()
    }
    loadMissedData()
  })
}
