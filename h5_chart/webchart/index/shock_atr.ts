/**
 * Average True Range: how far the price moves in a bar, including the gap after the previous bar. The footprint and the
 * session volume profile with finer rows (SVP HD) compute row heights from it.
 */
import { indexModules } from '../objects/kinds'
import type { KLinePoint } from '../state/records'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { meanUpTo, periodOr14 } from './shared/averages'
import { indicator } from './shared/indicator'
import { isZero, line } from './shared/lines'

/** Returns how far the price moved in a bar, including the gap after the previous bar. */
const trueRange = ({ h, l }: KLinePoint, previousBar: KLinePoint): number =>
  Math.max(h, previousBar.c) - Math.min(l, previousBar.c)

/**
 * Writes the true range of each bar and the plain average of the last `period` true ranges into the buffers, oldest bar
 * first. Averages of too few bars are 0. If there aren't more bars than the period, the buffers stay as they are.
 */
export function calculateATR(
  bars: readonly KLinePoint[],
  period: number,
  ExtTRBuffer: number[] = [],
  ExtATRBuffer: number[] = [],
): { ExtATRBuffer: number[]; ExtTRBuffer: number[] } {
  const count = periodOr14(Number(period))
  if (bars.length <= count) return { ExtATRBuffer, ExtTRBuffer }

  const oldestFirst = [...bars].reverse()
  ExtTRBuffer[0] = 0
  for (let i = 1; i < bars.length; i++) ExtTRBuffer[i] = trueRange(oldestFirst[i], oldestFirst[i - 1])

  // The oldest bar has no true range. So the first average is at index `count`, and combines the ranges 1 to `count`.
  for (let i = 0; i < count; i++) ExtATRBuffer[i] = 0
  ExtATRBuffer[count] = meanUpTo(ExtTRBuffer, count, count)
  for (let i = count + 1; i < bars.length; i++) {
    ExtATRBuffer[i] = ExtATRBuffer[i - 1] + (ExtTRBuffer[i] - ExtTRBuffer[i - count]) / count
  }
  return { ExtATRBuffer, ExtTRBuffer }
}

/**
 * Returns the average true range of the last `barCount` closed bars, or undefined if there are too few. `bars` are
 * newest first.
 */
export function averageRangeOfClosedBars(bars: readonly KLinePoint[], barCount: number): number | undefined {
  // Leaves out the newest bar, which is still open. Includes one bar before the others, because the true range of a bar
  // depends on the previous close.
  const closedBars = bars.slice(1, barCount + 2)
  // The averages are sorted oldest first.
  return calculateATR(closedBars, barCount).ExtATRBuffer.at(-1)
}

export const index_shock_atr = indicator({
  compute: (bars, { period }: { period: number }) => ({
    ExtATRBuffer: calculateATR(bars, period).ExtATRBuffer.reverse(),
  }),
  barsPerUpdate: ({ period }) => periodOr14(period) + 1,
  title: ({ period }) => `ATR(${periodOr14(period)})`,
  plots: [line('ExtATRBuffer', 'line', { lineJoin: 'round', skipIf: isZero })],
  startsWithNA: true,
})

indexModules.register([T.INDEX_SHOCK_ATR], index_shock_atr)
