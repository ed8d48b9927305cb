/** Calculations for bar displays that hosts may call on `window`. The engine doesn't use them. */
import simplify from 'simplify-js'
import type { Point } from '../state/records'
import { webChart_FrameParam } from '../state/themes'

/**
 * Maximum distance in px between the simplified line and the points that it leaves out, for lines with more than 400,
 * 700 and 1000 points. By line width, because a wide line hides larger deviations.
 */
const tolerances: Readonly<Record<number, readonly [number, number, number]>> = {
  2: [0.2, 2, 4],
  3: [0.5, 3, 5],
  4: [0.5, 4, 6],
}

interface ClosePoint extends Point {
  yClose: number
}

/** Simplifies the line through the closing prices: removes points that hardly change the line. */
export function _simplify_draw_points<Item extends ClosePoint>(points: readonly Item[]): readonly Item[] {
  const count = points.length
  const lineWidth = Math.min(webChart_FrameParam.linechart_line_width, 4)
  const [over400, over700, over1000] = lineWidth <= 1 ? [0, 0, 1] : (tolerances[lineWidth] ?? tolerances[4])
  const tolerance = count > 1000 ? over1000 : count > 700 ? over700 : count > 400 ? over400 : 0
  if (tolerance === 0) return points
  // `simplify` returns some of the records that it gets, so the result has all fields of `Item`.
  return simplify(
    points.map((point) => ({ ...point, y: point.yClose })),
    tolerance,
    true,
  ) as Item[]
}

export function _getDrawkLineColor(open: number, close: number): string {
  return close >= open ? webChart_FrameParam.candlestick_rise_color : webChart_FrameParam.candlestick_fall_color
}

/** Returns the lengths of a candle's parts in px, at least 1. All parameters are y positions. */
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
  return zoom <= 1 ? 2 : zoom <= 5 ? 3 : zoom <= 10 ? 4 : 5
}

/** Does nothing, because a bar series has no handles. Hosts may call this function for every object. */
export function kline_drawFocusPoints(): void {}
