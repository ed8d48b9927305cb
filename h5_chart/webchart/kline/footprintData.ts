/** The buys and sells at each price within the bars of a chart, as the footprint display shows them. */
import { indexDataMap } from '../state/engine'
import type { MinuteTimer } from '../state/minuteTimer'
import type { _PanelParam, IndexData } from '../state/records'
import type { PointState, TimePair } from '../state/volumeProfiles'

export interface FootprintBar {
  t: number
  te: number
  /** The edges of the price rows, ascending: one more than there are rows. */
  priceRange?: number[]
  buyVols?: number[]
  sellVols?: number[]
  /** Both together. */
  volumns?: number[]
  inV?: number
  outV?: number
  v?: number
  /** None while the bar's first answer is awaited. */
  state?: PointState
  /** When a request failed, ms. */
  questionTime?: number
}

export interface FootprintData extends IndexData {
  /** Chart, period, symbol and row height; with another one all bars are asked for anew. */
  id: string
  /** One for each bar of the chart, newest first. */
  points: FootprintBar[]
  /** What was asked for last, newest first, until an answer comes. */
  timeRanges: TimePair[]
  startTime?: number
  endTime?: number
  /** Row height. */
  high?: number
  minuteTimer?: MinuteTimer
}

export const footprintName = (panel: Pick<_PanelParam, 'name'>): string => `${panel.name}volumnFoot`

/** A chart's footprint, after `changes` have gone into it; nothing while the display is off. */
export function footprintData(
  panel: Pick<_PanelParam, 'name'>,
  changes?: Partial<FootprintData>,
): FootprintData | undefined {
  const data = indexDataMap[footprintName(panel)] as FootprintData | undefined
  return data && Object.assign(data, changes)
}
