/**
 * Removes the bars of a chart before others are loaded: for another symbol or period, for a reload, and after a replay.
 */
import { webChart_ClearIndexData } from '../objects/indicatorResults'
import { webChart_clearKLineEventList } from '../objects/kLineEvents'
import { webChartUnselectedAll } from '../objects/selection'
import { webChart_clearCrossLine } from '../render/crosshair'
import { webChart_refresh_now } from '../render/frameLoop'
import { _drawObjArray, engine, panelPointsMap, panelSuperpositionPointsMap } from '../state/engine'
import { webChart_GetPanelParamByName } from '../state/lookups'
import { services } from '../state/services'
import { deleteProfile } from '../state/volumeProfiles'
import { drawOverType, noDataType, webchart_default_offsetX } from '../vocabulary/enumerations'
import { webChartCancelCurDrawing } from './currentTool'
import { webChart_ShowNoData } from './overlays'

/** Removes the bars of a chart, and everything that was computed from them. The drawings and indicators stay. */
export function webChart_ClearPointsInPanel(mainPanelName: string): void {
  const mainPanel = webChart_GetPanelParamByName(mainPanelName)
  if (!mainPanel) return
  services.stopInertia()
  webChart_ShowNoData(mainPanelName, noDataType.none)
  // Cancels the drag of a drawing. Otherwise, the drawing would move to other prices when the next bars arrive.
  services.cancelDrawingDrag()
  webChartUnselectedAll()
  webChartCancelCurDrawing(drawOverType.OTHER)
  webChart_clearCrossLine(mainPanel)
  webChart_clearKLineEventList(mainPanelName)
  delete panelPointsMap[mainPanelName]
  delete panelSuperpositionPointsMap[mainPanelName]
  mainPanel.x_stand_array = []
  mainPanel.new_data_count = 0
  for (const panel of [mainPanel, ...mainPanel.child]) {
    panel.xOffset = webchart_default_offsetX
    panel.xOffset_prev = webchart_default_offsetX
    panel.yOffset = 0
    panel.yOffset_prev = 0
    panel.y_axis.calc_value_finish = false
  }
  // If the user is scrolling the chart, the drag continues from the new position.
  engine.customXOffset = true
  for (const obj of _drawObjArray) {
    if (obj.belong !== mainPanelName) continue
    webChart_ClearIndexData(obj)
    deleteProfile(obj)
  }
  webChart_refresh_now(mainPanel)
}
