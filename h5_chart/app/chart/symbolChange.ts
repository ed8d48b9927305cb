/** Another symbol on the same chart, or the same one with other prices: its bars are loaded anew. */
import {
  _h_filterDifferentValue,
  type ChartStock,
  changePanel,
  HISTORY_EVENTS,
  performStep,
} from '../../webchart/engine'
import { callNative } from '../host/bridge'
import type { Stock } from '../records'
import { currentPanel, useChartStore } from '../stores/chart'
import { useReplayStore } from '../stores/replay'
import { asRemembered, useVarietyStore } from '../stores/variety'
import { Adjustment } from '../tables/chartSettings'
import { unlessFailed } from './historyLoader'
import type { BarsAnew } from './reloadBars'

export function useSymbolChange(
  { goTo, clearDataLoadNew }: Pick<BarsAnew, 'goTo' | 'clearDataLoadNew'>,
  replayReloadData: () => void,
) {
  const variety = useVarietyStore()

  /** What makes no step comes from one, or from a saved chart. */
  function changeStock(stock: Partial<Stock>, noSync = false, withHistory = true): void {
    const panel = currentPanel()
    const before = { ...variety.stock }
    const difference = withHistory && stock.symbolId !== before.symbolId && _h_filterDifferentValue(before, stock)
    if (!panel || !difference) {
      switchTo(withHistory ? { ...stock } : asRemembered(stock))
      return
    }
    let next: Partial<Stock> = { ...stock }
    // The entry names the fields that differ; the way back needs the whole record of either symbol.
    const fn = (wanted: Partial<Stock>) => {
      switchTo(wanted.symbolId === before.symbolId ? asRemembered(before) : next)
      next = asRemembered(next)
    }
    const changes = { fn, ...(difference as { from: ChartStock; to: ChartStock }), noSync }
    performStep(panel, HISTORY_EVENTS.CHANGE_STOCK, changes)
  }

  function switchTo(next: Partial<Stock>): void {
    const { symbolId } = next
    if (!symbolId || symbolId === variety.stock.symbolId) return
    callNative('changeStock', next)
    variety.updateStock(next, { isChange: true })
    // That on the chart is still the one of the symbol before.
    if (!variety.isOnChart()) useChartStore().panelData.nextAdjustment = Adjustment.NONE
    variety.getVarietyData()
    unlessFailed(goTo(undefined))
  }

  function changeAdjustment(adjustment: number): void {
    if (variety.isOnChart()) changePanel(currentPanel(), { adjustment }, false)
    else useChartStore().panelData.nextAdjustment = adjustment
    if (useReplayStore().isReplay) replayReloadData()
    else unlessFailed(clearDataLoadNew(true))
  }

  /** Asks for symbol and bars once more, after something failed. */
  function reloadSymbolAndBars(): void {
    if (useReplayStore().isReplay) {
      replayReloadData()
      return
    }
    variety.getSymbolData()
    unlessFailed(clearDataLoadNew())
  }

  return { changeStock, changeAdjustment, reloadSymbolAndBars }
}
