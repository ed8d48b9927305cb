/** DeMarker: the share of rising highs in all that highs rose and lows fell. */
import { indexModules } from '../objects/kinds'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { indicator } from './shared/indicator'
import { isZero, line } from './shared/lines'

export const index_shock_dem = indicator({
  compute: (bars, { period }: { period: number }) => ({
    array: Array.from({ length: Math.max(bars.length - period + 1, 0) }, (_, from) => {
      let up = 0
      let down = 0
      // A running mean would keep a trace of older moves, which looks like a trend where the price stands still.
      for (let k = from; k < from + period; k++) {
        // The oldest bar has nothing to be compared with.
        const before = bars[k + 1] ?? bars[k]
        up += Math.max(bars[k].h - before.h, 0)
        down += Math.max(before.l - bars[k].l, 0)
      }
      return up + down === 0 ? 0 : up / (up + down)
    }),
  }),
  reach: ({ period }) => period + 1,
  title: ({ period }) => `DeM(${period})`,
  plots: [line('array', 'line', { none: isZero })],
  startsWithNone: true,
})

indexModules.register([T.INDEX_SHOCK_DEM], index_shock_dem)
