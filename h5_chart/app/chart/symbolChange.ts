/** Changes the symbol or the price adjustment of the chart, and loads the new bars. Part of the chart controller. */
import {
  _h_filterDifferentValue,
  type ChartStock,
  changePanel,
  HISTORY_EVENTS,
  performAndRecord,
} from '../../webchart/engine'
import { callNative } from '../host/bridge'
import type { Stock } from '../records'
import { currentPanel, useChartStore } from '../stores/chart'
import { useReplayStore } from '../stores/replay'
import { useVarietyStore, withoutTradingData } from '../stores/variety'
import { Adjustment } from '../tables/chartSettings'
import { ignoreFailure } from './historyLoader'
import type { BarReloader } from './reloadBars'

export function useSymbolChange(
  { loadBarsAt, clearDataLoadNew }: Pick<BarReloader, 'loadBarsAt' | 'clearDataLoadNew'>,
  replayReloadData: () => void,
) {
  const symbolStore = useVarietyStore()

  /** Changes the symbol of the chart. Adds an undo step if `withHistory` is true. Saved charts set it to false. */
  function changeStock(stock: Partial<Stock>, noSync = false, withHistory = true): void {
    const panel = currentPanel()
    const previousStock = { ...symbolStore.stock }
    const stockDifference =
      withHistory && stock.symbolId !== previousStock.symbolId && _h_filterDifferentValue(previousStock, stock)
    if (!panel || !stockDifference) {
      switchSymbol(withHistory ? { ...stock } : withoutTradingData(stock))
      return
    }
    let newStock: Partial<Stock> = { ...stock }
    // The undo step contains only the fields that differ, but `switchSymbol` needs the whole record of a symbol.
    const applyStockChange = (changedFields: Partial<Stock>) => {
      switchSymbol(changedFields.symbolId === previousStock.symbolId ? withoutTradingData(previousStock) : newStock)
      newStock = withoutTradingData(newStock)
    }
    const changes = { fn: applyStockChange, ...(stockDifference as { from: ChartStock; to: ChartStock }), noSync }
    performAndRecord(panel, HISTORY_EVENTS.CHANGE_STOCK, changes)
  }

  function switchSymbol(stock: Partial<Stock>): void {
    const { symbolId } = stock
    if (!symbolId || symbolId === symbolStore.stock.symbolId) return
    callNative('changeStock', stock)
    symbolStore.updateStock(stock, { isChange: true })
    // The price adjustment of the panel still belongs to the previous symbol. The new symbol begins without one.
    if (!symbolStore.isSymbolOnChart()) useChartStore().panelData.pendingAdjustment = Adjustment.NONE
    symbolStore.getVarietyData()
    ignoreFailure(loadBarsAt(undefined))
  }

  /**
   * Changes the price adjustment and loads the adjusted bars. If the panel still has the previous symbol, stores the
   * adjustment for the new one.
   */
  function changeAdjustment(adjustment: number): void {
    if (symbolStore.isSymbolOnChart()) changePanel(currentPanel(), { adjustment }, false)
    else useChartStore().panelData.pendingAdjustment = adjustment
    if (useReplayStore().isReplay) replayReloadData()
    else ignoreFailure(clearDataLoadNew(true))
  }

  /**
   * Call when the user taps "Retry" on a chart that failed to load. Requests the symbol's contract terms again, and
   * reloads all bars with `clearDataLoadNew`. During a replay, reloads the replay's bars instead.
   */
  function reloadSymbolAndBars(): void {
    if (useReplayStore().isReplay) {
      replayReloadData()
      return
    }
    symbolStore.getSymbolData()
    ignoreFailure(clearDataLoadNew())
  }

  return { changeStock, changeAdjustment, reloadSymbolAndBars }
}
