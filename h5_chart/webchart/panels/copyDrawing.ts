/** Copies a drawing within its panel. */
import { getValueByY } from '../axes/priceScale'
import { getXValueByIdx, slotOnEndlessAxis, webChart_getXInPanelByTimeStamp } from '../axes/viewport'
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

/** How far a copy lies to the right of its original, in slots, and below it, in px. */
const copyDistance = { slots: 2, y: 50 }

/**
 * Returns by how many px the copy of a drawing lies below the original. Negative (above the original) if the copy would
 * otherwise lie below the plot area.
 */
function getShiftY(points: readonly DrawPoint[], panel: _PanelParam): number {
  // The smallest y is that of the top point.
  const top = Math.min(...points.map(({ y }) => y))
  return top + copyDistance.y < plotHeight(panel) ? copyDistance.y : -copyDistance.y
}

function moveCopy(copy: DrawObj, panel: _PanelParam): void {
  if (isFixedTool(copy)) {
    moveFixedPoints(copy.absolutePoints ?? [], panel)
    return
  }
  // Computes the y of the points, in px.
  convertPanelIdxPrice2PanelXy(copy, panel)
  const shiftY = getShiftY(copy.points, panel)
  for (const point of copy.points) {
    point.y += shiftY
    point.yPrice = getValueByY(point.y, panel)
  }
  moveToRight(copy, panel)
}

/** Moves the points of a drawing that stays at its place on the screen. */
function moveFixedPoints(points: readonly DrawPoint[], panel: _PanelParam): void {
  const shiftY = getShiftY(points, panel)
  for (const point of points) {
    point.x += copyDistance.slots * panel.wItem
    point.y += shiftY
  }
}

/**
 * Moves the points of a copy to slots further right. Does nothing if the time axis ends before them, as on tick charts,
 * which have no future slots.
 */
function moveToRight(copy: DrawObj, panel: _PanelParam): void {
  const isOnTimeAxis = (t: number) => t > 0 && webChart_getXInPanelByTimeStamp(t, panel) !== 'N/A'
  const targets = copy.points.map((point) => findTarget(point, panel, isBrushStroke(copy)))
  if (!targets.every(({ t }) => isOnTimeAxis(t))) return
  for (const [i, point] of copy.points.entries()) Object.assign(point, targets[i])
}

/**
 * Returns the new slot index, x and time of a point that moves to the right by `copyDistance`. The time is 0 if the
 * chart doesn't have this slot. With `keepsTimeInSlot`, the point keeps its distance from the start of its slot.
 */
function findTarget(point: DrawPoint, panel: _PanelParam, keepsTimeInSlot: boolean) {
  const originalIdx = point.xIdx ?? 0
  // Indexes count back from the newest bar, so a smaller one is further right.
  const xIdx = originalIdx - copyDistance.slots
  const x = getXValueByIdx(xIdx, panel)
  const slotStart = slotOnEndlessAxis(xIdx, panel).s
  if (!keepsTimeInSlot || slotStart === 0) return { xIdx, x, t: slotStart }

  const originalSlotStart = slotOnEndlessAxis(originalIdx, panel).s
  const timeInSlot = (point.t ?? 0) - originalSlotStart
  return { xIdx, x, t: slotStart + timeInSlot }
}
