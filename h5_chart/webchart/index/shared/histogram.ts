/** Plots a series as a histogram: a bar from zero to each value. */
import { getYaxisValue } from '../../axes/priceScale'
import { includeInRange } from '../../bars/valueRange'
import { setContext } from '../../paint/lineStyle'
import type { _PanelParam, Point, TopLeftTextItem } from '../../state/records'
import type { IndexStyleItem } from '../../vocabulary/indexOptions'
import type { Plot, Results, Shift, View } from './indicator'
import { paintIndicatorHandles, slotsBetweenHandles } from './painters'
import { barsInRange, type IndexBar, legendValue, positionOf } from './series'

interface HistogramOptions {
  /**
   * Returns the histogram bars for a range of slots, which may be in the future. Set this function if the bars are
   * computed from other series.
   */
  getHistogramBars?(results: Results, firstSlot: number, lastSlot: number): IndexBar[]
  shift?: Shift
  /** Formats a value for the legend. Default: with the indicator's decimals. */
  format?(value: number): string
  /** The legend has a single entry in the colour of the bar, instead of an entry for each style. */
  hasSingleLegendEntry?: boolean
}

/**
 * Plots a series as a histogram. For each style, `styleConditions` has a function that selects the bars in this style.
 * For each style that a bar doesn't have, the legend shows "N/A".
 */
export function histogram<Name extends string>(
  seriesName: Name,
  styleConditions: Readonly<Record<string, (bar: IndexBar) => boolean>>,
  options: HistogramOptions = {},
): Plot<Name> {
  const storedBars = ({ data }: Results, firstIndex: number, lastIndex: number) =>
    barsInRange({ data, firstIndex, lastIndex }, seriesName)
  const { getHistogramBars = storedBars, shift, format, hasSingleLegendEntry } = options
  const visibleBars = (view: View) => getHistogramBars(view, view.firstIndex, view.lastIndex)
  const styleNames = Object.keys(styleConditions)

  /** Returns a legend entry in the colour of a style, with the value of a bar or with "N/A". */
  function legendEntry({ obj, styles }: Results, styleName: string, bar: IndexBar | undefined): TopLeftTextItem {
    const { lineColor } = styles[styleName]
    if (bar && format) return { text: format(bar.y), color: lineColor }
    return legendValue(obj, bar?.y, lineColor)
  }

  return {
    series: seriesName,
    shift,

    widen(range, view) {
      for (const { y } of visibleBars(view)) includeInRange(range, y)
    },

    paint(ctx, view, yAxisPanel) {
      const { obj, panel, styles } = view
      const bars = visibleBars(view)
      const handles: Point[] = []
      for (const styleName of styleNames) {
        const barsInStyle = bars.filter(styleConditions[styleName])
        handles.push(...drawIndexRect(ctx, barsInStyle, styles[styleName], panel, yAxisPanel))
      }
      paintIndicatorHandles(ctx, obj, handles)
    },

    hitShapes(view, yAxisPanel) {
      const { panel, firstIndex, lastIndex } = view
      const width = panel.wItemRect
      const zeroY = getYaxisValue(0, yAxisPanel)
      // Histogram bars in future slots are visible, but can't be hit.
      const bars = getHistogramBars(view, Math.max(firstIndex, 0), lastIndex)
      return bars.map((bar) => {
        const { x, y } = positionOf(bar, panel, yAxisPanel)
        return { x: x - width / 2, y: Math.min(y, zeroY), width, height: Math.abs(y - zeroY) }
      })
    },

    legend(results, _barIndex, crosshairSlot) {
      const [bar] = getHistogramBars(results, crosshairSlot, crosshairSlot)
      const hasStyle = (styleName: string) => bar !== undefined && styleConditions[styleName](bar)
      if (hasSingleLegendEntry) {
        // Without a bar, the entry has the colour of the first style.
        const barStyle = styleNames.find(hasStyle) ?? styleNames[0]
        return [legendEntry(results, barStyle, bar)]
      }
      return styleNames.map((styleName) => legendEntry(results, styleName, hasStyle(styleName) ? bar : undefined))
    },
  }
}

/**
 * Paints a bar from each value to zero, in the colour of the style. Returns the positions of the handles that a
 * selected indicator shows.
 */
export function drawIndexRect(
  ctx: CanvasRenderingContext2D,
  bars: readonly IndexBar[],
  { lineColor }: Partial<IndexStyleItem>,
  panel: _PanelParam,
  yAxisPanel: _PanelParam,
): Point[] {
  const { wItemRect } = panel
  const interval = slotsBetweenHandles(panel)
  const zeroY = getYaxisValue(0, yAxisPanel)
  const handles: Point[] = []
  if (lineColor) setContext(ctx, { fillStyle: lineColor })
  for (const bar of bars) {
    const position = positionOf(bar, panel, yAxisPanel)
    // Bars that are 1 px wide begin on a whole pixel.
    const left = wItemRect === 1 ? Math.floor(position.x) : position.x - wItemRect / 2
    // For a value below zero, the height is negative: the rectangle extends upwards from its y.
    ctx.fillRect(left, position.y, wItemRect, zeroY - position.y)
    const barIndex = bar.x
    if (barIndex % interval === 0) handles.push(position)
  }
  return handles
}

/**
 * Creates histogram bars from values, newest first. The type of a bar is -1 if its value is less than the previous
 * bar's value, otherwise 1. In a live update, `previous` is the value of the bar before the newest one. It is only
 * needed if `values` doesn't contain that bar.
 */
export const barsWithDirection = (values: readonly number[], previous?: number): IndexBar[] =>
  values.map((value, k) => {
    const previousValue = values[k + 1] ?? previous ?? value
    return { x: k, y: value, type: value < previousValue ? -1 : 1 }
  })
