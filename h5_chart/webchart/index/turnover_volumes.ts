/** The volume of each bar. Its colour shows whether it is less than the volume of the previous bar. */
import { indexModules } from '../objects/kinds'
import { abbreviateNumber } from '../profiles/volumeTexts'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { barsWithDirection, histogram } from './shared/histogram'
import { indicator } from './shared/indicator'

/** Shortens large numbers: 1,500,000 becomes 1.50M. Numbers below 1000 get `precision` decimals. */
export const dealNumber = (num: number, precision: number): string => abbreviateNumber(num) ?? num.toFixed(precision)

export const index_turnover_volumes = indicator({
  compute(bars, _settings: object, previous) {
    const volumes = bars.map(({ v }) => v || 0)
    return { array: barsWithDirection(volumes, previous?.array) }
  },
  barsPerUpdate: () => 1,
  title: () => 'Volumes',
  plots: [
    histogram(
      'array',
      { valueUp: ({ type }) => type === 1, valueDown: ({ type }) => type === -1 },
      { format: (volume) => dealNumber(volume, 0) },
    ),
  ],
  scaleStartsAtZero: true,
})

indexModules.register([T.INDEX_TURNOVER_VOLUMES], index_turnover_volumes)
