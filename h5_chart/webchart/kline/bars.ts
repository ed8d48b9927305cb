/** Bars: a line from high to low, with the open as a tick on its left and the close on its right. */
import { panelScale } from '../axes/panelScale'
import { type KLineRenderer, kLineRenderers } from '../objects/kinds'
import { crispPen } from '../paint/crispLines'
import { setContext } from '../paint/lineStyle'
import { webChart_KLineType } from '../vocabulary/enumerations'
import { _kLineXaxisPointWithItemWidth } from './common'
import { isMouseOnHighLow, risingAndFalling } from './risingFalling'

export const webchart_kLine_barsChart: KLineRenderer = {
  draw(ctx, panel, bars, obj) {
    const scale = panelScale(panel)
    const { at, snap, lineWidth } = crispPen(ctx, 1)
    const width = _kLineXaxisPointWithItemWidth(panel)
    // Open and close reach from the far side of the line to the edge of the bar, in whole pixels like the line itself.
    const reach = snap((width - lineWidth) / 2) + lineWidth
    for (const group of risingAndFalling(panel, bars, obj)) {
      setContext(ctx, { fillStyle: group.frame })
      for (const { x: index, e } of group.bars) {
        const left = at(scale.x(index)) - lineWidth / 2
        const [high, low] = [scale.y(e.h), scale.y(e.l)]
        const top = snap(high)
        ctx.fillRect(left, top, lineWidth, snap(low - high < 1 ? low + 1 : low) - top)
        if (width === 1) continue
        ctx.fillRect(left + lineWidth - reach, at(scale.y(e.o)) - lineWidth / 2, reach, lineWidth)
        ctx.fillRect(left, at(scale.y(e.c)) - lineWidth / 2, reach, lineWidth)
      }
    }
  },
  isMouseIn: isMouseOnHighLow,
}

kLineRenderers.register([webChart_KLineType.BARCHART], webchart_kLine_barsChart)
