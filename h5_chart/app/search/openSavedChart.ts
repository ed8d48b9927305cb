/** Opens a saved chart that the user has chosen in the list of saved charts (`chartList.vue`). */
import { replaceCurrentChart } from '../chart/showSavedChart'
import { withoutEmptyFields } from '../net/responses'
import type { SyncRecord } from '../records'
import { useChartStore } from '../stores/chart'
import { symbolIdOf } from '../stores/savedCharts/changeTimes'
import { useVarietyStore } from '../stores/variety'

/**
 * Opens a saved chart with a symbol. The fields of the symbol are merged from all charts that were saved with it,
 * because a damaged chart may lack some. Newer charts take precedence.
 */
export function openSavedChart(record: SyncRecord, symbolId?: string, uniqueCode?: string): void {
  const { panelName, panelList } = useChartStore()
  if (record.name === panelName) return
  const { stock: currentStock } = useVarietyStore()
  const savedStocks = panelList
    .filter((savedChart) => symbolIdOf(savedChart) === symbolId)
    .map(({ panelInfo }) => withoutEmptyFields(panelInfo.stock ?? {}))
  const isCurrentSymbol = !symbolId || symbolId === currentStock.symbolId
  replaceCurrentChart(
    record,
    isCurrentSymbol ? currentStock : Object.assign({ symbolId, uniqueCode }, ...savedStocks.reverse()),
  )
}
