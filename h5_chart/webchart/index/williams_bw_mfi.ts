/**
 * Market Facilitation Index: how far the price moves for each unit of volume. The colour shows whether the
 * index and the volume rise.
 */
import { indexModules } from '../objects/kinds'
import type { KLinePoint } from '../state/records'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { recursiveSeries } from './shared/averages'
import { histogram } from './shared/histogram'
import { indicator } from './shared/indicator'

/** Whether the Market Facilitation Index and the volume are rising. */
type RisingFlags = [index: boolean, volume: boolean]

/** Returns whether a value is rising. An equal value keeps the previous direction. */
const isRising = (wasRising: boolean, value: number, prev: number) => (value === prev ? wasRising : value > prev)

/**
 * Compares a bar's Market Facilitation Index (`y`) and volume (`v`) with those of the previous bar. Returns 0 if both
 * rise, 1 if both fall, 2 if only the index rises, and 3 if only the volume rises. Stores in `upList` whether each of
 * them is rising, because an equal value on the next bar keeps that direction.
 */
export function bwMfiGetType(
  y: number,
  v: number,
  lastY: number,
  lastV: number,
  upList: RisingFlags = [true, true],
): number {
  upList[0] = isRising(upList[0], y, lastY)
  upList[1] = isRising(upList[1], v, lastV)
  const [isIndexRising, isVolumeRising] = upList
  if (isIndexRising === isVolumeRising) return isIndexRising ? 0 : 1
  return isIndexRising ? 2 : 3
}

export const index_williams_bw_mfi = indicator({
  compute(bars, _settings: object, previous, { y_axis }) {
    const factor = 10 ** (y_axis.precision + 3)
    // A bar without volume keeps the value of the previous bar.
    const mfiOf = ({ h, l, v }: KLinePoint, previousMfi = 0) => (v ? ((h - l) / v) * factor : previousMfi)
    const values = recursiveSeries(bars.length, (k, previousMfi) => mfiOf(bars[k], previousMfi), previous?.array)
    if (previous)
      return { array: [{ x: 0, y: values[0], type: bwMfiGetType(values[0], bars[0].v, previous.array, bars[1].v) }] }

    const risingFlags: RisingFlags = [true, true]
    const types = recursiveSeries(bars.length, (k, previousType) =>
      previousType === undefined ? 0 : bwMfiGetType(values[k], bars[k].v, values[k + 1], bars[k + 1].v, risingFlags),
    )
    return { array: values.map((y, x) => ({ x, y, type: types[x] })) }
  },
  barsPerUpdate: () => 2,
  title: () => 'BW MFI',
  plots: [
    histogram(
      'array',
      {
        upUp: ({ type }) => type === 0,
        downDown: ({ type }) => type === 1,
        upDown: ({ type }) => type === 2,
        downUp: ({ type }) => type === 3,
      },
      { hasSingleLegendEntry: true },
    ),
  ],
  scaleStartsAtZero: true,
})

indexModules.register([T.INDEX_WILLIAMS_BW_MFI], index_williams_bw_mfi)
