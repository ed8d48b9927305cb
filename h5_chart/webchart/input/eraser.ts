/** The eraser: a touch deletes what lies under it. */
import { webChartRecordNewOperation } from '../history/changeHook'
import { getMouseInDrawObj } from '../objects/hitTest'
import { webChart_DeleteGraph, webChart_DeleteTargetPanel } from '../panels/deletion'
import { webChart_GetPanelParamByName } from '../state/lookups'
import type { _PanelParam } from '../state/records'
import { webChartPanelType } from '../vocabulary/enumerations'
import { isDrawType, isIndexType } from '../vocabulary/toolTypes'

/** `x` and `y` in display pixels. An indicator below the chart goes with its panel and all that is on it. */
export function webChart_DeleteEraserInDrawObj(x: number, y: number, panel: _PanelParam): void {
  const obj = getMouseInDrawObj(x - panel.x, y - panel.y, panel)
  if (!obj || !(isDrawType(obj) || isIndexType(obj))) return
  const indicatorPanel = isIndexType(obj) ? webChart_GetPanelParamByName(obj.draw_where) : undefined
  if (indicatorPanel && indicatorPanel.panel_type !== webChartPanelType.main) {
    webChart_DeleteTargetPanel(indicatorPanel)
    return
  }
  webChart_DeleteGraph(obj)
  webChartRecordNewOperation()
}
