/** Paints the arrows and creates the label texts that the range tools and the measure have in common. */
import type { HitSegment } from '../../paint/hit'
import { drawOpenArrow } from '../../paint/primitives'
import type { ChartObject, Point } from '../../state/records'
import { webChart_LineType } from '../../vocabulary/enumerations'
import { type PointStatistics, translate } from './statistics'
import { horizontalLine, strokeSegments, verticalLine } from './strokes'

type Context = CanvasRenderingContext2D

/** Options of the area between the points, and of the label. */
export interface MeasureOptions {
  fillColor: string
  labelColor: string
  labelFontSize: number
  labelFillColor: string
}

/** Returns the arrow from one time to the other, at the middle price. */
export const horizontalArrow = (p1: Point, p2: Point): HitSegment =>
  horizontalLine(Math.round((p1.y + p2.y) / 2), p1.x, p2.x)
/** Returns the arrow from one price to the other, at the middle time. */
export const verticalArrow = (p1: Point, p2: Point): HitSegment =>
  verticalLine(Math.round((p1.x + p2.x) / 2), p1.y, p2.y)

/** Only segments longer than this, in px, get an arrow head. */
const minArrowLength = 30

export function paintArrows(ctx: Context, drawing: ChartObject, segments: HitSegment[], arrowWidth?: number): void {
  strokeSegments(ctx, { ...drawing, lineStyle: webChart_LineType.SOLID }, segments)
  for (const [from, to] of segments) {
    // The segments are horizontal or vertical, so one of the two distances is 0.
    const length = Math.abs(to.x - from.x) + Math.abs(to.y - from.y)
    if (length > minArrowLength) drawOpenArrow(ctx, { ...drawing, arrowWidth }, from, to)
  }
}

export const priceRangeText = ({ priceDiff, percent, points }: PointStatistics): string =>
  `${priceDiff} (${percent}) ${points}`

/** Returns the number of bars with the duration, and as a second text the volume, if anything was traded. */
export function timeRangeTexts({ bars, timeStr, valSum }: PointStatistics, separator: string): string[] {
  const barsAndDuration = translate('kLineCount', { x: bars }) + separator + timeStr
  return valSum ? [barsAndDuration, valSum] : [barsAndDuration]
}
