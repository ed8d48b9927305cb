/**
 * The linear regression channel: the straight line that fits the bars between two points best, with a line above and
 * a line below it. The distance of these lines is given in standard deviations. Painting the channel moves its
 * points onto the fitted line.
 */
import { getValueByY, getYaxisValue } from '../axes/priceScale'
import { getXaxisIdx, getXValueByIdx } from '../axes/viewport'
import { barsOfPanel } from '../bars/barStore'
import { drawToolModules } from '../objects/kinds'
import { type Area, isBesideArea, isPointInPolygon, panelArea, rayEndPastArea } from '../paint/geometry'
import type { HitSegment } from '../paint/hit'
import type { _PanelParam, Drawing, DrawPoint, KLinePoint } from '../state/records'
import { webChart_DrawObjStatus, webChart_LineType, webChartPanelType } from '../vocabulary/enumerations'
import { webChart_ToolType } from '../vocabulary/toolTypes'
import { type BarRange, cacheByBarRange } from './shared/barRanges'
import { Chart_DrawTools_common_channel } from './shared/classTool'
import { hitLinesOf, hitTestLines, recordHitLines } from './shared/hitLines'
import type { LineStyle, StyledLine } from './shared/levels'
import { fillBand, opacityFraction, strokeSegments, verticalLine } from './shared/strokes'

type Context = CanvasRenderingContext2D
type PriceField = 'o' | 'h' | 'l' | 'c'

interface RegressionOptions {
  dataOrigin: PriceField
  /**
   * The distances of the upper and the lower line from the fitted line, in standard deviations.
   * Negative below the fitted line.
   */
  topOffset: { val: number | string }
  bottomOffset: { val: number | string }
  topChannel: LineStyle
  midChannel: LineStyle
  bottomChannel: LineStyle
  extendLeft: boolean
  extendRight: boolean
  showBg: boolean
  opacity: number
  _isDraging?: boolean
}

type Regression = Drawing<RegressionOptions>

/**
 * Fits a line to a range of bars by the method of least squares. Returns the price of the line at the oldest bar, its
 * price change per bar (`slope`), and the standard deviation of the bars from the line.
 */
export function fitLine(bars: readonly KLinePoint[], { newest, oldest }: BarRange, field: PriceField) {
  const barCount = oldest - newest + 1
  let sumX = 0
  let sumY = 0
  let sumXX = 0
  let sumXY = 0
  // `x` counts the bars from the oldest one, which has the highest index.
  for (let x = 0; x < barCount; x++) {
    const y = Number(bars[oldest - x][field])
    sumX += x
    sumY += y
    sumXX += x * x
    sumXY += x * y
  }
  const slope = (sumX * sumY - barCount * sumXY) / (sumX * sumX - barCount * sumXX)
  const startPrice = (sumY - slope * sumX) / barCount

  let squares = 0
  for (let x = 0; x < barCount; x++) {
    const linePrice = startPrice + slope * x
    squares += (linePrice - Number(bars[oldest - x][field])) ** 2
  }
  // The usual divisor is `barCount`. A change would move the lines of saved channels.
  const deviation = Math.sqrt(squares / (barCount + 1)) / slopeDivisor(slope)
  return { startPrice, slope, deviation }
}

/**
 * Returns a number of almost 1, by which the deviation is divided. It makes channels with a steep slope a little wider.
 * The formula treats the slope as degrees, although it is a price. A correction would move the lines of saved channels.
 */
function slopeDivisor(slope: number): number {
  const radiansPerDegree = Math.PI / 180
  return Math.cos(Math.atan(slope * radiansPerDegree) * radiansPerDegree)
}

const cachedFitLine = cacheByBarRange(fitLine)

const guideStyle: LineStyle = { lineColor: '#787b86', lineWidth: 1, lineStyle: webChart_LineType.SOLID }
/**
 * A channel over a single bar is only a vertical line. In hit tests, this line has this width in px, so that a
 * touch can easily hit it.
 */
const verticalHitWidth = 10

export class DrawTools_Linear_Regression_channel extends Chart_DrawTools_common_channel<RegressionOptions> {
  protected render(ctx: Context, drawing: Regression, panel: _PanelParam): void {
    recordHitLines(drawing, [])
    if (panel.panel_type !== webChartPanelType.main) return
    const { points } = drawing
    limitToNewestBar(points, panel)
    const [p1, p2] = points
    if (isBeingPlaced(drawing)) {
      const borders = points.map(({ x }) => verticalLine(x, 0, panel.height))
      strokeSegments(ctx, guideStyle, [...borders, [p1, p2]])
      // `false` paints all handles, even of a point that isn't placed yet.
      this.drawTools_create_channel_point(points, false)
    } else if (p1.x === p2.x) {
      const line = verticalLine(p1.x, 0, panel.height)
      strokeSegments(ctx, guideStyle, [line])
      recordHitLines(drawing, [{ line, style: { lineWidth: verticalHitWidth } }])
      this.drawTools_create_channel_point(points)
    } else {
      this.computerPoints(ctx, drawing, panel)
    }
  }

  /**
   * Moves the points onto the fitted line, and paints the channel. Paints nothing if some of the bars aren't loaded.
   */
  private computerPoints(ctx: Context, drawing: Regression, panel: _PanelParam): void {
    const [leftPoint, rightPoint] = [...drawing.points].sort((a, b) => a.x - b.x)
    // The newest bar has the smallest index.
    const oldest = getXaxisIdx(leftPoint.x, panel).idx
    const newest = getXaxisIdx(rightPoint.x, panel).idx
    const areBarsLoaded = oldest < barsOfPanel(panel).length
    if (!areBarsLoaded) return

    const { startPrice, slope, deviation } = cachedFitLine(drawing, panel, { newest, oldest }, drawing.dataOrigin)
    const endPrice = startPrice + slope * (oldest - newest)
    moveToPrice(leftPoint, startPrice, panel)
    moveToPrice(rightPoint, endPrice, panel)

    /** Returns the line that is `offset` standard deviations above the fitted line. */
    const lineAt = (offset: number | string): HitSegment => [
      { x: leftPoint.x, y: getYaxisValue(startPrice + Number(offset) * deviation, panel) },
      { x: rightPoint.x, y: getYaxisValue(endPrice + Number(offset) * deviation, panel) },
    ]
    this.finishRender(ctx, drawing, panel, [
      { style: drawing.topChannel, line: lineAt(drawing.topOffset.val) },
      { style: drawing.midChannel, line: lineAt(0) },
      { style: drawing.bottomChannel, line: lineAt(drawing.bottomOffset.val) },
    ])
    this.drawTools_create_channel_point(drawing.points)
  }

  private finishRender(ctx: Context, drawing: Regression, panel: _PanelParam, lines: readonly StyledLine[]): void {
    const area = panelArea(panel)
    const extendedLines = lines.map(({ style, line }) => ({ style, line: extendLine(line, drawing, area) }))
    const linePoints = extendedLines.flatMap(({ line }) => line)
    if (isBesideArea(linePoints, area)) return

    if (drawing.showBg) {
      const [top, middle, bottom] = extendedLines
      const alpha = opacityFraction(drawing.opacity)
      fillBand(ctx, top.style, alpha, top.line, middle.line)
      fillBand(ctx, bottom.style, alpha, middle.line, bottom.line)
    }
    for (const { style, line } of extendedLines) strokeSegments(ctx, style, [line])
    recordHitLines(drawing, extendedLines)
  }

  isMouseIn(x: number, y: number, drawing: Regression): boolean {
    drawing.edit_status = ''
    const lines = hitLinesOf(drawing)
    if (lines.length === 0) return false
    if (this.mouse_isIn_point(x, y, drawing)) return true
    // Sets `edit_status` to "move" if a line is hit.
    const isHit = hitTestLines(x, y, drawing)
    // A channel within a single bar is only one line, and can't be moved as a whole.
    if (lines.length === 1) drawing.edit_status = ''
    return isHit
  }

  /** Hit test of the eraser, which also hits the area between the upper and the lower line. */
  isEraserIn(x: number, y: number, drawing: Regression): boolean {
    if (this.isMouseIn(x, y, drawing)) return true
    // The upper, the middle and the lower line.
    const lines = hitLinesOf(drawing)
    if (!drawing.showBg || lines.length < 3) return false
    const [upperLeft, upperRight] = lines[0]
    const [lowerLeft, lowerRight] = lines[2]
    return Boolean(isPointInPolygon(x, y, [upperLeft, upperRight, lowerRight, lowerLeft]))
  }
}

/** Moves a point vertically to a price. */
function moveToPrice(point: DrawPoint, price: number, panel: _PanelParam): void {
  point.y = getYaxisValue(price, panel)
  // Rounds the price to the decimals of the price axis.
  point.yPrice = getValueByY(point.y, panel)
}

function extendLine([left, right]: HitSegment, { extendLeft, extendRight }: Regression, area: Area): HitSegment {
  const pointFurtherLeft = { x: 2 * left.x - right.x, y: 2 * left.y - right.y }
  const pointFurtherRight = { x: 2 * right.x - left.x, y: 2 * right.y - left.y }
  return [
    extendLeft ? rayEndPastArea(left, pointFurtherLeft, area) : left,
    extendRight ? rayEndPastArea(right, pointFurtherRight, area) : right,
  ]
}

/**
 * Moves points in future slots to the newest bar, because a line can only be fitted to existing bars. The
 * points keep their times.
 */
function limitToNewestBar(points: Regression['points'], panel: _PanelParam): void {
  const newestX = getXValueByIdx(0, panel)
  const futurePoints = points.filter(({ x }) => x > newestX)
  for (const point of futurePoints) Object.assign(point, { x: newestX, xIdx: 0 })
}

/** Whether one of the points is being placed or dragged. Lines then show the chosen range instead of the channel. */
function isBeingPlaced({ status, edit_status, points, _isDraging }: Regression): boolean {
  // `ing` is 1 as soon as the user has placed the point.
  if (status === webChart_DrawObjStatus.new_one) return !points[1].ing
  // A number is the index of the dragged point.
  return status === webChart_DrawObjStatus.edit_ing && !!_isDraging && typeof edit_status === 'number'
}

export const drawTools_linear_regression_channel = new DrawTools_Linear_Regression_channel()
drawToolModules.register([webChart_ToolType.LINEAR_REGRESSION_CHANNEL], drawTools_linear_regression_channel)
