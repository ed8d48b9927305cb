/**
 * Paints tags on the axes: prices on the price axis, and times on the time axis. Used for the crosshair, orders, price
 * lines, indicators and drawings.
 */
import { getValueByY } from '../axes/priceScale'
import { webChart_getTimeStampByXInPanel } from '../axes/viewport'
import { engine } from '../state/engine'
import { stackedPanelsOf, webChart_GetMainPanelByPanel } from '../state/lookups'
import type { _PanelParam, DrawObj } from '../state/records'
import { webChart_FrameParam } from '../state/themes'
import { displayedTime, tipTimeText } from '../time/axisText'
import { webChartPanelType } from '../vocabulary/enumerations'
import { toolInfoOf } from '../vocabulary/toolFacts'
import { getFillColorByLineColor } from './colours'
import { crispPen } from './crispLines'
import { plotArea } from './geometry'
import { setContext } from './lineStyle'
import { _draw_round_rect } from './primitives'
import { axisFont, textWidth } from './text'

type Context = CanvasRenderingContext2D

interface PriceTag {
  /** The vertical centre of the first line. */
  readonly y: number
  readonly lines: readonly { readonly text: string; readonly color: string }[]
  readonly fill: string | undefined
  /** The left edge of the price axis. Needed for canvases other than the panel's own. */
  readonly axisLeft?: number
  /** The height of a tag with one line. Further lines make the tag higher. */
  readonly height?: number
}

export function paintPriceTag(ctx: Context, panel: _PanelParam, tag: PriceTag): void {
  const { y_axis } = panel
  const padding = y_axis.font_x_offset
  const lineHeight = Number.parseInt(y_axis.fontSize, 10)
  const oneLineHeight = tag.height ?? lineHeight + 2 * padding
  const axisLeft = tag.axisLeft ?? panel.width - y_axis.width
  const font = axisFont(y_axis)
  setContext(ctx, { font, textBaseline: 'top', textAlign: 'left' })
  const maxTextWidth = Math.max(...tag.lines.map(({ text }) => textWidth(ctx, text, font)))
  const left = axisLeft + y_axis.wPtTag
  // `y` is the centre of the first line. Further lines follow below it.
  const top = crispPen(ctx, 1).snapToPixel(tag.y - oneLineHeight / 2)
  const width = maxTextWidth + 2 * padding
  const height = oneLineHeight + (tag.lines.length - 1) * lineHeight
  // Clears the axis beside the tag. The rest of a longer label there would look like further digits of the value.
  if (panel.panel_type !== webChartPanelType.main) ctx.clearRect(left, top, y_axis.width, height)
  _draw_round_rect(ctx, { x: left, y: top, w: width, h: height, r: webChart_FrameParam.radius }, { fill: tag.fill })
  tag.lines.forEach(({ text, color }, i) => {
    setContext(ctx, { fillStyle: color })
    // A second line is 2 px below the first one. `height` doesn't include these 2 px, so they reduce the bottom
    // padding.
    ctx.fillText(text, left + padding, top + padding + i * (lineHeight + 2))
  })
}

interface TimeTag {
  readonly time: number
  /** The x position that the tag marks. */
  readonly x: number
  readonly top: number
  /** The tag stays to the left of this x position. */
  readonly right: number
  readonly fill: string | undefined
  readonly color: string
}

/**
 * Paints a time tag that is centred at `x`. Near an edge, the tag is moved, as a time that is cut off could be misread.
 */
export function paintTimeTag(ctx: Context, mainPanel: _PanelParam, tag: TimeTag): void {
  const { x_axis } = mainPanel
  const padding = x_axis.font_y_offset
  const font = axisFont(x_axis)
  setContext(ctx, { font, textBaseline: 'top', textAlign: 'left' })
  const text = tipTimeText(tag.time, mainPanel)
  const width = textWidth(ctx, text, font) + 2 * padding
  const height = Number.parseInt(x_axis.fontSize, 10) + 2 * padding
  const visibleLeft = Math.max(Math.min(tag.x - width / 2, tag.right - width), 0)
  const left = crispPen(ctx, 1).snapToPixel(visibleLeft)
  _draw_round_rect(ctx, { x: left, y: tag.top, w: width, h: height, r: webChart_FrameParam.radius }, { fill: tag.fill })
  setContext(ctx, { fillStyle: tag.color })
  ctx.fillText(text, left + padding, tag.top + padding)
}

const white = '#ffffff'
const getTagColour = (lineColor: string | null | undefined) => getFillColorByLineColor(lineColor || '#666666', 100)

/**
 * Paints the tag of `value`, by default the price at `y`. Outside the plot area nothing is painted, as at most a part
 * of the tag would be visible.
 */
export function drawValueTag(ctx: Context, panel: _PanelParam, y: number, fill?: string, value?: number): void {
  if (y < 0 || y > plotArea(panel).bottom) return
  const tagValue = value ?? Number(getValueByY(y, panel))
  const text = (tagValue || 0).toFixed(panel.y_axis.precision)
  paintPriceTag(ctx, panel, { y, fill, lines: [{ text, color: white }] })
}

/** A tag on the price axis. It shows the price at `y`, which is in panel pixels. */
export interface AxisTag {
  y: number
  fillColor?: string | null
}

export const priceTagsAtPoints = ({ points, lineColor }: DrawObj): AxisTag[] =>
  points.map(({ y }) => ({ y, fillColor: lineColor }))

/** Paints the price tags in `pointList`, by default one for each point of the drawing. */
export function drawPriceInYAxis(
  ctx: Context,
  drawObj: DrawObj,
  panelParam: _PanelParam,
  pointList: readonly AxisTag[] = priceTagsAtPoints(drawObj),
): void {
  for (const { y, fillColor } of pointList) drawValueTag(ctx, panelParam, y, getTagColour(fillColor))
}

/** Paints the time tag of `x` at the bottom of the panel or of the whole chart, if `x` is visible. */
export function drawTimeInXAxis(ctx: Context, drawObj: DrawObj, panelParam: _PanelParam, x = drawObj.points[0].x) {
  const { x_axis, height } = panelParam
  const mainPanel = webChart_GetMainPanelByPanel(panelParam)
  const { right } = plotArea(panelParam)
  // A saved drawing has no x position until the chart has bars.
  const isVisible = x >= 0 && x <= right
  if (!x_axis.visibility || !mainPanel || !isVisible) return

  // Only vertical lines and cross lines always have a time tag. It is at the bottom of the whole chart.
  const isBelowChart = toolInfoOf(drawObj).hasTimeTag
  const target = isBelowChart ? bottomOfChart(ctx, panelParam, mainPanel) : { ctx, bottom: height }
  const top = target.bottom - x_axis.height + x_axis.font_y_offset
  const time = displayedTime(webChart_getTimeStampByXInPanel(x, panelParam))
  const fill = getTagColour(drawObj.lineColor)
  paintTimeTag(target.ctx, mainPanel, { time, x, top, right, fill, color: white })
}

/**
 * Returns the bottom of the lowest panel, and the context to paint there: the display canvas, which covers all panels,
 * or the canvas of the lowest panel.
 */
function bottomOfChart(ctx: Context, panel: _PanelParam, mainPanel: _PanelParam): { ctx: Context; bottom: number } {
  const lowestPanel = stackedPanelsOf(mainPanel).reduce((lowest, other) => (other.y > lowest.y ? other : lowest))
  // While a drawing is painted on the display canvas, y = 0 is the top of its panel.
  if (ctx === engine._displayCtx) return { ctx, bottom: lowestPanel.y + lowestPanel.height - panel.y }
  const lowestCtx = lowestPanel.offscreenCanvas.getContext('2d')
  return { ctx: lowestCtx ?? ctx, bottom: lowestPanel.height }
}
