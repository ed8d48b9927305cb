/**
 * Paints the crosshair: a vertical line through the touched slot across all panels, a horizontal line at the touch
 * point, and the time and price at the ends of the lines. The crosshair is on the cover canvas, so the chart isn't
 * redrawn.
 */

import { webChart_GetPanelParamByCoordinate } from '../axes/panelAt'
import { getValueByY } from '../axes/priceScale'
import { commom_getElementByX, webChart_getTimeStampByXInPanel } from '../axes/viewport'
import { paintPriceTag, paintTimeTag } from '../paint/axisTags'
import { colorFrom16toRgba } from '../paint/colours'
import { crispPen } from '../paint/crispLines'
import { setContext, setLineStyle } from '../paint/lineStyle'
import { engine } from '../state/engine'
import {
  getwebchartCurrentStockMainPanel,
  webChart_GetMainPanelByPanel,
  webChart_GetPanelParamByName,
} from '../state/lookups'
import { webChart_sendMsg } from '../state/messages'
import type { _PanelParam } from '../state/records'
import { displayedTime } from '../time/axisText'
import { webChart_msgType } from '../vocabulary/enumerations'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { type CoverCanvas, clearCoverCanvas } from './coverCanvas'
import { _draw_top_left_hocl_text } from './legendValues'
import { _set_mainPanel_some_default_options } from './styleDefaults'

/** Where a crosshair was painted, on the display canvas. */
interface CrosshairPosition {
  /** Centre of the slot. */
  readonly x: number
  readonly y: number
  readonly price: string
}

const isOverAxis = (position: number, axisStart: number, axisSize: number) =>
  position >= axisStart && position <= axisStart + axisSize

/** The `crosshairKey` of the crosshair that was painted last. */
let paintedKey = ''

/** Returns a key of all values that a crosshair at this position shows. `x` and `y` are px of the display canvas. */
function crosshairKey(panel: _PanelParam, x: number, y: number): string {
  const { e: bar, x: slotX } = commom_getElementByX(x - panel.x, panel)
  const { s: slotStart } = webChart_getTimeStampByXInPanel(x - panel.x, webChart_GetMainPanelByPanel(panel))
  const price = getValueByY(y - panel.y, panel)
  return [price, slotX, slotStart, bar?.t, panel.y_axis.width, engine.webchart_current_lang].join()
}

/**
 * Paints the crosshair at a position in `panel`, and shows the values of the bar under it in the legend. `x` and `y`
 * are px of the display canvas.
 */
export function _drawCrossLine(panel: _PanelParam | undefined, x: number, y: number): void {
  const mainPanel = panel && _set_mainPanel_some_default_options(panel)
  const coverCanvas = mainPanel && clearCoverCanvas(mainPanel)
  if (!panel || !coverCanvas) return
  paintedKey = crosshairKey(panel, x, y)
  drawCrosshair(coverCanvas, panel, mainPanel, x, y)
}

/**
 * Call after a redraw. Paints the crosshair again if its values have changed: a tick may have changed the price scale,
 * or another bar may be under the crosshair.
 */
export function refreshCrosshair(): void {
  const position = engine.webchartContainerAreaMouseMove_event
  if (!engine.showCrossLine || !position) return
  const { offsetX: x, offsetY: y } = position
  const { e: panel } = webChart_GetPanelParamByCoordinate(x, y)
  if (panel && crosshairKey(panel, x, y) !== paintedKey) _drawCrossLine(panel, x, y)
}

/** Paints a crosshair and returns its position. Over an axis, paints nothing and returns undefined. */
function drawCrosshair(
  coverCanvas: CoverCanvas,
  panel: _PanelParam,
  mainPanel: _PanelParam,
  x: number,
  y: number,
): CrosshairPosition | undefined {
  const right = coverCanvas.width - panel.y_axis.width
  const bottom = coverCanvas.height - panel.x_axis.height
  if (isOverAxis(x, right, panel.y_axis.width) || isOverAxis(y, bottom, panel.x_axis.height)) return undefined
  const { x: slotX } = commom_getElementByX(x - panel.x, panel)
  const price = getValueByY(y - panel.y, panel)
  const crosshairTools: readonly number[] = [webChart_ToolType.CROSSHAIR, webChart_ToolType.CIRCLE_DOT]
  if (crosshairTools.includes(engine._prevToolType)) {
    if (slotX > right) return undefined
    strokeCross(coverCanvas.ctx, mainPanel, { x: slotX, y }, right, bottom)
  }
  _draw_cross_tip_text(coverCanvas, panel, mainPanel, { x, y, slotX, price })
  _draw_top_left_hocl_text(mainPanel, { x: x - panel.x, price: Number(price) })
  return { x: slotX, y, price }
}

function strokeCross(
  ctx: CanvasRenderingContext2D,
  { _crossLine }: _PanelParam,
  { x, y }: { x: number; y: number },
  right: number,
  bottom: number,
): void {
  const { lineColor, lineWidth, lineStyle } = _crossLine
  const pen = crispPen(ctx, Math.max(lineWidth, 1))
  setContext(ctx, { strokeStyle: colorFrom16toRgba(lineColor, 1), lineWidth: pen.lineWidth })
  setLineStyle(ctx, lineStyle, lineWidth)
  ctx.beginPath()
  ctx.moveTo(0, pen.lineCentre(y))
  ctx.lineTo(right, pen.lineCentre(y))
  ctx.moveTo(pen.lineCentre(x), 0)
  ctx.lineTo(pen.lineCentre(x), bottom)
  ctx.stroke()
  ctx.setLineDash([])
}

interface CrosshairValues {
  /** Touch point on the display canvas. */
  readonly x: number
  readonly y: number
  /** Centre of the slot under the touch point. */
  readonly slotX: number
  readonly price: string
}

/** Paints the tags of a crosshair: its time on the time axis, and its price on the price axis. */
export function _draw_cross_tip_text(
  { ctx, width, height }: CoverCanvas,
  panel: _PanelParam,
  mainPanel: _PanelParam,
  { x, y, slotX, price }: CrosshairValues,
): void {
  const { x_axis, y_axis } = panel
  const right = width - y_axis.width
  const fill = colorFrom16toRgba(mainPanel._crossLine.lineColor, 1)
  const { crossTipTextColor: color } = mainPanel._themeOption
  const time = displayedTime(webChart_getTimeStampByXInPanel(x - panel.x, mainPanel))
  const top = height - x_axis.height + x_axis.font_y_offset
  paintTimeTag(ctx, mainPanel, { time, x: slotX, top, right, fill, color })
  // 16 px is also the height of the time tag.
  paintPriceTag(ctx, panel, { y, axisLeft: right, height: 16, lines: [{ text: price, color }], fill })
}

/** Updates the values in the legend after the current event was handled. */
export function reset_draw_top_left_hocl_text(): void {
  setTimeout(() => {
    const mainPanel = getwebchartCurrentStockMainPanel()
    if (mainPanel) _draw_top_left_hocl_text(mainPanel)
  }, 0)
}

/** Hides the crosshair of the chart that `panel` belongs to. */
export function webChart_clearCrossLine(panel: _PanelParam | null | undefined): void {
  const mainPanel = webChart_GetMainPanelByPanel(panel)
  if (!mainPanel) return
  webChart_sendMsg(webChart_msgType.CROSS_POSITION_CHANGE, 'right')
  engine.showCrossLine = false
  engine.webchartContainerAreaMouseMove_event = null
  webChart_sendMsg(webChart_msgType.TOGGLE_MOUSE_CROSS, false)
  clearCoverCanvas(mainPanel)
  reset_draw_top_left_hocl_text()
}

const withSign = (value: number, digits: number) => `${value >= 0 ? '+' : ''}${value.toFixed(digits)}`

/**
 * Paints a measurement with two crosshairs: one at its start, and one at the given position on the display canvas. If
 * both are in the same panel, a line connects them, with the change in price and percent and the number of bars.
 */
export function draw_webchart_cross_draw_measure(x: number, y: number): void {
  const start = engine.webchart_cross_draw_measure_startInfo
  const startPanel = start && webChart_GetPanelParamByName(start.panelName)
  const endPanel = webChart_GetPanelParamByCoordinate(x, y).e
  const mainPanel = startPanel && _set_mainPanel_some_default_options(startPanel)
  const coverCanvas = mainPanel && clearCoverCanvas(mainPanel)
  if (!start || !endPanel || !startPanel || !coverCanvas) return
  const startPosition = drawCrosshair(coverCanvas, startPanel, mainPanel, start.startDisplayX, start.startDisplayY)
  const endPosition = drawCrosshair(coverCanvas, endPanel, mainPanel, x, y)
  if (!startPosition || !endPosition || endPanel !== startPanel) return

  const { ctx } = coverCanvas
  setLineStyle(ctx, mainPanel._crossLine.lineStyle, mainPanel._crossLine.lineWidth)
  ctx.beginPath()
  ctx.moveTo(startPosition.x, startPosition.y)
  ctx.lineTo(endPosition.x, endPosition.y)
  ctx.stroke()
  ctx.setLineDash([])
  const priceChange = Number(endPosition.price) - Number(startPosition.price)
  const barCount = Math.abs(Math.round((endPosition.x - startPosition.x) / startPanel.wItem))
  const percent = `${withSign((priceChange / Number(startPosition.price)) * 100, 2)}%`
  setContext(ctx, { fillStyle: mainPanel._themeOption.crossTipBackground })
  ctx.fillText(
    `${withSign(priceChange, startPanel.y_axis.precision)} , ${percent} (${barCount}bars)`,
    endPosition.x + 10,
    endPosition.y + 10,
  )
}
