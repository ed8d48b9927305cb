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
import type { BarsAnew } from './barsAnew'
import { unlessFailed } from './historyLoader'

export function useSymbolChange(
  { goTo, clearDataLoadNew }: Pick<BarsAnew, 'goTo' | 'clearDataLoadNew'>,
  replayReloadData: () => void,
) {
  const variety = useVarietyStore()
  const { panelData } = useChartStore()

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
    panelData.initLoaded = false
    // The chart takes it over with its terms, and then its bars.
    unlessFailed(variety.giveWithTerms(!noSync))
    unlessFailed(goTo(undefined))
  }

  function changeAdjustment(adjustment: number): void {
    const { isReplay } = useReplayStore()
    // The chart may still be one of the symbol before, whose prices stay as they are.
    unlessFailed(variety.giveWithTerms(), () => {
      changePanel(currentPanel(), { adjustment }, false)
      if (isReplay) replayReloadData()
    })
    // Asks after that, unless a time is chosen meanwhile.
    if (!isReplay) unlessFailed(clearDataLoadNew(true))
  }

  /** Asks for symbol and bars once more, after something failed. */
  async function reloadSymbolAndBars(): Promise<void> {
    if (useReplayStore().isReplay) {
      replayReloadData()
      return
    }
    await variety.getSymbolData()
    // The bars of another period or time, chosen meanwhile, are on their way, or there without the terms.
    if (!panelData.loading && panelData.dataCount <= 1) await clearDataLoadNew()
  }

  return { changeStock, changeAdjustment, reloadSymbolAndBars }
}
