/** Empties a chart before other bars come: another symbol or period, a reload, the end of a replay. */
import { webChart_ClearIndexData } from '../objects/indicatorResults'
import { webChart_clearKLineEventList } from '../objects/kLineEvents'
import { webChartUnselectedAll } from '../objects/selection'
import { webChart_clearCrossLine } from '../render/crosshair'
import { webChart_refresh_now } from '../render/frameLoop'
import { _drawObjArray, engine, panelPointsMap, panelSuperpositionPointsMap } from '../state/engine'
import { webChart_GetPanelParamByName } from '../state/lookups'
import { services } from '../state/services'
import { dropProfile } from '../state/volumeProfiles'
import { drawOverType, noDataType, webchart_default_offsetX } from '../vocabulary/enumerations'
import { webChartCancelCurDrawing } from './currentTool'
import { webChart_ShowNoData } from './overlays'

/** The chart's objects stay, without what was computed from the old bars. */
export function webChart_ClearPointsInPanel(mainPanelName: string): void {
  const mainPanel = webChart_GetPanelParamByName(mainPanelName)
  if (!mainPanel) return
  services.stopInertia()
  webChart_ShowNoData(mainPanelName, noDataType.none)
  // Under the finger that holds it, a drawing would slide to prices of the bars to come.
  services.letDrawingGo()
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
  // A finger that drags the chart goes on from here.
  engine.customXOffset = true
  for (const obj of _drawObjArray) {
    if (obj.belong !== mainPanelName) continue
    webChart_ClearIndexData(obj)
    dropProfile(obj)
  }
  webChart_refresh_now(mainPanel)
}
