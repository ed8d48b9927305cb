/** The plot of a series as bars that stand on zero. */
import { getYaxisValue } from '../axes/priceScale'
import { getXValueByIdx } from '../axes/viewport'
import { widenRange } from '../bars/valueRange'
import { setContext } from '../paint/lineStyle'
import { _draw_single_inflection_point } from '../paint/primitives'
import type { _PanelParam, IndexData, Point } from '../state/records'
import { webChart_DrawObjStatus } from '../vocabulary/enumerations'
import type { IndexStyleItem } from '../vocabulary/indexOptions'
import type { IndexBar, Plot, View } from './indicator'
import { shock_cache_point_step } from './painters'
import { legendValue } from './series'

/** `styles` tells for each style which bars wear it; the legend shows a value for each, "N/A" where the bar wears another. */
export function histogram<Name extends string>(
  series: Name,
  styles: Readonly<Record<string, (bar: IndexBar) => boolean>>,
): Plot<Name> {
  /** The values of some bars; those that are plain numbers stand at their place in the series. */
  function barsBetween(data: IndexData, first: number, last: number): IndexBar[] {
    const { begin = 0 } = data
    const from = Math.max(first - begin, 0)
    const values: (number | IndexBar)[] = data[series]?.slice(from, Math.max(last + 1 - begin, 0)) ?? []
    return values.map((value, k) => (typeof value === 'number' ? { x: begin + from + k, y: value } : value))
  }
  const visible = ({ data, firstIndex, lastIndex }: View) => barsBetween(data, firstIndex, lastIndex)

  return {
    series,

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
      return visible(view).map((bar) => {
        const end = getYaxisValue(bar.y, scalePanel)
        const left = getXValueByIdx(bar.x, view.panel) - width / 2
        return { x: left, y: Math.min(end, zero), width, height: Math.abs(end - zero) }
      })
    },

    legend({ obj, data, styles: looks }, index) {
      const [bar] = barsBetween(data, index, index)
      return Object.entries(styles).map(([style, wears]) =>
        legendValue(obj, bar && wears(bar) ? bar.y : undefined, looks[style].lineColor),
      )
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
  const { width, wItem, wItemRect } = panel
  const step = Math.ceil(width / wItem / shock_cache_point_step)
  const zero = getYaxisValue(0, scalePanel)
  const handles: Point[] = []
  if (lineColor) setContext(ctx, { fillStyle: lineColor })
  for (const bar of [...list].reverse()) {
    const x = getXValueByIdx(bar.x, panel)
    const y = getYaxisValue(bar.y, scalePanel)
    // The thinnest bars stand on whole pixels.
    const left = wItemRect === 1 ? Math.floor(x) : x - wItemRect / 2
    ctx.fillRect(left, y, wItemRect, zero - y)
    if (bar.x % step === 0) handles.push({ x, y })
  }
  return handles
}
