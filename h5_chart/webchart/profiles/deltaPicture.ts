/** Paints volume deltas as candles: where the balance of buys and sells stood at a bar's start and end, and how far it went. */
import { getYaxisValue } from '../axes/priceScale'
import { getXValueByIdx } from '../axes/viewport'
import { setContext } from '../paint/lineStyle'
import type { _PanelParam, Point } from '../state/records'
import type { DeltaBar } from '../state/volumeProfiles'

type AnsweredDelta = DeltaBar & Required<Pick<DeltaBar, 'o' | 'h' | 'l' | 'c'>>

export const isAnswered = (bar: DeltaBar | undefined): bar is AnsweredDelta =>
  bar !== undefined && [bar.o, bar.h, bar.l, bar.c].every(Number.isFinite)

export interface DeltaCandle {
  /** That of its bar. */
  readonly index: number
  readonly bar: AnsweredDelta
}

interface CandleColours {
  readonly body: string
  readonly wick: string
  readonly border: string
}

/** Paints candles of one colour. Returns the middles of their bodies. */
export function paintDeltaCandles(
  ctx: CanvasRenderingContext2D,
  candles: readonly DeltaCandle[],
  { body, wick, border }: CandleColours,
  panel: _PanelParam,
  scalePanel: _PanelParam,
): Point[] {
  // An odd width has the wick in its middle.
  const whole = Math.max(Math.trunc(panel.wItemRect), 1)
  const width = whole % 2 === 0 ? whole - 1 : whole
  const [wicks, bodies, borders] = [new Path2D(), new Path2D(), new Path2D()]
  const middles = candles.map(({ index, bar }) => {
    const x = Math.round(getXValueByIdx(index, panel))
    const [open, high, low, close] = [bar.o, bar.h, bar.l, bar.c].map((value) => getYaxisValue(value, scalePanel))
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
  return middles
}
