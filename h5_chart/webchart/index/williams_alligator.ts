/** Alligator: three averages, each moved into the future by its own number of slots. */
import { indexModules } from '../objects/kinds'
import type { KLinePoint } from '../state/records'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { movingAverage, pricesOf } from './shared/averages'
import { indicator } from './shared/indicator'
import { isZero, line } from './shared/lines'

/**
 * The shifts are not listed, because the averages don't depend on them. They are read only when
 * the values are placed on slots.
 */
export interface AlligatorSettings {
  jawsPeriod: number
  teethPeriod: number
  lipsPeriod: number
  calMode: number
  applyTo: number
}

/**
 * The Gator Oscillator computes its lines here, too, so a change affects both indicators. Without
 * `previousValues`, each average gets `undefined` as its previous value.
 */
export function computeAlligator(
  bars: readonly KLinePoint[],
  { jawsPeriod, teethPeriod, lipsPeriod, calMode, applyTo }: AlligatorSettings,
  previousValues?: Readonly<Record<string, number>>,
) {
  const prices = pricesOf(bars, applyTo)
  // These keys are the series names that the plots and the Gator Oscillator look up, and the keys
  // under which `previousValues` is read, so they must stay the same in all these places.
  return {
    jawsList: movingAverage(prices, jawsPeriod, calMode, previousValues?.jawsList),
    teethList: movingAverage(prices, teethPeriod, calMode, previousValues?.teethList),
    lipsList: movingAverage(prices, lipsPeriod, calMode, previousValues?.lipsList),
  }
}

/**
 * The longest average decides how many bars a live update needs: periods of 13, 8 and 5 give 13.
 */
export const maxPeriod = ({ jawsPeriod, teethPeriod, lipsPeriod }: AlligatorSettings): number =>
  Math.max(jawsPeriod, teethPeriod, lipsPeriod)

export const index_williams_alligator = indicator({
  compute: (bars, settings: AlligatorSettings, previous) => computeAlligator(bars, settings, previous),
  barsPerUpdate: maxPeriod,
  title: ({ jawsPeriod, teethPeriod, lipsPeriod }) => `Alligator(${jawsPeriod},  ${teethPeriod}, ${lipsPeriod})`,
  plots: [
    line('jawsList', 'jaws', { shift: ({ jawsShift }) => jawsShift, missingIf: isZero }),
    line('teethList', 'teeth', { shift: ({ teethShift }) => teethShift, missingIf: isZero }),
    line('lipsList', 'lips', { shift: ({ lipsShift }) => lipsShift, missingIf: isZero }),
  ],
})

indexModules.register([T.INDEX_WILLIAMS_ALLIGATOR], index_williams_alligator)
