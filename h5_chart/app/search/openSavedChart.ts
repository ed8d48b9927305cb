/** Opens the chart that its user has chosen from the list, with the symbol by which it is called there. */
import { showInstead } from '../chart/showSaved'
import type { Stock, SyncRecord } from '../records'
import { useChartStore } from '../stores/chart'
import { symbolOf } from '../stores/savedCharts/changeTimes'
import { useVarietyStore } from '../stores/variety'

/** A damaged chart may have lost its symbol. */
export function openSavedChart(record: SyncRecord, symbolId?: string, uniqueCode?: string): void {
  if (record.name === useChartStore().panelName) return
  const { stock: shown } = useVarietyStore()
  const own = record.panelInfo.stock as Partial<Stock>
  const isShown = !symbolId || symbolId === shown.symbolId
  showInstead(record, isShown ? shown : symbolId === symbolOf(record) ? own : { symbolId, uniqueCode })
}
