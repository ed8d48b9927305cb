/** Bears Power and Bulls Power: the distance of a bar's low or high from the average of the closes. */
import { indexModules } from '../objects/kinds'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { exponentialAverage } from './shared/averages'
import { histogram } from './shared/histogram'
import { indicator } from './shared/indicator'

/**
 * Both indicators differ only in the price compared with the average. A low of 98 with an average
 * of 100 gives -2, and a high of 103 gives 3.
 */
const createPowerIndicator = (priceField: 'h' | 'l', name: string) =>
  indicator({
    compute(bars, { period }: { period: number }, previous) {
      const closes = bars.map(({ c }) => c)
      // A live update continues from the average of the bar before, so `emaList` has to be
      // returned under this name.
      const emaList = exponentialAverage(closes, period, previous?.emaList)
      const array = emaList.map((average, x) => ({ x, y: bars[x][priceField] - average }))
      return { array, emaList }
    },
    // The previous average stands in for all older bars.
    barsPerUpdate: () => 1,
    title: ({ period }) => `${name}(${period})`,
    plots: [histogram('array', { valueUp: ({ y }) => y >= 0, valueDown: ({ y }) => y < 0 })],
    startsWithNA: true,
  })

export const index_shock_bears = createPowerIndicator('l', 'Bears')
export const index_shock_bulls = createPowerIndicator('h', 'Bulls')

indexModules.register([T.INDEX_SHOCK_BEARS], index_shock_bears)
indexModules.register([T.INDEX_SHOCK_BULLS], index_shock_bulls)
