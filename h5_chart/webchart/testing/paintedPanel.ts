/**
 * Creates a main panel that tests can paint and compare: with a canvas on the page at full resolution,
 * and an object for its bars.
 */
import { _set_panel_default_newPrice_options } from '../bars/lastPrice'
import { createNewDrawingObj } from '../objects/drawObj'
import { webChart_RedrawPanel } from '../render/panelRedraw'
import { webchartSetCanvasPixelRatio } from '../state/canvas'
import { _drawObjArray, panelPointsMap } from '../state/engine'
import type { _PanelParam, DrawObj, KLinePoint } from '../state/records'
import { webChart_DrawObjStatus } from '../vocabulary/enumerations'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { addPanel } from './fixtures'

export function addPaintedPanel(
  name: string,
  bars: KLinePoint[],
  panelOptions: Partial<_PanelParam> = {},
): _PanelParam {
  const slots = bars.slice(0, 1).map(({ t, te }) => ({ s: t, e: te }))
  const panel = addPanel(name, bars, { x_stand_array: slots, ...panelOptions })
  const { offscreenCanvas: canvas, width, height } = panel
  canvas.style.cssText = `display: block; width: ${width}px; height: ${height}px`
  document.body.append(canvas)
  webchartSetCanvasPixelRatio(canvas, { width, height })
  const panelFields = { belong: name, draw_where: name, y_control: name }
  _drawObjArray.push(Object.assign(createNewDrawingObj(webChart_ToolType.KLINE, panel), panelFields))
  _set_panel_default_newPrice_options(panel)
  return panel
}

/** Adds a drawing whose points lie at the given bars and prices, and paints its panel. */
export function addPaintedDrawing(
  panel: _PanelParam,
  type: number,
  anchors: readonly (readonly [index: number, price: number])[],
  options: Partial<DrawObj> = {},
): DrawObj {
  const bars = panelPointsMap[panel.name]
  const points = anchors.map(([index, yPrice]) => ({ x: 0, y: 0, t: bars[index].t, yPrice, ing: 0 }))
  const status = webChart_DrawObjStatus.normal
  const drawing = Object.assign(createNewDrawingObj(type, panel), { points, status }, options)
  _drawObjArray.push(drawing)
  webChart_RedrawPanel(panel)
  return drawing
}
