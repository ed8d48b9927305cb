/** Another symbol on the same chart, or the same one with other prices: its bars are loaded anew. */
import {
  _h_filterDifferentValue,
  type ChartStock,
  HISTORY_EVENTS,
  loadType,
  webChart_ShowLoading,
  webChart_ShowNoData,
  webchart_history_center,
} from '../../webchart/engine'
import { callNative } from '../host/bridge'
import type { Stock } from '../records'
import { currentPanel, useChartStore } from '../stores/chart'
import { useReplayStore } from '../stores/replay'
import { asRemembered, useVarietyStore } from '../stores/variety'
import { moveCursor, unlessFailed } from './historyLoader'
import type { ClearDataLoadNew } from './newestBars'

export function useSymbolChange(clearDataLoadNew: ClearDataLoadNew, replayReloadData: () => void) {
  const variety = useVarietyStore()
  const chart = useChartStore()
  const { panelData } = chart

  function changeStock(stock: Partial<Stock>, noSync = false, withHistory = true): void {
    const { symbolId } = stock
    if (!symbolId || symbolId === variety.stock.symbolId) return
    const before = { ...variety.stock }
    // What makes no step comes from one, or from a saved chart.
    const next = withHistory ? { ...stock } : asRemembered(stock)
    if (withHistory) {
      const difference = _h_filterDifferentValue(before, next)
      if (difference) {
        // The entry names the fields that differ; the way back needs the whole record of either symbol.
        const fn = (wanted: Partial<Stock>) =>
          changeStock(wanted.symbolId === before.symbolId ? before : next, noSync, false)
        const changes = { fn, ...(difference as { from: ChartStock; to: ChartStock }), noSync }
        webchart_history_center.set(chart.panelName, undefined, HISTORY_EVENTS.CHANGE_STOCK, changes)
      }
    }
    callNative('changeStock', next)
    variety.updateStock(next, { isChange: true })
    // Until the new symbol's first page is there, the bars on screen are the old one's: no page may join them.
    moveCursor(variety.marketTime(), { newFinish: true, fLoading: true })
    panelData.initLoaded = false
    const { panelName } = chart
    if (panelName) webChart_ShowLoading(panelName, true, loadType.first)
    unlessFailed(variety.getVarietyData(), () => {
      // A replay, which began meanwhile, has a panel of its own.
      if (!panelName || panelName !== chart.panelName || variety.stock.symbolId !== symbolId) return
      variety.giveToChart(!noSync)
      webChart_ShowNoData(panelName, 0)
      if (!noSync) chart.syncUserChart()
      unlessFailed(clearDataLoadNew(true))
    })
  }

  function changeAdjustment(adjustment: number, noSync = false): void {
    const panel = currentPanel()
    if (!panel) return
    panel.adjustment = adjustment
    chart.notePanel()
    if (useReplayStore().isReplay) replayReloadData()
    else unlessFailed(clearDataLoadNew(true))
    if (!noSync) chart.syncUserChart()
  }

  /** Asks for symbol and bars once more, after something failed. */
  async function reloadData(): Promise<void> {
    if (useReplayStore().isReplay) {
      replayReloadData()
      return
    }
    await variety.getSymbolData()
    variety.giveIfNew()
    await clearDataLoadNew()
  }

  return { changeStock, changeAdjustment, reloadData }
}
