/** Force Index: the change of an average of the closes, weighed by the bar's volume. */
import { indexModules } from '../objects/kinds'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { averages } from './shared/averages'
import { indicator } from './shared/indicator'
import { isZero, line } from './shared/lines'

export const index_shock_force = indicator({
  compute(bars, { period, calMode }: { period: number; calMode: number }, previous) {
    const closes = bars.map(({ c }) => c)
    const maList = averages(closes, period, calMode, previous?.maList)
    const older = previous ? [previous.maList] : maList.slice(1)
    return { array: older.map((before, k) => bars[k].v * (maList[k] - before)), maList }
  },
  reach: ({ period }) => period,
  title: ({ period }) => `Force(${period})`,
  plots: [line('array', 'line', { none: isZero })],
  startsWithNone: true,
})

indexModules.register([T.INDEX_SHOCK_FORCE], index_shock_force)
