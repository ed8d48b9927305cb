/** The price forecast: from a price at a time to another by another, and whether the market has gone there since. */
import { getXaxisIdx } from '../axes/viewport'
import { getElement } from '../bars/barStore'
import { type DrawTool, drawToolModules } from '../objects/kinds'
import { type Area, plotArea } from '../paint/geometry'
import { type HitRect, type HitSegment, recordHits } from '../paint/hit'
import { setContext } from '../paint/lineStyle'
import { _draw_all_inflextion_point, _draw_round_rect, type BoxPaint, drawLineArrow } from '../paint/primitives'
import { textWidth, writeLine } from '../paint/text'
import { engine } from '../state/engine'
import { webChart_GetMainPanelByPanel } from '../state/lookups'
import type { _PanelParam, Drawing, KLinePoint, Point } from '../state/records'
import { barTimeText } from '../time/axisText'
import { webChart_DrawObjStatus, webChartPanelType } from '../vocabulary/enumerations'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { curvePath, placesOnCurve, pointOnCurve } from './shared/bezier'
import { boundsAround } from './shared/bounds'
import { paintIcon } from './shared/infoBox'
import { type PointStatistics, statisticsOf, translate } from './shared/statistics'
import { legsOf, setPen } from './shared/strokes'

type Context = CanvasRenderingContext2D

interface ForecastOptions {
  sourceTextColor: string
  sourceBgColor: string
  sourceLineColor: string
  targetTextColor: string
  targetBgColor: string
  targetLineColor: string
  successTextColor: string
  successBgColor: string
  failedTextColor: string
  failedBgColor: string
  /** The verdict, once there is one. */
  fail?: boolean
}

type Forecast = Drawing<ForecastOptions>

/** 16 px each. */
const [check, cross, clock] = [
  'M3.5 8.5l3 3 6-6.5',
  'M4 4l8 8M12 4l-8 8',
  'M13.5 8a5.5 5.5 0 1 1-11 0 5.5 5.5 0 0 1 11 0M8 4.8V8l2.2 1.4',
].map((path) => new Path2D(path))

const padding = 6
const lineStep = 18
const boxHeight = 30 + 2 * padding
/** Between a box and its point; the box's pointer takes half of it. */
const gap = 12
/** px from a box's left edge to its point, and at least to the right edge. */
const overhang = 30
const badgeHeight = 18

/**
 * Whether the bar at the target's time has missed the target. It is open until the bar reaches the target or ends: success
 * comes at once, failure only then.
 */
export function hasFailed(
  { h, l }: Pick<KLinePoint, 'h' | 'l'>,
  source: number,
  target: number,
  hasEnded: boolean,
): boolean | undefined {
  const isReached = target >= source ? h >= target : l <= target
  if (isReached) return false
  return hasEnded ? target !== source : undefined
}

/** Prices of the chart's own scale alone can be compared with its bars. */
function judge(
  { points: [, { x }] }: Forecast,
  source: number,
  target: number,
  panel: _PanelParam,
): boolean | undefined {
  const { idx } = getXaxisIdx(x, panel)
  const bar = panel.panel_type === webChartPanelType.main ? getElement(idx, panel) : undefined
  return bar && hasFailed(bar, source, target, idx > 0 || Date.now() > bar.te)
}

function paintBox(ctx: Context, { x, y, width: w, height: h }: HitRect, point: Point, paint: BoxPaint): void {
  _draw_round_rect(ctx, { x, y, w, h, r: 4 }, paint, false, point)
}

/** The boxes stand on the outer sides of the way. The target's moves left rather than leave the plot. */
export function boxesAt(source: Point, target: Point, widths: readonly number[], { right }: Area): HitRect[] {
  const isRising = target.y < source.y
  const [above, below] = [-gap - boxHeight, gap]
  const [sourceWidth, targetWidth] = widths
  const left = target.x - overhang
  const isOut = left + targetWidth > right
  return [
    { x: source.x - overhang, y: source.y + (isRising ? below : above), width: sourceWidth, height: boxHeight },
    {
      x: isOut ? Math.max(right - targetWidth, target.x + overhang - targetWidth) : left,
      y: target.y + (isRising ? above : below),
      width: targetWidth,
      height: boxHeight,
    },
  ]
}

/** Leaves the source level and reaches the target upright. Returns the way in short legs. */
function paintWay(ctx: Context, drawing: Forecast): HitSegment[] {
  const [source, target] = drawing.points
  const curve = [source, { x: target.x, y: source.y }, target]
  setPen(ctx, drawing)
  ctx.stroke(curvePath(curve))
  drawLineArrow(ctx, drawing, pointOnCurve(curve, 0.9), target)
  ctx.setLineDash([])
  setContext(ctx, { fillStyle: engine.global_webchart_is_darkTheme ? '#ffffff' : '#000000' })
  for (const { x, y } of [source, target]) {
    ctx.beginPath()
    ctx.arc(x, y, 3, 0, 2 * Math.PI)
    ctx.fill()
  }
  return legsOf([...placesOnCurve(curve, 0.05), target])
}

/** Above a target box for a rising forecast, else below it. */
function paintVerdict(ctx: Context, drawing: Forecast, { x, y, width }: HitRect, isRising: boolean): HitRect {
  const [text, icon, colour, fill] = drawing.fail
    ? [translate('failed'), cross, drawing.failedTextColor, drawing.failedBgColor]
    : [translate('success'), check, drawing.successTextColor, drawing.successBgColor]
  const badge = { x, y: isRising ? y - 4 - badgeHeight : y + boxHeight + 4, width, height: badgeHeight }
  _draw_round_rect(ctx, { x, y: badge.y, w: width, h: badgeHeight, r: 4 }, { fill })
  const centre = { x: x + width / 2, y: badge.y + badgeHeight / 2 }
  setContext(ctx, { fillStyle: colour, textAlign: 'center', textBaseline: 'middle' })
  writeLine(ctx, text, centre.x, centre.y)
  paintIcon(ctx, icon, centre.x - textWidth(ctx, text) / 2 - 20, centre.y - 9, colour)
  return badge
}

/** Price and time of both points, and in the target's box the change between them. */
function paintBoxes(ctx: Context, drawing: Forecast, panel: _PanelParam, info: PointStatistics): HitRect[] {
  const [source, target] = drawing.points
  const mainPanel = webChart_GetMainPanelByPanel(panel) ?? panel
  const [sourceTime, targetTime] = [info.sTime, info.eTime].map((time) => barTimeText(time, mainPanel))
  const duration = (target.x < source.x ? '-' : '') + info.timeStr.trim()
  const change = `${info.priceDiff} (${info.percent}) ${translate('inDuration', { x: duration })}`

  setContext(ctx, { font: '12px Arial' })
  const widthOf = (...texts: string[]) => Math.max(...texts.map((text) => textWidth(ctx, text))) + 2 * padding
  const clockAt = textWidth(ctx, info.ePrice) + 4
  const timeAt = clockAt + 20
  const widths = [widthOf(info.sPrice, sourceTime), Math.max(widthOf(change), timeAt + widthOf(targetTime))]
  const [sourceBox, targetBox] = boxesAt(source, target, widths, plotArea(panel))
  const write = (text: string, { x, y }: HitRect, line: number, indent = 0) =>
    writeLine(ctx, text, x + padding + indent, y + padding + line * lineStep)

  const { sourceTextColor, sourceBgColor, sourceLineColor, targetTextColor, targetBgColor, targetLineColor } = drawing
  paintBox(ctx, sourceBox, source, { fill: sourceBgColor, stroke: sourceLineColor, lineW: 1 })
  setContext(ctx, { fillStyle: sourceTextColor, textAlign: 'left', textBaseline: 'top' })
  write(info.sPrice, sourceBox, 0)
  write(sourceTime, sourceBox, 1)
  paintBox(ctx, targetBox, target, { fill: targetBgColor, stroke: targetLineColor, lineW: 2 })
  setContext(ctx, { fillStyle: targetTextColor })
  write(change, targetBox, 0)
  write(info.ePrice, targetBox, 1)
  write(targetTime, targetBox, 1, timeAt)
  paintIcon(ctx, clock, targetBox.x + padding + clockAt, targetBox.y + padding + lineStep - 3, targetTextColor)
  return [sourceBox, targetBox]
}

/** px around the points for the widest box, and for the highest with a verdict. */
const [boxRoom, boxRise] = [500, 100]

export const price_forecast: DrawTool<ForecastOptions> = {
  bounds: (_drawing, places) => boundsAround(places, boxRoom, boxRise),
  draw(ctx, drawing, panel) {
    const { points, status } = drawing
    const way = paintWay(ctx, drawing)
    const info = statisticsOf(drawing, panel)
    const boxes = paintBoxes(ctx, drawing, panel, info)

    const verdict = judge(drawing, Number(info.sPrice), Number(info.ePrice), panel)
    // While a finger holds it, the last verdict stands.
    const isInHand = status === webChart_DrawObjStatus.new_one || status === webChart_DrawObjStatus.edit_ing
    if (verdict !== undefined && !isInHand) drawing.fail = verdict
    if (verdict !== undefined && drawing.fail !== undefined) {
      boxes.push(paintVerdict(ctx, drawing, boxes[1], points[1].y < points[0].y))
    }
    recordHits(drawing, [...way, ...boxes])
    _draw_all_inflextion_point(ctx, drawing)
  },
}

drawToolModules.register([webChart_ToolType.FORECAST], price_forecast)
