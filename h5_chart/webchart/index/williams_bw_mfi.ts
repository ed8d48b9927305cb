/**
 * Market Facilitation Index: how far the price moves for each unit of volume. The colour shows whether the
 * index and the volume rise.
 */
import { indexModules } from '../objects/kinds'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { recursiveSeries } from './shared/averages'
import { histogram } from './shared/histogram'
import { indicator } from './shared/indicator'

/** Returns whether a value is rising. An equal value keeps the previous direction. */
const isRising = (wasRising: boolean, value: number, prev: number) => (value === prev ? wasRising : value > prev)

/**
 * Compares a bar's Market Facilitation Index (`y`) and volume (`v`) with those of the previous bar. Returns 0 if both
 * are rising, 1 if both are falling, 2 if only the index rises, and 3 if only the volume rises.
 *
 * Stores in `upList` whether each of them is rising, because an equal value on the next bar keeps that direction.
 */
export function bwMfiGetType(y: number, v: number, lastY: number, lastV: number, upList = [true, true]): number {
  const isIndexRising = isRising(upList[0], y, lastY)
  const isVolumeRising = isRising(upList[1], v, lastV)
  upList[0] = isIndexRising
  upList[1] = isVolumeRising
  if (isIndexRising) return isVolumeRising ? 0 : 2
  return isVolumeRising ? 3 : 1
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
    // A live update computes only the newest value. `previous.array` is the value before it, for the comparison.
    if (previous) values.push(previous.array)

    // Newest first. The oldest bar keeps type 0, because it has nothing to be compared with.
    const array = values.map((y, x) => ({ x, y, type: 0 }))
    // Whether the index and the volume are rising. `bwMfiGetType` updates both.
    const upList = [true, true]
    for (let k = values.length - 2; k >= 0; k--) {
      array[k].type = bwMfiGetType(values[k], bars[k].v, values[k + 1], bars[k + 1].v, upList)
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
