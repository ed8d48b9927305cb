/** The eraser tool: deletes the object under the finger. */
import { getMouseInDrawObj } from '../objects/hitTest'
import { webChart_DeleteGraph, webchart_global_delete_indexObj } from '../panels/deletion'
import { webChart_GetPanelParamByName } from '../state/lookups'
import type { _PanelParam } from '../state/records'
import { webChartPanelType } from '../vocabulary/enumerations'
import { isDrawType, isIndexType } from '../vocabulary/toolTypes'

/**
 * Deletes the object at `x` and `y`, px of the display canvas. For an indicator below the main panel, deletes its whole
 * sub-panel, which undo can't restore.
 */
export function webChart_DeleteEraserInDrawObj(x: number, y: number, panel: _PanelParam): void {
  const obj = getMouseInDrawObj(x - panel.x, y - panel.y, panel)
  if (!obj) return
  if (isIndexType(obj)) {
    const isInMainPanel = webChart_GetPanelParamByName(obj.draw_where)?.panel_type === webChartPanelType.main
    webchart_global_delete_indexObj(obj, isInMainPanel)
  } else if (isDrawType(obj)) {
    webChart_DeleteGraph(obj)
  }
}
