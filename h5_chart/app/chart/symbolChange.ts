/** Another symbol on the same chart, or the same one with other prices: its bars are loaded anew. */
import {
  _h_filterDifferentValue,
  type ChartStock,
  changePanel,
  HISTORY_EVENTS,
  loadType,
  noDataType,
  performStep,
  webChart_ShowLoading,
  webChart_ShowNoData,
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

  /** What makes no step comes from one, or from a saved chart. */
  function changeStock(stock: Partial<Stock>, noSync = false, withHistory = true): void {
    const panel = currentPanel()
    const before = { ...variety.stock }
    const difference = withHistory && stock.symbolId !== before.symbolId && _h_filterDifferentValue(before, stock)
    if (!panel || !difference) {
      switchTo(withHistory ? { ...stock } : asRemembered(stock), noSync)
      return
    }
    let next: Partial<Stock> = { ...stock }
    // The entry names the fields that differ; the way back needs the whole record of either symbol.
    const fn = (wanted: Partial<Stock>) => {
      switchTo(wanted.symbolId === before.symbolId ? asRemembered(before) : next, noSync)
      next = asRemembered(next)
    }
    const changes = { fn, ...(difference as { from: ChartStock; to: ChartStock }), noSync }
    performStep(panel, HISTORY_EVENTS.CHANGE_STOCK, changes)
  }

  function switchTo(next: Partial<Stock>, noSync: boolean): void {
    const { symbolId } = next
    if (!symbolId || symbolId === variety.stock.symbolId) return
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
      webChart_ShowNoData(panelName, noDataType.none)
      unlessFailed(clearDataLoadNew(true))
    })
  }

  function changeAdjustment(adjustment: number): void {
    changePanel(currentPanel(), { adjustment }, false)
    if (useReplayStore().isReplay) replayReloadData()
    else unlessFailed(clearDataLoadNew(true))
  }

  /** Asks for symbol and bars once more, after something failed. */
  async function reloadSymbolAndBars(): Promise<void> {
    if (useReplayStore().isReplay) {
      replayReloadData()
      return
    }
    await variety.getSymbolData()
    variety.giveIfNew()
    await clearDataLoadNew()
  }

  return { changeStock, changeAdjustment, reloadSymbolAndBars }
}
