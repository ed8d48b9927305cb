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
  const barsIn = (data: IndexData): readonly IndexBar[] => data[series] ?? []
  const visible = ({ data, firstIndex, lastIndex }: View) => {
    const { begin = 0 } = data
    return barsIn(data).slice(Math.max(firstIndex - begin, 0), Math.max(lastIndex + 1 - begin, 0))
  }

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
      const bar = barsIn(data)[index - (data.begin ?? 0)]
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
