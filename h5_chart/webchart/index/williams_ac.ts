/** The Awesome oscillator, a fast average of the middle prices less a slow one, and the Accelerator, how that one changes. */
import { indexModules } from '../objects/kinds'
import type { KLinePoint } from '../state/records'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { SimpleMA } from './shared/averages'
import { histogram, risingOrFalling } from './shared/histogram'
import { indicator } from './shared/indicator'

/** How many bars the Accelerator needs for a value. */
const reach = 38

export function calcAO(data: readonly KLinePoint[]): number[] {
  const middles = data.map(({ h, l }) => (h + l) / 2)
  const fast = SimpleMA(middles, 5)
  return SimpleMA(middles, 34).map((slow, k) => fast[k] - slow)
}

export function calcAC(data: readonly KLinePoint[]): number[] {
  const awesome = calcAO(data)
  return SimpleMA(awesome, 5).map((average, k) => awesome[k] - average)
}

const oscillator = (name: string, valuesOf: (bars: readonly KLinePoint[]) => number[]) =>
  indicator({
    compute: (bars, _settings: object, previous) => ({ array: risingOrFalling(valuesOf(bars), previous?.array) }),
    reach: () => reach,
    title: () => name,
    plots: [histogram('array', { valueUp: ({ type }) => type === 1, valueDown: ({ type }) => type === -1 })],
  })

export const index_williams_ac = oscillator('AC', calcAC)
export const index_williams_ao = oscillator('AO', calcAO)

indexModules.register([T.INDEX_WILLIAMS_AC], index_williams_ac)
indexModules.register([T.INDEX_WILLIAMS_AO], index_williams_ao)
