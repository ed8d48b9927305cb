/** Average True Range: how far prices go in a bar, gaps included. Profiles and the footprint derive their row heights from it. */
import { indexModules } from '../objects/kinds'
import type { KLinePoint } from '../state/records'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { periodOr14 } from './shared/averages'
import { indicator } from './shared/indicator'
import { isZero, line } from './shared/lines'

/**
 * The plain average of the last `period` true ranges, oldest bar first, with 0 while it fills. The buffers given are filled;
 * without more bars than the period they stay as they are.
 */
export function calculateATR(
  data: readonly KLinePoint[],
  period: number,
  ExtTRBuffer: number[] = [],
  ExtATRBuffer: number[] = [],
): { ExtATRBuffer: number[]; ExtTRBuffer: number[] } {
  const count = periodOr14(Number(period))
  if (data.length > count) {
    let sum = 0
    for (let i = 0; i < data.length; i++) {
      const [bar, before] = [data[data.length - 1 - i], data[data.length - i]]
      ExtTRBuffer[i] = before ? Math.max(bar.h, before.c) - Math.min(bar.l, before.c) : 0
      if (i <= count) sum += ExtTRBuffer[i]
      if (i < count) ExtATRBuffer[i] = 0
      else if (i === count) ExtATRBuffer[i] = sum / count
      else ExtATRBuffer[i] = ExtATRBuffer[i - 1] + (ExtTRBuffer[i] - ExtTRBuffer[i - count]) / count
    }
  }
  return { ExtATRBuffer, ExtTRBuffer }
}

export const index_shock_atr = indicator({
  compute: (bars, { period }: { period: number }) => ({
    ExtATRBuffer: calculateATR(bars, period).ExtATRBuffer.reverse(),
  }),
  reach: ({ period }) => periodOr14(period) + 1,
  title: ({ period }) => `ATR(${periodOr14(period)})`,
  plots: [line('ExtATRBuffer', 'line', { join: 'round', gaps: isZero })],
  startsWithNone: true,
})

indexModules.register([T.INDEX_SHOCK_ATR], index_shock_atr)
