/** Plots a series as a histogram: a bar from zero to each value. */
import { getYaxisValue } from '../../axes/priceScale'
import { getXValueByIdx } from '../../axes/viewport'
import { includeInRange } from '../../bars/valueRange'
import { setContext } from '../../paint/lineStyle'
import { _draw_single_inflection_point } from '../../paint/primitives'
import type { _PanelParam, Point } from '../../state/records'
import { webChart_DrawObjStatus } from '../../vocabulary/enumerations'
import type { IndexStyleItem } from '../../vocabulary/indexOptions'
import type { IndexBar, Plot, Results, Shift, View } from './indicator'
import { slotsBetweenHandles } from './painters'
import { legendValue } from './series'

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
 * Returns the bars of a stored series in a range of slots. If the series contains plain numbers, the slot of a number
 * is `begin` plus its position in the series.
 */
const storedBars =
  (seriesName: string) =>
  ({ data }: Results, firstSlot: number, lastSlot: number): IndexBar[] => {
    const { begin = 0 } = data
    const from = Math.max(firstSlot - begin, 0)
    const values: (number | IndexBar)[] = data[seriesName]?.slice(from, Math.max(lastSlot + 1 - begin, 0)) ?? []
    return values.map((value, k) => (typeof value === 'number' ? { x: begin + from + k, y: value } : value))
  }

/**
 * Plots a series as a histogram. For each style, `styleConditions` has a function that selects the bars in this style.
 * For each style that a bar doesn't have, the legend shows "N/A".
 */
export function histogram<Name extends string>(
  seriesName: Name,
  styleConditions: Readonly<Record<string, (bar: IndexBar) => boolean>>,
  { format, hasSingleLegendEntry = false, shift, getHistogramBars = storedBars(seriesName) }: HistogramOptions = {},
): Plot<Name> {
  const visibleBars = (view: View) => getHistogramBars(view, view.firstIndex, view.lastIndex)

  return {
    series: seriesName,
    shift,

    widen(range, view) {
      for (const { y } of visibleBars(view)) includeInRange(range, y)
    },

    paint(ctx, view, yAxisPanel) {
      const { obj, panel } = view
      const bars = visibleBars(view)
      const handles = Object.entries(styleConditions).flatMap(([styleName, matchesStyle]) =>
        drawIndexRect(ctx, bars.filter(matchesStyle), view.styles[styleName], panel, yAxisPanel),
      )
      if (obj.status !== webChart_DrawObjStatus.be_selected) return
      for (const { x, y } of handles) _draw_single_inflection_point(ctx, obj, x, y)
    },

    hitShapes(view, yAxisPanel) {
      const { wItemRect: width } = view.panel
      const zeroY = getYaxisValue(0, yAxisPanel)
      // Histogram bars in future slots are visible, but can't be hit.
      return getHistogramBars(view, Math.max(view.firstIndex, 0), view.lastIndex).map((bar) => {
        const valueY = getYaxisValue(bar.y, yAxisPanel)
        const left = getXValueByIdx(bar.x, view.panel) - width / 2
        return { x: left, y: Math.min(valueY, zeroY), width, height: Math.abs(valueY - zeroY) }
      })
    },

    legend(results, _barIndex, crosshairSlot) {
      const { obj, styles: lineStyles } = results
      const [bar] = getHistogramBars(results, crosshairSlot, crosshairSlot)
      const entries = Object.entries(styleConditions).map(([styleName, matchesStyle]) => {
        const isMatch = bar !== undefined && matchesStyle(bar)
        const entry = legendValue(obj, isMatch ? bar.y : undefined, lineStyles[styleName].lineColor)
        return { isMatch, entry: isMatch && format ? { ...entry, text: format(bar.y) } : entry }
      })
      const visibleEntries = hasSingleLegendEntry ? [entries.find(({ isMatch }) => isMatch) ?? entries[0]] : entries
      return visibleEntries.map(({ entry }) => entry)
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
  const zero = getYaxisValue(0, yAxisPanel)
  const handles: Point[] = []
  if (lineColor) setContext(ctx, { fillStyle: lineColor })
  for (const bar of bars) {
    const x = getXValueByIdx(bar.x, panel)
    const y = getYaxisValue(bar.y, yAxisPanel)
    // Bars that are 1 px wide begin on a whole pixel.
    const left = wItemRect === 1 ? Math.floor(x) : x - wItemRect / 2
    ctx.fillRect(left, y, wItemRect, zero - y)
    if (bar.x % interval === 0) handles.push({ x, y })
  }
  return handles
}

/**
 * Creates histogram bars from values, newest first. The type of a bar is -1 if its value is less than the previous
 * bar's value, otherwise 1.
 */
export const barsWithDirection = (values: readonly number[], previous?: number): IndexBar[] =>
  values.map((y, x) => ({ x, y, type: (values[x + 1] ?? previous ?? y) > y ? -1 : 1 }))
