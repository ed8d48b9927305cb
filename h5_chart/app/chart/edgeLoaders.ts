/**
 * Loads the pages that the view needs at its edges. The engine asks for them on every step of a drag; a service in trouble
 * isn't asked that often, but after a pause that grows, or when a finger moves the chart again.
 */
import { watch } from 'vue'
import { webChart_TryNeedMoreData } from '../../webchart/engine'
import { pauseBefore } from '../net/persistentRequest'
import { retryDelay } from '../net/retryDelay'
import { currentPanel, useChartStore } from '../stores/chart'
import { Direction, type GetStockData, isNoData } from './historyLoader'
import { keepPlace } from './view'

const askWhatIsMissing = () => {
  const panel = currentPanel()
  if (panel) webChart_TryNeedMoreData(panel)
}

/** One end of the series. What goes wrong there holds up nothing at the other. */
function pagesAt(direction: Direction, getStockData: GetStockData) {
  const { panelData } = useChartStore()
  let { signal } = panelData
  let failures = 0
  let failedAt = 0
  let pause: Promise<void> | undefined

  async function rest(): Promise<void> {
    const own = pauseBefore(failures++)
    pause = own
    await own
    if (pause !== own) return
    pause = undefined
    // The view may be waiting at its edge, with no finger on it.
    askWhatIsMissing()
  }

  function askAgain(): void {
    failures = 0
    pause = undefined
  }

  return {
    /** For a finger. However it drums, at least half a second lies between two tries. */
    askSoon(): void {
      if (performance.now() - failedAt >= retryDelay(0)) askAgain()
      else if (failures > 1) {
        failures = 0
        rest()
      }
    },

    async load(handle?: Parameters<GetStockData>[1]): Promise<void> {
      if (signal.aborted) {
        // Other bars have come, and what went wrong before them counts no more.
        signal = panelData.signal
        askAgain()
      }
      const page = pause ? undefined : getStockData(direction, handle)
      if (!page) return
      try {
        await page
        failures = 0
      } catch (error) {
        failedAt = performance.now()
        if (!isNoData(error)) rest()
        // The other end may have waited for this answer.
        askWhatIsMissing()
      }
    },
  }
}

export function usePagesAtEdges(getStockData: GetStockData) {
  const chart = useChartStore()
  const older = pagesAt(Direction.older, getStockData)
  const newer = pagesAt(Direction.newer, getStockData)
  const ends = [older, newer]

  watch(
    () => chart.isMoving,
    (isMoving) => {
      if (isMoving) for (const end of ends) end.askSoon()
    },
  )

  return {
    loadOlder(): void {
      if (chart.panelData.initLoaded) older.load()
    },
    loadNewer(): void {
      if (!chart.panelData.initLoaded) return
      newer.load((stage, _bars, growth) => {
        const panel = currentPanel()
        if (stage === 'behind' && panel) keepPlace(panel, growth)
      })
    },
  }
}
