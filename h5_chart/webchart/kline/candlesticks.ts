/** Candles. They stand at their exact place, not on whole pixels, so that none of them jumps while the chart moves. */
import { panelScale } from '../axes/panelScale'
import { type KLineRenderer, kLineRenderers } from '../objects/kinds'
import { setContext } from '../paint/lineStyle'
import type { _PanelParam } from '../state/records'
import { webChart_KLineType } from '../vocabulary/enumerations'
import { _kLineXaxisPointWithItemWidth } from './common'
import { type BarGroup, isMouseOnHighLow, risingAndFalling } from './risingFalling'

export const webchart_kLine_candlesticks: KLineRenderer = {
  draw(ctx, panel, bars, obj) {
    ctx.setLineDash([])
    for (const group of risingAndFalling(panel, bars, obj)) {
      setContext(ctx, { fillStyle: group.fill, strokeStyle: group.frame, lineWidth: 1 })
      ctx.beginPath()
      if (_kLineXaxisPointWithItemWidth(panel) === 1) traceHighLows(ctx, panel, group)
      else traceCandles(ctx, panel, group)
      ctx.stroke()
    }
  },
  isMouseIn: isMouseOnHighLow,
}

/** Bars too narrow for a body. */
function traceHighLows(ctx: CanvasRenderingContext2D, panel: _PanelParam, { bars }: BarGroup): void {
  const scale = panelScale(panel)
  for (const { x: index, e } of bars) {
    const [x, high, low] = [scale.x(index), scale.y(e.h), scale.y(e.l)]
    ctx.moveTo(x, high)
    ctx.lineTo(x, low - high < 1 ? low + 1 : low)
  }
}

/** Fills the bodies, and adds outlines and wicks to the path. */
function traceCandles(ctx: CanvasRenderingContext2D, panel: _PanelParam, { bars }: BarGroup): void {
  const scale = panelScale(panel)
  const width = _kLineXaxisPointWithItemWidth(panel)
  const unit = 10 ** panel.y_axis.precision
  for (const { x: index, e } of bars) {
    const x = scale.x(index)
    const left = x - width / 2
    const [open, close] = [scale.y(e.o), scale.y(e.c)]
    const top = Math.min(open, close)
    const height = Math.max(Math.abs(open - close), 1)
    const isFlat = Math.round(e.o * unit) === Math.round(e.c * unit)
    if (isFlat) {
      ctx.moveTo(left, top)
      ctx.lineTo(left + width, top)
    } else {
      ctx.fillRect(left, top, Math.trunc(width), height)
      ctx.rect(left, top, width, height)
    }
    ctx.moveTo(x, scale.y(e.h))
    ctx.lineTo(x, top)
    ctx.moveTo(x, isFlat ? top : top + height)
    ctx.lineTo(x, scale.y(e.l))
  }
}

kLineRenderers.register([webChart_KLineType.CANDLESTICKS], webchart_kLine_candlesticks)
