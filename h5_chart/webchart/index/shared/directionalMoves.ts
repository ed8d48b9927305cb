/** Computes how far bars go beyond the previous bar. Used by both ADX indicators. */
import type { KLinePoint } from '../../state/records'

interface Move {
  /** By how much the high rose. 0 if the low fell by as much or more. */
  readonly up: number
  /** By how much the low fell. 0 if the high rose by as much or more. */
  readonly down: number
  readonly trueRange: number
}

function moveFrom(previousBar: KLinePoint, { h, l }: KLinePoint): Move {
  const rise = Math.max(h - previousBar.h, 0)
  const fall = Math.max(previousBar.l - l, 0)
  return {
    up: rise > fall ? rise : 0,
    down: fall > rise ? fall : 0,
    trueRange: Math.max(Math.abs(h - l), Math.abs(h - previousBar.c), Math.abs(l - previousBar.c)),
  }
}

/** Returns the moves of all bars but the oldest, newest first. */
export const directionalMoves = (bars: readonly KLinePoint[]): Move[] =>
  bars.slice(1).map((previousBar, k) => moveFrom(previousBar, bars[k]))

export const percent = (part: number, whole: number): number => (whole === 0 ? 0 : (100 * part) / whole)

/** Replaces a period of 0 or less, and of 100 or more, by the default, 14. */
export const effectivePeriod = (period: number): number => (period <= 0 || period >= 100 ? 14 : period)
