/** Indicators whose values stand as bars on a zero line. */
import { getYaxisValue } from '../axes/priceScale'
import { getXValueByIdx } from '../axes/viewport'
import { setContext } from '../paint/lineStyle'
import type { _PanelParam, DrawObj, Point } from '../state/records'
import type { IndexStyleItem } from '../vocabulary/indexOptions'
import { shock_cache_point_step } from './painters'
import { isOnShapes } from './series'

/** A value at the bar with the index `x`. */
export type IndexBar = Point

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

/** Whether a point of the panel lies on one of the visible bars. */
export function isOnBars(x: number, y: number, obj: DrawObj, panel: _PanelParam, bars: readonly IndexBar[]): boolean {
  const { first_element_idx: first, last_element_idx: last, wItemRect: width } = panel
  return isOnShapes(x, y, obj, panel, (scalePanel) =>
    bars
      .filter((bar) => bar.x >= first && bar.x <= last)
      .reverse()
      .map((bar) => {
        const top = getYaxisValue(Math.max(bar.y, 0), scalePanel)
        const height = getYaxisValue(Math.min(bar.y, 0), scalePanel) - top
        return { x: getXValueByIdx(bar.x, panel) - width / 2, y: top, width, height }
      }),
  )
}
