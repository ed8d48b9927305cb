/**
 * Anchors that stand on bars of the main panel, never in the future: what volume profiles and the anchored VWAP share while they
 * are placed and dragged.
 */
import { getXValueByIdx } from '../../axes/viewport'
import { changeOnePoint } from '../../paint/dragStep'
import type { HitSegment } from '../../paint/hit'
import { engine } from '../../state/engine'
import { webChart_GetMainPanelByPanel } from '../../state/lookups'
import { plotHeight } from '../../state/plot'
import type { _PanelParam, ChartObject } from '../../state/records'
import { webChart_LineType } from '../../vocabulary/enumerations'
import { uprightAt } from './rangeParts'
import { strokeSegments } from './strokes'

type Anchored = Pick<ChartObject, 'points'>

const guide = { lineColor: '#5B616E', lineWidth: 1, lineStyle: webChart_LineType.SOLID }

/** The bars are in the main panel. A drawing that was placed on another one paints there from the next frame on. */
export function leavesForMainPanel(drawing: ChartObject, panel: _PanelParam): boolean {
  const main = webChart_GetMainPanelByPanel(panel)
  if (!main || main === panel || !drawing.drawFinishStatus) return false
  Object.assign(drawing, { belong: main.name, belongIndex: undefined })
  engine.need_refresh = true
  return true
}

/** The end of placing: a place right of the newest bar means that bar. In the pixels of the display canvas. */
export function keepOutOfFuture({ points }: Anchored, panel: _PanelParam): void {
  const newest = getXValueByIdx(0, panel) + panel.x
  for (const point of points) point.x = Math.min(point.x, newest)
}

/** One step of a drag. False when no anchor has moved: nothing else of such a drawing can. */
export function dragAnchor(drawing: ChartObject, panel: _PanelParam, xOffset: number, yOffset: number): boolean {
  const held = drawing.points[Number(drawing.edit_status)]
  if (!held || !(xOffset || yOffset)) return false
  changeOnePoint(held, panel, xOffset, yOffset, 'change')
  held.x = Math.min(held.x, getXValueByIdx(0, panel))
  return true
}

/** An upright line at each anchor, and the way between two. */
export function drawLineAndPoint(
  ctx: CanvasRenderingContext2D,
  { points }: Anchored,
  panel: _PanelParam,
): HitSegment[] {
  const newest = getXValueByIdx(0, panel)
  const places = points.map(({ x, y }) => ({ x: Math.min(x, newest), y }))
  const uprights = places.map(({ x }) => uprightAt(x, 0, plotHeight(panel)))
  strokeSegments(ctx, guide, places.length > 1 ? [...uprights, [places[0], places[1]]] : uprights)
  return uprights
}
