/** The volume of each bar. Its colour shows whether it is less than the volume of the previous bar. */
import { indexModules } from '../objects/kinds'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { barsWithDirection, histogram } from './shared/histogram'
import { indicator } from './shared/indicator'

const units = [
  [1e12, 'T'],
  [1e9, 'B'],
  [1e6, 'M'],
  [1e3, 'K'],
] as const

/** Shortens large numbers: 1,500,000 becomes 1.50M. */
export function dealNumber(num: number, precision: number): string {
  const unit = units.find(([size]) => num >= size)
  return unit ? (num / unit[0]).toFixed(2) + unit[1] : num.toFixed(precision)
}

export const index_turnover_volumes = indicator({
  compute: (bars, _settings: object, previous) => ({
    array: barsWithDirection(
      bars.map(({ v }) => v || 0),
      previous?.array,
    ),
  }),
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
