/** One step of dragging a drawing: its points follow the finger, by whole bar slots sideways. */
import { getActualYByMagnet } from '../axes/magnet'
import { getXaxisIdx, getXValueByIdx } from '../axes/viewport'
import type { _PanelParam, Drawing, DrawPoint } from '../state/records'

/** Moves a point. With "change", a price of the bar under it may attract it, once it moves. */
export function changeOnePoint(
  point: DrawPoint,
  panelParam: _PanelParam,
  xOffset: number,
  yOffset: number,
  type: 'move' | 'change' = 'move',
): void {
  // The exact place is kept apart, so that small steps add up until they reach the next slot.
  point.xEditing = (point.xEditing ?? point.x) + xOffset
  point.yEditing = (point.yEditing ?? point.y) + yOffset
  point.x = getXValueByIdx(getXaxisIdx(point.xEditing, panelParam).idx, panelParam)
  if (type === 'move' || (xOffset === 0 && yOffset === 0)) {
    point.y += yOffset
    return
  }
  const { x: left, y: top } = panelParam
  point.y = getActualYByMagnet(panelParam, point.x + left, point.yEditing + top) - top
}

/** Moves what `edit_status` names, all points or one, and repaints the drawing. */
export function editGraph<Options>(
  ctx: CanvasRenderingContext2D,
  drawObj: Drawing<Options>,
  panelParam: _PanelParam,
  xOffset: number,
  yOffset: number,
  callback: (ctx: CanvasRenderingContext2D, drawObj: Drawing<Options>, panelParam: _PanelParam) => void,
): void {
  const { edit_status, points } = drawObj
  if (edit_status === 'move') {
    for (const point of points) changeOnePoint(point, panelParam, xOffset, yOffset)
  } else if (typeof edit_status === 'number' && points[edit_status]) {
    changeOnePoint(points[edit_status], panelParam, xOffset, yOffset, 'change')
  }
  callback(ctx, drawObj, panelParam)
}
