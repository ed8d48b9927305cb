/** Puts a saved chart in the place of the one on show: with its symbol, period, drawings and indicators. */
import {
  loadType,
  page as pageHooks,
  webChart_DeletePanel,
  webChart_ShowLoading,
  webchart_history_center,
} from '../../webchart/engine'
import { createSavedPanel, followPanel, showForSymbol } from '../chart/showSaved'
import { eventBus } from '../eventBus'
import { callNative } from '../host/bridge'
import type { Stock, SyncRecord } from '../records'
import { useChartStore } from '../stores/chart'
import { symbolOf } from '../stores/savedCharts/changeTimes'
import { drawnSymbols } from '../stores/savedCharts/chartSymbols'
import { asRemembered, useVarietyStore } from '../stores/variety'

/** The symbol whose lines a chart has, though it may have been left with another one. A damaged chart may have lost its own. */
function stockFor(record: SyncRecord, shown: Stock): Partial<Stock> {
  const [[symbolId, uniqueCode]] = [...drawnSymbols(record), [symbolOf(record)]]
  if (!symbolId || symbolId === shown.symbolId) return shown
  return symbolId === symbolOf(record) ? (record.panelInfo.stock as Partial<Stock>) : { symbolId, uniqueCode }
}

export async function openSavedChart(record: SyncRecord): Promise<void> {
  const chart = useChartStore()
  const variety = useVarietyStore()
  const { name } = record
  if (name === chart.panelName) return
  // Pages and changes that are on their way belong to the chart before.
  eventBus.emit('cancelGetKLineData')
  chart.resetPanelData()
  webchart_history_center.changePanel(name)
  eventBus.emit('clearIndexData')
  if (chart.panelName) webChart_DeletePanel(chart.panelName)
  const panel = createSavedPanel(record)
  showForSymbol(panel, stockFor(record, variety.stock))
  followPanel(panel)
  pageHooks.webChart_create_boundaryLine?.()
  webChart_ShowLoading(name, true, loadType.first)

  const stock = asRemembered(panel.stock as Partial<Stock>)
  callNative('changeStock', stock)
  variety.updateStock(stock, { isChange: true })
  try {
    await variety.getVarietyData()
  } catch {
    // The chart shows the picture for it.
    return
  }
  if (chart.panelName !== name) return
  variety.giveToChart(false)
  eventBus.emit('reloadChart')
}
