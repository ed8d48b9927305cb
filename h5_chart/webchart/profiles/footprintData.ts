/** Defines the data of a footprint: the volume that was bought and sold at each price within each bar of a chart. */
import { indexDataMap } from '../state/engine'
import type { MinuteTimer } from '../state/minuteTimer'
import type { _PanelParam, IndexData, KLinePoint } from '../state/records'
import type { PointState } from '../state/volumeProfiles'

/** Volumes by price. Replace these lists instead of changing them: caches use `volumns` as a key. */
export interface FootprintRows {
  /** The edges of the price rows in ascending order. There is one more edge than there are rows. */
  priceRange: readonly number[]
  buyVols: readonly number[]
  sellVols: readonly number[]
  /** The total volume of each row. */
  volumns: readonly number[]
}

export interface FootprintBar extends Partial<FootprintRows> {
  t: number
  te: number
  /** The bought volume of the whole bar. */
  inV?: number
  /** The sold volume of the whole bar. */
  outV?: number
  /** The total volume of the bar. */
  v?: number
  state: PointState
}

export interface FootprintData extends IndexData {
  /**
   * Identifies the chart, its period and symbol, and the row height. If one of them changes, all bars are requested
   * again.
   */
  id: string
  /** The chart's bars. */
  series: readonly KLinePoint[]
  /** One entry for each bar of `series`, newest first. */
  points: FootprintBar[]
  /** Row height in price units. Nothing is requested while it is undefined. */
  high?: number
  minuteTimer: MinuteTimer
}

/** Returns the key of a chart's footprint in `indexDataMap`. */
export const footprintName = (panel: Pick<_PanelParam, 'name'>): string => `${panel.name}volumnFoot`

/** Returns the footprint of a chart, or undefined if the chart shows its bars in another way. */
export const footprintData = (panel: Pick<_PanelParam, 'name'>): FootprintData | undefined =>
  indexDataMap[footprintName(panel)] as FootprintData | undefined
