/** Bears and Bulls Power: how far a bar's low or high lies from the average of the closes. */
import { indexModules } from '../objects/kinds'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { AverageMethod, averages } from './shared/averages'
import { histogram } from './shared/histogram'
import { indicator } from './shared/indicator'

const powerOf = (price: 'h' | 'l', name: string) =>
  indicator({
    compute(bars, { period }: { period: number }, previous) {
      const closes = bars.map(({ c }) => c)
      const emaList = averages(closes, period, AverageMethod.EXPONENTIAL, previous?.emaList)
      return { array: emaList.map((average, x) => ({ x, y: bars[x][price] - average })), emaList }
    },
    reach: () => 1,
    title: ({ period }) => `${name}(${period})`,
    plots: [histogram('array', { valueUp: ({ y }) => y >= 0, valueDown: ({ y }) => y < 0 })],
    startsWithNone: true,
  })

export const index_shock_bears = powerOf('l', 'Bears')
export const index_shock_bulls = powerOf('h', 'Bulls')

indexModules.register([T.INDEX_SHOCK_BEARS], index_shock_bears)
indexModules.register([T.INDEX_SHOCK_BULLS], index_shock_bulls)
