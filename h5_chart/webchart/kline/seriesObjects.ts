/** The objects that stand for a chart's bars, its events and a second symbol among the drawings and indicators. */
import { _set_panel_default_newPrice_options } from '../bars/lastPrice'
import { createNewDrawingObj } from '../objects/drawObj'
import { webChart_NewIndexType } from '../panels/addIndicator'
import { _drawObjArray, webchartKLineDataMap } from '../state/engine'
import { webChart_CreatePanelNameByPrefix } from '../state/lookups'
import type { _PanelParam, ChartStock, DrawObj } from '../state/records'
import { webChart_ToolType } from '../vocabulary/toolTypes'

/** An object that lies on a panel as long as the panel lives. */
function createOnPanel(type: number, name: string, panel: _PanelParam): DrawObj {
  const place = { belong: panel.name, draw_where: panel.name, y_control: panel.name }
  const obj = Object.assign(createNewDrawingObj(type, panel), place, { name })
  _drawObjArray.push(obj)
  return obj
}

/** The bars of a new main panel. */
export function webChart_CreateKLineDrawObj(panel: _PanelParam): DrawObj {
  const obj = createOnPanel(webChart_ToolType.KLINE, `kLineType_${panel.name}`, panel)
  webchartKLineDataMap[obj.name] = {}
  _set_panel_default_newPrice_options(panel)
  return obj
}

/** The markers of economic and company events over a main panel's bars. */
export function webChart_CreateKLineEventDrawObj(panel: _PanelParam): void {
  createOnPanel(webChart_ToolType.KLINE_EVENT, `kLineEvent_${panel.name}`, panel)
}

/** A second symbol on a chart, added like an indicator. */
export function webChart_CreateSuperpositionObj(panel: _PanelParam, stock: ChartStock): DrawObj {
  const obj = createNewDrawingObj(webChart_ToolType.SUPERPOSITION, panel)
  obj.stock = stock
  obj.name = webChart_CreatePanelNameByPrefix(`superposition_${panel.name}_${stock.symbolId}`)
  webChart_NewIndexType(obj, panel)
  return obj
}

/** A time in ms, given in seconds or ms; an empty text for none. */
export function _common_getRight_timestamp<Time extends number | string>(time: Time): Time | number | '' {
  if (!time || Number(time) === 0) return ''
  return String(time).length === 10 ? Number(time) * 1000 : time
}
