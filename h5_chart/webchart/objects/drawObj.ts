/**
 * Creates chart objects (drawings, indicators and bar series share one record), decides whether a drawing is visible in
 * a panel, and converts the points of drawings. A drawing is anchored to times and prices: its pixels are computed
 * again before each paint.
 */
import simplify from 'simplify-js'
import { getValueByY, getYaxisValue } from '../axes/priceScale'
import { getXaxisIdx, getXValueByIdx, indexOnEndlessAxis, slotOnEndlessAxis } from '../axes/viewport'
import { barsOfPanel } from '../bars/barStore'
import { engine } from '../state/engine'
import { webChart_CreatePanelNameByPrefix, webChart_GetMainPanelByPanel } from '../state/lookups'
import type { _PanelParam, ChartStock, DrawObj, DrawPoint, Point, TimeSlot } from '../state/records'
import { webChart_DrawToolOptions } from '../vocabulary/drawToolOptions'
import { drawHideType, webChart_DrawObjStatus, webChartPanelType } from '../vocabulary/enumerations'
import { isBrushStroke, toolInfoOf } from '../vocabulary/toolFacts'
import { isDrawType, isSuperposition, webChart_ToolType as T } from '../vocabulary/toolTypes'
import { drawToolModules } from './kinds'
import { checkPeriodVisible, getPeriodListByCreateDrawObj } from './periodVisibility'

/** Copies plain data. Without `deep`, the copy shares nested objects with the original. */
export function _webchart_obj_copy<Value>(value: Value, deep = false): Value {
  if (typeof value !== 'object' || value === null) return value
  const copy = (Array.isArray(value) ? [...value] : { ...value }) as Value
  if (deep) {
    for (const key in copy) copy[key] = _webchart_obj_copy(copy[key], true)
  }
  return copy
}

/** Returns the fields that identify a symbol in a chart object: its id, and the code that users see. */
export const symbolIdentity = (stock?: Partial<ChartStock> | null) => ({
  symbolId: stock?.symbolId,
  symbolCode: String(stock?.uniqueCode || stock?.symbolCode || ''),
})

/**
 * Creates a chart object without adding it to the chart. Drawings and overlaid symbols start with the current default
 * options of their type.
 */
export function createNewDrawingObj(type: number, panel?: _PanelParam): DrawObj {
  const isDrawing = isDrawType({ type })
  const hasDefaultOptions = isDrawing || isSuperposition({ type })
  const options = hasDefaultOptions ? _webchart_obj_copy(webChart_DrawToolOptions[type], true) : undefined
  const symbol = isDrawing ? symbolIdentity(webChart_GetMainPanelByPanel(panel)?.stock) : { symbolId: '' }
  const icon = type === T.ICON ? consumeSelectedIcon(panel) : undefined
  return {
    name: webChart_CreatePanelNameByPrefix('tool'),
    ...symbol,
    belong: panel?.name,
    draw_where: '',
    y_control: '',
    type,
    points: [],
    assistSelect: [],
    assistEraser: [],
    status: webChart_DrawObjStatus.new_one,
    edit_status: '',
    lock: false,
    allPeriod: true,
    periodList: getPeriodListByCreateDrawObj(type),
    ...options,
    ...icon,
    strandOption: {},
  }
}

function consumeSelectedIcon(panel: _PanelParam | undefined) {
  const icon = _webchart_obj_copy(engine._webchart_icon_model_item_select_options, true)
  // In continuous drawing, each tap places the same icon, so it stays selected.
  if (!webChart_GetMainPanelByPanel(panel)?.continuousDraw) engine._webchart_icon_model_item_select_options = null
  return icon
}

/**
 * Whether a drawing belongs to the same chart as `panel`. Used for vertical lines, which are painted in
 * all panels of their chart.
 */
export function verticalLineNeedDraw(drawObj: DrawObj, panel: _PanelParam): boolean {
  const { belong } = drawObj
  const mainPanel = webChart_GetMainPanelByPanel(panel)
  if (!mainPanel) return false
  return belong === mainPanel.name || mainPanel.child.some((child) => child.name === belong)
}

/** Whether a drawing belongs to a panel, or is painted in all panels of its chart. */
export function isPaintedIn(drawObj: DrawObj, panel: _PanelParam): boolean {
  if (drawObj.belong === panel.name) return true
  const { isInAllPanels = false } = toolInfoOf(drawObj)
  return isInAllPanels && verticalLineNeedDraw(drawObj, panel)
}

/** Whether a drawing is painted in a panel, and can be hit there. */
export function isDrawObjVisible(drawObj: DrawObj, panel: _PanelParam): boolean {
  const { status, symbolId } = drawObj
  if (!isPaintedIn(drawObj, panel)) return false
  if (symbolId !== webChart_GetMainPanelByPanel(panel)?.stock?.symbolId) return false
  if (!checkPeriodVisible(drawObj, panel)) return false
  if (panel.hide_type === drawHideType.DRAW || panel.hide_type === drawHideType.ALL) return false
  // While a drawing is dragged (`edit_ing`), it is on the display canvas instead.
  if (status === webChart_DrawObjStatus.edit_ing || status === webChart_DrawObjStatus.be_remove) return false
  return drawObj.points.length > 0 && !isOutsidePanel(drawObj, panel)
}

/**
 * Whether a drawing lies completely outside the panel. False if its tool doesn't define `bounds`. Doesn't change the
 * positions that are stored in the drawing's points.
 */
function isOutsidePanel(drawObj: DrawObj, panel: _PanelParam): boolean {
  const tool = drawToolModules.find(drawObj.type)
  if (!tool?.bounds) return false
  const bounds = tool.bounds(drawObj, currentPointPositions(drawObj, panel), panel.width)
  if (!bounds) return false
  const { left, top, right, bottom } = bounds
  return right < 0 || left > panel.width || bottom < 0 || top > panel.height
}

/** Lists that `currentPointPositions` reuses, by their length. */
const positionBuffers: Point[][] = []

/**
 * Returns the current positions of a drawing's points, in panel pixels. The next call may overwrite the returned list.
 * In sub-panels, y is NaN, because their price scale isn't fitted until they are painted.
 */
function currentPointPositions(drawObj: DrawObj, panel: _PanelParam): readonly Point[] {
  const { points } = drawObj
  const isMainPanel = panel.panel_type === webChartPanelType.main
  const isStroke = isBrushStroke(drawObj)
  // All drawings with the same number of points share one list, because new lists in each frame would be slow.
  positionBuffers[points.length] ??= points.map(() => ({ x: 0, y: 0 }))
  const positions = positionBuffers[points.length]
  points.forEach((point, i) => {
    const position = positions[i]
    // `anchorBrushStroke` updates the index for strokes, whenever the bars change.
    const slotIndex = isStroke ? point.xIdx : updateSlotIndex(point, panel)
    position.x = getXValueByIdx(slotIndex ?? Number.NaN, panel)
    position.y = isMainPanel ? getYaxisValue(Number(point.yPrice), panel) : Number.NaN
  })
  return positions
}

/** Returns the index of the slot for the point's time. Undefined without a valid time, or while the chart is empty. */
function findSlotIndex({ t, xIdx = 0 }: DrawPoint, panel: _PanelParam): number | undefined {
  if (t === undefined || Number.isNaN(t)) return undefined
  // First checks the slot where the point was in the last frame. Nearly always, the point is still there, and a search
  // for each of thousands of points would be slow.
  const bars = barsOfPanel(panel)
  // Bars are sorted from new to old, so `xIdx - 1` is the next bar in time.
  const isInSameSlot = bars[xIdx]?.t <= t && t < bars[xIdx - 1]?.t
  return isInSameSlot ? xIdx : indexOnEndlessAxis(t, panel)
}

/** Finds the slot of a point, and stores its index in the point for the next frame. */
function updateSlotIndex(point: DrawPoint, panel: _PanelParam): number | undefined {
  const index = findSlotIndex(point, panel)
  if (index !== undefined) point.xIdx = index
  return index
}

/** Returns the x of a point's time in panel pixels, or NaN while the chart is empty. */
export const getPointX = (point: DrawPoint, panel: _PanelParam): number =>
  getXValueByIdx(updateSlotIndex(point, panel) ?? Number.NaN, panel)

/**
 * Sets the times and prices of a drawing's points from their display pixels. Call when a new drawing is finished, and
 * when a drag ends.
 */
export function convertDisplayXy2PanelIdxPrice(drawObj: DrawObj, panel: _PanelParam): void {
  const isStroke = isBrushStroke(drawObj)
  if (isStroke && drawObj.status === webChart_DrawObjStatus.new_one) removeNeedlessPoints(drawObj)
  for (const point of drawObj.points) {
    // Many points of a stroke can lie in one slot. Only their times contain the position within the slot.
    if (isStroke) setExactTime(point, panel)
    else setSlotTime(point, panel)
    point.yPrice = getValueByY(point.y - panel.y, panel)
  }
}

/** Removes the points of a brush stroke that are at most 1 px away from the line between the remaining ones. */
function removeNeedlessPoints(stroke: DrawObj): void {
  stroke.points = simplify(stroke.points, 1, true) as DrawPoint[]
}

/** Sets the slot of a brush point, its position within the slot, and the time at this position. */
function setExactTime(point: DrawPoint, panel: _PanelParam): void {
  const { idx, x: slotCentre } = getXaxisIdx(point.x - panel.x, panel)
  const slot = getExtendedSlot(idx, panel)
  // From -0.5 at the left edge of the slot to 0.5 at the right edge. Both positions are in display pixels.
  const offset = (point.x - slotCentre) / panel.wItem
  const time = Math.round(slot.s + (offset + 0.5) * (slot.e - slot.s))
  const lastTime = Math.max(slot.e - 1, slot.s)
  point.xIdx = idx
  point.t = Math.min(time, lastTime)
  point.xEditing = offsetInSlot(point.t, slot) ?? offset
}

/** Sets the slot of a point, and converts its x to panel pixels. A time that already belongs to this slot stays. */
function setSlotTime(point: DrawPoint, panel: _PanelParam): void {
  point.x -= panel.x
  point.xIdx = getXaxisIdx(point.x, panel).idx
  const isInSlot = point.t !== undefined && indexOnEndlessAxis(point.t, panel) === point.xIdx
  if (!isInSlot) point.t = slotOnEndlessAxis(point.xIdx, panel).s
}

/**
 * Sets the panel pixels of a drawing's points from their times and prices. Call before each paint. Returns false if the
 * drawing must not be painted, because one of its points has no time, or because the chart is empty.
 */
export function convertPanelIdxPrice2PanelXy(drawObj: DrawObj, panel: _PanelParam): boolean {
  const isStroke = isBrushStroke(drawObj)
  let isPaintable = true
  for (const point of drawObj.points) {
    if (isStroke) {
      const offsetInSlot = (point.xEditing ?? 0) * panel.wItem
      point.x = getXValueByIdx(point.xIdx ?? 0, panel) + offsetInSlot
    } else {
      point.x = getPointX(point, panel)
      if (Number.isNaN(point.x) && !toolInfoOf(drawObj).needsNoTime) isPaintable = false
    }
    point.y = getYaxisValue(Number(point.yPrice), panel)
  }
  return isPaintable
}

/**
 * Finds the slots of a brush stroke's points again, by the times of the points. Call when the bars or the period have
 * changed.
 */
export function anchorBrushStroke(drawObj: DrawObj, panel: _PanelParam): void {
  for (const point of drawObj.points) {
    const index = findSlotIndex(point, panel)
    if (index === undefined) continue
    point.xIdx = index
    // Points of older drawings have the time at which their slot starts, and their position only in `xEditing`.
    point.xEditing = offsetInSlot(point.t, getExtendedSlot(index, panel)) ?? point.xEditing
  }
}

/**
 * Returns the time range of a slot. A slot without a duration, as on tick charts, is extended to the next tick.
 * Otherwise, a position within the slot couldn't be computed.
 */
function getExtendedSlot(index: number, panel: _PanelParam): TimeSlot {
  const slot = slotOnEndlessAxis(index, panel)
  if (slot.e > slot.s) return slot
  // Bars are sorted from new to old.
  const nextBar = barsOfPanel(panel)[index - 1]
  return { s: slot.s, e: nextBar?.t ?? slot.e }
}

/**
 * Returns the distance of a time from the centre of its slot, as a fraction of the slot's width. Returns undefined for
 * the start of the slot, because such a time may be that of the whole slot.
 */
function offsetInSlot(time: number | undefined, { s, e }: TimeSlot): number | undefined {
  return time !== undefined && s < time && time < e ? (time - s) / (e - s) - 0.5 : undefined
}
