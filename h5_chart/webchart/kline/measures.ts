/** Measures of a series that the engine offers on the page. Its own displays don't need them. */
import simplify from 'simplify-js'
import type { Point } from '../state/records'
import { webChart_FrameParam } from '../state/themes'

/** Pixel tolerances for more than 400, 700 and 1000 points, by line width; thicker lines hide more. */
const tolerances: Readonly<Record<number, readonly [number, number, number]>> = {
  2: [0.2, 2, 4],
  3: [0.5, 3, 5],
  4: [0.5, 4, 6],
}

interface ClosePoint extends Point {
  yClose: number
}

/** Thins out the points of a close line as far as nobody sees it. */
export function _simplify_draw_points<Item extends ClosePoint>(points: readonly Item[]): readonly Item[] {
  const count = points.length
  const lineWidth = Math.min(webChart_FrameParam.linechart_line_width, 4)
  const [few, many, most] = lineWidth <= 1 ? [0, 0, 1] : (tolerances[lineWidth] ?? tolerances[4])
  const tolerance = count > 1000 ? most : count > 700 ? many : count > 400 ? few : 0
  if (tolerance === 0) return points
  // The library hands back the points that it keeps, not copies of them.
  return simplify(
    points.map((point) => ({ ...point, y: point.yClose })),
    tolerance,
    true,
  ) as Item[]
}

export function _getDrawkLineColor(open: number, close: number): string {
  return close >= open ? webChart_FrameParam.candlestick_rise_color : webChart_FrameParam.candlestick_fall_color
}

/** Lengths of a candle's parts, from the heights of its prices; none is shorter than a pixel. */
export function _getDrawKLine_LineHeight_PieceHeight(high: number, open: number, low: number, close: number) {
  const length = (from: number, to: number) => Math.max(Math.abs(from - to), 1)
  return {
    hMiddleLine: length(high, low),
    hMiddlePiece: length(open, close),
    topDiff: length(high, Math.min(open, close)),
    bottomDiff: length(Math.max(open, close), low),
  }
}

/** Side margin of a bar in px. */
export function _kLineGetDistanceOriginWithZoom(zoom: number): number {
  if (zoom <= -10) return 1
  return zoom <= 1 ? 2 : zoom <= 5 ? 3 : zoom <= 10 ? 4 : 5
}

/** A series never shows handles, selected or not. */
export function kline_drawFocusPoints(): void {}
