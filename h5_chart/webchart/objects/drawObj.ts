/**
 * The record that every drawing, indicator and bar series shares: how it is made, whether a drawing shows in a panel, and
 * where its points lie. A drawing stands at times and prices; its pixels are worked out anew for every paint.
 */
import simplify from 'simplify-js'
import { getValueByY, getYaxisValue } from '../axes/priceScale'
import {
  getXaxisIdx,
  getXValueByIdx,
  webChart_getTimeStampByXInPanel,
  webChart_getXInPanelByTimeStamp,
} from '../axes/viewport'
import { barsOfPanel } from '../bars/barStore'
import { engine } from '../state/engine'
import { webChart_CreatePanelNameByPrefix, webChart_GetMainPanelByPanel } from '../state/lookups'
import type { _PanelParam, ChartStock, DrawObj, DrawPoint, Point, TimeSlot } from '../state/records'
import { webChart_DrawToolOptions } from '../vocabulary/drawToolOptions'
import { drawHideType, webChart_DrawObjStatus, webChartPanelType } from '../vocabulary/enumerations'
import { factsOf, isBrushStroke } from '../vocabulary/toolFacts'
import { isDrawType, isSuperposition, webChart_ToolType as T } from '../vocabulary/toolTypes'
import { drawToolModules } from './kinds'
import { checkPeriodVisible, getPeriodListByCreateDrawObj } from './periodVisibility'

/** A copy of plain data. Without `deep`, what the fields hold is shared. */
export function _webchart_obj_copy<Value>(value: Value, deep = false): Value {
  if (typeof value !== 'object' || value === null) return value
  const copy = (Array.isArray(value) ? [...value] : { ...value }) as Value
  if (deep) for (const key in copy) copy[key] = _webchart_obj_copy(copy[key], true)
  return copy
}

/** What a drawing knows of the symbol that it is made for: the id, and how users call it. */
export const shortStock = (stock?: Partial<ChartStock> | null) => ({
  symbolId: stock?.symbolId,
  symbolCode: String(stock?.uniqueCode || stock?.symbolCode || ''),
})

/** A new object, not yet on the chart. Drawings and overlays start with the applied options of their tool. */
export function createNewDrawingObj(type: number, panel?: _PanelParam): DrawObj {
  const isDrawing = isDrawType({ type })
  const options = isDrawing || isSuperposition({ type }) ? webChart_DrawToolOptions[type] : undefined
  return {
    name: webChart_CreatePanelNameByPrefix('tool'),
    ...(isDrawing ? shortStock(webChart_GetMainPanelByPanel(panel)?.stock) : { symbolId: '' }),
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
    ..._webchart_obj_copy(options, true),
    ...(type === T.ICON ? takeChosenIcon(panel) : null),
    strandOption: {},
  }
}

function takeChosenIcon(panel: _PanelParam | undefined) {
  const icon = _webchart_obj_copy(engine._webchart_icon_model_item_select_options, true)
  // A tool that stays in hand puts the same picture at every tap.
  if (!webChart_GetMainPanelByPanel(panel)?.continuousDraw) engine._webchart_icon_model_item_select_options = null
  return icon
}

/** A vertical line crosses every panel of its chart. */
export function verticalLineNeedDraw(drawObj: DrawObj, panel: _PanelParam): boolean {
  const mainPanel = webChart_GetMainPanelByPanel(panel)
  return (
    !!mainPanel && (drawObj.belong === mainPanel.name || mainPanel.child.some((child) => child.name === drawObj.belong))
  )
}

/** Whether a drawing is painted in a panel, and can be hit there. */
export function isDrawObjVisible(drawObj: DrawObj, panel: _PanelParam): boolean {
  const { status, belong } = drawObj
  if (belong !== panel.name && !(factsOf(drawObj).isInAllPanels && verticalLineNeedDraw(drawObj, panel))) return false
  if (drawObj.symbolId !== webChart_GetMainPanelByPanel(panel)?.stock?.symbolId) return false
  if (!checkPeriodVisible(drawObj, panel)) return false
  if (panel.hide_type === drawHideType.DRAW || panel.hide_type === drawHideType.ALL) return false
  if (status === webChart_DrawObjStatus.edit_ing || status === webChart_DrawObjStatus.be_remove) return false
  return drawObj.points.length > 0 && !isOutOfSight(drawObj, panel)
}

/** Whether no part of a drawing can be in the panel. The points keep the pixels of their last paint. */
function isOutOfSight(drawObj: DrawObj, panel: _PanelParam): boolean {
  const tool = drawToolModules.find(drawObj.type)
  if (!tool?.bounds) return false
  const bounds = tool.bounds(drawObj, placesOf(drawObj, panel), panel.width)
  if (!bounds) return false
  const { left, top, right, bottom } = bounds
  return right < 0 || left > panel.width || bottom < 0 || top > panel.height
}

/** By their number: a thousand drawings ask in every frame, each for a moment. */
const places: Point[][] = []

/** Where the points lie now. Heights are known in main panels alone: others fit their scale to what they are about to paint. */
function placesOf(drawObj: DrawObj, panel: _PanelParam): readonly Point[] {
  const { points } = drawObj
  const hasScale = panel.panel_type === webChartPanelType.main
  const isStroke = isBrushStroke(drawObj)
  places[points.length] ??= points.map(() => ({ x: 0, y: 0 }))
  const found = places[points.length]
  points.forEach((point, i) => {
    found[i].x = getXValueByIdx((isStroke ? point.xIdx : findSlot(point, panel)) ?? Number.NaN, panel)
    found[i].y = hasScale ? getYaxisValue(Number(point.yPrice), panel) : Number.NaN
  })
  return found
}

/** The slot that holds the point's time; none when the time axis doesn't reach there. */
function slotOfPoint({ t, xIdx = 0 }: DrawPoint, panel: _PanelParam): number | undefined {
  if (t === undefined) return undefined
  // Nearly always that of the last frame: a chart may hold thousands of points.
  const bars = barsOfPanel(panel)
  if (bars[xIdx]?.t <= t && t < bars[xIdx - 1]?.t) return xIdx
  const index = webChart_getXInPanelByTimeStamp(t, panel, true)
  return index === 'N/A' ? undefined : index
}

/** The same, noted for the next frame. */
function findSlot(point: DrawPoint, panel: _PanelParam): number | undefined {
  const index = slotOfPoint(point, panel)
  if (index !== undefined) point.xIdx = index
  return index
}

/** Where the point's time lies now. No number when the time axis doesn't reach there. */
export const xOfTime = (point: DrawPoint, panel: _PanelParam): number =>
  getXValueByIdx(findSlot(point, panel) ?? Number.NaN, panel)

/** From display pixels to times and prices, when a drawing is finished or a drag of it ends. */
export function convertDisplayXy2PanelIdxPrice(drawObj: DrawObj, panel: _PanelParam): void {
  const isStroke = isBrushStroke(drawObj)
  if (isStroke && drawObj.status === webChart_DrawObjStatus.new_one) {
    const kept = new Set<Point>(simplify(drawObj.points, 1, true))
    drawObj.points = drawObj.points.filter((point) => kept.has(point))
  }
  for (const point of drawObj.points) {
    const x = point.x - panel.x
    const slot = getXaxisIdx(x, panel)
    point.xIdx = slot.idx
    const times = webChart_getTimeStampByXInPanel(x, panel)
    if (isStroke) {
      const { s, e } = untilNextTick(times, slot.idx, panel)
      point.xEditing = (point.x - slot.x) / panel.wItem
      point.t = Math.min(Math.round(s + (point.xEditing + 0.5) * (e - s)), Math.max(e - 1, s))
      placeInSlot(point, { s, e })
    } else {
      const { s, e } = times
      point.x = x
      const isInSlot = point.t !== undefined && s <= point.t && point.t < e
      if (!isInSlot) point.t = s
    }
    point.yPrice = getValueByY(point.y - panel.y, panel)
  }
}

/** From times and prices to panel pixels, before every paint. False when a point has no place on the time axis: don't paint then. */
export function convertPanelIdxPrice2PanelXy(drawObj: DrawObj, panel: _PanelParam): boolean {
  const isStroke = isBrushStroke(drawObj)
  let isPlaced = true
  for (const point of drawObj.points) {
    if (isStroke) point.x = getXValueByIdx(point.xIdx ?? 0, panel) + (point.xEditing ?? 0) * panel.wItem
    else {
      point.x = xOfTime(point, panel)
      if (Number.isNaN(point.x) && !factsOf(drawObj).needsNoTime) isPlaced = false
    }
    point.y = getYaxisValue(Number(point.yPrice), panel)
  }
  return isPlaced
}

/**
 * The bars have changed, or are of another period now: a stroke's points find theirs again by their times. A time at the very
 * start of a slot tells only the slot; older drawings have no others.
 */
export function anchorBrushStroke(drawObj: DrawObj, panel: _PanelParam): void {
  for (const point of drawObj.points) {
    const index = slotOfPoint(point, panel)
    if (index === undefined) continue
    point.xIdx = index
    const slot = webChart_getTimeStampByXInPanel(getXValueByIdx(index, panel), panel)
    placeInSlot(point, untilNextTick(slot, index, panel))
  }
}

/** A tick is over when it begins. The places beside it are told from the time until the next one. */
function untilNextTick(slot: TimeSlot, index: number, panel: _PanelParam): TimeSlot {
  const { s, e } = slot
  return e > s ? slot : { s, e: barsOfPanel(panel)[index - 1]?.t ?? e }
}

function placeInSlot(point: DrawPoint, { s, e }: TimeSlot): void {
  if (point.t !== undefined && point.t > s && point.t < e) point.xEditing = (point.t - s) / (e - s) - 0.5
}
