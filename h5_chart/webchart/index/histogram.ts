/** Indicators whose values stand as bars on a zero line. */
import { getYaxisValue } from '../axes/priceScale'
import { getXValueByIdx } from '../axes/viewport'
import { isMouseIn } from '../paint/hit'
import { setContext } from '../paint/lineStyle'
import { objSelAssistMap } from '../state/engine'
import { webChart_GetPanelParamByName } from '../state/lookups'
import type { _PanelParam, DrawObj, Point } from '../state/records'
import type { IndexStyleItem } from '../vocabulary/indexOptions'
import { shock_cache_point_step } from './painters'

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

/** Whether a point of the panel lies on one of the visible bars. Their shapes are made once for each view. */
export function isOnBars(x: number, y: number, obj: DrawObj, panel: _PanelParam, bars: readonly IndexBar[]): boolean {
  const { first_element_idx: begin, last_element_idx: end, wItemRect: width } = panel
  const known = objSelAssistMap[obj.name]
  const scalePanel = webChart_GetPanelParamByName(obj.y_control)
  if (scalePanel && (known?.begin !== begin || known.end !== end)) {
    const list = bars
      .filter((bar) => bar.x >= begin && bar.x <= end)
      .reverse()
      .map((bar) => {
        const top = getYaxisValue(Math.max(bar.y, 0), scalePanel)
        const height = getYaxisValue(Math.min(bar.y, 0), scalePanel) - top
        return { x: getXValueByIdx(bar.x, panel) - width / 2, y: top, width, height }
      })
    objSelAssistMap[obj.name] = { list, begin, end }
  }
  return isMouseIn(x, y, obj)
}
