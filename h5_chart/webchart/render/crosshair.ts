/**
 * The crosshair of a held finger: a line through the slot under it, across all panels, one at its height, and the time and
 * the price at their ends. It lies on a canvas of its own and never redraws the chart.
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
import { shownTime } from '../time/axisText'
import { webChart_msgType } from '../vocabulary/enumerations'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { type Cover, clearedCover } from './coverCanvas'
import { _draw_top_left_hocl_text } from './legendValues'
import { _set_mainPanel_some_default_options } from './styleDefaults'

/** Where a crosshair was drawn. */
interface CrosshairPlace {
  /** The centre of the slot. */
  readonly x: number
  readonly y: number
  readonly price: string
}

const isOverAxis = (position: number, edge: number, band: number) => position >= edge && position <= edge + band

/** What the crosshair said when it was drawn last. */
let drawnFor = ''

/** What a crosshair's tips depend on at a place of the display canvas. */
function readingAt(panel: _PanelParam, x: number, y: number): string {
  const { e: bar, x: slotX } = commom_getElementByX(x - panel.x, panel)
  const price = getValueByY(y - panel.y, panel)
  return [price, slotX, bar?.t, panel.y_axis.width, engine.webchart_current_lang].join()
}

/** Draws the crosshair at a place of the display canvas, which lies in `panel`, and shows the bar's values. */
export function _drawCrossLine(panel: _PanelParam | undefined, x: number, y: number): void {
  const mainPanel = panel && _set_mainPanel_some_default_options(panel)
  const cover = mainPanel && clearedCover(mainPanel)
  if (!panel || !cover) return
  drawnFor = readingAt(panel, x, y)
  drawCrosshair(cover, panel, mainPanel, x, y)
}

/**
 * After a redraw another price may lie at the crosshair's height, because a tick has stretched the scale, or another bar
 * under it. Its tips must not go on telling the old ones.
 */
export function correctCrosshair(): void {
  const pointer = engine.webchartContainerAreaMouseMove_event
  if (!engine.showCrossLine || !pointer) return
  const { offsetX: x, offsetY: y } = pointer
  const { e: panel } = webChart_GetPanelParamByCoordinate(x, y)
  if (panel && readingAt(panel, x, y) !== drawnFor) _drawCrossLine(panel, x, y)
}

function drawCrosshair(
  cover: Cover,
  panel: _PanelParam,
  mainPanel: _PanelParam,
  x: number,
  y: number,
): CrosshairPlace | undefined {
  const right = cover.width - panel.y_axis.width
  const bottom = cover.height - panel.x_axis.height
  if (isOverAxis(x, right, panel.y_axis.width) || isOverAxis(y, bottom, panel.x_axis.height)) return undefined
  const { x: slotX } = commom_getElementByX(x - panel.x, panel)
  const price = getValueByY(y - panel.y, panel)
  const pointers: readonly number[] = [webChart_ToolType.CROSSHAIR, webChart_ToolType.CIRCLE_DOT]
  if (pointers.includes(engine._prevToolType)) {
    if (slotX > right) return undefined
    strokeCross(cover.ctx, mainPanel, { x: slotX, y }, right, bottom)
  }
  _draw_cross_tip_text(cover, panel, mainPanel, { x, y, slotX, price })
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
  ctx.moveTo(0, pen.at(y))
  ctx.lineTo(right, pen.at(y))
  ctx.moveTo(pen.at(x), 0)
  ctx.lineTo(pen.at(x), bottom)
  ctx.stroke()
  ctx.setLineDash([])
}

interface TipPlace {
  readonly x: number
  readonly y: number
  readonly slotX: number
  readonly price: string
}

/** The time of the slot on the time axis and the price at the finger on the price axis. */
export function _draw_cross_tip_text(
  { ctx, width, height }: Cover,
  panel: _PanelParam,
  mainPanel: _PanelParam,
  { x, y, slotX, price }: TipPlace,
): void {
  const { x_axis, y_axis } = panel
  const right = width - y_axis.width
  const fill = colorFrom16toRgba(mainPanel._crossLine.lineColor, 1)
  const { crossTipTextColor: color } = mainPanel._themeOption
  const time = shownTime(webChart_getTimeStampByXInPanel(x - panel.x, mainPanel))
  const top = height - x_axis.height + x_axis.font_y_offset
  paintTimeTag(ctx, mainPanel, { time, x: slotX, top, right, fill, color })
  // As high as that of the time.
  paintPriceTag(ctx, panel, { y, left: right, height: 16, lines: [{ text: price, color }], fill })
}

/** Shows the values of the newest visible bar again, once the current touch has been dealt with. */
export function reset_draw_top_left_hocl_text(): void {
  setTimeout(() => {
    const mainPanel = getwebchartCurrentStockMainPanel()
    if (mainPanel) _draw_top_left_hocl_text(mainPanel)
  }, 0)
}

/** Takes the crosshair of a panel's chart away. */
export function webChart_clearCrossLine(panel: _PanelParam | null | undefined): void {
  const mainPanel = webChart_GetMainPanelByPanel(panel)
  if (!mainPanel) return
  webChart_sendMsg(webChart_msgType.CROSS_POSITION_CHANGE, 'right')
  engine.showCrossLine = false
  engine.webchartContainerAreaMouseMove_event = null
  webChart_sendMsg(webChart_msgType.TOGGLE_MOUSE_CROSS, false)
  clearedCover(mainPanel)
  reset_draw_top_left_hocl_text()
}

const signed = (value: number, digits: number) => `${value >= 0 ? '+' : ''}${value.toFixed(digits)}`

/** From the start of the measure to a place of the display canvas: two crosshairs and, when both stand in one panel, the line between them with the change in price, percent and bars. */
export function draw_webchart_cross_draw_measure(x: number, y: number): void {
  const start = engine.webchart_cross_draw_measure_startInfo
  const from = start && webChart_GetPanelParamByName(start.panelName)
  const to = webChart_GetPanelParamByCoordinate(x, y).e
  const mainPanel = from && _set_mainPanel_some_default_options(from)
  const cover = mainPanel && clearedCover(mainPanel)
  if (!start || !to || !from || !cover) return
  const first = drawCrosshair(cover, from, mainPanel, start.startDisplayX, start.startDisplayY)
  const second = drawCrosshair(cover, to, mainPanel, x, y)
  if (!first || !second || to !== from) return

  const { ctx } = cover
  setLineStyle(ctx, mainPanel._crossLine.lineStyle, mainPanel._crossLine.lineWidth)
  ctx.beginPath()
  ctx.moveTo(first.x, first.y)
  ctx.lineTo(second.x, second.y)
  ctx.stroke()
  ctx.setLineDash([])
  const change = Number(second.price) - Number(first.price)
  const bars = Math.abs(Math.round((second.x - first.x) / from.wItem))
  const percent = `${signed((change / Number(first.price)) * 100, 2)}%`
  setContext(ctx, { fillStyle: mainPanel._themeOption.crossTipBackground })
  ctx.fillText(`${signed(change, from.y_axis.precision)} , ${percent} (${bars}bars)`, second.x + 10, second.y + 10)
}
