/** Loads the newest bars in the place of those on the chart: at once, or behind them after a while away. */
import { setToNewBtnDisplay, webChart_ShowLoading } from '../../webchart/engine'
import { showToast } from '../host/kit'
import { t } from '../locales/translator'
import { retryDelay } from '../net/retries'
import { currentPanel, useChartStore } from '../stores/chart'
import { clearBars, Direction, endOfTime, type GetStockData, moveCursor, unlessFailed } from './historyLoader'

export type ClearDataLoadNew = ReturnType<typeof useNewestBars>['clearDataLoadNew']

export function useNewestBars(getStockData: GetStockData) {
  const { panelData } = useChartStore()

  function clearDataLoadNew(firstLoad = false) {
    moveCursor(endOfTime, { newFinish: true, fLoading: firstLoad })
    return getStockData(Direction.older, (stage) => {
      if (stage === 'front') clearBars()
      else {
        const panel = currentPanel()
        if (panel) setToNewBtnDisplay(panel)
      }
    })
  }

  /** What is on the screen stays until the new page is there; when none comes, the trader is told, and it is tried again. */
  async function reloadBars(failures = 0): Promise<void> {
    const panel = currentPanel()
    const { firstTime, lastTime, customFirstTime, customLastTime, oldFinish, newFinish, dataCount, newestTime } =
      panelData
    if (!panel || dataCount === 0) {
      // The bars of another period or time, chosen meanwhile, may be on their way.
      if (!panelData.loading) unlessFailed(clearDataLoadNew(true))
      return
    }
    // Until the page is there, ticks mustn't join bars that end earlier.
    moveCursor(endOfTime, { newFinish, fLoading: true })
    const page = getStockData(
      Direction.older,
      (stage) => {
        if (stage !== 'front') return
        clearBars()
        panelData.newFinish = true
      },
      true,
    )
    try {
      await page
      // Whoever has moved the cursor meanwhile shows a loading sign of their own.
      if (!panelData.loading) webChart_ShowLoading(panel.name, false)
    } catch {
      const cursor = { firstTime, lastTime, customFirstTime, customLastTime, oldFinish, dataCount, newestTime }
      Object.assign(panelData, cursor)
      webChart_ShowLoading(panel.name, false)
      if (failures === 0) showToast(t('chart.loadFailed'))
      const tryAgain = () => {
        // Another symbol or period has moved the cursor.
        if (currentPanel() !== panel || panelData.newestTime !== newestTime) return
        if (panelData.loading) setTimeout(tryAgain, retryDelay(0))
        else reloadBars(failures + 1)
      }
      setTimeout(tryAgain, retryDelay(failures))
    }
  }

  return { clearDataLoadNew, reloadBars }
}
