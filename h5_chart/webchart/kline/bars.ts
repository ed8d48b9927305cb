/**
 * Bar display "bars": a vertical line from high to low, with a short horizontal dash on the left for the open and on
 * the right for the close.
 */
import { panelScale } from '../axes/panelScale'
import { type KLineRenderer, kLineRenderers } from '../objects/kinds'
import { crispPen } from '../paint/crispLines'
import { setContext } from '../paint/lineStyle'
import { webChart_KLineType } from '../vocabulary/enumerations'
import { _kLineXaxisPointWithItemWidth } from './common'
import { groupByDirection, hitTestBars } from './risingFalling'

export const webchart_kLine_barsChart: KLineRenderer = {
  draw(ctx, panel, bars, obj) {
    const scale = panelScale(panel)
    const { lineCentre, snapToPixel, lineWidth } = crispPen(ctx, 1)
    const barWidth = _kLineXaxisPointWithItemWidth(panel)
    // Length of each horizontal dash, including the width of the vertical line. Aligned to device pixels.
    const dashLength = snapToPixel((barWidth - lineWidth) / 2) + lineWidth
    for (const group of groupByDirection(panel, bars, obj)) {
      setContext(ctx, { fillStyle: group.frameColor })
      for (const { x: index, e: bar } of group.bars) {
        const left = lineCentre(scale.x(index)) - lineWidth / 2
        const highY = scale.y(bar.h)
        const lowY = scale.y(bar.l)
        const top = snapToPixel(highY)
        // Without the additional pixel, a bar with one price would be invisible.
        const bottom = snapToPixel(lowY - highY < 1 ? lowY + 1 : lowY)
        ctx.fillRect(left, top, lineWidth, bottom - top)
        // A bar of this width has no space for dashes.
        if (barWidth === 1) continue

        const openTop = lineCentre(scale.y(bar.o)) - lineWidth / 2
        const closeTop = lineCentre(scale.y(bar.c)) - lineWidth / 2
        ctx.fillRect(left + lineWidth - dashLength, openTop, dashLength, lineWidth)
        ctx.fillRect(left, closeTop, dashLength, lineWidth)
      }
    }
  },
  isMouseIn: hitTestBars,
}

kLineRenderers.register([webChart_KLineType.BARCHART], webchart_kLine_barsChart)
