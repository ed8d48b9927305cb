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

/** Paints candles of one colour, with the price scale of `yAxisPanel`. Returns the centres of their bodies. */
export function paintDeltaCandles(
  ctx: CanvasRenderingContext2D,
  candles: readonly DeltaCandle[],
  { body, wick, border }: CandleColours,
  panel: _PanelParam,
  yAxisPanel: _PanelParam,
): Point[] {
  // The width of a candle must be odd, so that its wick is exactly in the middle.
  const barWidth = Math.max(Math.trunc(panel.wItemRect), 1)
  const width = barWidth % 2 === 0 ? barWidth - 1 : barWidth
  const [wicks, bodies, borders] = [new Path2D(), new Path2D(), new Path2D()]
  const centres = candles.map(({ barIndex, bar }) => {
    const x = Math.round(getXValueByIdx(barIndex, panel))
    const [open, high, low, close] = [bar.o, bar.h, bar.l, bar.c].map((value) => getYaxisValue(value, yAxisPanel))
    const [top, bottom] = [Math.min(open, close), Math.max(open, close)]
    for (const [from, to] of [
      [high, top],
      [low, bottom],
    ]) {
      wicks.moveTo(x - 0.5, from)
      wicks.lineTo(x - 0.5, to)
    }
    const rect = [x - 0.5 - width / 2, Math.trunc(top), width, Math.max(bottom - top, 1)] as const
    if (width > 1 && Math.trunc(top) !== Math.trunc(bottom)) bodies.rect(...rect)
    borders.rect(...rect)
    return { x, y: (open + close) / 2 }
  })
  setContext(ctx, { lineWidth: 1, strokeStyle: wick, fillStyle: body })
  ctx.stroke(wicks)
  ctx.fill(bodies)
  setContext(ctx, { strokeStyle: border })
  ctx.stroke(borders)
  return centres
}
