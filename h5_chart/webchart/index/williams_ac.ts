/**
 * Awesome Oscillator (AO): a fast average of the middle prices, minus a slow one. Accelerator Oscillator (AC): the
 * AO, minus its own average.
 */
import { indexModules } from '../objects/kinds'
import type { KLinePoint } from '../state/records'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { SimpleMA } from './shared/averages'
import { barsWithDirection, histogram } from './shared/histogram'
import { indicator } from './shared/indicator'

/**
 * Number of bars that a value of the Accelerator Oscillator (AC) needs: five values of the Awesome Oscillator (AO),
 * each from 34 bars.
 */
const barsPerUpdate = 38

export function calcAO(bars: readonly KLinePoint[]): number[] {
  const middlePrices = bars.map(({ h, l }) => (h + l) / 2)
  const fastAverages = SimpleMA(middlePrices, 5)
  return SimpleMA(middlePrices, 34).map((slow, k) => fastAverages[k] - slow)
}

export function calcAC(bars: readonly KLinePoint[]): number[] {
  const awesomeValues = calcAO(bars)
  return SimpleMA(awesomeValues, 5).map((average, k) => awesomeValues[k] - average)
}

const createOscillator = (name: string, valuesOf: (bars: readonly KLinePoint[]) => number[]) =>
  indicator({
    compute(bars, _settings: object, previous) {
      const values = valuesOf(bars)
      return { array: barsWithDirection(values, previous?.array) }
    },
    barsPerUpdate: () => barsPerUpdate,
    title: () => name,
    plots: [histogram('array', { valueUp: ({ type }) => type === 1, valueDown: ({ type }) => type === -1 })],
  })

export const index_williams_ac = createOscillator('AC', calcAC)
export const index_williams_ao = createOscillator('AO', calcAO)

indexModules.register([T.INDEX_WILLIAMS_AC], index_williams_ac)
indexModules.register([T.INDEX_WILLIAMS_AO], index_williams_ao)
