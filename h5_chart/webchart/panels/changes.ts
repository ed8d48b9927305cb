/** What the app changes on a chart. */
import { getDigitsType } from '../objects/indicatorOptions'
import { _drawObjArray, _webchart_panel_maxYaxis_width, panelPointsMap, parentBoxInfoMap } from '../state/engine'
import { webChart_GetPanelParamByName } from '../state/lookups'
import type { _PanelParam, ChartStock } from '../state/records'
import { adjustment } from '../vocabulary/enumerations'

/** Gives a main panel another name. Everything on the chart moves with it but the bars: the app adds them again. */
export function webChart_PanelChangeName(panel: _PanelParam, newName: string): void {
  const oldName = panel.name
  panel.name = newName
  for (const element of [panel.canvasWrap, panel.offscreenCanvas]) element.dataset.key = newName
  for (const child of panel.child) child.belong = newName

  const info = parentBoxInfoMap[oldName]
  delete parentBoxInfoMap[oldName]
  parentBoxInfoMap[newName] = { ...info, panelName: newName }
  info.el.dataset.name = newName

  delete panelPointsMap[oldName]
  panelPointsMap[newName] = []

  for (const obj of _drawObjArray) {
    for (const field of ['belong', 'draw_where', 'y_control'] as const) {
      if (obj[field] === oldName) obj[field] = newName
    }
  }
}

/** Another symbol on the same chart. A price adjustment belongs to the old one, unless `resetAdjust` is false. */
export function webChart_PanelChangeStock(panelName: string, stock: ChartStock, resetAdjust = true): void {
  const panel = existing(panelName)
  panel.stock = stock
  if (resetAdjust) panel.adjustment = adjustment.NONE
}

/** No price has more decimals; what says so, or is no number of decimals at all, is a mistake of its source. */
const maxDecimals = 20

/** A number of decimals as hosts and services give it: nothing for one that no price can be written with. */
export function decimalsIn(given: unknown): number | undefined {
  const decimals = given === null || given === '' ? Number.NaN : Number(given)
  return Number.isInteger(decimals) && decimals >= 0 && decimals <= maxDecimals ? decimals : undefined
}

/** The decimals of a chart's prices; what can't be any changes nothing. The axes are measured anew with the next redraw. */
export function webChart_PanelChangePrecision(panelName: string, precision: unknown): void {
  const panel = existing(panelName)
  const decimals = decimalsIn(precision)
  if (decimals === undefined) return
  panel.y_axis.precision = decimals
  panel.y_axis.width = 0
  _webchart_panel_maxYaxis_width[panelName] = 0
  for (const child of panel.child) {
    const indicator = _drawObjArray.find((obj) => obj.draw_where === child.name)
    if (indicator) child.y_axis.precision = getDigitsType(indicator.strandOption.digitsType, panel)
  }
}

export function existing(panelName: string): _PanelParam {
  const panel = webChart_GetPanelParamByName(panelName)
  if (!panel) throw new Error(`There is no panel called ${panelName}.`)
  return panel
}
