/** Bar display of the Tick period: up to three lines, for the last price, the bid and the ask. */
import { panelScale } from '../axes/panelScale'
import { type KLineRenderer, kLineRenderers } from '../objects/kinds'
import type { _PanelParam, Point, VisibleBar } from '../state/records'
import { webChart_FrameParam } from '../state/themes'
import { webChart_KLineType } from '../vocabulary/enumerations'
import { _getKLine_default_theme_option, _kLine_set_cursor_point, visibleBars } from './common'
import { isOnPolyline } from './line'
import { webchart_kLine_line_draw_fn } from './polyline'

type PriceKey = 'c' | 'buy' | 'sell'

/** Returns the points of one line. Skips ticks without this price, which the price feed marks with 0. */
function quotePoints(panel: _PanelParam, bars: readonly VisibleBar[], priceKey: PriceKey): Point[] {
  const scale = panelScale(panel)
  return bars.flatMap(({ x: index, e: bar }) => {
    const price = bar[priceKey]
    return price ? [{ x: scale.x(index), y: scale.y(price) }] : []
  })
}

/** Returns the three lines in painting order: the key of the price, whether the line is visible, and its colour. */
function quoteLines(panel: _PanelParam): [PriceKey, boolean, string][] {
  const { buyPrice_line, sellPrice_line } = webChart_FrameParam
  const { lineColor: closeColor } = panel._closePrice_line ?? _getKLine_default_theme_option(panel)
  const { lineColor: buyColor } = panel._tick_buyPrice_line ?? panel._buyPrice_line ?? buyPrice_line
  const { lineColor: sellColor } = panel._tick_sellPrice_line ?? panel._sellPrice_line ?? sellPrice_line
  return [
    ['c', panel.tickClosePriceLine_visibility, closeColor],
    ['buy', panel.tickBuyPriceLine_visibility, buyColor],
    ['sell', panel.tickSellPriceLine_visibility, sellColor],
  ]
}

export const webchart_kline_tickLine: KLineRenderer = {
  draw(ctx, panel, bars, obj) {
    for (const [priceKey, isVisible, strokeStyle] of quoteLines(panel)) {
      if (isVisible) webchart_kLine_line_draw_fn(ctx, panel, quotePoints(panel, bars, priceKey), obj, { strokeStyle })
    }
  },

  /** Returns whether a touch hits one of the three lines. Hidden lines can be hit, too. */
  isMouseIn(x, y, obj, panel) {
    const bars = visibleBars(panel)
    const isHit = quoteLines(panel).some(([priceKey]) => isOnPolyline(x, y, quotePoints(panel, bars, priceKey)))
    if (isHit) _kLine_set_cursor_point(obj)
    return isHit
  },
}

kLineRenderers.register([webChart_KLineType.TICKLINECHART, webChart_KLineType.INSTANTANEOUS], webchart_kline_tickLine)
