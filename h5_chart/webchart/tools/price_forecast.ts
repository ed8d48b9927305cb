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
import { polylineSegments, setCurvePen } from './shared/strokes'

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

// Each icon is 16 px wide and high.
const checkIcon = new Path2D('M3.5 8.5l3 3 6-6.5')
const crossIcon = new Path2D('M4 4l8 8M12 4l-8 8')
const clockIcon = new Path2D('M13.5 8a5.5 5.5 0 1 1-11 0 5.5 5.5 0 0 1 11 0M8 4.8V8l2.2 1.4')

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
function hasForecastFailed(drawing: Forecast, panel: _PanelParam, statistics: PointStatistics): boolean | undefined {
  if (panel.panel_type !== webChartPanelType.main) return undefined
  const [, target] = drawing.points
  const { idx } = getXaxisIdx(target.x, panel)
  const bar = getElement(idx, panel)
  // The target is in the future, or its bar isn't loaded.
  if (!bar) return undefined
  // Index 0 is the newest bar, the only one that may not have ended yet.
  const hasBarEnded = idx > 0 || Date.now() > bar.te
  return hasMissedTarget(bar, Number(statistics.sPrice), Number(statistics.ePrice), hasBarEnded)
}

function paintBox(ctx: Context, { x, y, width: w, height: h }: HitRect, paint: BoxPaint, arrowTarget?: Point): void {
  _draw_round_rect(ctx, { x, y, w, h, r: 4 }, paint, false, arrowTarget)
}

const isRising = (source: Point, target: Point): boolean => target.y < source.y

/**
 * Returns the box of the source. The boxes don't cover the curve: one is above the higher point, and one below the
 * lower point.
 */
export function sourceBoxOf(source: Point, target: Point, width: number): HitRect {
  return boxBeside(source, width, !isRising(source, target))
}

/** Returns the box of the target. Near the right border of the plot, the box moves to the left. */
export function targetBoxOf(source: Point, target: Point, width: number, { right }: Area): HitRect {
  const box = boxBeside(target, width, isRising(source, target))
  const fitsIntoPlot = box.x + width <= right
  if (fitsIntoPlot) return box
  // Moves to the left until the box fits, but at most so far that the target is still above or below the box.
  const rightEdge = Math.max(right, target.x + edgeDistance)
  return { ...box, x: rightEdge - width }
}

function boxBeside({ x, y }: Point, width: number, isAbove: boolean): HitRect {
  const top = isAbove ? y - (boxGap + boxHeight) : y + boxGap
  return { x: x - edgeDistance, y: top, width, height: boxHeight }
}

/** Paints the curve, which begins horizontally and ends vertically. Returns it as short segments for the hit test. */
function paintCurve(ctx: Context, drawing: Forecast): HitSegment[] {
  const [source, target] = drawing.points
  const curve = [source, { x: target.x, y: source.y }, target]
  setCurvePen(ctx, drawing, drawing.points)
  ctx.stroke(curvePath(curve))
  // The arrow head has the direction in which the last tenth of the curve runs.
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
 * Returns whether the badge shows a failure or a success. Undefined if there is no badge. Stores each new result in the
 * drawing.
 */
function updateResult(drawing: Forecast, panel: _PanelParam, statistics: PointStatistics): boolean | undefined {
  const hasFailed = hasForecastFailed(drawing, panel, statistics)
  if (hasFailed === undefined) return undefined
  // While the user places or drags the points, the badge keeps the previous result, if there is one.
  const { new_one, edit_ing } = webChart_DrawObjStatus
  const isEditing = drawing.status === new_one || drawing.status === edit_ing
  if (!isEditing) drawing.fail = hasFailed
  return drawing.fail
}

/**
 * Paints a badge with the result: above the box of the target if the forecast is rising, otherwise below it.
 * Returns the box of the badge.
 */
function paintResult(ctx: Context, drawing: Forecast, hasFailed: boolean, targetBox: HitRect): HitRect {
  const [source, target] = drawing.points
  const { x, y, width } = targetBox
  const badgeY = isRising(source, target) ? y - 4 - badgeHeight : y + boxHeight + 4
  const badge = { x, y: badgeY, width, height: badgeHeight }
  const { textKey, icon, colour, fill } = hasFailed
    ? { textKey: 'failed', icon: crossIcon, colour: drawing.failedTextColor, fill: drawing.failedBgColor }
    : { textKey: 'success', icon: checkIcon, colour: drawing.successTextColor, fill: drawing.successBgColor }
  paintBox(ctx, badge, { fill })

  const text = translate(textKey)
  const centreX = x + width / 2
  const centreY = badgeY + badgeHeight / 2
  setContext(ctx, { fillStyle: colour, textAlign: 'center', textBaseline: 'middle' })
  fillTextLine(ctx, text, centreX, centreY)
  // The icon is 16 px wide, and ends 4 px before the text.
  paintIcon(ctx, icon, centreX - textWidth(ctx, text) / 2 - 20, centreY - 9, colour)
  return badge
}

const paddedWidth = (ctx: Context, text: string): number => textWidth(ctx, text) + 2 * padding

function writeRow(ctx: Context, text: string, box: HitRect, row: number, indent = 0): void {
  fillTextLine(ctx, text, box.x + padding + indent, box.y + padding + row * lineHeight)
}

/** Paints the box with the price and the time of the source. */
function paintSourceBox(ctx: Context, drawing: Forecast, panel: _PanelParam, statistics: PointStatistics): HitRect {
  const [source, target] = drawing.points
  const { sPrice } = statistics
  const time = barTimeText(statistics.sTime, webChart_GetMainPanelByPanel(panel) ?? panel)
  const width = Math.max(paddedWidth(ctx, sPrice), paddedWidth(ctx, time))
  const box = sourceBoxOf(source, target, width)
  paintBox(ctx, box, { fill: drawing.sourceBgColor, stroke: drawing.sourceLineColor, lineW: 1 }, source)
  setContext(ctx, { fillStyle: drawing.sourceTextColor })
  writeRow(ctx, sPrice, box, 0)
  writeRow(ctx, time, box, 1)
  return box
}

/**
 * Paints the box of the target: the change since the source in the first row, and the price, a clock and the time in
 * the second row.
 */
function paintTargetBox(ctx: Context, drawing: Forecast, panel: _PanelParam, statistics: PointStatistics): HitRect {
  const [source, target] = drawing.points
  const { ePrice, priceDiff, percent } = statistics
  const duration = (target.x < source.x ? '-' : '') + statistics.timeStr.trim()
  const change = `${priceDiff} (${percent}) ${translate('inDuration', { x: duration })}`
  const time = barTimeText(statistics.eTime, webChart_GetMainPanelByPanel(panel) ?? panel)

  // Distances in px from the start of the row. The clock is 16 px wide, with a gap of 4 px on each side.
  const clockIndent = textWidth(ctx, ePrice) + 4
  const timeIndent = clockIndent + 20
  const width = Math.max(paddedWidth(ctx, change), timeIndent + paddedWidth(ctx, time))
  const box = targetBoxOf(source, target, width, plotArea(panel))
  paintBox(ctx, box, { fill: drawing.targetBgColor, stroke: drawing.targetLineColor, lineW: 2 }, target)

  setContext(ctx, { fillStyle: drawing.targetTextColor })
  writeRow(ctx, change, box, 0)
  writeRow(ctx, ePrice, box, 1)
  writeRow(ctx, time, box, 1, timeIndent)
  // The clock is higher than the text of the second row, so it begins 3 px above this row.
  const clockY = box.y + padding + lineHeight - 3
  paintIcon(ctx, clockIcon, box.x + padding + clockIndent, clockY, drawing.targetTextColor)
  return box
}

/** Space in px around the points for the boxes and the badge. */
const [marginX, marginY] = [500, 100]

export const price_forecast: DrawTool<ForecastOptions> = {
  bounds: (_drawing, positions) => boundsAround(positions, marginX, marginY),
  draw(ctx, drawing, panel) {
    const curveSegments = paintCurve(ctx, drawing)
    const statistics = statisticsOf(drawing, panel)
    setContext(ctx, { font: '12px Arial', textAlign: 'left', textBaseline: 'top' })
    const sourceBox = paintSourceBox(ctx, drawing, panel, statistics)
    const targetBox = paintTargetBox(ctx, drawing, panel, statistics)
    const hitShapes = [...curveSegments, sourceBox, targetBox]

    const hasFailed = updateResult(drawing, panel, statistics)
    if (hasFailed !== undefined) hitShapes.push(paintResult(ctx, drawing, hasFailed, targetBox))
    setHitShapes(drawing, hitShapes)
    _draw_all_inflextion_point(ctx, drawing)
  },
}

drawToolModules.register([webChart_ToolType.FORECAST], price_forecast)
