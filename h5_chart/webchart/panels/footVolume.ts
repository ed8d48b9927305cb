/** The volume bars at the foot of a main panel: an indicator object that exists exactly while the panel's switch is on. */
import { webChart_refresh_now } from '../render/frameLoop'
import { _drawObjArray } from '../state/engine'
import type { _PanelParam, DrawObj } from '../state/records'
import { webChartPanelType } from '../vocabulary/enumerations'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { createIndicator, webChart_NewIndexType } from './addIndicator'

const type = webChart_ToolType.INDEX_TURNOVER_VOLUMES_IN_BOTTOM

/** Adds or removes the bars after the panel's `volume_visibility`. */
export function webchart_show_mainPanel_volumn(panel: _PanelParam): void {
  if (panel.panel_type !== webChartPanelType.main) return
  const isFootVolume = (obj: DrawObj) => obj.type === type && obj.draw_where === panel.name
  const exists = _drawObjArray.some(isFootVolume)
  if (panel.volume_visibility && !exists) {
    webChart_NewIndexType(createIndicator(type), panel, true, false)
  } else if (!panel.volume_visibility && exists) {
    for (let i = _drawObjArray.length - 1; i >= 0; i--) if (isFootVolume(_drawObjArray[i])) _drawObjArray.splice(i, 1)
    webChart_refresh_now(panel)
  }
}
