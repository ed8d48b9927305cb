/**
 * Loads the bars of a replay: those up to its present onto the chart, those after it into the queue. Only the newest load
 * counts.
 */
import { type KLinePoint, webChart_ClearPointsInPanel } from '../../webchart/engine'
import { Direction, type KLineLoader } from '../chart/historyLoader'
import { currentPanel, useChartStore } from '../stores/chart'
import { useReplayStore } from '../stores/replay'
import { BarQueue } from './barQueue'
import { newestBar, setPrice } from './newestBar'
import type { HeldBar } from './partialBar'
import { progressAt } from './times'

export function createReplayBars({ getStockData, barsSince }: KLineLoader, heldBar: HeldBar) {
  const chart = useChartStore()
  const replay = useReplayStore()

  const queue = new BarQueue(async (from, signal) => {
    const panel = currentPanel()
    return panel ? barsSince(from, chart.getPeriodByName(), panel, signal) : []
  })
  let newestLoad: object | undefined
  let askedTime: number | undefined

  function clear(): void {
    newestLoad = undefined
    askedTime = undefined
    queue.clear()
  }

  function showProgress({ te }: KLinePoint): void {
    replay.percent = queue.isPlayedOut ? 100 : progressAt(te, Number(replay.startTime), Number(replay.endTime))
  }

  /** Gives the newest bar; nothing when there is none, or it isn't wanted any more. */
  async function loadHistory(time: number, movesOn: boolean): Promise<KLinePoint | undefined> {
    const own = newestLoad
    const { panelName } = chart
    chart.leadTo({ time })
    try {
      const page = await getStockData(Direction.older, (stage, bars) => {
        if (stage !== 'front' || !panelName) return
        // At once: indicators ask the services for volumes up to the present.
        if (movesOn && !heldBar.periodBefore) replay.replayTime = bars[0].te
        webChart_ClearPointsInPanel(panelName)
      })
      if (!Array.isArray(page)) return undefined
    } catch {
      // The chart shows the picture for it.
      return undefined
    }
    const newest = newestBar()
    if (own !== newestLoad || !newest) return undefined
    if (!heldBar.hold(newest)) setPrice(newest)
    return newest
  }

  /**
   * Shows the bars up to a time, and gives the newest one; nothing when they can't be had or aren't wanted any more. With
   * `movesOn` the end of that bar becomes the replay's present. Once a replay is over, no bars follow.
   */
  async function load(time: number, movesOn = replay.replayTime !== ''): Promise<KLinePoint | undefined> {
    const own = {}
    newestLoad = own
    askedTime = time
    queue.clear()
    const goesOn = replay.replayTime !== ''
    const [newest] = await Promise.all([
      loadHistory(time, movesOn),
      goesOn && queue.begin(time, Number(replay.endTime)),
    ])
    if (own !== newestLoad) return undefined
    newestLoad = undefined
    // A bar that is held back isn't played yet.
    if (newest && goesOn && !heldBar.periodBefore) showProgress(newest)
    return newest
  }

  return {
    queue,
    /** None may be played meanwhile. */
    get isLoading() {
      return newestLoad !== undefined
    },
    /** Up to when they were last asked for; nothing before a training has a beginning. */
    get askedTime() {
      return askedTime
    },
    clear,
    load,
    showProgress,
  }
}
