/** Bar display "area": a line through the closing prices, with a fill that fades towards the bottom of the panel. */
import { type KLineRenderer, kLineRenderers } from '../objects/kinds'
import { colorFrom16toRgba } from '../paint/colours'
import { webChart_KLineType } from '../vocabulary/enumerations'
import { closePricePoints, hitTestCloseLine } from './line'
import { seriesLineColor, tracePoints, webchart_kLine_line_draw_fn } from './polyline'

export const webchart_kLine_polygonalLine_area: KLineRenderer = {
  draw(ctx, panel, bars, obj) {
    if (bars.length === 0) return
    const points = closePricePoints(panel, bars)
    const newestX = points[0].x
    const oldestX = points[points.length - 1].x
    const strokeStyle = seriesLineColor(panel, obj)
    const gradient = ctx.createLinearGradient(0, 0, 0, panel.height)
    gradient.addColorStop(0, colorFrom16toRgba(strokeStyle, 0.3))
    gradient.addColorStop(1, colorFrom16toRgba(strokeStyle, 0))
    ctx.fillStyle = gradient
    ctx.beginPath()
    tracePoints(ctx, points)
    // The points lead from the newest bar to the oldest. The outline returns along the bottom of the panel.
    tracePoints(ctx, [
      { x: oldestX, y: panel.height },
      { x: newestX, y: panel.height },
    ])
    ctx.fill()
    webchart_kLine_line_draw_fn(ctx, panel, points, obj, { strokeStyle })
  },
  isMouseIn: hitTestCloseLine,
}

kLineRenderers.register([webChart_KLineType.AREACHART], webchart_kLine_polygonalLine_area)
