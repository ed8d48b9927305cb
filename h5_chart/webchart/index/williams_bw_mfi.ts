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
 * Returns for each bar, newest first, whether its value is rising. An equal value keeps the direction of the previous
 * bar. The oldest value counts as rising.
 */
function risingBars(values: readonly number[]): boolean[] {
  const flags = values.map(() => true)
  for (let k = values.length - 2; k >= 0; k--) {
    const wasRising = flags[k + 1]
    flags[k] = isRising(wasRising, values[k], values[k + 1])
  }
  return flags
}

/** Returns 0 if both are rising, 1 if both are falling, 2 if only the index rises, and 3 if only the volume rises. */
function typeOf(isIndexRising: boolean, isVolumeRising: boolean): number {
  if (isIndexRising === isVolumeRising) return isIndexRising ? 0 : 1
  return isIndexRising ? 2 : 3
}

/**
 * Compares a bar's Market Facilitation Index (`y`) and volume (`v`) with those of the previous bar, and returns the type
 * of the bar. Stores in `upList` whether each of them is rising, because an equal value on the next bar keeps that
 * direction.
 */
export function bwMfiGetType(y: number, v: number, lastY: number, lastV: number, upList = [true, true]): number {
  upList[0] = isRising(upList[0], y, lastY)
  upList[1] = isRising(upList[1], v, lastV)
  return typeOf(upList[0], upList[1])
}

export const index_williams_bw_mfi = indicator({
  compute(bars, _settings: object, previous, { y_axis }) {
    const factor = 10 ** (y_axis.precision + 3)
    const valueAt = (k: number, previousValue = 0) => {
      const { h, l, v } = bars[k]
      // A bar without volume keeps the value of the previous bar.
      return v ? ((h - l) / v) * factor : previousValue
    }
    const valueBefore = previous?.array
    const values = recursiveSeries(bars.length, valueAt, valueBefore)
    // A live update computes only the newest value. It is compared with the value of the bar before.
    const comparedValues = valueBefore === undefined ? values : [...values, valueBefore]
    const isIndexRising = risingBars(comparedValues)
    const isVolumeRising = risingBars(bars.map(({ v }) => v))
    return { array: values.map((y, x) => ({ x, y, type: typeOf(isIndexRising[x], isVolumeRising[x]) })) }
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
