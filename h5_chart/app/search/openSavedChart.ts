/** Opens the chart that its user has chosen from the list, with the symbol by which it is called there. */
import { showInstead } from '../chart/showSaved'
import type { Stock, SyncRecord } from '../records'
import { useChartStore } from '../stores/chart'
import { symbolOf } from '../stores/savedCharts/changeTimes'
import { drawnSymbols } from '../stores/savedCharts/chartSymbols'
import { useVarietyStore } from '../stores/variety'

/** The symbol whose lines a chart has, though it may have been left with another one. A damaged chart may have lost its own. */
function stockFor(record: SyncRecord, shown: Stock): Partial<Stock> {
  const [[symbolId, uniqueCode]] = [...drawnSymbols(record), [symbolOf(record)]]
  if (!symbolId || symbolId === shown.symbolId) return shown
  return symbolId === symbolOf(record) ? (record.panelInfo.stock as Partial<Stock>) : { symbolId, uniqueCode }
}

export function openSavedChart(record: SyncRecord): void {
  if (record.name !== useChartStore().panelName) showInstead(record, stockFor(record, useVarietyStore().stock))
}
