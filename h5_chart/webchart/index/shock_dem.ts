/** DeMarker: the share of rising highs in all that highs rose and lows fell. */
import { indexModules } from '../objects/kinds'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { SimpleMA } from './averages'
import { indicator } from './indicator'
import { isZero, line } from './lines'

export const index_shock_dem = indicator({
  compute(bars, { period }: { period: number }) {
    // The oldest bar has nothing to be compared with.
    const before = (k: number) => bars[k + 1] ?? bars[k]
    const ups = SimpleMA(
      bars.map(({ h }, k) => Math.max(h - before(k).h, 0)),
      period,
    )
    const downs = SimpleMA(
      bars.map(({ l }, k) => Math.max(before(k).l - l, 0)),
      period,
    )
    return { array: ups.map((up, k) => (up + downs[k] === 0 ? 0 : up / (up + downs[k]))) }
  },
  reach: ({ period }) => period + 1,
  title: ({ period }) => `DeM(${period})`,
  plots: [line('array', 'line', { none: isZero })],
  startsWithNone: true,
})

indexModules.register([T.INDEX_SHOCK_DEM], index_shock_dem)
