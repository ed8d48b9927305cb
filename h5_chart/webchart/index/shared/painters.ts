/** Paints the lines and the horizontal levels of indicators. */
import { getYaxisValue } from '../../axes/priceScale'
import { getXValueByIdx } from '../../axes/viewport'
import { getValueFromIndexObj } from '../../objects/indicatorOptions'
import { getVisibleLineColour } from '../../paint/colours'
import { setContext, setLineStyle } from '../../paint/lineStyle'
import { _draw_single_inflection_point } from '../../paint/primitives'
import { webChart_GetMainPanelByPanel, webChart_GetPanelParamByName } from '../../state/lookups'
import type { _PanelParam, DrawObj, Point } from '../../state/records'
import { webChart_DrawObjStatus } from '../../vocabulary/enumerations'
import type { IndexLevelLine, IndexStyleItem } from '../../vocabulary/indexOptions'

type Context = CanvasRenderingContext2D

/** A selected series shows about this many handles in the view. */
export const shock_cache_point_step = 6

/**
 * Returns the distance between two handles of a selected series, in bars. Handles are on bars whose index is a multiple
 * of this distance, so that they stay on these bars while the chart moves.
 */
export const slotsBetweenHandles = ({ width, wItem }: _PanelParam): number =>
  Math.ceil(width / wItem / shock_cache_point_step)

/** Paints handles at some positions of an indicator, if it is selected. */
export function paintIndicatorHandles(ctx: Context, obj: DrawObj, positions: readonly Point[]): void {
  if (obj.status !== webChart_DrawObjStatus.be_selected) return
  for (const { x, y } of positions) _draw_single_inflection_point(ctx, obj, x, y)
}

export const webchart_resetLineStyle = (ctx: Context): void => ctx.setLineDash([])

/** Paints the horizontal levels of an indicator. With `hasShow`, leaves out levels that are switched off. */
export function drawHorizontalsLine(ctx: Context, obj: DrawObj, hasShow = false): void {
  const levels: IndexLevelLine[] = obj.strandOption.horizontals ?? []
  const panel = webChart_GetPanelParamByName(obj.draw_where)
  const yAxisPanel = webChart_GetPanelParamByName(obj.y_control)
  if (levels.length === 0 || !panel || !yAxisPanel) return

  const background = webChart_GetMainPanelByPanel(panel)?._themeOption.backgroundColor
  for (const { value, show, lineColor, lineWidth, lineStyle } of levels) {
    const isHidden = hasShow && show === false
    if (isHidden) continue

    const pixelY = Math.round(getYaxisValue(Number(value), yAxisPanel))
    // A line with a width of 1 px is only sharp if its centre is between two pixel borders.
    const y = lineWidth === 1 ? pixelY + 0.5 : pixelY
    setContext(ctx, { strokeStyle: getVisibleLineColour(background, lineColor), lineWidth })
    setLineStyle(ctx, lineStyle, lineWidth)
    ctx.beginPath()
    ctx.moveTo(0, y)
    ctx.lineTo(panel.width, y)
    ctx.stroke()
  }
  webchart_resetLineStyle(ctx)
}

/**
 * Paints a series as a line and returns the positions of its values. Element k of `values` belongs to the bar
 * `beginIndex` + k. The line skips null. `shift` moves the line into the future by a number of slots. If it is 0, the
 * indicator's own setting `shift` applies.
 */
export function drawLineByPriceArr(
  ctx: Context,
  values: readonly (number | null | undefined)[],
  beginIndex: number,
  panel: _PanelParam,
  yAxisPanel: _PanelParam,
  style: Partial<IndexStyleItem>,
  obj: DrawObj,
  shift = 0,
): Point[] {
  const { lineColor, lineWidth, lineStyle } = style
  if (lineColor) setContext(ctx, { strokeStyle: lineColor })
  if (lineWidth) setContext(ctx, { lineWidth })
  if (lineStyle) setLineStyle(ctx, lineStyle, lineWidth ?? 1)

  // Both axes are linear, so two positions are enough to compute all others.
  const zeroX = getXValueByIdx(0, panel)
  const zeroY = getYaxisValue(0, yAxisPanel)
  const pixelsPerUnit = getYaxisValue(1, yAxisPanel) - zeroY

  const shiftInSlots = shift || getValueFromIndexObj(obj).shift || 0
  const interval = slotsBetweenHandles(panel)
  const positions: Point[] = []
  const handles: Point[] = []
  ctx.beginPath()
  values.forEach((value, k) => {
    if (value === null) return
    const slot = beginIndex + k - shiftInSlots
    // A missing value (undefined or NaN) has a position, but the line skips it.
    const position = { x: zeroX - slot * panel.wItem, y: zeroY + Number(value) * pixelsPerUnit }
    positions.push(position)
    if (!Number.isFinite(position.y)) return
    ctx.lineTo(position.x, position.y)
    if (slot % interval === 0) handles.push(position)
  })
  ctx.stroke()
  webchart_resetLineStyle(ctx)
  paintIndicatorHandles(ctx, obj, handles)
  return positions
}
