/** Bar display "line": a line through the closing prices. */
import { panelScale } from '../axes/panelScale'
import { type KLineRenderer, kLineRenderers } from '../objects/kinds'
import { _check_isMouseOnLine } from '../paint/hit'
import type { _PanelParam, DrawObj, Point, VisibleBar } from '../state/records'
import { webChart_KLineType } from '../vocabulary/enumerations'
import { _kLine_set_cursor_point, kline_isMouseInTargetPoint, visibleBars } from './common'
import { webchart_kLine_line_draw_fn } from './polyline'

export function closePricePoints(panel: _PanelParam, bars: readonly VisibleBar[]): Point[] {
  const scale = panelScale(panel)
  return bars.map(({ x: index, e: bar }) => ({ x: scale.x(index), y: scale.y(bar.c) }))
}

/** Returns whether (x, y) lies on the line through `points`, or near one of the points. */
export function isOnPolyline(x: number, y: number, points: readonly Point[]): boolean {
  // The first segment leads from the first point to itself.
  let previous = points[0]
  for (const point of points) {
    if (kline_isMouseInTargetPoint(x, y, point.x, point.y)) return true
    // The line width of 1 px and the tolerance of 4 px allow a distance of 5 px.
    if (_check_isMouseOnLine(x, y, previous.x, previous.y, point.x, point.y, 1, 4)) return true
    previous = point
  }
  return false
}

/** Returns whether (x, y) hits the line of the closing prices. Also used by the area display. */
export function hitTestCloseLine(x: number, y: number, obj: DrawObj, panel: _PanelParam): boolean {
  const isHit = isOnPolyline(x, y, closePricePoints(panel, visibleBars(panel)))
  if (isHit) _kLine_set_cursor_point(obj)
  return isHit
}

export const webchart_kLine_polygonalLine: KLineRenderer = {
  draw: (ctx, panel, bars, obj) => webchart_kLine_line_draw_fn(ctx, panel, closePricePoints(panel, bars), obj),
  isMouseIn: hitTestCloseLine,
}

kLineRenderers.register([webChart_KLineType.LINECHART], webchart_kLine_polygonalLine)
