/** Williams %R: how far the close lies below the highest of the last bars, from 0 to -100 for the lowest. */
import { indexModules } from '../objects/kinds'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { recurrence } from './shared/averages'
import { rangesOf } from './shared/extremes'
import { indicator } from './shared/indicator'
import { line } from './shared/lines'

export const index_shock_wpr = indicator({
  compute(bars, { period }: { period: number }) {
    const { highs, lows } = rangesOf(bars, period)
    // Without any range the value before stays.
    const array = recurrence(Math.max(bars.length - period, 0), (k, before = 0) =>
      highs[k] === lows[k] ? before : (-(highs[k] - bars[k].c) * 100) / (highs[k] - lows[k]),
    )
    return { array }
  },
  reach: ({ period }) => period + 1,
  title: ({ period }) => `%R(${period})`,
  plots: [line('array', 'line')],
  startsWithNone: true,
})

indexModules.register([T.INDEX_SHOCK_WPR], index_shock_wpr)
