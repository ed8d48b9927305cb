/** The Market Facilitation Index: how far the price goes for each unit of volume, coloured by how both have changed. */
import { indexModules } from '../objects/kinds'
import type { KLinePoint } from '../state/records'
import { webChart_ToolType as T } from '../vocabulary/toolTypes'
import { recurrence } from './shared/averages'
import { histogram } from './shared/histogram'
import { indicator } from './shared/indicator'

/** Whether index and volume rose last. */
type Directions = [index: boolean, volume: boolean]

const turn = (isRising: boolean, value: number, last: number) => (value === last ? isRising : value > last)

/** 0 both rise, 1 both fall, 2 the index rises alone, 3 the volume does. `upList` goes on with equal values. */
export function bwMfiGetType(
  y: number,
  v: number,
  lastY: number,
  lastV: number,
  upList: Directions = [true, true],
): number {
  upList[0] = turn(upList[0], y, lastY)
  upList[1] = turn(upList[1], v, lastV)
  const [index, volume] = upList
  if (index === volume) return index ? 0 : 1
  return index ? 2 : 3
}

export const index_williams_bw_mfi = indicator({
  compute(bars, _settings: object, previous, { y_axis }) {
    const factor = 10 ** (y_axis.precision + 3)
    // A bar without volume keeps the value before it.
    const indexOf = ({ h, l, v }: KLinePoint, before = 0) => (v ? ((h - l) / v) * factor : before)
    const values = recurrence(bars.length, (k, before) => indexOf(bars[k], before), previous?.array)
    if (previous)
      return { array: [{ x: 0, y: values[0], type: bwMfiGetType(values[0], bars[0].v, previous.array, bars[1].v) }] }

    const directions: Directions = [true, true]
    const types = recurrence(bars.length, (k, before) =>
      before === undefined ? 0 : bwMfiGetType(values[k], bars[k].v, values[k + 1], bars[k + 1].v, directions),
    )
    return { array: values.map((y, x) => ({ x, y, type: types[x] })) }
  },
  reach: () => 2,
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
      { isOneEntry: true },
    ),
  ],
  isVolume: true,
})

indexModules.register([T.INDEX_WILLIAMS_BW_MFI], index_williams_bw_mfi)
