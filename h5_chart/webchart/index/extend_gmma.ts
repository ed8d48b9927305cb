/** Guppy's averages: six with short periods, for traders, and six with long periods, for investors. */
import { indexModules } from '../objects/kinds'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { exponentialAverage } from './shared/averages'
import { indicator } from './shared/indicator'
import { line } from './shared/lines'

const periods = { S1: 3, S2: 5, S3: 8, S4: 10, S5: 12, S6: 15, L1: 30, L2: 35, L3: 40, L4: 45, L5: 50, L6: 60 } as const
type Name = keyof typeof periods
const lineNames = Object.keys(periods) as Name[]
const lines = lineNames.map((name) => line(name, name.startsWith('S') ? 'short' : 'long'))

export const index_extend_gmma = indicator({
  compute(bars, _settings: object, previous) {
    const closes = bars.map(({ c }) => c)
    const series = {} as Record<Name, number[]>
    for (const name of lineNames) series[name] = exponentialAverage(closes, periods[name], previous?.[name])
    return series
  },
  barsPerUpdate: () => 1,
  title: () => 'GMMA',
  // The short averages are painted over the long ones.
  plots: [...lines].reverse(),
  legend: lines,
})

indexModules.register([T.INDEX_EXTEND_GMMA], index_extend_gmma)
