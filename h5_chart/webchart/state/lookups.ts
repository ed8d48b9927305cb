/** Finds panels and chart objects by name. Returns undefined if there is none. */
import { webChartPanelType } from '../vocabulary/enumerations'
import { isKLineDrawObj, isKLineEvent, isSuperposition, webChart_ToolType } from '../vocabulary/toolTypes'
import { _drawObjArray, parentBoxInfoMap, webChartPanelArray } from './engine'
import type { _PanelParam, DrawObj } from './records'

export function webChart_GetPanelParamByName(name: string | undefined): _PanelParam | undefined {
  return webChartPanelArray.find((panel) => panel.name === name)
}

/** Returns the main panel of the front chart, or null if there is none, because hosts expect null. */
export function getwebchartCurrentStockMainPanel(): _PanelParam | null {
  const boxes = Object.values(parentBoxInfoMap)
  if (boxes.length === 0) return null
  const frontBox = boxes.reduce((topBox, box) => (box.zIndex > topBox.zIndex ? box : topBox))
  return webChart_GetPanelParamByName(frontBox.panelName) ?? null
}

/** Returns the main panel of the chart that `panel` belongs to, which may be `panel` itself. */
export function webChart_GetMainPanelByPanel(panel: _PanelParam | null | undefined): _PanelParam | undefined {
  if (!panel) return undefined
  return panel.panel_type === webChartPanelType.main ? panel : webChart_GetPanelParamByName(panel.belong)
}

/**
 * Returns the name of the main panel that a panel belongs to, or `panelName` if it is a main panel or no longer exists.
 */
export const mainPanelNameOf = (panelName: string | undefined): string | undefined =>
  webChart_GetPanelParamByName(panelName)?.belong || panelName

/** Returns the main panel and the sub-panels below it, from top to bottom. */
export function stackedPanelsOf(panel: _PanelParam): _PanelParam[] {
  const mainPanel = webChart_GetMainPanelByPanel(panel) ?? panel
  return [mainPanel, ...mainPanel.child.filter(({ panel_type }) => panel_type === webChartPanelType.w_child)]
}

/**
 * Returns the panels of a chart's additional price axes. Each belongs to an indicator that is painted over the bars but
 * has its own scale.
 */
export const extraAxisPanelsOf = (mainPanel: _PanelParam): _PanelParam[] =>
  mainPanel.child.filter(({ panel_type }) => panel_type === webChartPanelType.h_child)

export function webChart_GetObjByName(name: string): DrawObj | undefined {
  return _drawObjArray.find((obj) => obj.name === name)
}

/**
 * Returns the drawings and indicators of a chart and its sub-panels, without measurements, because these disappear with
 * the next touch.
 */
export function webChart_GetAllDrawIndexFromPanel(mainPanelName: string): DrawObj[] {
  const panelNames = webChart_GetPanelParamByName(mainPanelName)?.child.map((child) => child.name) ?? []
  panelNames.push(mainPanelName)
  return _drawObjArray.filter((obj) => {
    const isInChart = obj.belong !== undefined && panelNames.includes(obj.belong)
    return isInChart && isDrawingOrIndicator(obj) && obj.type !== webChart_ToolType.MEASURE
  })
}

const isDrawingOrIndicator = (obj: DrawObj): boolean =>
  !isKLineDrawObj(obj) && !isKLineEvent(obj) && !isSuperposition(obj)

export function webChart_CreatePanelNameByPrefix(prefix: string): string {
  return `${prefix}_${Math.random().toFixed(13).slice(2)}`
}
