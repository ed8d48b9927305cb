/** Bars: a line from high to low, with the open as a tick on its left and the close on its right. */
import { panelScale } from '../axes/panelScale'
import { type KLineRenderer, kLineRenderers } from '../objects/kinds'
import { crispPen } from '../paint/crisp'
import { setContext } from '../paint/lineStyle'
import { webChart_KLineType } from '../vocabulary/enumerations'
import { _kLineXaxisPointWithItemWidth } from './common'
import { isMouseOnHighLow, risingAndFalling } from './risingFalling'

export const webchart_kLine_barsChart: KLineRenderer = {
  draw(ctx, panel, bars, obj) {
    const scale = panelScale(panel)
    const pen = crispPen(ctx, 1)
    const width = _kLineXaxisPointWithItemWidth(panel)
    ctx.setLineDash([])
    for (const group of risingAndFalling(panel, bars, obj)) {
      setContext(ctx, { strokeStyle: group.frame, lineWidth: pen.lineWidth })
      ctx.beginPath()
      for (const { x: index, e } of group.bars) {
        const x = pen.at(scale.x(index))
        const [high, low] = [scale.y(e.h), scale.y(e.l)]
        ctx.moveTo(x, pen.snap(high))
        ctx.lineTo(x, pen.snap(low - high < 1 ? low + 1 : low))
        if (width === 1) continue
        const [open, close] = [pen.at(scale.y(e.o)), pen.at(scale.y(e.c))]
        ctx.moveTo(x - width / 2, open)
        ctx.lineTo(x, open)
        ctx.moveTo(x, close)
        ctx.lineTo(x + width / 2, close)
      }
      ctx.stroke()
    }
  },
  isMouseIn: isMouseOnHighLow,
}

kLineRenderers.register([webChart_KLineType.BARCHART], webchart_kLine_barsChart)
