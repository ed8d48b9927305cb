/** The plot of a series as bars that stand on zero. */
import { getYaxisValue } from '../../axes/priceScale'
import { getXValueByIdx } from '../../axes/viewport'
import { widenRange } from '../../bars/valueRange'
import { setContext } from '../../paint/lineStyle'
import { _draw_single_inflection_point } from '../../paint/primitives'
import type { _PanelParam, Point } from '../../state/records'
import { webChart_DrawObjStatus } from '../../vocabulary/enumerations'
import type { IndexStyleItem } from '../../vocabulary/indexOptions'
import type { IndexBar, Plot, Results, Shift, View } from './indicator'
import { handleStep } from './painters'
import { legendValue } from './series'

interface HistogramOptions {
  /** Where the bars follow from other series: those between two slots, the future's too. */
  barsBetween?(results: Results, first: number, last: number): IndexBar[]
  shift?: Shift
  /** Writes a value in the legend; usually with the indicator's decimals. */
  write?(value: number): string
  /** The legend has one entry, in the bar's colour, in place of one for each style. */
  isOneEntry?: boolean
}

/** The values of some bars; those that are plain numbers stand at their place in the series. */
const storedIn =
  (series: string) =>
  ({ data }: Results, first: number, last: number): IndexBar[] => {
    const { begin = 0 } = data
    const from = Math.max(first - begin, 0)
    const values: (number | IndexBar)[] = data[series]?.slice(from, Math.max(last + 1 - begin, 0)) ?? []
    return values.map((value, k) => (typeof value === 'number' ? { x: begin + from + k, y: value } : value))
  }

/** `styles` tells for each style which bars wear it; the legend says "N/A" for those that a bar doesn't wear. */
export function histogram<Name extends string>(
  series: Name,
  styles: Readonly<Record<string, (bar: IndexBar) => boolean>>,
  { write, isOneEntry = false, shift, barsBetween = storedIn(series) }: HistogramOptions = {},
): Plot<Name> {
  const visible = (view: View) => barsBetween(view, view.firstIndex, view.lastIndex)

  return {
    series,
    shift,

    widen(range, view) {
      for (const { y } of visible(view)) widenRange(range, y)
    },

    paint(ctx, view, scalePanel) {
      const { obj, panel } = view
      const bars = visible(view)
      const handles = Object.entries(styles).flatMap(([style, wears]) =>
        drawIndexRect(ctx, bars.filter(wears), view.styles[style], panel, scalePanel),
      )
      if (obj.status !== webChart_DrawObjStatus.be_selected) return
      for (const { x, y } of handles) _draw_single_inflection_point(ctx, obj, x, y)
    },

    shapes(view, scalePanel) {
      const { wItemRect: width } = view.panel
      const zero = getYaxisValue(0, scalePanel)
      // Bars in the future are seen, but not touched.
      return barsBetween(view, Math.max(view.firstIndex, 0), view.lastIndex).map((bar) => {
        const end = getYaxisValue(bar.y, scalePanel)
        const left = getXValueByIdx(bar.x, view.panel) - width / 2
        return { x: left, y: Math.min(end, zero), width, height: Math.abs(end - zero) }
      })
    },

    legend(results, _index, slot) {
      const { obj, styles: looks } = results
      const [bar] = barsBetween(results, slot, slot)
      const entries = Object.entries(styles).map(([style, wears]) => {
        const isWorn = bar !== undefined && wears(bar)
        const entry = legendValue(obj, isWorn ? bar.y : undefined, looks[style].lineColor)
        return { isWorn, entry: isWorn && write ? { ...entry, text: write(bar.y) } : entry }
      })
      const shown = isOneEntry ? [entries.find(({ isWorn }) => isWorn) ?? entries[0]] : entries
      return shown.map(({ entry }) => entry)
    },
  }
}

/** Paints one bar from each value to zero, in the style's colour. Returns the places of the selection's handles. */
export function drawIndexRect(
  ctx: CanvasRenderingContext2D,
  list: readonly IndexBar[],
  { lineColor }: Partial<IndexStyleItem>,
  panel: _PanelParam,
  scalePanel: _PanelParam,
): Point[] {
  const { wItemRect } = panel
  const step = handleStep(panel)
  const zero = getYaxisValue(0, scalePanel)
  const handles: Point[] = []
  if (lineColor) setContext(ctx, { fillStyle: lineColor })
  for (const bar of list) {
    const x = getXValueByIdx(bar.x, panel)
    const y = getYaxisValue(bar.y, scalePanel)
    // The thinnest bars stand on whole pixels.
    const left = wItemRect === 1 ? Math.floor(x) : x - wItemRect / 2
    ctx.fillRect(left, y, wItemRect, zero - y)
    if (bar.x % step === 0) handles.push({ x, y })
  }
  return handles
}

/** Bars from values, newest first: type -1 where a value is less than the one before it, else 1. */
export const risingOrFalling = (values: readonly number[], previous?: number): IndexBar[] =>
  values.map((y, x) => ({ x, y, type: (values[x + 1] ?? previous ?? y) > y ? -1 : 1 }))
