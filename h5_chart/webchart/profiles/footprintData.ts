/** The buys and sells at each price within the bars of a chart, as the footprint display shows them. */
import { indexDataMap } from '../state/engine'
import type { MinuteTimer } from '../state/minuteTimer'
import type { _PanelParam, IndexData, KLinePoint } from '../state/records'
import type { PointState } from '../state/volumeProfiles'

/** Volumes by price. Lists aren't changed but replaced, so that what is derived from them can be remembered by them. */
export interface FootprintRows {
  /** The edges of the price rows, ascending: one more than there are rows. */
  priceRange: readonly number[]
  buyVols: readonly number[]
  sellVols: readonly number[]
  /** Both together. */
  volumns: readonly number[]
}

export interface FootprintBar extends Partial<FootprintRows> {
  t: number
  te: number
  /** All buys, all sells, and everything that was traded. */
  inV?: number
  outV?: number
  v?: number
  state: PointState
}

export interface FootprintData extends IndexData {
  /** Chart, period, symbol and row height; with another one all bars are asked for anew. */
  id: string
  /** The bars that the footprint belongs to. */
  series: readonly KLinePoint[]
  /** One for each bar of the series, newest first. */
  points: FootprintBar[]
  /** Row height. Without it nothing can be asked for. */
  high?: number
  minuteTimer: MinuteTimer
}

export const footprintName = (panel: Pick<_PanelParam, 'name'>): string => `${panel.name}volumnFoot`

/** A chart's footprint; nothing while the display is off. */
export const footprintData = (panel: Pick<_PanelParam, 'name'>): FootprintData | undefined =>
  indexDataMap[footprintName(panel)] as FootprintData | undefined
