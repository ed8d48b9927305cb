/** How bars go beyond the one before: what both kinds of ADX are made of. */
import type { KLinePoint } from '../../state/records'

interface Move {
  /** By how much the high rose, if that is more than the low fell. */
  readonly up: number
  readonly down: number
  readonly trueRange: number
}

/** One for each bar but the oldest, newest first. */
export const directionalMoves = (bars: readonly KLinePoint[]): Move[] =>
  bars.slice(1).map((before, k) => {
    const { h, l } = bars[k]
    const [up, down] = [Math.max(h - before.h, 0), Math.max(before.l - l, 0)]
    return {
      up: up > down ? up : 0,
      down: down > up ? down : 0,
      trueRange: Math.max(Math.abs(h - l), Math.abs(h - before.c), Math.abs(l - before.c)),
    }
  })

/** Per cent of a whole; of nothing, 0. */
export const percent = (part: number, whole: number): number => (whole === 0 ? 0 : (100 * part) / whole)

export const effectivePeriod = (period: number): number => (period <= 0 || period >= 100 ? 14 : period)
