/**
 * Loads the bars of a replay: those up to the replay time onto the chart, and later ones into the queue. A new load
 * replaces the previous one. The player uses this module.
 */
import { type KLinePoint, webChart_ClearPointsInPanel } from '../../webchart/engine'
import { Direction, type KLineLoader } from '../chart/historyLoader'
import { currentPanel, useChartStore } from '../stores/chart'
import { useReplayStore } from '../stores/replay'
import { BarQueue } from './barQueue'
import { newestBar, updatePricesAndOrders } from './newestBar'
import type { PartialBar } from './partialBar'
import { percentAt } from './times'

export function createReplayBars({ getStockData, loadBarsSince }: KLineLoader, partialBar: PartialBar) {
  const chart = useChartStore()
  const replay = useReplayStore()

  const queue = new BarQueue(async (from, signal) => {
    const panel = currentPanel()
    return panel ? loadBarsSince(from, chart.getPeriodByName(), panel, signal) : []
  })
  let currentLoadToken: object | undefined
  let requestedTime: number | undefined

  function clear(): void {
    currentLoadToken = undefined
    requestedTime = undefined
    queue.clear()
  }

  function updateProgress({ te }: KLinePoint): void {
    replay.percent = queue.isExhausted ? 100 : percentAt(te, Number(replay.startTime), Number(replay.endTime))
  }

  /** Loads the bars up to `time` onto the chart. Returns false if that fails. */
  async function loadHistory(time: number, setsReplayTime: boolean): Promise<boolean> {
    const { panelName } = chart
    chart.resetLoading({ time })
    try {
      const result = await getStockData(Direction.older, (stage, bars) => {
        if (stage !== 'front' || !panelName) return
        // Sets the replay time before the engine gets the bars, because indicators then request
        // volumes up to that time.
        if (setsReplayTime && !partialBar.shorterPeriod) replay.replayTime = bars[0].te
        webChart_ClearPointsInPanel(panelName)
      })
      return Array.isArray(result)
    } catch {
      // The chart already shows that loading has failed.
      return false
    }
  }

  /**
   * Shows the bars up to `time`, and queues the later ones unless the replay is over. Returns the newest bar on the
   * chart, or undefined if loading fails or another load has begun. With `setsReplayTime`, the end of the newest bar
   * becomes the replay time.
   */
  async function load(time: number, setsReplayTime = replay.replayTime !== ''): Promise<KLinePoint | undefined> {
    const loadToken = {}
    currentLoadToken = loadToken
    requestedTime = time
    queue.clear()
    const hasReplayTime = replay.replayTime !== ''
    const historyLoad = loadHistory(time, setsReplayTime)
    const queueLoad = hasReplayTime ? queue.begin(time, Number(replay.endTime)) : undefined

    const hasLoaded = await historyLoad
    if (loadToken !== currentLoadToken) return undefined
    const newest = hasLoaded ? newestBar() : undefined
    if (newest && !partialBar.truncateIfNeeded(newest)) updatePricesAndOrders(newest)

    await queueLoad
    if (loadToken !== currentLoadToken) return undefined
    currentLoadToken = undefined
    // A bar doesn't count as progress while the chart shows only a part of it, because it ends after the replay time.
    if (newest && hasReplayTime && !partialBar.shorterPeriod) updateProgress(newest)
    return newest
  }

  return {
    queue,
    /** Whether a call of `load` is pending. No bar may be played meanwhile. */
    get isLoading() {
      return currentLoadToken !== undefined
    },
    /** The time up to which bars were last requested. Undefined before the first load of a training. */
    get requestedTime() {
      return requestedTime
    },
    clear,
    load,
    updateProgress,
  }
}
