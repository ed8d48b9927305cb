/**
 * The linear regression channel: the straight line that fits the bars between two points best, and a line at some deviations
 * above and below it. Its points always lie on the fitted line.
 */
import { getValueByY, getYaxisValue } from '../axes/priceScale'
import { getXaxisIdx, getXValueByIdx } from '../axes/viewport'
import { barsOfPanel } from '../bars/barStore'
import { drawToolModules } from '../objects/kinds'
import { isBeside, isPointInPolygon, panelArea, pastArea } from '../paint/geometry'
import type { HitSegment } from '../paint/hit'
import type { _PanelParam, Drawing, KLinePoint } from '../state/records'
import { webChart_DrawObjStatus, webChart_LineType, webChartPanelType } from '../vocabulary/enumerations'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { rememberBySpan, type Span } from './shared/barRanges'
import { Chart_DrawTools_common_channel } from './shared/classTool'
import { isOnRecordedLine, type MouseLine, recordedLines, recordLines } from './shared/hitLines'
import type { LineStyle } from './shared/levels'
import { alphaOf, fillBand, strokeSegments } from './shared/strokes'

type Context = CanvasRenderingContext2D
type PriceField = 'o' | 'h' | 'l' | 'c'

interface RegressionOptions {
  dataOrigin: PriceField
  /** In deviations; below the line they are negative. */
  topOffset: { val: number | string }
  bottomOffset: { val: number | string }
  topChannel: LineStyle
  midChannel: LineStyle
  bottomChannel: LineStyle
  extendLeft: boolean
  extendRight: boolean
  showBg: boolean
  opacity: number
  /** While a finger moves it. */
  _isDraging?: boolean
}

type Regression = Drawing<RegressionOptions>

interface FittedLine {
  /** The price at the oldest bar, and its change from bar to bar. */
  readonly start: number
  readonly slope: number
  readonly deviation: number
}

/** Least squares. The deviation is defined with n + 1, and is a hair wider for a slope. */
export function fitLine(bars: readonly KLinePoint[], { newest, oldest }: Span, field: PriceField): FittedLine {
  const count = oldest - newest + 1
  let [sumX, sumY, sumXX, sumXY] = [0, 0, 0, 0]
  for (let x = 0; x < count; x++) {
    const y = Number(bars[oldest - x][field])
    sumX += x
    sumY += y
    sumXX += x * x
    sumXY += x * y
  }
  const slope = (sumX * sumY - count * sumXY) / (sumX * sumX - count * sumXX)
  const start = (sumY - slope * sumX) / count
  let squares = 0
  for (let x = 0; x < count; x++) squares += (start + slope * x - Number(bars[oldest - x][field])) ** 2
  const degree = Math.PI / 180
  const deviation = Math.sqrt(squares / (count + 1)) / Math.cos(Math.atan(slope * degree) * degree)
  return { start, slope, deviation }
}

const fitOf = rememberBySpan(fitLine)

const guide: LineStyle = { lineColor: '#787b86', lineWidth: 1, lineStyle: webChart_LineType.SOLID }
/** px on both sides of the upright line that stands for a channel of one bar; with the usual margin a finger has twice that. */
const uprightReach = 10

export class DrawTools_Linear_Regression_channel extends Chart_DrawTools_common_channel<RegressionOptions> {
  protected render(ctx: Context, drawing: Regression, panel: _PanelParam): void {
    recordLines(drawing, [])
    if (panel.panel_type !== webChartPanelType.main) return
    const { points } = drawing
    stopAtNewestBar(points, panel)
    const [p1, p2] = points
    const uprights = points.map(({ x }) => uprightAt(x, panel))
    if (isBeingPlaced(drawing)) {
      strokeSegments(ctx, guide, [...uprights, [p1, p2]])
      this.drawTools_create_channel_point(points, false)
    } else if (p1.x === p2.x) {
      strokeSegments(ctx, guide, uprights.slice(1))
      recordLines(drawing, [[...uprights[0], uprightReach]])
      this.drawTools_create_channel_point(points)
    } else {
      this.computerPoints(ctx, drawing, panel)
    }
  }

  /** Fits the line anew. Without all of its bars there is nothing to show. */
  private computerPoints(ctx: Context, drawing: Regression, panel: _PanelParam): void {
    const [left, right] = [...drawing.points].sort((a, b) => a.x - b.x)
    const span = { newest: getXaxisIdx(right.x, panel).idx, oldest: getXaxisIdx(left.x, panel).idx }
    if (span.oldest >= barsOfPanel(panel).length) return
    const { start, slope, deviation } = fitOf(drawing, panel, span, drawing.dataOrigin)
    const end = start + slope * (span.oldest - span.newest)
    const lineAt = (offset: number): HitSegment => [
      { x: left.x, y: getYaxisValue(start + offset * deviation, panel) },
      { x: right.x, y: getYaxisValue(end + offset * deviation, panel) },
    ]
    const middle = lineAt(0)
    for (const [i, point] of [left, right].entries()) {
      point.y = middle[i].y
      point.yPrice = getValueByY(point.y, panel)
    }
    const { topOffset, bottomOffset } = drawing
    const lines = [lineAt(Number(topOffset.val)), middle, lineAt(Number(bottomOffset.val))]
    this.finishRender(ctx, drawing, panel, lines)
    this.drawTools_create_channel_point(drawing.points)
  }

  private finishRender(ctx: Context, drawing: Regression, panel: _PanelParam, lines: readonly HitSegment[]): void {
    const { extendLeft, extendRight, topChannel, midChannel, bottomChannel, showBg } = drawing
    const area = panelArea(panel)
    const [top, middle, bottom] = lines.map(
      ([left, right]): HitSegment => [
        extendLeft ? pastArea(left, { x: 2 * left.x - right.x, y: 2 * left.y - right.y }, area) : left,
        extendRight ? pastArea(right, { x: 2 * right.x - left.x, y: 2 * right.y - left.y }, area) : right,
      ],
    )
    if (isBeside([top, middle, bottom].flat(), area)) return
    if (showBg) {
      const alpha = alphaOf(drawing.opacity)
      fillBand(ctx, topChannel, alpha, top, middle)
      fillBand(ctx, bottomChannel, alpha, middle, bottom)
    }
    const styled = [
      [top, topChannel],
      [middle, midChannel],
      [bottom, bottomChannel],
    ] as const
    for (const [line, style] of styled) strokeSegments(ctx, style, [line])
    recordLines(
      drawing,
      styled.map(([line, { lineWidth }]): MouseLine => [...line, lineWidth]),
    )
  }

  isMouseIn(x: number, y: number, drawing: Regression): boolean {
    drawing.edit_status = ''
    const lines = recordedLines(drawing)
    if (lines.length === 0) return false
    if (this.mouse_isIn_point(x, y, drawing)) return true
    const isHit = isOnRecordedLine(x, y, drawing)
    // A channel of one bar is only opened by its handles.
    if (lines.length === 1) drawing.edit_status = ''
    return isHit
  }

  /** The eraser takes the channel by its bands, too. */
  isEraserIn(x: number, y: number, drawing: Regression): boolean {
    if (this.isMouseIn(x, y, drawing)) return true
    const [top, , bottom] = recordedLines(drawing)
    return drawing.showBg && !!bottom && isPointInPolygon(x, y, [top[0], top[1], bottom[1], bottom[0]]) === 1
  }
}

/** The future has no bars to fit. The points keep their times. */
function stopAtNewestBar(points: Regression['points'], panel: _PanelParam): void {
  const newest = getXValueByIdx(0, panel)
  for (const point of points) if (point.x > newest) Object.assign(point, { x: newest, xIdx: 0 })
}

const uprightAt = (x: number, { height }: _PanelParam): HitSegment => [
  { x, y: 0 },
  { x, y: height },
]

/** While a point follows the finger, or waits for its tap, guides show the range in place of the channel. */
function isBeingPlaced({ status, edit_status, points, _isDraging }: Regression): boolean {
  if (status === webChart_DrawObjStatus.new_one) return !points[1].ing
  return status === webChart_DrawObjStatus.edit_ing && !!_isDraging && typeof edit_status === 'number'
}

export const drawTools_linear_regression_channel = new DrawTools_Linear_Regression_channel()
drawToolModules.register([webChart_ToolType.LINEAR_REGRESSION_CHANNEL], drawTools_linear_regression_channel)
