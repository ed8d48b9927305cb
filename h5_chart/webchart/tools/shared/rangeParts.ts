/** What ranges and the measure share: the arrows between two times and two prices, and the lines of their labels. */
import type { HitSegment } from '../../paint/hit'
import { drawOpenArrow } from '../../paint/primitives'
import type { ChartObject, Point } from '../../state/records'
import { webChart_LineType } from '../../vocabulary/enumerations'
import { type PointStatistics, translate } from './statistics'
import { strokeSegments } from './strokes'

export interface LabelOptions {
  labelColor: string
  labelFontSize: number
  labelFillColor: string
}

export const levelAt = (y: number, from: number, to: number): HitSegment => [
  { x: from, y },
  { x: to, y },
]
export const uprightAt = (x: number, from: number, to: number): HitSegment => [
  { x, y: from },
  { x, y: to },
]

/** Half way between the prices of two points, and half way between their times. */
export const wayInTime = (p1: Point, p2: Point): HitSegment => levelAt(Math.round((p1.y + p2.y) / 2), p1.x, p2.x)
export const wayInPrice = (p1: Point, p2: Point): HitSegment => uprightAt(Math.round((p1.x + p2.x) / 2), p1.y, p2.y)

/** px; a shorter way has no room for an arrow head. */
const arrowRoom = 30

export function paintWays(
  ctx: CanvasRenderingContext2D,
  drawing: ChartObject,
  ways: readonly HitSegment[],
  arrowWidth?: number,
): void {
  strokeSegments(ctx, { ...drawing, lineStyle: webChart_LineType.SOLID }, ways)
  for (const [from, to] of ways) {
    const length = Math.abs(to.x - from.x) + Math.abs(to.y - from.y)
    if (length > arrowRoom) drawOpenArrow(ctx, { ...drawing, arrowWidth }, from, to)
  }
}

export const priceText = ({ priceDiff, percent, points }: PointStatistics): string =>
  `${priceDiff} (${percent}) ${points}`

/** Bars and time, and below them the volume if anything was traded. */
export function timeTexts({ bars, timeStr, valSum }: PointStatistics, joint: string): string[] {
  const way = translate('kLineCount', { x: bars }) + joint + timeStr
  return valSum ? [way, valSum] : [way]
}
