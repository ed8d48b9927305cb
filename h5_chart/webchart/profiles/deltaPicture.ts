/**
 * Paints volume deltas as candles. The delta is the bought minus the sold volume. A candle shows the delta at the start
 * and the end of a bar, and the highest and lowest delta in between.
 */
import { getYaxisValue } from '../axes/priceScale'
import { getXValueByIdx } from '../axes/viewport'
import { setContext } from '../paint/lineStyle'
import type { _PanelParam, Point } from '../state/records'
import type { DeltaBar } from '../state/volumeProfiles'

type LoadedDelta = DeltaBar & Required<Pick<DeltaBar, 'o' | 'h' | 'l' | 'c'>>

export const isLoadedDelta = (bar: DeltaBar | undefined): bar is LoadedDelta =>
  bar !== undefined && [bar.o, bar.h, bar.l, bar.c].every(Number.isFinite)

export interface DeltaCandle {
  readonly barIndex: number
  readonly bar: LoadedDelta
}

interface CandleColours {
  readonly body: string
  readonly wick: string
  readonly border: string
}

/** The centre of a candle's body. */
type CandleCentre = Point & Pick<DeltaCandle, 'barIndex'>

/** Paints candles of one colour, with the price scale of `yAxisPanel`. Returns the centres of their bodies. */
export function paintDeltaCandles(
  ctx: CanvasRenderingContext2D,
  candles: readonly DeltaCandle[],
  { body, wick, border }: CandleColours,
  panel: _PanelParam,
  yAxisPanel: _PanelParam,
): CandleCentre[] {
  // The width of a candle must be odd, so that its wick is exactly in the middle.
  const barWidth = Math.max(Math.trunc(panel.wItemRect), 1)
  const width = barWidth % 2 === 0 ? barWidth - 1 : barWidth
  const wicks = new Path2D()
  const bodies = new Path2D()
  const borders = new Path2D()
  const centres: CandleCentre[] = []
  for (const { barIndex, bar } of candles) {
    const centreX = Math.round(getXValueByIdx(barIndex, panel))
    const openY = getYaxisValue(bar.o, yAxisPanel)
    const closeY = getYaxisValue(bar.c, yAxisPanel)
    const top = Math.min(openY, closeY)
    const bottom = Math.max(openY, closeY)

    // A line with a width of 1 px is only sharp if its centre is between two pixel borders.
    const wickX = centreX - 0.5
    wicks.moveTo(wickX, getYaxisValue(bar.h, yAxisPanel))
    wicks.lineTo(wickX, top)
    wicks.moveTo(wickX, getYaxisValue(bar.l, yAxisPanel))
    wicks.lineTo(wickX, bottom)

    const left = wickX - width / 2
    const height = Math.max(bottom - top, 1)
    // If a candle is 1 px wide, or opens and closes in the same row of pixels, its border covers the whole body.
    const hasBody = width > 1 && Math.trunc(top) !== Math.trunc(bottom)
    if (hasBody) bodies.rect(left, Math.trunc(top), width, height)
    borders.rect(left, Math.trunc(top), width, height)
    centres.push({ barIndex, x: centreX, y: (openY + closeY) / 2 })
  }

  setContext(ctx, { lineWidth: 1, strokeStyle: wick, fillStyle: body })
  ctx.stroke(wicks)
  ctx.fill(bodies)
  setContext(ctx, { strokeStyle: border })
  ctx.stroke(borders)
  return centres
}
