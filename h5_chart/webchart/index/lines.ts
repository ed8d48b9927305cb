/** The plot of a series as a line, over the bars or in a panel below. */
import { getYaxisValue } from '../axes/priceScale'
import { getXValueByIdx } from '../axes/viewport'
import { widenRange } from '../bars/valueRange'
import type { IndexData } from '../state/records'
import type { Plot, View } from './indicator'
import { drawLineByPriceArr } from './painters'
import { legendValue } from './series'

export interface LineOptions {
  movedBy?: string
}

export function line<Name extends string>(series: Name, style: string, { movedBy }: LineOptions = {}): Plot<Name> {
  const shiftIn = (settings: Readonly<Record<string, number>>) => (movedBy && settings[movedBy]) || 0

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
    movedBy,

    widen(range, view) {
      for (const value of painted(view).values) widenRange(range, value)
    },

    paint(ctx, view, scalePanel) {
      const { from, values } = painted(view)
      const { obj, panel, settings, styles } = view
      drawLineByPriceArr(ctx, values, from, panel, scalePanel, styles[style], obj, shiftIn(settings))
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

    legend({ obj, data, settings, styles }, index, slot) {
      const place = movedBy ? slot + shiftIn(settings) : index
      return [legendValue(obj, data[series]?.[place - (data.begin ?? 0)], styles[style].lineColor)]
    },
  }
}
