/**
 * Williams %R: the position of the close in the price range of the last bars, from 0 (highest price) to -100 (lowest).
 */
import { indexModules } from '../objects/kinds'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { recursiveSeries } from './shared/averages'
import { slidingRanges } from './shared/extremes'
import { indicator } from './shared/indicator'
import { line } from './shared/lines'

export const index_shock_wpr = indicator({
  compute(bars, { period }: { period: number }) {
    const { highs, lows } = slidingRanges(bars, period)
    // The oldest bar has no previous value. Live updates pass none, either, because they compute only the newest value.
    const valueAt = (k: number, previousValue = 0) => {
      if (highs[k] === lows[k]) return previousValue
      const belowHigh = highs[k] - bars[k].c
      return (-belowHigh * 100) / (highs[k] - lows[k])
    }
    // The oldest bar with a full window has no value, either.
    return { array: recursiveSeries(Math.max(bars.length - period, 0), valueAt) }
  },
  barsPerUpdate: ({ period }) => period + 1,
  title: ({ period }) => `%R(${period})`,
  plots: [line('array', 'line')],
  startsWithNA: true,
})

indexModules.register([T.INDEX_SHOCK_WPR], index_shock_wpr)
