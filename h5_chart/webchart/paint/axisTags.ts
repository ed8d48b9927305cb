/** The tags that drawings put on the axes: prices on the right, times at the foot. All places are those in the panel. */
import { getValueByY } from '../axes/priceScale'
import { webChart_getTimeStampByXInPanel } from '../axes/viewport'
import { engine, webChart_OperateHabit } from '../state/engine'
import { stackOf, webChart_GetMainPanelByPanel } from '../state/lookups'
import type { _PanelParam, DrawObj } from '../state/records'
import { webChart_FrameParam } from '../state/themes'
import { axisX_time_text_format } from '../time/axisText'
import { factsOf } from '../vocabulary/toolFacts'
import { getFillColorByLineColor } from './colours'
import { plotArea } from './geometry'
import { setContext } from './lineStyle'
import { _draw_round_rect } from './primitives'
import { textWidth } from './text'

type Context = CanvasRenderingContext2D

const tagFill = (color: string | null | undefined) => getFillColorByLineColor(color || '#666666', 100)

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
  const { y_axis, width } = panelParam
  const margin = y_axis.font_x_offset
  const x = width - y_axis.width + y_axis.wPtTag
  const h = Number.parseInt(y_axis.fontSize, 10) + 2 * margin
  const { bottom } = plotArea(panelParam)
  for (const { y, fillColor } of pointList) {
    // Of a price out of sight, a sliver of the tag would look like a mark.
    if (y < 0 || y > bottom) continue
    const price = Number(getValueByY(y, panelParam)) || 0
    const text = price.toFixed(y_axis.precision)
    setContext(ctx, { font: `${y_axis.fontSize} ${y_axis.fontFamily}`, textBaseline: 'top', textAlign: 'left' })
    const w = textWidth(ctx, text) + 2 * margin
    const box = { x, y: Math.round(y - h / 2), w, h, r: webChart_FrameParam.radius }
    _draw_round_rect(ctx, box, { fill: tagFill(fillColor) })
    setContext(ctx, { fillStyle: '#ffffff' })
    ctx.fillText(text, x + margin, y - h / 2 + margin)
  }
}

/** The time tag of an x that is in sight, where it can be read as a whole. Lines that cross all panels have it under the lowest one. */
export function drawTimeInXAxis(
  ctx: Context,
  drawObj: DrawObj,
  panelParam: _PanelParam,
  x = drawObj.points[0].x,
): void {
  const { x_axis } = panelParam
  const mainPanel = webChart_GetMainPanelByPanel(panelParam)
  const { right } = plotArea(panelParam)
  // Until the bars of its time are there, a saved drawing has no x.
  const isInSight = x >= 0 && x <= right
  if (!x_axis.visibility || !mainPanel || !isInSight) return
  const slot = webChart_getTimeStampByXInPanel(x, panelParam)
  const text = axisX_time_text_format({
    time: webChart_OperateHabit.kLineTime === 2 ? slot.e : slot.s,
    period: mainPanel.period,
    offsetHours: mainPanel.cur_utc,
    i: 0,
    iscrossTipText: true,
    panelParam: mainPanel,
  })

  const band = factsOf(drawObj).tagsTime ? lowestBand(ctx, panelParam, mainPanel) : { ctx, bottom: panelParam.height }
  const margin = x_axis.font_y_offset
  const top = band.bottom - x_axis.height + margin
  setContext(band.ctx, { font: `${x_axis.fontSize} ${x_axis.fontFamily}`, textBaseline: 'top', textAlign: 'left' })
  const w = textWidth(band.ctx, text) + 2 * margin
  const h = Number.parseInt(x_axis.fontSize, 10) + 2 * margin
  const left = Math.max(Math.min(x - w / 2, right - w), 0)
  const box = { x: Math.round(left), y: top, w, h, r: webChart_FrameParam.radius }
  _draw_round_rect(band.ctx, box, { fill: tagFill(drawObj.lineColor) })
  setContext(band.ctx, { fillStyle: '#ffffff' })
  band.ctx.fillText(text, left + margin, top + margin)
}

/** The foot of a chart: on the display canvas, which lies over all its panels, or on the canvas of the lowest one. */
function lowestBand(ctx: Context, panel: _PanelParam, mainPanel: _PanelParam): { ctx: Context; bottom: number } {
  const lowest = stackOf(mainPanel).reduce((low, panel) => (panel.y > low.y ? panel : low))
  if (ctx === engine._displayCtx) return { ctx, bottom: lowest.y + lowest.height - panel.y }
  return { ctx: lowest.offscreenCanvas.getContext('2d') ?? ctx, bottom: lowest.height }
}
