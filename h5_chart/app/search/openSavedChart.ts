/** Opens a saved chart that the user has chosen in the list of saved charts (`chartList.vue`). */
import { replaceCurrentChart } from '../chart/showSavedChart'
import { withoutEmptyFields } from '../net/responses'
import type { Stock, SyncRecord } from '../records'
import { useChartStore } from '../stores/chart'
import { symbolIdOf } from '../stores/savedCharts/changeTimes'
import { useVarietyStore } from '../stores/variety'

/**
 * Returns a symbol with the fields that all charts have saved of it, because a damaged chart may lack some. Newer
 * charts take precedence.
 */
function mergeSavedStocks(symbolId: string, uniqueCode: string | undefined): Partial<Stock> {
  const stock: Partial<Stock> = { symbolId, uniqueCode }
  const oldestFirst = [...useChartStore().panelList].reverse()
  for (const record of oldestFirst) {
    if (symbolIdOf(record) === symbolId) Object.assign(stock, withoutEmptyFields(record.panelInfo.stock ?? {}))
  }
  return stock
}

/** Opens a saved chart with a symbol, or with the current symbol if `symbolId` is undefined. */
export function openSavedChart(record: SyncRecord, symbolId?: string, uniqueCode?: string): void {
  if (record.name === useChartStore().panelName) return
  const currentStock = useVarietyStore().stock
  const isCurrentSymbol = !symbolId || symbolId === currentStock.symbolId
  replaceCurrentChart(record, isCurrentSymbol ? currentStock : mergeSavedStocks(symbolId, uniqueCode))
}
