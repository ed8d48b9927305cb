/** The tags on the axes, prices on the right and times at the foot: how one is painted, and those that drawings have. */
import { getValueByY } from '../axes/priceScale'
import { webChart_getTimeStampByXInPanel } from '../axes/viewport'
import { engine } from '../state/engine'
import { stackOf, webChart_GetMainPanelByPanel } from '../state/lookups'
import type { _PanelParam, DrawObj } from '../state/records'
import { webChart_FrameParam } from '../state/themes'
import { shownTime, tipTimeText } from '../time/axisText'
import { webChartPanelType } from '../vocabulary/enumerations'
import { factsOf } from '../vocabulary/toolFacts'
import { getFillColorByLineColor } from './colours'
import { crispPen } from './crispLines'
import { plotArea } from './geometry'
import { setContext } from './lineStyle'
import { _draw_round_rect } from './primitives'
import { axisFont, textWidth } from './text'

type Context = CanvasRenderingContext2D

interface PriceTag {
  /** The first line stands at this height. */
  readonly y: number
  readonly lines: readonly { readonly text: string; readonly color: string }[]
  readonly fill: string | undefined
  /** The left edge of the axis, for a canvas that isn't the panel's own. */
  readonly left?: number
  /** The height of a tag with one line. */
  readonly height?: number
}

export function paintPriceTag(ctx: Context, { y_axis, width, panel_type }: _PanelParam, tag: PriceTag): void {
  const { font_x_offset: margin, wPtTag } = y_axis
  const lineHeight = Number.parseInt(y_axis.fontSize, 10)
  const { y, lines, fill, left = width - y_axis.width, height = lineHeight + 2 * margin } = tag
  const font = axisFont(y_axis)
  setContext(ctx, { font, textBaseline: 'top', textAlign: 'left' })
  const x = left + wPtTag
  const top = crispPen(ctx, 1).snap(y - height / 2)
  const w = Math.max(...lines.map(({ text }) => textWidth(ctx, text, font))) + 2 * margin
  const h = height + (lines.length - 1) * lineHeight
  // Values of indicators differ in length: the end of a longer label behind the tag would read as further digits.
  if (panel_type !== webChartPanelType.main) ctx.clearRect(x, top, y_axis.width, h)
  _draw_round_rect(ctx, { x, y: top, w, h, r: webChart_FrameParam.radius }, { fill })
  lines.forEach(({ text, color }, i) => {
    setContext(ctx, { fillStyle: color })
    ctx.fillText(text, x + margin, top + margin + i * (lineHeight + 2))
  })
}

interface TimeTag {
  readonly time: number
  /** What it points at. */
  readonly x: number
  readonly top: number
  /** It ends left of this edge. */
  readonly right: number
  readonly fill: string | undefined
  readonly color: string
}

/** Stands under its x, but never across an edge: a time that is cut reads as another one. */
export function paintTimeTag(ctx: Context, mainPanel: _PanelParam, tag: TimeTag): void {
  const { time, x, top, right, fill, color } = tag
  const { x_axis } = mainPanel
  const margin = x_axis.font_y_offset
  const font = axisFont(x_axis)
  setContext(ctx, { font, textBaseline: 'top', textAlign: 'left' })
  const text = tipTimeText(time, mainPanel)
  const w = textWidth(ctx, text, font) + 2 * margin
  const h = Number.parseInt(x_axis.fontSize, 10) + 2 * margin
  const left = crispPen(ctx, 1).snap(Math.max(Math.min(x - w / 2, right - w), 0))
  _draw_round_rect(ctx, { x: left, y: top, w, h, r: webChart_FrameParam.radius }, { fill })
  setContext(ctx, { fillStyle: color })
  ctx.fillText(text, left + margin, top + margin)
}

const white = '#ffffff'
const tagFill = (lineColor: string | null | undefined) => getFillColorByLineColor(lineColor || '#666666', 100)

/** The tag of a value at its height, if that is in sight: else a sliver of the tag would look like a mark. */
export function drawValueTag(ctx: Context, panel: _PanelParam, y: number, fill?: string, value?: number): void {
  if (y < 0 || y > plotArea(panel).bottom) return
  const shown = value ?? (Number(getValueByY(y, panel)) || 0)
  paintPriceTag(ctx, panel, { y, fill, lines: [{ text: shown.toFixed(panel.y_axis.precision), color: white }] })
}

/** A tag on the price axis, at a height of the panel. */
export interface AxisTag {
  y: number
  fillColor?: string | null
}

export const priceTagsAtPoints = ({ points, lineColor }: DrawObj): AxisTag[] =>
  points.map(({ y }) => ({ y, fillColor: lineColor }))

/** Price tags at the given heights, or at each point of the drawing. */
export function drawPriceInYAxis(
  ctx: Context,
  drawObj: DrawObj,
  panelParam: _PanelParam,
  pointList: readonly AxisTag[] = priceTagsAtPoints(drawObj),
): void {
  for (const { y, fillColor } of pointList) drawValueTag(ctx, panelParam, y, tagFill(fillColor))
}

/** The time tag of an x that is in sight. Lines that cross all panels have it under the lowest one. */
export function drawTimeInXAxis(
  ctx: Context,
  drawObj: DrawObj,
  panelParam: _PanelParam,
  x = drawObj.points[0].x,
): void {
  const { x_axis, height } = panelParam
  const mainPanel = webChart_GetMainPanelByPanel(panelParam)
  const { right } = plotArea(panelParam)
  // Until the bars of its time are there, a saved drawing has no x.
  const isInSight = x >= 0 && x <= right
  if (!x_axis.visibility || !mainPanel || !isInSight) return
  const time = shownTime(webChart_getTimeStampByXInPanel(x, panelParam))
  const foot = factsOf(drawObj).tagsTime ? lowestFoot(ctx, panelParam, mainPanel) : { ctx, y: height }
  const top = foot.y - x_axis.height + x_axis.font_y_offset
  paintTimeTag(foot.ctx, mainPanel, { time, x, top, right, fill: tagFill(drawObj.lineColor), color: white })
}

/** The foot of a chart: on the display canvas, which lies over all its panels, or on the canvas of the lowest one. */
function lowestFoot(ctx: Context, panel: _PanelParam, mainPanel: _PanelParam): { ctx: Context; y: number } {
  const lowest = stackOf(mainPanel).reduce((low, panel) => (panel.y > low.y ? panel : low))
  if (ctx === engine._displayCtx) return { ctx, y: lowest.y + lowest.height - panel.y }
  return { ctx: lowest.offscreenCanvas.getContext('2d') ?? ctx, y: lowest.height }
}
