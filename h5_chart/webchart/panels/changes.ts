/** Changes the name, the symbol and the price decimals of a chart. The page calls these functions. */
import { getDigitsType } from '../objects/indicatorOptions'
import { _drawObjArray, _webchart_panel_maxYaxis_width, panelPointsMap, parentBoxInfoMap } from '../state/engine'
import { webChart_GetPanelParamByName } from '../state/lookups'
import type { _PanelParam, ChartStock } from '../state/records'
import { adjustment } from '../vocabulary/enumerations'

/** Renames a main panel with everything on it except the bars, which the page has to add again. */
export function webChart_PanelChangeName(panel: _PanelParam, newName: string): void {
  const oldName = panel.name
  panel.name = newName
  for (const element of [panel.canvasWrap, panel.offscreenCanvas]) element.dataset.key = newName
  for (const child of panel.child) child.belong = newName

  const box = parentBoxInfoMap[oldName]
  delete parentBoxInfoMap[oldName]
  parentBoxInfoMap[newName] = { ...box, panelName: newName }
  box.el.dataset.name = newName

  delete panelPointsMap[oldName]
  panelPointsMap[newName] = []

  for (const obj of _drawObjArray) {
    for (const field of ['belong', 'draw_where', 'y_control'] as const) {
      if (obj[field] === oldName) obj[field] = newName
    }
  }
}

/**
 * Changes the symbol of a chart. Removes the price adjustment, which belongs to the previous symbol, unless
 * `resetAdjust` is false.
 */
export function webChart_PanelChangeStock(panelName: string, stock: ChartStock, resetAdjust = true): void {
  const panel = requirePanel(panelName)
  panel.stock = stock
  if (resetAdjust) panel.adjustment = adjustment.NONE
}

/** Maximum number of decimals of a price. A host or service that sends a higher number has made an error. */
const maxDecimals = 20

/** Returns the number of decimals that a host or a service has sent, or undefined if it isn't valid. */
export function parseDecimals(value: unknown): number | undefined {
  const decimals = value === null || value === '' ? Number.NaN : Number(value)
  return Number.isInteger(decimals) && decimals >= 0 && decimals <= maxDecimals ? decimals : undefined
}

/**
 * Sets the number of decimals of a chart's prices. Ignores an invalid number. The next redraw measures the width of the
 * price axis again.
 */
export function webChart_PanelChangePrecision(panelName: string, precision: unknown): void {
  const panel = requirePanel(panelName)
  const decimals = parseDecimals(precision)
  if (decimals === undefined) return
  panel.y_axis.precision = decimals
  panel.y_axis.width = 0
  _webchart_panel_maxYaxis_width[panelName] = 0
  for (const child of panel.child) {
    const indicator = _drawObjArray.find((obj) => obj.draw_where === child.name)
    if (indicator) child.y_axis.precision = getDigitsType(indicator.strandOption.digitsType, panel)
  }
}

export function requirePanel(panelName: string): _PanelParam {
  const panel = webChart_GetPanelParamByName(panelName)
  if (!panel) throw new Error(`There is no panel called ${panelName}.`)
  return panel
}
