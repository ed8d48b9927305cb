/** One step of dragging a drawing: its points follow the finger on the display canvas, by whole bar slots sideways. */
import { getActualYByMagnet } from '../axes/magnet'
import { getXaxisIdx } from '../axes/viewport'
import type { _PanelParam, DrawObj, DrawPoint } from '../state/records'

/** Moves a point. With "change", a price of the bar under it may attract it. */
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
  point.x = getXaxisIdx(point.xEditing - panelParam.x, panelParam).x
  point.y = type === 'move' ? point.y + yOffset : getActualYByMagnet(panelParam, point.x, point.yEditing)
}

/** Moves what `edit_status` names, all points or one, and repaints the drawing. */
export function editGraph(
  ctx: CanvasRenderingContext2D,
  drawObj: DrawObj,
  panelParam: _PanelParam,
  xOffset: number,
  yOffset: number,
  callback: (ctx: CanvasRenderingContext2D, drawObj: DrawObj, panelParam: _PanelParam) => void,
): void {
  const { edit_status, points } = drawObj
  if (edit_status === 'move') {
    for (const point of points) changeOnePoint(point, panelParam, xOffset, yOffset)
  } else if (typeof edit_status === 'number' && points[edit_status]) {
    changeOnePoint(points[edit_status], panelParam, xOffset, yOffset, 'change')
  }
  callback(ctx, drawObj, panelParam)
}
