/** Opens the chart that its user has chosen from the list, with the symbol by which it is called there. */
import { showInstead } from '../chart/showSavedChart'
import { toldIn } from '../net/responses'
import type { SyncRecord } from '../records'
import { useChartStore } from '../stores/chart'
import { symbolOf } from '../stores/savedCharts/changeTimes'
import { useVarietyStore } from '../stores/variety'

/** A damaged chart may have lost its symbol. The user's charts that were left with it know it, the newest best. */
export function openSavedChart(record: SyncRecord, symbolId?: string, uniqueCode?: string): void {
  const { panelName, panelList } = useChartStore()
  if (record.name === panelName) return
  const { stock: shown } = useVarietyStore()
  const known = panelList
    .filter((saved) => symbolOf(saved) === symbolId)
    .map(({ panelInfo }) => toldIn(panelInfo.stock ?? {}))
  const isShown = !symbolId || symbolId === shown.symbolId
  showInstead(record, isShown ? shown : Object.assign({ symbolId, uniqueCode }, ...known.reverse()))
}
