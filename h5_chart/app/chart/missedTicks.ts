/**
 * After a cut of the tick connection, a replay, or a time in which the page was hidden or the symbol's trading hours weren't known,
 * ticks are missing from the newest bar on. This asks for the newest quote, and fetches the bars since then as soon as the chart is
 * free to take them, or loads a chart anew that has failed to load meanwhile.
 */
import { watch } from 'vue'
import { panelPointsMap, webChart_HasLoadFailed } from '../../webchart/engine'
import { eventBus } from '../eventBus'
import { retryDelay } from '../net/retryDelay'
import { TickSocket } from '../net/TickSocket'
import { useChartStore } from '../stores/chart'
import { usePriceFeed } from '../stores/priceFeed'
import { useReplayStore } from '../stores/replay'
import { useVarietyStore } from '../stores/variety'

/** ms for which the page may be hidden, as behind a message, and its prices still count. */
const longestAbsence = 1500
/** ms. Nobody looks away for less: the phone has told of it only as it woke, or its clock has been set back. */
const shortestAbsence = 200
/** ms after its return in which a tap doesn't trade yet. A price that is told by then never looks old. */
const firstLook = 500

const askForPrice = () => useVarietyStore().getSnapshotData()

/** `reload` begins at once: whatever else loaded first would keep the chart as it is. */
export function watchMissedTicks(
  fillGap: (from: number) => Promise<boolean>,
  reload: () => Promise<unknown> | undefined,
): void {
  const chart = useChartStore()
  const { panelData } = chart
  const replay = useReplayStore()
  /**
   * `since` is the start of the newest bar as the gap began. The services' time: a phone's clock may be minutes off. What is
   * missed while a gap is being filled makes a new one.
   */
  let gap: { readonly since: number } | undefined
  let retry: ReturnType<typeof setTimeout> | undefined
  let failures = 0
  /** Another load is on its way, which may have been asked for before the ticks came again. */
  let isHeldUp = false

  async function fill(): Promise<void> {
    clearTimeout(retry)
    if (!gap || document.hidden || replay.isReplay) return
    isHeldUp = panelData.loading
    if (isHeldUp) return
    const hasFailed = webChart_HasLoadFailed(chart.panelName)
    // A chart without the newest page fetches it anyway when the view gets there.
    if (!hasFailed && (!panelData.newFinish || panelData.dataCount === 0)) {
      gap = undefined
      return
    }
    const own = gap
    try {
      // What a page has brought meanwhile isn't missing any more.
      const isFilled = !hasFailed && (await fillGap(Math.max(own.since, panelData.newestTime)))
      if (!isFilled) await reload()
      failures = 0
      if (gap === own) gap = undefined
    } catch {
      retry = setTimeout(fill, retryDelay(failures++))
    }
  }

  /** The next ticks may begin new bars, behind which the gap would be forgotten. */
  function noteGap(): void {
    // The live chart says what it lacks as soon as it is back.
    if (replay.isReplay) return
    const newest = panelPointsMap[chart.panelName ?? '']?.[0]?.t ?? 0
    // Since an older note, the chart may have got another period, whose newest bar began earlier.
    gap = { since: Math.min(gap?.since ?? newest, newest) }
  }
  function fetchBars(): void {
    noteGap()
    fill()
  }
  /** The bars wait for a connection that lasts. The price, by which the trader buys, is little to load: the first frame is enough. */
  function noteConnection(): void {
    noteGap()
    eventBus.off('tick_socket_heard', askForPrice).once('tick_socket_heard', askForPrice)
  }
  function missed(): void {
    const variety = useVarietyStore()
    eventBus.off('tick_socket_heard', askForPrice)
    askForPrice()
    // The chart may be waiting for terms that the line has lost.
    if (!replay.isReplay && webChart_HasLoadFailed(chart.panelName)) variety.getSymbolData()
    failures = 0
    fetchBars()
  }

  watch(
    () => panelData.loading,
    () => {
      // Whoever waits for that load comes first.
      if (isHeldUp) retry = setTimeout(fill)
    },
  )
  eventBus.on('tick_socket_connected', noteConnection).on('tick_socket_opened', missed).on('barsMissed', fetchBars)
  // Some hosts load the page before they show it, or at the same moment.
  let hiddenAt = Date.now() - shortestAbsence
  document.addEventListener('visibilitychange', () => {
    if (document.hidden) {
      hiddenAt = Date.now()
      return
    }
    const absence = Date.now() - hiddenAt
    if (absence < shortestAbsence || absence >= longestAbsence) {
      usePriceFeed().doubtPrice(firstLook)
      TickSocket.connectAnew()
    }
    missed()
  })
}
