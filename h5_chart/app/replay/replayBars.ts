/**
 * Loads the bars of a replay: those up to the replay time onto the chart, and later ones into the queue. A new load
 * replaces the previous one. The player uses this module.
 */
import type { KLinePoint } from '../../webchart/engine'
import { clearBars, Direction, type KLineLoader } from '../chart/historyLoader'
import { currentPanel, useChartStore } from '../stores/chart'
import { useReplayStore } from '../stores/replay'
import { BarQueue } from './barQueue'
import { newestBar, updatePricesAndOrders } from './newestBar'
import type { PartialBar } from './partialBar'
import { percentAt } from './times'

/** Returns a time in the bar that ends at `time`. */
export const justBefore = (time: number) => time - 100
/** Returns a time in the bar that begins at `time`. */
export const justAfter = (time: number) => time + 100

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

  /** Calculates the progress of the replay from its newest bar. */
  function updateProgress({ te }: KLinePoint): void {
    // The chart shows only a part of the bar, which ends after the replay time. So the bar isn't progress yet.
    if (partialBar.shorterPeriod) return
    replay.percent = queue.isExhausted ? 100 : percentAt(te, Number(replay.startTime), Number(replay.endTime))
  }

  /**
   * Loads the bars up to `time` onto the chart. With `setsReplayTime`, the end of the newest one becomes the replay
   * time. Returns this bar, or undefined if loading fails.
   */
  async function loadHistory(time: number, setsReplayTime: boolean): Promise<KLinePoint | undefined> {
    chart.resetLoading({ time })
    try {
      const result = await getStockData(Direction.older, (stage, [newest]) => {
        // At 'front', the bars have loaded, but aren't on the chart yet.
        if (stage !== 'front') return
        // Indicators request volumes up to the replay time as soon as the bars are added.
        if (setsReplayTime && !partialBar.shorterPeriod) replay.replayTime = newest.te
        clearBars()
      })
      // The result isn't a list if the request was cancelled.
      return Array.isArray(result) ? newestBar() : undefined
    } catch {
      // The chart already shows that loading has failed.
      return undefined
    }
  }

  /**
   * Shows the bars up to `time`. Unless the replay is over, also queues the later ones, and moves the replay time to
   * the end of the newest bar. The time stays if `keepsReplayTime` is set, or if the chart shows only a part of that
   * bar. Returns this bar, or undefined if loading fails or another load has begun.
   */
  async function load(time: number, { keepsReplayTime = false } = {}): Promise<KLinePoint | undefined> {
    const loadToken = {}
    currentLoadToken = loadToken
    requestedTime = time
    queue.clear()
    const isOver = replay.replayTime === ''
    const setsReplayTime = !isOver && !keepsReplayTime
    const historyLoad = loadHistory(time, setsReplayTime)
    const queueLoad = isOver ? undefined : queue.begin(time, Number(replay.endTime))

    const newest = await historyLoad
    if (loadToken !== currentLoadToken) return undefined
    const isPartial = newest && partialBar.truncateIfNeeded(newest)
    if (newest && !isPartial) updatePricesAndOrders(newest)

    await queueLoad
    if (loadToken !== currentLoadToken) return undefined
    currentLoadToken = undefined
    if (newest && !isOver) updateProgress(newest)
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
