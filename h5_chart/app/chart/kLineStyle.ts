/** How the bars are shown: the one place that changes it, for the menu and for the legend. */
import {
  HISTORY_EVENTS,
  webChart_CalcAllIndexData,
  webChart_RedrawPanel,
  webchart_history_center,
} from '../../webchart/engine'
import { currentPanel, useChartStore } from '../stores/chart'

export function changeKLineStyle(type: number, record = true): void {
  const panel = currentPanel()
  if (!panel || panel.k_line_type === type) return
  if (record) {
    const changes = { from: panel.k_line_type, to: type }
    webchart_history_center.set(panel.name, undefined, HISTORY_EVENTS.CHANGE_LINE_STYLE, changes)
  }
  panel.k_line_type = type
  webChart_RedrawPanel(panel)
  webChart_CalcAllIndexData(panel.name)
  useChartStore().keepChange()
}
