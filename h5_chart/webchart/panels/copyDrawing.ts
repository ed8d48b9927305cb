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
  for (const point of drawObj.points) point.ing = 0

  if (!isDrag) moveCopy(copy, panel)
  for (const point of copy.points) point.ing = 1
  _drawObjArray.push(copy)
  webchart_history_center.set(panel.name, copy.name, HISTORY_EVENTS.ADD_TOOL, { drawObj: copy, panelParam: panel })
  webChart_RedrawPanel(panel)
  return copy
}

const getAnchorPoints = (drawObj: DrawObj): DrawPoint[] =>
  isFixedTool(drawObj) ? (drawObj.absolutePoints ?? []) : drawObj.points

/** Distance of a copy from its original, in px and in slots. */
const distanceY = 50
const slotCount = 2

/**
 * Returns by how many px the copy of a drawing lies below the original. Negative (above the original) if the copy would
 * otherwise lie below the plot area.
 */
const getShiftY = (points: readonly DrawPoint[], panel: _PanelParam): number =>
  Math.min(...points.map(({ y }) => y)) + distanceY < plotHeight(panel) ? distanceY : -distanceY

function moveCopy(copy: DrawObj, panel: _PanelParam): void {
  if (isFixedTool(copy)) {
    const shiftY = getShiftY(getAnchorPoints(copy), panel)
    for (const point of getAnchorPoints(copy)) {
      point.x += slotCount * panel.wItem
      point.y += shiftY
    }
    return
  }
  convertPanelIdxPrice2PanelXy(copy, panel)
  const getSlotStart = (xIdx: number): number => webChart_getTimeStampByXInPanel(getXValueByIdx(xIdx, panel), panel).s
  const targetPositions = copy.points.map((point) => {
    const originalIdx = point.xIdx ?? 0
    const xIdx = originalIdx - slotCount
    const slotStart = getSlotStart(xIdx)
    // A point of a brush stroke keeps its position within the slot.
    const timeInSlot = slotStart > 0 && isBrushStroke(copy) ? (point.t ?? 0) - getSlotStart(originalIdx) : 0
    return { xIdx, x: getXValueByIdx(xIdx, panel), t: slotStart + timeInSlot }
  })
  // Tick charts have no future slots, so the copy of a drawing at the newest ticks is only shifted up
  // or down, not to the right.
  const hasTargetSlots = targetPositions.every(({ t }) => t > 0 && webChart_getXInPanelByTimeStamp(t, panel) !== 'N/A')
  const shiftY = getShiftY(copy.points, panel)
  copy.points.forEach((point, i) => {
    if (hasTargetSlots) Object.assign(point, targetPositions[i])
    point.y += shiftY
    point.yPrice = getValueByY(point.y, panel)
  })
}
