/** The plot of a series as a line, over the bars or in a panel below. */
import { getYaxisValue } from '../../axes/priceScale'
import { getXValueByIdx } from '../../axes/viewport'
import { widenRange } from '../../bars/valueRange'
import { setContext } from '../../paint/lineStyle'
import { panelPointsMap } from '../../state/engine'
import type { IndexData } from '../../state/records'
import type { Plot, Results, Shift, View } from './indicator'
import { drawLineByPriceArr } from './painters'
import { legendValue } from './series'

/** Judges the value of the bar with this index. */
type Test = (value: number, index: number, results: Results) => boolean

interface LineOptions {
  /** Moves the line into the future, as far as a setting says. */
  shift?: Shift
  join?: CanvasLineJoin
  /** Values that the line passes over. The price scale and a finger still meet them. */
  gaps?: Test
  /** There is no line as long as every value in view is 0. */
  hidesZeros?: boolean
  /** Values for which the legend says "N/A". */
  none?: Test
}

export const isZero: Test = (value) => value === 0
export const byShift: Shift = ({ shift }) => shift || 0

/** The oldest bars of a chart, over which an average of `period` bars still fills. */
export const isWarmingUp: Test = (_value, index, { obj, settings }) =>
  index >= (panelPointsMap[obj.belong ?? '']?.length ?? 0) - settings.period

export function line<Name extends string>(series: Name, style: string, options: LineOptions = {}): Plot<Name> {
  const { shift: slotsIn, join = 'miter', gaps, hidesZeros, none } = options
  const shiftIn: Shift = (settings) => slotsIn?.(settings) ?? 0

  /** The values of some bars, and the first of these bars. */
  function valuesOf({ begin = 0, [series]: values }: IndexData, firstBar: number, lastBar: number) {
    const from = Math.max(firstBar, begin)
    return { from, values: (values as number[]).slice(from - begin, Math.max(lastBar + 1 - begin, 0)) }
  }

  /** One bar more than is visible, so that the line leaves the panel at its edge. */
  function painted({ data, settings, firstIndex, lastIndex }: View) {
    const slots = Math.abs(shiftIn(settings))
    return valuesOf(data, firstIndex - slots, lastIndex + slots + 1)
  }

  return {
    series,
    shift: slotsIn,

    widen(range, view) {
      for (const value of painted(view).values) widenRange(range, value)
    },

    paint(ctx, view, scalePanel) {
      const { from, values } = painted(view)
      if (hidesZeros && !values.some(Boolean)) return
      const { obj, panel, settings, styles } = view
      const drawn = gaps ? values.map((value, k) => (gaps(value, from + k, view) ? null : value)) : values
      setContext(ctx, { lineJoin: join })
      drawLineByPriceArr(ctx, drawn, from, panel, scalePanel, styles[style], obj, shiftIn(settings))
    },

    shapes({ data, settings, panel, firstIndex, lastIndex }, scalePanel) {
      const shift = shiftIn(settings)
      const { from, values } = valuesOf(data, firstIndex + shift, lastIndex + shift)
      const places = values.map((value, k) => ({
        x: getXValueByIdx(from + k - shift, panel),
        y: getYaxisValue(value, scalePanel),
      }))
      return places.slice(1).map((place, k) => [places[k], place])
    },

    legend(results, index, slot) {
      const { obj, data, settings, styles } = results
      const bar = slotsIn ? slot + shiftIn(settings) : index
      const value: number | undefined = data[series]?.[bar - (data.begin ?? 0)]
      const isNone = value !== undefined && none?.(value, bar, results)
      return [legendValue(obj, isNone ? undefined : value, styles[style].lineColor)]
    },
  }
}
