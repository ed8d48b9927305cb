/**
 * Paints drawings through their tools: at rest on their panel, and on the display canvas while they are made or dragged.
 * There the callers' points are display pixels; the tools see the pixels of the panel everywhere.
 */
import { drawPriceInYAxis, drawTimeInXAxis } from '../paint/axisTags'
import { editGraph } from '../paint/dragStep'
import type { HitRect } from '../paint/hit'
import { partsShownBy } from '../paint/paintedParts'
import { engine } from '../state/engine'
import { webChart_GetMainPanelByPanel, webChart_GetPanelParamByName } from '../state/lookups'
import type { _PanelParam, DrawObj, DrawPoint } from '../state/records'
import { drawHideType } from '../vocabulary/enumerations'
import { factsOf } from '../vocabulary/toolFacts'
import { convertPanelIdxPrice2PanelXy } from './drawObj'
import { guardedPaint, paintLayer } from './guard'
import { drawToolModules } from './kinds'

type Context = CanvasRenderingContext2D

export function drawTools(ctx: Context, drawObj: DrawObj | null | undefined, panel: _PanelParam): void {
  if (!drawObj || panel.hide_type === drawHideType.DRAW || panel.hide_type === drawHideType.ALL) return
  paintInPanel(ctx, drawObj, panel, () => drawToolModules.find(drawObj.type)?.draw(ctx, drawObj, panel))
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
  const tool = drawObj && drawToolModules.find(drawObj.type)
  if (!tool || factsOf(drawObj).isNeverDragged) return
  paintInPanel(ctx, drawObj, panel, () => {
    const place = [x - panel.x, y - panel.y] as const
    if (tool.drawInEditMode) tool.drawInEditMode(ctx, drawObj, panel, xOffset, yOffset, ...place)
    else editGraph(ctx, drawObj, panel, xOffset, yOffset, (...paint) => tool.draw(...paint))
  })
  webchart_drawg_tool_axisMsg(ctx, drawObj, panel)
  if (panel.x_axis.visibility || !factsOf(drawObj).tagsTime) return
  const panelWithTimes = webChart_GetMainPanelByPanel(panel)?.child.find((child) => child.x_axis.visibility)
  if (panelWithTimes) paintInPanel(ctx, drawObj, panelWithTimes, () => drawTimeInXAxis(ctx, drawObj, panelWithTimes))
}

/** Some tell their prices and times on the axes while they are dragged. */
export function webchart_drawg_tool_axisMsg(ctx: Context, drawObj: DrawObj, panel: _PanelParam): void {
  const { tagsPrice, movesPriceTags, tagsTime } = factsOf(drawObj)
  paintInPanel(ctx, drawObj, panel, () => {
    if (tagsPrice || movesPriceTags) {
      drawPriceInYAxis(ctx, drawObj, panel, drawToolModules.find(drawObj.type)?.priceTags?.(drawObj, panel))
    }
    if (tagsTime) drawTimeInXAxis(ctx, drawObj, panel)
  })
}

/** Nothing of it is ever seen. */
const measuring = document.createElement('canvas').getContext('2d')

/** Where a drawing shows its handles, if it is selected, and its words; on the display canvas, the small parts first. */
export function shownParts(drawObj: DrawObj): HitRect[] {
  const panel = webChart_GetPanelParamByName(drawObj.belong)
  if (!panel || !measuring || !convertPanelIdxPrice2PanelXy(drawObj, panel)) return []
  const parts = partsShownBy(() => drawTools(measuring, drawObj, panel))
  return parts.map((part) => ({ ...part, x: part.x + panel.x, y: part.y + panel.y }))
}

function paintInPanel(ctx: Context, drawObj: DrawObj, panel: _PanelParam, paint: () => void): void {
  if (ctx !== engine._displayCtx) {
    guardedPaint(ctx, drawObj, paint)
    return
  }
  const known = new Set(drawObj.points)
  const putBack = drawObj.points.map((point) => movePoint(point, panel))
  paintLayer(ctx, () => {
    ctx.translate(panel.x, panel.y)
    guardedPaint(ctx, drawObj, paint)
  })
  for (const restore of putBack) restore()
  // The paint may have given the drawing further points.
  for (const point of drawObj.points) {
    if (!known.has(point)) Object.assign(point, { x: point.x + panel.x, y: point.y + panel.y })
  }
}

/** Puts a point at its place in the panel. The way back leaves one that the paint didn't move exactly where it was. */
function movePoint(point: DrawPoint, panel: _PanelParam): () => void {
  const corner = { x: panel.x, xEditing: panel.x, y: panel.y, yEditing: panel.y }
  const fields = (['x', 'y', 'xEditing', 'yEditing'] as const).filter((field) => point[field] !== undefined)
  const ways = fields.map((field) => {
    const before = Number(point[field])
    point[field] = before - corner[field]
    return { field, before, inPanel: point[field] }
  })
  return () => {
    for (const { field, before, inPanel } of ways) {
      point[field] = point[field] === inPanel ? before : Number(point[field]) + corner[field]
    }
  }
}
