/**
 * Bar display "candles". Candles aren't aligned to device pixels: aligned ones would jump from pixel to pixel while the
 * chart scrolls. All parts are filled rectangles, because browsers paint these much faster than lines.
 */
import { panelScale } from '../axes/panelScale'
import { type KLineRenderer, kLineRenderers } from '../objects/kinds'
import { setContext } from '../paint/lineStyle'
import type { _PanelParam, DrawObj, VisibleBar } from '../state/records'
import { webChart_KLineType } from '../vocabulary/enumerations'
import { _kLineXaxisPointWithItemWidth } from './common'
import { type BarGroup, groupByDirection, isMouseOnHighLow } from './risingFalling'

type Context = CanvasRenderingContext2D

export const webchart_kLine_candlesticks: KLineRenderer = {
  draw: (ctx, panel, bars, obj) => drawCandlesticks(ctx, panel, bars, obj, _kLineXaxisPointWithItemWidth(panel)),
  isMouseIn: isMouseOnHighLow,
}

export function drawCandlesticks(
  ctx: Context,
  panel: _PanelParam,
  bars: readonly VisibleBar[],
  obj: DrawObj,
  candleWidth: number,
): void {
  const isNarrow = _kLineXaxisPointWithItemWidth(panel) === 1
  for (const group of groupByDirection(panel, bars, obj)) {
    if (isNarrow) drawHighLows(ctx, panel, group)
    else drawCandles(ctx, panel, group, candleWidth)
  }
}

/** Paints bars that are too narrow for a candle body as vertical lines. */
function drawHighLows(ctx: Context, panel: _PanelParam, { bars, frame }: BarGroup): void {
  const scale = panelScale(panel)
  setContext(ctx, { fillStyle: frame })
  for (const { x, e } of bars) {
    const [high, low] = [scale.y(e.h), scale.y(e.l)]
    ctx.fillRect(scale.x(x) - 0.5, high, 1, low - high < 1 ? low - high + 1 : low - high)
  }
}

interface Candle {
  readonly x: number
  readonly high: number
  readonly low: number
  /** Upper and lower edge of the body in px, at least 1 px apart. */
  readonly top: number
  readonly bottom: number
  /** Whether open and close are equal. The body is then a horizontal line. */
  readonly isFlat: boolean
}

function layOutCandles(panel: _PanelParam, bars: readonly VisibleBar[]): Candle[] {
  const scale = panelScale(panel)
  const priceFactor = 10 ** panel.y_axis.precision
  return bars.map(({ x, e }) => {
    const [open, close] = [scale.y(e.o), scale.y(e.c)]
    const top = Math.min(open, close)
    const isFlat = Math.round(e.o * priceFactor) === Math.round(e.c * priceFactor)
    const bottom = isFlat ? top : top + Math.max(Math.abs(open - close), 1)
    return { x: scale.x(x), high: scale.y(e.h), low: scale.y(e.l), top, bottom, isFlat }
  })
}

function drawCandles(ctx: Context, panel: _PanelParam, { bars, fill, frame }: BarGroup, width: number): void {
  const candles = layOutCandles(panel, bars)
  const isOneColour = fill === frame
  setContext(ctx, { fillStyle: frame, strokeStyle: frame, lineWidth: 1 })
  for (const { x, high, low, top, bottom, isFlat } of candles) {
    ctx.fillRect(x - 0.5, high, 1, top - high)
    ctx.fillRect(x - 0.5, bottom, 1, low - bottom)
    if (isFlat) ctx.fillRect(x - width / 2, top - 0.5, width, 1)
    else if (isOneColour) ctx.fillRect(x - width / 2 - 0.5, top - 0.5, width + 1, bottom - top + 1)
  }
  if (isOneColour) return

  ctx.setLineDash([])
  setContext(ctx, { fillStyle: fill })
  for (const { x, top, bottom, isFlat } of candles) {
    if (isFlat) continue
    ctx.fillRect(x - width / 2, top, Math.trunc(width), bottom - top)
    ctx.strokeRect(x - width / 2, top, width, bottom - top)
  }
}

kLineRenderers.register([webChart_KLineType.CANDLESTICKS], webchart_kLine_candlesticks)
