/** Finding panels and objects by name. Absence is undefined, never an error. */
import { webChartPanelType } from '../vocabulary/enumerations'
import { isKLineDrawObj, isKLineEvent, isSuperposition, webChart_ToolType } from '../vocabulary/toolTypes'
import { _drawObjArray, parentBoxInfoMap, webChartPanelArray } from './engine'
import type { _PanelParam, DrawObj } from './records'

export function webChart_GetPanelParamByName(name: string | undefined): _PanelParam | undefined {
  return webChartPanelArray.find((panel) => panel.name === name)
}

/** The main panel of the chart whose box lies over the others. Hosts know the absence of this one as null. */
export function getwebchartCurrentStockMainPanel(): _PanelParam | null {
  const boxes = Object.values(parentBoxInfoMap)
  if (boxes.length === 0) return null
  const front = boxes.reduce((top, box) => (box.zIndex > top.zIndex ? box : top))
  return webChart_GetPanelParamByName(front.panelName) ?? null
}

/** The main panel that a panel belongs to; itself when it is one. */
export function webChart_GetMainPanelByPanel(panel: _PanelParam | null | undefined): _PanelParam | undefined {
  if (!panel) return undefined
  return panel.panel_type === webChartPanelType.main ? panel : webChart_GetPanelParamByName(panel.belong)
}

/** The name of the chart that a panel belongs to, also of one that isn't there any more. */
export const chartNameOf = (panelName: string | undefined): string | undefined =>
  webChart_GetPanelParamByName(panelName)?.belong || panelName

/** The panels of a chart that stand under each other, the main panel first. */
export function stackOf(panel: _PanelParam): _PanelParam[] {
  const main = webChart_GetMainPanelByPanel(panel) ?? panel
  return [main, ...main.child.filter(({ panel_type }) => panel_type === webChartPanelType.w_child)]
}

/** The additional price axes of a chart, each for an indicator that lies over the bars on a scale of its own. */
export const extraPriceAxes = (mainPanel: _PanelParam): _PanelParam[] =>
  mainPanel.child.filter(({ panel_type }) => panel_type === webChartPanelType.h_child)

export function webChart_GetObjByName(name: string): DrawObj | undefined {
  return _drawObjArray.find((obj) => obj.name === name)
}

/** The drawings and indicators of a chart, those of its sub-panels included. A measure is gone with the next touch and doesn't count. */
export function webChart_GetAllDrawIndexFromPanel(mainPanelName: string): DrawObj[] {
  const panels = webChart_GetPanelParamByName(mainPanelName)?.child.map((child) => child.name) ?? []
  panels.push(mainPanelName)
  return _drawObjArray.filter(
    (obj) =>
      obj.belong !== undefined &&
      panels.includes(obj.belong) &&
      !isKLineDrawObj(obj) &&
      !isKLineEvent(obj) &&
      !isSuperposition(obj) &&
      obj.type !== webChart_ToolType.MEASURE,
  )
}

/** A new name: the prefix and up to 13 random digits. */
export function webChart_CreatePanelNameByPrefix(prefix: string): string {
  return `${prefix}_${Math.random().toFixed(13).slice(2)}`
}
