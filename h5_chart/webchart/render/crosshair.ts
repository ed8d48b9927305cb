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
import { crispPen, traceHorizontal, traceVertical } from '../paint/crispLines'
import { setContext, setLineStyle } from '../paint/lineStyle'
import { strokeLine } from '../paint/paths'
import { engine } from '../state/engine'
import {
  getwebchartCurrentStockMainPanel,
  webChart_GetMainPanelByPanel,
  webChart_GetPanelParamByName,
} from '../state/lookups'
import { webChart_sendMsg } from '../state/messages'
import type { _PanelParam, LineStyle } from '../state/records'
import { displayedTime } from '../time/axisText'
import { webChart_msgType } from '../vocabulary/enumerations'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { type CoverCanvas, clearCoverCanvas } from './coverCanvas'
import { _draw_top_left_hocl_text } from './legendValues'
import { _set_mainPanel_some_default_options } from './styleDefaults'

type Context = CanvasRenderingContext2D

/** Position of a crosshair on the display canvas, and its price. */
interface Crosshair {
  /** Touch point. */
  readonly x: number
  readonly y: number
  /** Centre of the slot under the touch point. */
  readonly slotX: number
  readonly price: string
}

/** The drawing tools that show the lines of the crosshair. */
const crosshairTools: readonly number[] = [webChart_ToolType.CROSSHAIR, webChart_ToolType.CIRCLE_DOT]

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
  const mainPanel = webChart_GetMainPanelByPanel(panel)
  if (!panel || !mainPanel) return
  _set_mainPanel_some_default_options(mainPanel)
  const coverCanvas = clearCoverCanvas(mainPanel)
  if (!coverCanvas) return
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

/**
 * Paints a crosshair and returns it. Over an axis, paints nothing and returns undefined. `x`, `y` and all positions
 * without `panel` are px of the display canvas.
 */
function drawCrosshair(canvas: CoverCanvas, panel: _PanelParam, mainPanel: _PanelParam, x: number, y: number) {
  const right = canvas.width - panel.y_axis.width
  const bottom = canvas.height - panel.x_axis.height
  if (isOverAxis(x, right, panel.y_axis.width) || isOverAxis(y, bottom, panel.x_axis.height)) return undefined

  const panelX = x - panel.x
  // Takes a position in the panel, but returns one on the display canvas.
  const { x: slotX } = commom_getElementByX(panelX, panel)
  const crosshair: Crosshair = { x, y, slotX, price: getValueByY(y - panel.y, panel) }
  // Other tools show only the tags and the legend.
  if (crosshairTools.includes(engine._prevToolType)) {
    // The centre of the last slot can be behind the price axis. A crosshair without its vertical line has no tags
    // either.
    if (slotX > right) return undefined
    strokeCross(canvas.ctx, mainPanel._crossLine, crosshair, right, bottom)
  }
  _draw_cross_tip_text(canvas, panel, mainPanel, crosshair)
  _draw_top_left_hocl_text(mainPanel, { x: panelX, price: Number(crosshair.price) })
  return crosshair
}

function strokeCross(ctx: Context, style: LineStyle, { slotX, y }: Crosshair, right: number, bottom: number): void {
  const { lineColor, lineWidth, lineStyle } = style
  const pen = crispPen(ctx, Math.max(lineWidth, 1))
  setContext(ctx, { strokeStyle: colorFrom16toRgba(lineColor, 1), lineWidth: pen.lineWidth })
  // Only sets the dashes, whose length depends on the line width.
  setLineStyle(ctx, lineStyle, lineWidth)
  ctx.beginPath()
  traceHorizontal(ctx, pen, y, right)
  traceVertical(ctx, pen, slotX, bottom)
  ctx.stroke()
  ctx.setLineDash([])
}

/** Paints the tags of a crosshair: its time on the time axis, and its price on the price axis. */
export function _draw_cross_tip_text(
  { ctx, width, height }: CoverCanvas,
  panel: _PanelParam,
  mainPanel: _PanelParam,
  { x, y, slotX, price }: Crosshair,
): void {
  const { x_axis, y_axis } = panel
  const right = width - y_axis.width
  const fill = colorFrom16toRgba(mainPanel._crossLine.lineColor, 1)
  const { crossTipTextColor: color } = mainPanel._themeOption
  // The time is that of the touched slot. All panels of a chart share the time axis of the main panel.
  const time = displayedTime(webChart_getTimeStampByXInPanel(x - panel.x, mainPanel))
  const top = height - x_axis.height + x_axis.font_y_offset
  // Like the vertical line, the tag is at the centre of the slot, and not at the touch point.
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
  // The page reads whether the crosshair is in the left or the right half. Without a crosshair, the value is "right".
  webChart_sendMsg(webChart_msgType.CROSS_POSITION_CHANGE, 'right')
  engine.showCrossLine = false
  engine.webchartContainerAreaMouseMove_event = null
  webChart_sendMsg(webChart_msgType.TOGGLE_MOUSE_CROSS, false)
  clearCoverCanvas(mainPanel)
  reset_draw_top_left_hocl_text()
}

/**
 * Paints a measurement with two crosshairs: one at its start, and one at the given position on the display canvas. If
 * both are in the same panel, a line connects them, with the change in price and percent and the number of bars.
 */
export function draw_webchart_cross_draw_measure(x: number, y: number): void {
  const startInfo = engine.webchart_cross_draw_measure_startInfo
  const startPanel = webChart_GetPanelParamByName(startInfo?.panelName)
  const mainPanel = webChart_GetMainPanelByPanel(startPanel)
  if (!startInfo || !startPanel || !mainPanel) return
  _set_mainPanel_some_default_options(mainPanel)
  const coverCanvas = clearCoverCanvas(mainPanel)
  const endPanel = webChart_GetPanelParamByCoordinate(x, y).e
  if (!coverCanvas || !endPanel) return

  const { startDisplayX, startDisplayY } = startInfo
  const start = drawCrosshair(coverCanvas, startPanel, mainPanel, startDisplayX, startDisplayY)
  const end = drawCrosshair(coverCanvas, endPanel, mainPanel, x, y)
  if (start && end && endPanel === startPanel) paintMeasurement(coverCanvas.ctx, startPanel, mainPanel, start, end)
}

function paintMeasurement(ctx: Context, panel: _PanelParam, mainPanel: _PanelParam, start: Crosshair, end: Crosshair) {
  const { _crossLine, _themeOption } = mainPanel
  setLineStyle(ctx, _crossLine.lineStyle, _crossLine.lineWidth)
  strokeLine(ctx, start.slotX, start.y, end.slotX, end.y)
  ctx.setLineDash([])

  const startPrice = Number(start.price)
  const priceChange = Number(end.price) - startPrice
  const priceText = withSign(priceChange, panel.y_axis.precision)
  const percentText = withSign((priceChange / startPrice) * 100, 2)
  const barCount = Math.abs(Math.round((end.slotX - start.slotX) / panel.wItem))
  setContext(ctx, { fillStyle: _themeOption.crossTipBackground })
  ctx.fillText(`${priceText} , ${percentText}% (${barCount}bars)`, end.slotX + 10, end.y + 10)
}

const withSign = (value: number, digits: number) => `${value >= 0 ? '+' : ''}${value.toFixed(digits)}`
