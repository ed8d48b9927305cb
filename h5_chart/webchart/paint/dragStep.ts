/**
 * Moves the points of a drawing while the user drags it. Horizontally, points move by whole bar slots. Used by the
 * drawing tools.
 */
import { getActualYByMagnet } from '../axes/magnet'
import { getXaxisIdx, getXValueByIdx } from '../axes/viewport'
import type { _PanelParam, Drawing, DrawPoint } from '../state/records'

/**
 * Moves a point by an offset in px. With the type "change", the magnet can snap the point to a price of the bar at its
 * position.
 */
export function changeOnePoint(
  point: DrawPoint,
  panelParam: _PanelParam,
  xOffset: number,
  yOffset: number,
  type: 'move' | 'change' = 'move',
): void {
  // `xEditing` and `yEditing` keep the exact position, so that small steps add up until the point reaches the next
  // slot.
  point.xEditing = (point.xEditing ?? point.x) + xOffset
  point.yEditing = (point.yEditing ?? point.y) + yOffset
  // Horizontally, a point is always in the middle of a slot.
  const slot = getXaxisIdx(point.xEditing, panelParam)
  point.x = getXValueByIdx(slot.idx, panelParam)

  const hasMoved = xOffset !== 0 || yOffset !== 0
  const usesMagnet = type !== 'move' && hasMoved
  if (!usesMagnet) {
    // `y` may differ from `yEditing` after an earlier snap. The point keeps this distance.
    point.y += yOffset
    return
  }
  // The magnet needs a position on the display canvas, and returns one.
  const { x, y } = panelParam
  point.y = getActualYByMagnet(panelParam, point.x + x, point.yEditing + y) - y
}

/** Moves all points of a drawing, or only the one whose index is in `edit_status`, and repaints the drawing. */
export function editGraph<Options>(
  ctx: CanvasRenderingContext2D,
  drawObj: Drawing<Options>,
  panelParam: _PanelParam,
  xOffset: number,
  yOffset: number,
  paint: (ctx: CanvasRenderingContext2D, drawObj: Drawing<Options>, panelParam: _PanelParam) => void,
): void {
  const { edit_status, points } = drawObj
  if (edit_status === 'move') {
    for (const point of points) changeOnePoint(point, panelParam, xOffset, yOffset)
  } else if (typeof edit_status === 'number' && points[edit_status]) {
    // With "change", the magnet can snap the point to a price.
    changeOnePoint(points[edit_status], panelParam, xOffset, yOffset, 'change')
  }
  paint(ctx, drawObj, panelParam)
}
