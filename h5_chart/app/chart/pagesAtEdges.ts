/**
 * Loads the pages that the view needs at its edges. The engine asks for them on every step of a drag; a service in trouble
 * isn't asked that often, but after a pause that grows, or when a finger moves the chart again.
 */
import { watch } from 'vue'
import { webChart_TryNeedMoreData } from '../../webchart/engine'
import { eventBus } from '../eventBus'
import { pauseBefore } from '../net/questions'
import { currentPanel, useChartStore } from '../stores/chart'
import { Direction, type GetStockData, isNoData } from './historyLoader'
import { keepPlace } from './view'

export function usePagesAtEdges(getStockData: GetStockData) {
  const chart = useChartStore()
  let failures = 0
  let pause: Promise<void> | undefined
  const askAgain = () => {
    failures = 0
    pause = undefined
  }

  async function load(...request: Parameters<GetStockData>): Promise<void> {
    const page = pause ? undefined : getStockData(...request)
    if (!page) return
    try {
      await page
      failures = 0
    } catch (error) {
      if (isNoData(error)) return
      const own = pauseBefore(failures++)
      pause = own
      await own
      if (pause === own) pause = undefined
      // The view may be waiting at its edge, with no finger on it.
      const panel = currentPanel()
      if (panel) webChart_TryNeedMoreData(panel)
    }
  }

  watch(
    () => chart.touchChart,
    (isTouched) => isTouched && askAgain(),
  )
  // Other bars are about to come.
  eventBus.on('cancelGetKLineData', askAgain)

  return {
    loadOlder(): void {
      if (chart.panelData.initLoaded) load(Direction.older)
    },
    loadNewer(): void {
      load(Direction.newer, (stage, _bars, growth) => {
        const panel = currentPanel()
        if (stage === 'behind' && panel) keepPlace(panel, growth)
      })
    },
  }
}
