/** Plots a series as a line, over the bars or in a sub-panel. */
import { getYaxisValue } from '../../axes/priceScale'
import { getXValueByIdx } from '../../axes/viewport'
import { includeInRange } from '../../bars/valueRange'
import { setContext } from '../../paint/lineStyle'
import { panelPointsMap } from '../../state/engine'
import type { IndexData } from '../../state/records'
import type { Plot, Results, Shift, View } from './indicator'
import { drawLineByPriceArr } from './painters'
import { legendValue } from './series'

/** Tests the value of the bar `index`. */
type ValueTest = (value: number, index: number, results: Results) => boolean

interface LineOptions {
  /** Moves the line into the future by this many slots. */
  shift?: Shift
  lineJoin?: CanvasLineJoin
  /** Selects values that the line skips. The price scale and hit tests still include them. */
  skipIf?: ValueTest
  /** Hides the line while all visible values are 0. */
  hideIfAllZero?: boolean
  /** Selects values for which the legend shows "N/A". */
  missingIf?: ValueTest
}

export const isZero: ValueTest = (value) => value === 0
export const shiftSetting: Shift = ({ shift }) => shift || 0

/** Whether a bar is one of the oldest of the chart, which have too few bars before them for an average. */
export const isWarmingUp: ValueTest = (_value, index, { obj, settings }) =>
  index >= (panelPointsMap[obj.belong ?? '']?.length ?? 0) - settings.period

export function line<Name extends string>(seriesName: Name, styleName: string, options: LineOptions = {}): Plot<Name> {
  const { shift: getShift, lineJoin = 'miter', skipIf, hideIfAllZero, missingIf } = options
  const shiftOrZero: Shift = (settings) => getShift?.(settings) ?? 0

  /**
   * Returns the values of the bars from `firstIndex` to `lastIndex`. `beginIndex` is the index of the bar to which
   * the first value belongs.
   */
  function valuesInRange({ begin = 0, [seriesName]: values }: IndexData, firstIndex: number, lastIndex: number) {
    const beginIndex = Math.max(firstIndex, begin)
    return { beginIndex, values: (values as number[]).slice(beginIndex - begin, Math.max(lastIndex + 1 - begin, 0)) }
  }

  /** Returns at least all visible values and an older one, so that the line continues to the edge of the panel. */
  function visibleValues({ data, settings, firstIndex, lastIndex }: View) {
    const shiftSize = Math.abs(shiftOrZero(settings))
    return valuesInRange(data, firstIndex - shiftSize, lastIndex + shiftSize + 1)
  }

  return {
    series: seriesName,
    shift: getShift,

    widen(range, view) {
      for (const value of visibleValues(view).values) includeInRange(range, value)
    },

    paint(ctx, view, yAxisPanel) {
      const { beginIndex, values } = visibleValues(view)
      if (hideIfAllZero && !values.some(Boolean)) return
      const { obj, panel, settings, styles } = view
      const lineValues = skipIf
        ? values.map((value, k) => (skipIf(value, beginIndex + k, view) ? null : value))
        : values
      setContext(ctx, { lineJoin })
      drawLineByPriceArr(ctx, lineValues, beginIndex, panel, yAxisPanel, styles[styleName], obj, shiftOrZero(settings))
    },

    hitShapes({ data, settings, panel, firstIndex, lastIndex }, yAxisPanel) {
      const shift = shiftOrZero(settings)
      const { beginIndex, values } = valuesInRange(data, firstIndex + shift, lastIndex + shift)
      const positions = values.map((value, k) => ({
        x: getXValueByIdx(beginIndex + k - shift, panel),
        y: getYaxisValue(value, yAxisPanel),
      }))
      return positions.slice(1).map((position, k) => [positions[k], position])
    },

    legend(results, barIndex, crosshairSlot) {
      const { obj, data, settings, styles } = results
      const valueIndex = getShift ? crosshairSlot + shiftOrZero(settings) : barIndex
      const value: number | undefined = data[seriesName]?.[valueIndex - (data.begin ?? 0)]
      const isMissing = value !== undefined && missingIf?.(value, valueIndex, results)
      return [legendValue(obj, isMissing ? undefined : value, styles[styleName].lineColor)]
    },
  }
}
