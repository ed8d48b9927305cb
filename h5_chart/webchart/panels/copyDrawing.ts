/** Copies a drawing within its panel. */
import { getValueByY } from '../axes/priceScale'
import { getXValueByIdx, webChart_getTimeStampByXInPanel, webChart_getXInPanelByTimeStamp } from '../axes/viewport'
import { HISTORY_EVENTS, webchart_history_center } from '../history/log'
import { convertPanelIdxPrice2PanelXy } from '../objects/drawObj'
import { savedCopy } from '../objects/transientState'
import { webChart_RedrawPanel } from '../render/panelRedraw'
import { _drawObjArray } from '../state/engine'
import { webChart_CreatePanelNameByPrefix, webChart_GetPanelParamByName } from '../state/lookups'
import { plotHeight } from '../state/plot'
import type { _PanelParam, DrawObj, DrawPoint } from '../state/records'
import { webChart_DrawObjStatus } from '../vocabulary/enumerations'
import { isBrushStroke } from '../vocabulary/toolFacts'
import { isFixedTool } from '../vocabulary/toolTypes'

/**
 * Copies a drawing, and selects the copy. The copy lies two slots further right and 50 px lower, so that both drawings
 * are visible. With `isDrag`, the copy stays in place until the user drags it.
 */
export function webChart_CopyDrawObj(drawObj: DrawObj, isDrag = false): DrawObj {
  const panel = webChart_GetPanelParamByName(drawObj.belong)
  if (!panel) throw new Error(`The drawing ${drawObj.name} is on no panel.`)
  const copy = savedCopy(drawObj)
  copy.name = webChart_CreatePanelNameByPrefix('tool')
  copy.status = isDrag ? webChart_DrawObjStatus.edit_ing : webChart_DrawObjStatus.be_selected
  drawObj.status = webChart_DrawObjStatus.normal
  // `ing` is 1 while the handle of a point is visible.
  for (const point of drawObj.points) point.ing = 0

  if (!isDrag) moveCopy(copy, panel)
  for (const point of copy.points) point.ing = 1
  _drawObjArray.push(copy)
  webchart_history_center.set(panel.name, copy.name, HISTORY_EVENTS.ADD_TOOL, { drawObj: copy, panelParam: panel })
  webChart_RedrawPanel(panel)
  return copy
}

/** Distance of a copy from its original, in px and in slots. */
const distanceY = 50
const slotCount = 2

/**
 * Returns by how many px the copy of a drawing lies below the original. Negative (above the original) if the copy would
 * otherwise lie below the plot area.
 */
const getShiftY = (points: readonly DrawPoint[], panel: _PanelParam): number =>
  // The smallest y is that of the top point.
  Math.min(...points.map(({ y }) => y)) + distanceY < plotHeight(panel) ? distanceY : -distanceY

function moveCopy(copy: DrawObj, panel: _PanelParam): void {
  if (isFixedTool(copy)) {
    moveFixedPoints(copy.absolutePoints ?? [], panel)
    return
  }
  convertPanelIdxPrice2PanelXy(copy, panel)
  // The points now have their positions in px.
  const targetSlots = copy.points.map((point) => findTargetSlot(point, panel, isBrushStroke(copy)))
  // Tick charts have no future slots, so the copy of a drawing at the newest ticks is only shifted up
  // or down, not to the right.
  const hasTargetSlots = targetSlots.every(({ t }) => t > 0 && webChart_getXInPanelByTimeStamp(t, panel) !== 'N/A')
  const shiftY = getShiftY(copy.points, panel)
  for (const [i, point] of copy.points.entries()) {
    const { xIdx, x, t } = targetSlots[i]
    if (hasTargetSlots) Object.assign(point, { xIdx, x, t })
    point.y += shiftY
    point.yPrice = getValueByY(point.y, panel)
  }
}

/** Moves the points of a drawing that stays at its place on the screen. */
function moveFixedPoints(points: readonly DrawPoint[], panel: _PanelParam): void {
  const shiftY = getShiftY(points, panel)
  for (const point of points) {
    point.x += slotCount * panel.wItem
    point.y += shiftY
  }
}

/**
 * Returns the slot to which a point moves: its index, its x and its time `t`, which is 0 or less if the chart doesn't
 * have this slot. With `keepsTimeInSlot`, a point stays as long after the start of the slot as it was before.
 */
function findTargetSlot(point: DrawPoint, panel: _PanelParam, keepsTimeInSlot: boolean) {
  const getSlotStart = (slotX: number) => webChart_getTimeStampByXInPanel(slotX, panel).s
  const originalIdx = point.xIdx ?? 0
  // Indexes count back from the newest bar, so a smaller one is further right.
  const xIdx = originalIdx - slotCount
  const x = getXValueByIdx(xIdx, panel)
  const slotStart = getSlotStart(x)
  if (!keepsTimeInSlot || slotStart <= 0) return { xIdx, x, t: slotStart }
  const timeInSlot = (point.t ?? 0) - getSlotStart(getXValueByIdx(originalIdx, panel))
  return { xIdx, x, t: slotStart + timeInSlot }
}
