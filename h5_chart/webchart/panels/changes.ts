/** What the app changes on a chart and what it stores of it. */
import { getDigitsType } from '../objects/indicatorOptions'
import { _drawObjArray, _webchart_panel_maxYaxis_width, panelPointsMap, parentBoxInfoMap } from '../state/engine'
import { webChart_GetPanelParamByName } from '../state/lookups'
import type { _PanelParam, ChartStock } from '../state/records'
import { adjustment } from '../vocabulary/enumerations'
import { notNeedSyncKey } from './panelParam'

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

const styleFields = [
  'rateLevel',
  'wItem',
  'wItemRect',
  'hItemFixed',
  'vItemFixed',
  'k_line_type',
  'axisXY_rightBottom_cross_visibility',
  'calendar_visibility',
  'timeDivisionLine_visibility',
  'volume_visibility',
  'coodGrid_visibility',
  'buyPriceLine_visibility',
  'sellPriceLine_visibility',
  'newPrice_visibility',
  'kLine_finish_time_visibility',
  'timeDivisionLineStyle',
  '_crossLine',
  '_open_position',
  '_stop_profit_position',
  '_stop_loss_position',
  '_buyPrice_line',
  '_sellPrice_line',
  '_closePrice_line',
  '_rise_and_fall_visibility',
  '_position_information_visibility',
  '_history_trade_visibility',
  '_themeOption',
] as const satisfies readonly (keyof _PanelParam)[]

export type PanelStyle = Pick<_PanelParam, (typeof styleFields)[number]>

/** The look of a chart, for templates. Its line styles and theme are the panel's own records: copy what you keep. */
export function webChart_GetPanelStyle(panelName: string): PanelStyle {
  const panel = existing(panelName)
  return Object.fromEntries(styleFields.map((field) => [field, panel[field]])) as PanelStyle
}

/** What is saved of a panel, as plain data: also what it is created from when its chart is opened again. */
export function webChart_GetPanelSyncInfo(panelName: string, panel?: _PanelParam): Partial<_PanelParam> | undefined {
  const source = panel ?? webChart_GetPanelParamByName(panelName)
  if (!source) return undefined
  // The skipped fields are the heavy ones: other panels, elements, thousands of time slots.
  const saved = Object.entries(source).filter(([field]) => !notNeedSyncKey.includes(field))
  return JSON.parse(JSON.stringify(Object.fromEntries(saved)))
}

function existing(panelName: string): _PanelParam {
  const panel = webChart_GetPanelParamByName(panelName)
  if (!panel) throw new Error(`There is no panel called ${panelName}.`)
  return panel
}
