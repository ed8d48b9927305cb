/** Calculations for bar displays that hosts may call on `window`. The engine doesn't use them. */
import simplify from 'simplify-js'
import type { Point } from '../state/records'
import { webChart_FrameParam } from '../state/themes'

/**
 * Maximum distance in px between the simplified line and the points that it leaves out, for lines with more than 400,
 * 700 and 1000 points. Depends on the line width, because a wide line hides larger deviations.
 */
const wideLineTolerances = { over400: 0.5, over700: 4, over1000: 6 }
const tolerancesByWidth: Readonly<Record<number, typeof wideLineTolerances>> = {
  1: { over400: 0, over700: 0, over1000: 1 },
  2: { over400: 0.2, over700: 2, over1000: 4 },
  3: { over400: 0.5, over700: 3, over1000: 5 },
}

function getTolerance(pointCount: number): number {
  const lineWidth = Math.max(webChart_FrameParam.linechart_line_width, 1)
  const tolerances = tolerancesByWidth[lineWidth] ?? wideLineTolerances
  if (pointCount > 1000) return tolerances.over1000
  if (pointCount > 700) return tolerances.over700
  return pointCount > 400 ? tolerances.over400 : 0
}

interface ClosePoint extends Point {
  yClose: number
}

/** Simplifies the line through the closing prices: removes points that hardly change the line. */
export function _simplify_draw_points<Item extends ClosePoint>(points: readonly Item[]): readonly Item[] {
  const tolerance = getTolerance(points.length)
  if (tolerance === 0) return points
  const closePoints = points.map((point) => ({ ...point, y: point.yClose }))
  // `true` selects the slower, more precise way. `simplify` returns some of the records that it gets, so the result has
  // all fields of `Item`.
  return simplify(closePoints, tolerance, true) as Item[]
}

export function _getDrawkLineColor(open: number, close: number): string {
  return close >= open ? webChart_FrameParam.candlestick_rise_color : webChart_FrameParam.candlestick_fall_color
}

/**
 * Returns the lengths of a candle's parts in px, at least 1: the whole candle (`hMiddleLine`), the body
 * (`hMiddlePiece`), and the wicks above and below the body. All parameters are y positions.
 */
export function _getDrawKLine_LineHeight_PieceHeight(highY: number, openY: number, lowY: number, closeY: number) {
  const visibleLength = (from: number, to: number) => Math.max(Math.abs(from - to), 1)
  return {
    hMiddleLine: visibleLength(highY, lowY),
    hMiddlePiece: visibleLength(openY, closeY),
    topDiff: visibleLength(highY, Math.min(openY, closeY)),
    bottomDiff: visibleLength(Math.max(openY, closeY), lowY),
  }
}

/** Returns the margin on each side of a bar in px. */
export function _kLineGetDistanceOriginWithZoom(zoom: number): number {
  if (zoom <= -10) return 1
  if (zoom <= 1) return 2
  if (zoom <= 5) return 3
  return zoom <= 10 ? 4 : 5
}

/** Does nothing, because a bar series has no handles. Hosts may call this function for every object. */
export function kline_drawFocusPoints(): void {}
