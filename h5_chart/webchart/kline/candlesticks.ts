/**
 * Bar display "candles". Candles aren't aligned to device pixels: aligned ones would jump from pixel to pixel
 * while the chart scrolls. Candles in one colour consist only of filled rectangles, because browsers paint
 * these much faster than lines.
 */
import { panelScale } from '../axes/panelScale'
import { type KLineRenderer, kLineRenderers } from '../objects/kinds'
import { setContext } from '../paint/lineStyle'
import type { _PanelParam, DrawObj, VisibleBar } from '../state/records'
import { webChart_KLineType } from '../vocabulary/enumerations'
import { _kLineXaxisPointWithItemWidth } from './common'
import { type BarGroup, groupByDirection, hitTestBars } from './risingFalling'

type Context = CanvasRenderingContext2D

export const webchart_kLine_candlesticks: KLineRenderer = {
  draw: (ctx, panel, bars, obj) => drawCandlesticks(ctx, panel, bars, obj, _kLineXaxisPointWithItemWidth(panel)),
  isMouseIn: hitTestBars,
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
    if (isNarrow) drawHighLowLines(ctx, panel, group)
    else drawCandles(ctx, panel, group, candleWidth)
  }
}

/** Paints bars that are too narrow for a candle body as vertical lines. */
function drawHighLowLines(ctx: Context, panel: _PanelParam, { bars, frameColor }: BarGroup): void {
  const scale = panelScale(panel)
  setContext(ctx, { fillStyle: frameColor })
  for (const { x: index, e: bar } of bars) {
    const highY = scale.y(bar.h)
    const height = scale.y(bar.l) - highY
    // Without the additional pixel, a bar with one price would be invisible.
    ctx.fillRect(scale.x(index) - 0.5, highY, 1, height < 1 ? height + 1 : height)
  }
}

/** A candle in panel pixels. */
interface Candle {
  /** The centre of the candle. */
  readonly x: number
  readonly highY: number
  readonly lowY: number
  /** Upper and lower edge of the body: equal if `isFlat`, otherwise at least 1 px apart. */
  readonly top: number
  readonly bottom: number
  /** Whether open and close are equal after rounding. The body is then a horizontal line. */
  readonly isFlat: boolean
}

function layOutCandles(panel: _PanelParam, bars: readonly VisibleBar[]): Candle[] {
  const scale = panelScale(panel)
  const priceFactor = 10 ** panel.y_axis.precision
  return bars.map(({ x: index, e: bar }) => {
    const open = scale.y(bar.o)
    const close = scale.y(bar.c)
    const isFlat = Math.round(bar.o * priceFactor) === Math.round(bar.c * priceFactor)
    const bodyHeight = isFlat ? 0 : Math.max(Math.abs(open - close), 1)
    const top = Math.min(open, close)
    return { x: scale.x(index), highY: scale.y(bar.h), lowY: scale.y(bar.l), top, bottom: top + bodyHeight, isFlat }
  })
}

function drawCandles(ctx: Context, panel: _PanelParam, group: BarGroup, bodyWidth: number): void {
  const { bars, fillColor, frameColor } = group
  const candles = layOutCandles(panel, bars)
  const hasFrames = fillColor !== frameColor
  setContext(ctx, { fillStyle: frameColor, strokeStyle: frameColor, lineWidth: 1 })
  for (const candle of candles) {
    drawWicks(ctx, candle)
    if (candle.isFlat) drawFlatBody(ctx, candle, bodyWidth)
    else if (!hasFrames) drawSolidBody(ctx, candle, bodyWidth)
  }
  if (!hasFrames) return

  ctx.setLineDash([])
  setContext(ctx, { fillStyle: fillColor })
  for (const candle of candles) {
    if (!candle.isFlat) drawFramedBody(ctx, candle, bodyWidth)
  }
}

function drawWicks(ctx: Context, { x, highY, lowY, top, bottom }: Candle): void {
  ctx.fillRect(x - 0.5, highY, 1, top - highY)
  ctx.fillRect(x - 0.5, bottom, 1, lowY - bottom)
}

/** Paints the body of a candle without a price change: a horizontal line. */
function drawFlatBody(ctx: Context, { x, top }: Candle, bodyWidth: number): void {
  ctx.fillRect(x - bodyWidth / 2, top - 0.5, bodyWidth, 1)
}

/** Paints a body as large as one with a frame, whose line extends half a pixel beyond each edge. */
function drawSolidBody(ctx: Context, { x, top, bottom }: Candle, bodyWidth: number): void {
  ctx.fillRect(x - bodyWidth / 2 - 0.5, top - 0.5, bodyWidth + 1, bottom - top + 1)
}

/** Paints a body with a frame, in the current fill and stroke colours. */
function drawFramedBody(ctx: Context, { x, top, bottom }: Candle, bodyWidth: number): void {
  const left = x - bodyWidth / 2
  // The width may end with half a pixel. It isn't filled, because the frame covers it.
  ctx.fillRect(left, top, Math.trunc(bodyWidth), bottom - top)
  ctx.strokeRect(left, top, bodyWidth, bottom - top)
}

kLineRenderers.register([webChart_KLineType.CANDLESTICKS], webchart_kLine_candlesticks)
