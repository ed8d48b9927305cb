/**
 * Market Facilitation Index: how far the price moves for each unit of volume. The colour shows whether the
 * index and the volume rise.
 */
import { indexModules } from '../objects/kinds'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { recursiveSeries } from './shared/averages'
import { histogram } from './shared/histogram'
import { indicator } from './shared/indicator'
import type { IndexBar } from './shared/series'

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
  const [wasIndexRising, wasVolumeRising] = upList
  const isIndexRising = isRising(wasIndexRising, y, lastY)
  const isVolumeRising = isRising(wasVolumeRising, v, lastV)
  upList.splice(0, 2, isIndexRising, isVolumeRising)
  if (isIndexRising === isVolumeRising) return isIndexRising ? 0 : 1
  return isIndexRising ? 2 : 3
}

export const index_williams_bw_mfi = indicator({
  compute(bars, _settings: object, previous, { y_axis }) {
    const factor = 10 ** (y_axis.precision + 3)
    const valueAt = (k: number, previousValue = 0) => {
      const { h, l, v } = bars[k]
      // A bar without volume keeps the value of the previous bar.
      return v ? ((h - l) / v) * factor : previousValue
    }
    const values = recursiveSeries(bars.length, valueAt, previous?.array)
    if (previous) {
      // A live update only needs the newest bar.
      const type = bwMfiGetType(values[0], bars[0].v, previous.array, bars[1].v)
      return { array: [{ x: 0, y: values[0], type }] }
    }

    const array: IndexBar[] = values.map((y, x) => ({ x, y, type: 0 }))
    const risingFlags: RisingFlags = [true, true]
    // Each type depends on the directions of the bar before it, so the oldest bars come first.
    for (let k = bars.length - 2; k >= 0; k--) {
      array[k].type = bwMfiGetType(values[k], bars[k].v, values[k + 1], bars[k + 1].v, risingFlags)
    }
    return { array }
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
