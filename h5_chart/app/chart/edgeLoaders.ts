/**
 * Loads older and newer bars when the view comes near the ends of the series. The engine requests bars on every step of
 * a drag. After a failure, requests are ignored during a delay, which grows with each failure and ends when the user
 * moves the chart again. Used by the chart controller.
 */
import { watch } from 'vue'
import { webChart_TryNeedMoreData } from '../../webchart/engine'
import { waitBeforeRetry } from '../net/persistentRequest'
import { retryDelay } from '../net/retryDelay'
import { currentPanel, useChartStore } from '../stores/chart'
import { Direction, type GetStockData, isNoDataError } from './historyLoader'
import { keepVisibleBars } from './view'

const requestMissingBars = () => {
  const panel = currentPanel()
  if (panel) webChart_TryNeedMoreData(panel)
}

/** Loads bars at one end of the series. A failure at this end doesn't delay requests at the other end. */
function createEdgeLoader(direction: Direction, getStockData: GetStockData) {
  const { panelData } = useChartStore()
  let { signal } = panelData
  let failureCount = 0
  let failedAt = 0
  let pendingDelay: Promise<void> | undefined

  async function delayNextRequest(): Promise<void> {
    const delay = waitBeforeRetry(failureCount++)
    pendingDelay = delay
    await delay
    if (pendingDelay !== delay) return
    pendingDelay = undefined
    // The view may still lack bars, and the engine only requests them while the user moves the chart.
    requestMissingBars()
  }

  function resetDelay(): void {
    failureCount = 0
    pendingDelay = undefined
  }

  return {
    /**
     * Call when the user begins to move the chart. Ends or shortens the delay after a failed request, but leaves at
     * least half a second between two requests.
     */
    shortenDelay(): void {
      if (performance.now() - failedAt >= retryDelay(0)) resetDelay()
      else if (failureCount > 1) {
        failureCount = 0
        delayNextRequest()
      }
    },

    async load(onBatch?: Parameters<GetStockData>[1]): Promise<void> {
      if (signal.aborted) {
        // The chart has been switched to other bars: earlier failures no longer count.
        signal = panelData.signal
        resetDelay()
      }
      const batch = pendingDelay ? undefined : getStockData(direction, onBatch)
      if (!batch) return
      try {
        await batch
        failureCount = 0
      } catch (error) {
        failedAt = performance.now()
        if (!isNoDataError(error)) delayNextRequest()
        // The view may also lack bars at the other end. Requests for them were ignored during this one.
        requestMissingBars()
      }
    },
  }
}

export function useEdgeLoaders(getStockData: GetStockData) {
  const chart = useChartStore()
  const olderLoader = createEdgeLoader(Direction.older, getStockData)
  const newerLoader = createEdgeLoader(Direction.newer, getStockData)
  const loaders = [olderLoader, newerLoader]

  watch(
    () => chart.isMoving,
    (isMoving) => {
      if (isMoving) for (const loader of loaders) loader.shortenDelay()
    },
  )

  return {
    loadOlder(): void {
      if (chart.panelData.initLoaded) olderLoader.load()
    },
    loadNewer(): void {
      if (!chart.panelData.initLoaded) return
      newerLoader.load((stage, _bars, addedCount) => {
        const panel = currentPanel()
        if (stage === 'behind' && panel) keepVisibleBars(panel, addedCount)
      })
    },
  }
}
