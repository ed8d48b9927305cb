/** Creates the chart objects for the bars, the event markers and an overlaid symbol. */
import { _set_panel_default_newPrice_options } from '../bars/lastPrice'
import { createNewDrawingObj } from '../objects/drawObj'
import { webChart_NewIndexType } from '../panels/addIndicator'
import { _drawObjArray, webchartKLineDataMap } from '../state/engine'
import { webChart_CreatePanelNameByPrefix } from '../state/lookups'
import type { _PanelParam, ChartStock, DrawObj } from '../state/records'
import { webChart_ToolType } from '../vocabulary/toolTypes'

/** Creates an object that exists as long as its panel. */
function createPanelObject(type: number, name: string, panel: _PanelParam): DrawObj {
  const panelFields = { belong: panel.name, draw_where: panel.name, y_control: panel.name }
  const obj = Object.assign(createNewDrawingObj(type, panel), panelFields, { name })
  _drawObjArray.push(obj)
  return obj
}

/** Creates the object for the bars of a new main panel. */
export function webChart_CreateKLineDrawObj(panel: _PanelParam): DrawObj {
  const obj = createPanelObject(webChart_ToolType.KLINE, `kLineType_${panel.name}`, panel)
  webchartKLineDataMap[obj.name] = {}
  _set_panel_default_newPrice_options(panel)
  return obj
}

/** Creates the object for the markers of economic and company events. */
export function webChart_CreateKLineEventDrawObj(panel: _PanelParam): void {
  createPanelObject(webChart_ToolType.KLINE_EVENT, `kLineEvent_${panel.name}`, panel)
}

/** Creates the object for an overlaid symbol and adds it like an indicator. */
export function webChart_CreateSuperpositionObj(panel: _PanelParam, stock: ChartStock): DrawObj {
  const obj = createNewDrawingObj(webChart_ToolType.SUPERPOSITION, panel)
  obj.stock = stock
  obj.name = webChart_CreatePanelNameByPrefix(`superposition_${panel.name}_${stock.symbolId}`)
  webChart_NewIndexType(obj, panel)
  return obj
}

/** Converts a time in seconds or ms to ms. Returns "" for an empty time. */
export function _common_getRight_timestamp<Time extends number | string>(time: Time): Time | number | '' {
  if (!time || Number(time) === 0) return ''
  // Times in seconds have ten digits.
  return String(time).length === 10 ? Number(time) * 1000 : time
}
