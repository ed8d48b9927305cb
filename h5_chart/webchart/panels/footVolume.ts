/**
 * Shows the volume bars at the bottom of a main panel. They are an indicator object, which exists only while the
 * panel's `volume_visibility` is on.
 */
import { webChart_refresh_now } from '../render/frameLoop'
import { _drawObjArray } from '../state/engine'
import type { _PanelParam, DrawObj } from '../state/records'
import { webChartPanelType } from '../vocabulary/enumerations'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { createIndicator, webChart_NewIndexType } from './addIndicator'

const volumeBarsType = webChart_ToolType.INDEX_TURNOVER_VOLUMES_IN_BOTTOM

/** Adds or removes the volume bars as the panel's `volume_visibility` says. */
export function webchart_show_mainPanel_volumn(panel: _PanelParam): void {
  if (panel.panel_type !== webChartPanelType.main) return
  const isVolumeBars = (obj: DrawObj) => obj.type === volumeBarsType && obj.draw_where === panel.name
  const volumeBars = _drawObjArray.filter(isVolumeBars)
  if (panel.volume_visibility) {
    const noSync = true
    const isUndoable = false
    if (volumeBars.length === 0) webChart_NewIndexType(createIndicator(volumeBarsType), panel, noSync, isUndoable)
  } else if (volumeBars.length > 0) {
    for (const obj of volumeBars) _drawObjArray.splice(_drawObjArray.indexOf(obj), 1)
    webChart_refresh_now(panel)
  }
}
