/** Bar display of the Tick period: up to three lines, for the last price, the bid and the ask. */
import { panelScale } from '../axes/panelScale'
import { type KLineRenderer, kLineRenderers } from '../objects/kinds'
import type { _PanelParam, Point, VisibleBar } from '../state/records'
import { webChart_FrameParam } from '../state/themes'
import { webChart_KLineType } from '../vocabulary/enumerations'
import { _getKLine_default_theme_option, _kLine_set_cursor_point, visibleBars } from './common'
import { isOnPolyline } from './line'
import { webchart_kLine_line_draw_fn } from './polyline'

type QuoteLine = ReturnType<typeof quoteLines>[number]

/** Returns the points of one line. Skips ticks without this price, which the price feed marks with 0. */
function quotePoints(panel: _PanelParam, bars: readonly VisibleBar[], { priceKey }: QuoteLine): Point[] {
  const scale = panelScale(panel)
  const points: Point[] = []
  for (const { x: index, e: bar } of bars) {
    const price = bar[priceKey]
    if (price) points.push({ x: scale.x(index), y: scale.y(price) })
  }
  return points
}

/**
 * Returns the three lines in painting order. The colours of the bid and the ask are those for the Tick period, or else
 * those of the price lines.
 */
function quoteLines(panel: _PanelParam) {
  const { buyPrice_line, sellPrice_line } = webChart_FrameParam
  const { lineColor: closeColor } = panel._closePrice_line ?? _getKLine_default_theme_option(panel)
  const { lineColor: buyColor } = panel._tick_buyPrice_line ?? panel._buyPrice_line ?? buyPrice_line
  const { lineColor: sellColor } = panel._tick_sellPrice_line ?? panel._sellPrice_line ?? sellPrice_line
  return [
    { priceKey: 'c', isVisible: panel.tickClosePriceLine_visibility, strokeStyle: closeColor },
    { priceKey: 'buy', isVisible: panel.tickBuyPriceLine_visibility, strokeStyle: buyColor },
    { priceKey: 'sell', isVisible: panel.tickSellPriceLine_visibility, strokeStyle: sellColor },
  ] as const
}

export const webchart_kline_tickLine: KLineRenderer = {
  draw(ctx, panel, bars, obj) {
    for (const line of quoteLines(panel)) {
      if (line.isVisible) webchart_kLine_line_draw_fn(ctx, panel, quotePoints(panel, bars, line), obj, line)
    }
  },

  /** Returns whether a touch hits one of the three lines. Hidden lines can be hit, too. */
  isMouseIn(x, y, obj, panel) {
    const bars = visibleBars(panel)
    const isHit = quoteLines(panel).some((line) => isOnPolyline(x, y, quotePoints(panel, bars, line)))
    if (isHit) _kLine_set_cursor_point(obj)
    return isHit
  },
}

kLineRenderers.register([webChart_KLineType.TICKLINECHART, webChart_KLineType.INSTANTANEOUS], webchart_kline_tickLine)
