/** Plots a series as a line, over the bars or in a sub-panel. */
import { includeInRange } from '../../bars/valueRange'
import { setContext } from '../../paint/lineStyle'
import { polylineSegments } from '../../paint/segments'
import { panelPointsMap } from '../../state/engine'
import type { Plot, Results, Shift, View } from './indicator'
import { drawLineByPriceArr } from './painters'
import { barsInRange, legendValue, positionOf, valueAtBar, valuesInRange } from './series'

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
export const isWarmingUp: ValueTest = (_value, index, { obj, settings }) => {
  const barCount = panelPointsMap[obj.belong ?? '']?.length ?? 0
  return index >= barCount - settings.period
}

export function line<Name extends string>(seriesName: Name, styleName: string, options: LineOptions = {}): Plot<Name> {
  const { shift, lineJoin = 'miter', skipIf, hideIfAllZero, missingIf } = options
  const shiftOf = ({ settings }: Results): number => shift?.(settings) ?? 0

  /** Returns at least all visible values and an older one, so that the line continues to the edge of the panel. */
  function visibleValues(view: View) {
    const { data, firstIndex, lastIndex } = view
    // A shifted line shows values of bars on one side of the view. For simplicity, the range grows on both sides.
    const maxOffset = Math.abs(shiftOf(view))
    return valuesInRange({ data, firstIndex: firstIndex - maxOffset, lastIndex: lastIndex + maxOffset + 1 }, seriesName)
  }

  return {
    series: seriesName,
    shift,

    widen(range, view) {
      for (const value of visibleValues(view).values) includeInRange(range, value)
    },

    paint(ctx, view, yAxisPanel) {
      const { obj, panel, styles } = view
      const { beginIndex, values } = visibleValues(view)
      const isHidden = hideIfAllZero && values.every((value) => !value)
      if (isHidden) return

      const lineValues = skipIf
        ? values.map((value, k) => (skipIf(value, beginIndex + k, view) ? null : value))
        : values
      setContext(ctx, { lineJoin })
      drawLineByPriceArr(ctx, lineValues, beginIndex, panel, yAxisPanel, styles[styleName], obj, shiftOf(view))
    },

    hitShapes(view, yAxisPanel) {
      const { data, panel, firstIndex, lastIndex } = view
      // The value of bar `x` is painted in slot `x - offset`. Indexes increase to the left, so a positive offset moves
      // the line to the right.
      const offset = shiftOf(view)
      const bars = barsInRange({ data, firstIndex: firstIndex + offset, lastIndex: lastIndex + offset }, seriesName)
      const positions = bars.map(({ x, y }) => positionOf({ x: x - offset, y }, panel, yAxisPanel))
      return polylineSegments(positions)
    },

    legend(results, barIndex, crosshairSlot) {
      const { obj, data, styles } = results
      // A line that is shifted to the right shows, in each slot, the value of a bar further left. Indexes increase to
      // the left.
      const valueIndex = shift ? crosshairSlot + shiftOf(results) : barIndex
      const value = valueAtBar(data, seriesName, valueIndex)
      const isMissing = value === undefined || missingIf?.(value, valueIndex, results)
      return [legendValue(obj, isMissing ? undefined : value, styles[styleName].lineColor)]
    },
  }
}
