/**
 * The price forecast: a curve from a price and time to a target price and time, with a text box at each end. A badge
 * shows whether the bar at the target's time has reached the target.
 */
import { getXaxisIdx } from '../axes/viewport'
import { getElement } from '../bars/barStore'
import { type DrawTool, drawToolModules } from '../objects/kinds'
import { type Area, plotArea } from '../paint/geometry'
import { type HitRect, type HitSegment, setHitShapes } from '../paint/hit'
import { setContext } from '../paint/lineStyle'
import { _draw_all_inflextion_point, _draw_round_rect, type BoxPaint, drawLineArrow } from '../paint/primitives'
import { fillTextLine, textWidth } from '../paint/text'
import { engine } from '../state/engine'
import { webChart_GetMainPanelByPanel } from '../state/lookups'
import type { _PanelParam, Drawing, KLinePoint, Point } from '../state/records'
import { barTimeText } from '../time/axisText'
import { webChart_DrawObjStatus, webChartPanelType } from '../vocabulary/enumerations'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { curvePath, pointOnCurve, pointsAlongCurve } from './shared/bezier'
import { boundsAround } from './shared/bounds'
import { paintIcon } from './shared/infoBox'
import { type PointStatistics, statisticsOf, translate } from './shared/statistics'
import { polylineSegments, setPen } from './shared/strokes'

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
  /** Whether the price has missed the target. Undefined before the forecast has a result. */
  fail?: boolean
}

type Forecast = Drawing<ForecastOptions>

/** The icons. Each is 16 px wide and high. */
const [checkIcon, crossIcon, clockIcon] = [
  'M3.5 8.5l3 3 6-6.5',
  'M4 4l8 8M12 4l-8 8',
  'M13.5 8a5.5 5.5 0 1 1-11 0 5.5 5.5 0 0 1 11 0M8 4.8V8l2.2 1.4',
].map((path) => new Path2D(path))

const padding = 6
const lineHeight = 18
const boxHeight = 30 + 2 * padding
/** Vertical distance in px between a box and its point. The tail of the box takes up half of it. */
const boxGap = 12
/** Minimum horizontal distance in px between a point and the left or right edge of its box. */
const edgeDistance = 30
const badgeHeight = 18

/**
 * Returns whether the bar at the target's time has missed the target price. Undefined while the bar can still reach it.
 * A forecast without a price change never fails.
 */
export function hasMissedTarget(
  { h, l }: Pick<KLinePoint, 'h' | 'l'>,
  startPrice: number,
  targetPrice: number,
  hasBarEnded: boolean,
): boolean | undefined {
  const isReached = targetPrice >= startPrice ? h >= targetPrice : l <= targetPrice
  if (isReached) return false
  return hasBarEnded ? targetPrice !== startPrice : undefined
}

/**
 * Returns whether a forecast has failed, or undefined if it has no result yet. In a sub-panel, there is never a result,
 * because the values there can't be compared with the prices of the bars.
 */
function hasForecastFailed(
  { points: [, { x }] }: Forecast,
  startPrice: number,
  targetPrice: number,
  panel: _PanelParam,
): boolean | undefined {
  const { idx } = getXaxisIdx(x, panel)
  const bar = panel.panel_type === webChartPanelType.main ? getElement(idx, panel) : undefined
  return bar && hasMissedTarget(bar, startPrice, targetPrice, idx > 0 || Date.now() > bar.te)
}

function paintBox(ctx: Context, { x, y, width: w, height: h }: HitRect, arrowTarget: Point, paint: BoxPaint): void {
  _draw_round_rect(ctx, { x, y, w, h, r: 4 }, paint, false, arrowTarget)
}

/**
 * Returns the boxes of both points: one above the higher point, and one below the lower point, so that they don't cover
 * the curve. The box of the target moves to the left if it would leave the plot.
 */
export function forecastBoxes(source: Point, target: Point, widths: readonly number[], { right }: Area): HitRect[] {
  const isRising = target.y < source.y
  const [aboveOffset, belowOffset] = [-boxGap - boxHeight, boxGap]
  const [sourceWidth, targetWidth] = widths
  const targetLeft = target.x - edgeDistance
  const isOutsidePlot = targetLeft + targetWidth > right
  return [
    {
      x: source.x - edgeDistance,
      y: source.y + (isRising ? belowOffset : aboveOffset),
      width: sourceWidth,
      height: boxHeight,
    },
    {
      x: isOutsidePlot ? Math.max(right - targetWidth, target.x + edgeDistance - targetWidth) : targetLeft,
      y: target.y + (isRising ? aboveOffset : belowOffset),
      width: targetWidth,
      height: boxHeight,
    },
  ]
}

/** Paints the curve, which begins horizontally and ends vertically. Returns it as short segments for the hit test. */
function paintCurve(ctx: Context, drawing: Forecast): HitSegment[] {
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
  return polylineSegments([...pointsAlongCurve(curve, 0.05), target])
}

/**
 * Paints a badge with the result: above the box of the target if the forecast is rising, otherwise below it.
 * Returns the box of the badge.
 */
function paintResult(ctx: Context, drawing: Forecast, { x, y, width }: HitRect, isRising: boolean): HitRect {
  const [text, icon, colour, fill] = drawing.fail
    ? [translate('failed'), crossIcon, drawing.failedTextColor, drawing.failedBgColor]
    : [translate('success'), checkIcon, drawing.successTextColor, drawing.successBgColor]
  const badge = { x, y: isRising ? y - 4 - badgeHeight : y + boxHeight + 4, width, height: badgeHeight }
  _draw_round_rect(ctx, { x, y: badge.y, w: width, h: badgeHeight, r: 4 }, { fill })
  const centre = { x: x + width / 2, y: badge.y + badgeHeight / 2 }
  setContext(ctx, { fillStyle: colour, textAlign: 'center', textBaseline: 'middle' })
  fillTextLine(ctx, text, centre.x, centre.y)
  paintIcon(ctx, icon, centre.x - textWidth(ctx, text) / 2 - 20, centre.y - 9, colour)
  return badge
}

/**
 * Paints the boxes with the prices and times of both points. The box of the target also shows the change between them.
 */
function paintBoxes(ctx: Context, drawing: Forecast, panel: _PanelParam, statistics: PointStatistics): HitRect[] {
  const [source, target] = drawing.points
  const mainPanel = webChart_GetMainPanelByPanel(panel) ?? panel
  const [sourceTime, targetTime] = [statistics.sTime, statistics.eTime].map((time) => barTimeText(time, mainPanel))
  const duration = (target.x < source.x ? '-' : '') + statistics.timeStr.trim()
  const change = `${statistics.priceDiff} (${statistics.percent}) ${translate('inDuration', { x: duration })}`

  setContext(ctx, { font: '12px Arial' })
  const boxWidthOf = (...texts: string[]) => Math.max(...texts.map((text) => textWidth(ctx, text))) + 2 * padding
  const clockIconIndent = textWidth(ctx, statistics.ePrice) + 4
  const timeIndent = clockIconIndent + 20
  const boxWidths = [
    boxWidthOf(statistics.sPrice, sourceTime),
    Math.max(boxWidthOf(change), timeIndent + boxWidthOf(targetTime)),
  ]
  const [sourceBox, targetBox] = forecastBoxes(source, target, boxWidths, plotArea(panel))
  const writeRow = (text: string, { x, y }: HitRect, row: number, indent = 0) =>
    fillTextLine(ctx, text, x + padding + indent, y + padding + row * lineHeight)

  const { sourceTextColor, sourceBgColor, sourceLineColor, targetTextColor, targetBgColor, targetLineColor } = drawing
  paintBox(ctx, sourceBox, source, { fill: sourceBgColor, stroke: sourceLineColor, lineW: 1 })
  setContext(ctx, { fillStyle: sourceTextColor, textAlign: 'left', textBaseline: 'top' })
  writeRow(statistics.sPrice, sourceBox, 0)
  writeRow(sourceTime, sourceBox, 1)
  paintBox(ctx, targetBox, target, { fill: targetBgColor, stroke: targetLineColor, lineW: 2 })
  setContext(ctx, { fillStyle: targetTextColor })
  writeRow(change, targetBox, 0)
  writeRow(statistics.ePrice, targetBox, 1)
  writeRow(targetTime, targetBox, 1, timeIndent)
  paintIcon(
    ctx,
    clockIcon,
    targetBox.x + padding + clockIconIndent,
    targetBox.y + padding + lineHeight - 3,
    targetTextColor,
  )
  return [sourceBox, targetBox]
}

/** Space in px around the points for the boxes and the badge. */
const [marginX, marginY] = [500, 100]

export const price_forecast: DrawTool<ForecastOptions> = {
  bounds: (_drawing, positions) => boundsAround(positions, marginX, marginY),
  draw(ctx, drawing, panel) {
    const { points, status } = drawing
    const curveSegments = paintCurve(ctx, drawing)
    const statistics = statisticsOf(drawing, panel)
    const boxes = paintBoxes(ctx, drawing, panel, statistics)

    const hasFailed = hasForecastFailed(drawing, Number(statistics.sPrice), Number(statistics.ePrice), panel)
    // Stores a new result only when the user has finished placing or dragging the points.
    const isEditing = status === webChart_DrawObjStatus.new_one || status === webChart_DrawObjStatus.edit_ing
    if (hasFailed !== undefined && !isEditing) drawing.fail = hasFailed
    if (hasFailed !== undefined && drawing.fail !== undefined) {
      boxes.push(paintResult(ctx, drawing, boxes[1], points[1].y < points[0].y))
    }
    setHitShapes(drawing, [...curveSegments, ...boxes])
    _draw_all_inflextion_point(ctx, drawing)
  },
}

drawToolModules.register([webChart_ToolType.FORECAST], price_forecast)
