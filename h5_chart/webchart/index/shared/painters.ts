/** How indicators paint their series and their horizontal levels. */
import { getYaxisValue } from '../../axes/priceScale'
import { getXValueByIdx } from '../../axes/viewport'
import { getValueFromIndexObj } from '../../objects/indicatorOptions'
import { inkOn } from '../../paint/colours'
import { setContext, setLineStyle } from '../../paint/lineStyle'
import { _draw_single_inflection_point } from '../../paint/primitives'
import { webChart_GetMainPanelByPanel, webChart_GetPanelParamByName } from '../../state/lookups'
import type { _PanelParam, DrawObj, Point } from '../../state/records'
import { webChart_DrawObjStatus } from '../../vocabulary/enumerations'
import type { IndexLevelLine, IndexStyleItem } from '../../vocabulary/indexOptions'

type Context = CanvasRenderingContext2D

/** A selected series shows about so many handles across the view. */
export const shock_cache_point_step = 6

/** Its handles stand on every bar whose index is a multiple of this, so that they stay on their bars while the chart moves. */
export const handleStep = ({ width, wItem }: _PanelParam): number => Math.ceil(width / wItem / shock_cache_point_step)

export const webchart_resetLineStyle = (ctx: Context): void => ctx.setLineDash([])

/** The horizontal levels. With `hasShow` a level may be switched off. */
export function drawHorizontalsLine(ctx: Context, obj: DrawObj, hasShow = false): void {
  const levels: IndexLevelLine[] = obj.strandOption.horizontals ?? []
  const panel = webChart_GetPanelParamByName(obj.draw_where)
  const scalePanel = webChart_GetPanelParamByName(obj.y_control)
  if (levels.length === 0 || !panel || !scalePanel) return
  const ground = webChart_GetMainPanelByPanel(panel)?._themeOption.backgroundColor
  for (const { value, show, lineColor, lineWidth, lineStyle } of levels) {
    if (hasShow && show === false) continue
    const y = Math.round(getYaxisValue(Number(value), scalePanel)) + (lineWidth === 1 ? 0.5 : 0)
    setContext(ctx, { strokeStyle: inkOn(ground, lineColor), lineWidth })
    setLineStyle(ctx, lineStyle, lineWidth)
    ctx.beginPath()
    ctx.moveTo(0, y)
    ctx.lineTo(panel.width, y)
    ctx.stroke()
  }
  webchart_resetLineStyle(ctx)
}

/**
 * One series as a line; its element k belongs to the bar `beginIndex` + k, and `shift` moves it into the future. Null is
 * bridged. Returns the places of the values.
 */
export function drawLineByPriceArr(
  ctx: Context,
  values: readonly (number | null | undefined)[],
  beginIndex: number,
  panel: _PanelParam,
  scalePanel: _PanelParam,
  style: Partial<IndexStyleItem>,
  obj: DrawObj,
  shift = 0,
): Point[] {
  const slots = shift || getValueFromIndexObj(obj).shift || 0
  const { lineColor, lineWidth, lineStyle } = style
  if (lineColor) setContext(ctx, { strokeStyle: lineColor })
  if (lineWidth) setContext(ctx, { lineWidth })
  if (lineStyle) setLineStyle(ctx, lineStyle, lineWidth ?? 1)

  // Prices and slots lie on straight lines, so two places give all of them.
  const [zeroX, zeroY] = [getXValueByIdx(0, panel), getYaxisValue(0, scalePanel)]
  const perPrice = getYaxisValue(1, scalePanel) - zeroY
  const step = handleStep(panel)
  const places: Point[] = []
  const handles: Point[] = []
  ctx.beginPath()
  values.forEach((value, k) => {
    if (value === null) return
    const index = beginIndex + k - slots
    const place = { x: zeroX - index * panel.wItem, y: zeroY + Number(value) * perPrice }
    places.push(place)
    if (!Number.isFinite(place.y)) return
    ctx.lineTo(place.x, place.y)
    if (index % step === 0) handles.push(place)
  })
  ctx.stroke()
  webchart_resetLineStyle(ctx)
  if (obj.status === webChart_DrawObjStatus.be_selected) {
    for (const { x, y } of handles) _draw_single_inflection_point(ctx, obj, x, y)
  }
  return places
}
