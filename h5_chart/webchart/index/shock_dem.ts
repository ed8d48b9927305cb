/** DeMarker: the rises of the highs, divided by the sum of these rises and the falls of the lows. */
import { indexModules } from '../objects/kinds'
import type { KLinePoint } from '../state/records'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { windowSeries } from './shared/averages'
import { indicator } from './shared/indicator'
import { isZero, line } from './shared/lines'

/** Returns the value at index `from`, which combines the `period` bars from there on. */
function deMarkerAt(bars: readonly KLinePoint[], from: number, period: number): number {
  let up = 0
  let down = 0
  // Each window is added up again. A running sum would keep rounding errors, which look like a trend
  // where the price stands still.
  for (let k = from; k < from + period; k++) {
    // The oldest bar has no previous bar.
    const previousBar = bars[k + 1] ?? bars[k]
    up += Math.max(bars[k].h - previousBar.h, 0)
    down += Math.max(previousBar.l - bars[k].l, 0)
  }
  return up + down === 0 ? 0 : up / (up + down)
}

export const index_shock_dem = indicator({
  compute: (bars, { period }: { period: number }) => ({
    array: windowSeries(bars.length, period, (k) => deMarkerAt(bars, k, period)),
  }),
  barsPerUpdate: ({ period }) => period + 1,
  title: ({ period }) => `DeM(${period})`,
  plots: [line('array', 'line', { missingIf: isZero })],
  startsWithNA: true,
})

indexModules.register([T.INDEX_SHOCK_DEM], index_shock_dem)
