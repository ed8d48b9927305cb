/** Paints drawings through their tools: at rest on their panel, and on the display canvas while they are made or dragged. */
import { drawPriceInYAxis, drawTimeInXAxis } from '../paint/axisTags'
import { webChart_GetMainPanelByPanel } from '../state/lookups'
import type { _PanelParam, DrawObj } from '../state/records'
import { drawHideType } from '../vocabulary/enumerations'
import { webchart_needDragMsg_in_xaxis_tools, webchart_needDragMsg_in_yaxis_tools } from '../vocabulary/toolTypes'
import { guardedPaint } from './guard'
import { drawToolModules } from './kinds'

type Context = CanvasRenderingContext2D

export function drawTools(ctx: Context, drawObj: DrawObj | null | undefined, panel: _PanelParam): void {
  if (!drawObj || panel.hide_type === drawHideType.DRAW || panel.hide_type === drawHideType.ALL) return
  guardedPaint(ctx, drawObj, () => drawToolModules.find(drawObj.type)?.draw(ctx, drawObj, panel))
}

/** One step of a drag: how far the finger went since the last one, and where it is. */
export function drawToolsInEditMode(
  ctx: Context,
  drawObj: DrawObj | null | undefined,
  panel: _PanelParam,
  xOffset: number,
  yOffset: number,
  x: number,
  y: number,
): void {
  if (!drawObj) return
  guardedPaint(ctx, drawObj, () => {
    drawToolModules.find(drawObj.type)?.drawInEditMode?.(ctx, drawObj, panel, xOffset, yOffset, x, y)
    webchart_drawg_tool_axisMsg(ctx, drawObj, panel)
    if (panel.x_axis.visibility || !webchart_needDragMsg_in_xaxis_tools.includes(drawObj.type)) return
    const panelWithTimes = webChart_GetMainPanelByPanel(panel)?.child.find((child) => child.x_axis.visibility)
    if (panelWithTimes) drawTimeInXAxis(ctx, drawObj, panelWithTimes)
  })
}

/** Lines tell their price and time on the axes while they are dragged. */
export function webchart_drawg_tool_axisMsg(ctx: Context, drawObj: DrawObj, panel: _PanelParam): void {
  if (webchart_needDragMsg_in_yaxis_tools.includes(drawObj.type)) drawPriceInYAxis(ctx, drawObj, panel)
  if (webchart_needDragMsg_in_xaxis_tools.includes(drawObj.type)) drawTimeInXAxis(ctx, drawObj, panel)
}
