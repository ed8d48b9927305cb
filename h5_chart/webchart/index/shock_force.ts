/** Force Index: the change of an average of the closes, multiplied by the volume of the bar. */
import { indexModules } from '../objects/kinds'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { movingAverage, previousValuesOf } from './shared/averages'
import { indicator } from './shared/indicator'
import { isZero, line } from './shared/lines'

export const index_shock_force = indicator({
  compute(bars, { period, calMode }: { period: number; calMode: number }, previous) {
    const closes = bars.map(({ c }) => c)
    const maList = movingAverage(closes, period, calMode, previous?.maList)
    const previousAverages = previousValuesOf(maList, previous?.maList)
    // Each average is compared with that of the bar before it.
    const array = previousAverages.map((previousAverage, k) => bars[k].v * (maList[k] - previousAverage))
    return { array, maList }
  },
  barsPerUpdate: ({ period }) => period,
  title: ({ period }) => `Force(${period})`,
  plots: [line('array', 'line', { missingIf: isZero })],
  startsWithNA: true,
})

indexModules.register([T.INDEX_SHOCK_FORCE], index_shock_force)
