/** The eraser: a touch deletes what lies under it. */
import { getMouseInDrawObj } from '../objects/hitTest'
import { webChart_DeleteGraph, webchart_global_delete_indexObj } from '../panels/deletion'
import { webChart_GetPanelParamByName } from '../state/lookups'
import type { _PanelParam } from '../state/records'
import { webChartPanelType } from '../vocabulary/enumerations'
import { isDrawType, isIndexType } from '../vocabulary/toolTypes'

/** `x` and `y` in display pixels. An indicator goes as from the legend, but the log leaves out panels that the eraser closes. */
export function webChart_DeleteEraserInDrawObj(x: number, y: number, panel: _PanelParam): void {
  const obj = getMouseInDrawObj(x - panel.x, y - panel.y, panel)
  if (!obj) return
  if (isIndexType(obj)) {
    const isAmongBars = webChart_GetPanelParamByName(obj.draw_where)?.panel_type === webChartPanelType.main
    webchart_global_delete_indexObj(obj, isAmongBars)
  } else if (isDrawType(obj)) {
    webChart_DeleteGraph(obj)
  }
}
