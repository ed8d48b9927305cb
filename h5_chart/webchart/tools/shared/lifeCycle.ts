/**
 * How taps become a drawing: the first one starts it, each places a point, and the last finishes it: the drawing then stands
 * at times and prices, lies on the chart, is selected, and can be undone. The touch pipeline calls this with places on the
 * display canvas. The tools themselves only paint what they are given.
 */
import { getActualYByMagnet } from '../../axes/magnet'
import { getValueByY } from '../../axes/priceScale'
import { getXaxisIdx, webChart_getXInPanelByTimeStamp } from '../../axes/viewport'
import { barsOfPanel } from '../../bars/barStore'
import { noteChanged } from '../../history/changeHook'
import { HISTORY_EVENTS, webchart_history_center } from '../../history/log'
import {
  convertDisplayXy2PanelIdxPrice,
  convertPanelIdxPrice2PanelXy,
  createNewDrawingObj,
} from '../../objects/drawObj'
import { isXyInPanelDrawArea } from '../../objects/hitTest'
import { drawToolModules } from '../../objects/kinds'
import { tellSelectedLater } from '../../objects/selection'
import { webChart_SetCurrentToolType, webChartCancelCurDrawing } from '../../panels/currentTool'
import { followChart, rememberTap } from '../../render/anchoredPoints'
import { webChart_refresh_now } from '../../render/frameLoop'
import { clearDisplayCanvas } from '../../state/canvas'
import { _drawObjArray, engine } from '../../state/engine'
import { webChart_GetMainPanelByPanel, webChart_GetPanelParamByName } from '../../state/lookups'
import { webChart_sendMsg } from '../../state/messages'
import type { _PanelParam, DrawObj, DrawPoint, Point } from '../../state/records'
import {
  drawOverType,
  webChart_DrawObjStatus,
  webChart_msgType,
  webChartPanelType,
} from '../../vocabulary/enumerations'
import { factsOf, getDrawObjTotalPointNum, isBrushStroke } from '../../vocabulary/toolFacts'
import { webChart_ToolType as T } from '../../vocabulary/toolTypes'

/** How the user ended a drawing that takes any number of points. */
export const drawEndKind = { DOUBLE_CLICK: 0, CLOSED: 1, RIGHT_CLICK: 2 } as const
export type DrawEndKind = (typeof drawEndKind)[keyof typeof drawEndKind]

/** px, sideways and up or down, within which a tap meets the first point. */
const tapReach = 5

/** A tap: the next point of the drawing in progress, or the first of a new one when a drawing tool is chosen. */
export function dotToolsPointIsDrawingObj(
  _ctx: CanvasRenderingContext2D | null,
  panel: _PanelParam,
  x: number,
  y: number,
): void {
  if (!isXyInPanelDrawArea(x, y, panel)) return
  if (barsOfPanel(panel).length === 0) {
    webChartCancelCurDrawing(drawOverType.OTHER)
    return
  }
  const drawing = engine._curDrawingObj ?? (beginsDrawing(panel, x, y) && startDrawing(panel))
  if (!drawing) return
  const ownPanel = webChart_GetPanelParamByName(drawing.belong)
  // The panel on which it began may have been closed: the chart must not wait for its next point for ever.
  if (!ownPanel) webChartCancelCurDrawing(drawOverType.OTHER)
  else if (isXyInPanelDrawArea(x, y, ownPanel)) addNewPointAndJudgeIfDrawOver(drawing, ownPanel, x, y)
}

/** Whether a tap here would start a drawing with the tool in hand. */
export function beginsDrawing(panel: _PanelParam, x: number, y: number): boolean {
  const type = engine._curDrawingToolType
  const canLieHere = !factsOf({ type }).needsBars || panel.panel_type === webChartPanelType.main
  return type >= T.HORIZONTAL_LINE && canLieHere && isXyInPanelDrawArea(x, y, panel)
}

function startDrawing(panel: _PanelParam): DrawObj {
  const type = engine._curDrawingToolType
  const drawing = createNewDrawingObj(type, panel)
  drawing.belongIndex = panel.firstIndexName
  engine._curDrawingObj = drawing
  webChart_sendMsg(webChart_msgType.TOOL_DRAW_START, drawing)
  return drawing
}

/** The point for a finger's place: sideways the centre of the bar's slot, up and down where the magnet draws it. */
function pointAt(drawing: DrawObj, panel: _PanelParam, x: number, y: number): DrawPoint {
  const slot = getXaxisIdx(x - panel.x, panel)
  const snappedY = getActualYByMagnet(panel, x, y, drawing)
  return { x: slot.x, y: snappedY, xIdx: slot.idx, yPrice: getValueByY(snappedY - panel.y, panel) }
}

export function addNewPointAndJudgeIfDrawOver(drawing: DrawObj, panel: _PanelParam, x: number, y: number): void {
  const point = pointAt(drawing, panel, x, y)
  const { points } = drawing
  if (isBrushStroke(drawing)) {
    addToStroke(points, { ...point, y, ing: 1 }, panel)
    return
  }
  // The last point has waited for this tap since the one before.
  const last = points.pop()
  followChart(points, panel)
  // The second half of a double tap would finish a drawing that has no extent: nobody could see it.
  if (last && points.length === 1 && isTappedAgain(points[0], point, { x, y })) {
    points.push(last)
    return
  }
  const placed = { ...point, ing: 1 }
  points.push(placed)
  rememberTap(placed, panel)
  fingerOffsets.set(placed, { x: x - point.x, y: y - point.y })

  const needed = getDrawObjTotalPointNum(drawing.type)
  if (isClosed(drawing)) {
    finishDrawingObj(drawing, panel, drawEndKind.CLOSED)
  } else if (needed === 0 || points.length < needed) {
    webChart_sendMsg(webChart_msgType.DRAW_ADD_POINT, drawing)
    const waiting = { x: point.x, y: point.y, yPrice: point.yPrice, ing: 0 }
    points.push(waiting)
    rememberTap(waiting, panel)
  } else {
    finishDrawingObj(drawing, panel)
  }
}

/** It stays at its bar and price like a tapped point: on a chart of ticks, a dozen come while a finger draws. */
function addToStroke(points: DrawPoint[], point: DrawPoint, panel: _PanelParam): void {
  points.push(point)
  rememberTap(point, panel)
}

function isClosed(drawing: DrawObj): boolean {
  const { points } = drawing
  return Boolean(factsOf(drawing).canBeClosed) && points.length > 1 && isSamePlace(points[0], points[points.length - 1])
}

const isSamePlace = (a: Point, b: Point): boolean => Math.abs(a.x - b.x) <= tapReach && Math.abs(a.y - b.y) <= tapReach

/** How far the finger stood from the bar and the price that its point went to. */
const fingerOffsets = new WeakMap<DrawPoint, Point>()

/** A second tap near the first may go to the next bar, and one farther away to the same price: neither makes a line. */
function isTappedAgain(first: DrawPoint, point: Point, finger: Point): boolean {
  const { x, y } = fingerOffsets.get(first) ?? { x: 0, y: 0 }
  return isSamePlace(first, point) || isSamePlace({ x: first.x + x, y: first.y + y }, finger)
}

/** The finger moves while a drawing is made: a brush stroke grows, any other drawing takes its last point along. */
export function setDrawingLastPoint(drawing: DrawObj, panel: _PanelParam, x: number, y: number): void {
  if (drawing.status !== webChart_DrawObjStatus.new_one) return
  const last = drawing.points.at(-1)
  if (isBrushStroke(drawing)) addToStroke(drawing.points, { x, y, ing: 1, xIdx: 0, yPrice: 0 }, panel)
  else if (last) Object.assign(last, pointAt(drawing, panel, x, y))
}

/**
 * Completes a new drawing. The app follows the messages, so their order is a contract. The drawing stays the one in
 * progress until the caller lets go of it, since the touch that finished it still goes on.
 */
export function finishDrawingObj(drawing: DrawObj, panel: _PanelParam, endKind?: DrawEndKind): void {
  const { _curDrawingToolType: toolType, _prevToolType: prevToolType } = engine
  followChart(drawing.points, panel)
  drawing.drawFinishStatus = true
  webChart_sendMsg(webChart_msgType.TOOL_DRAW_OVER, { drawObj: drawing, toolType, prevToolType })
  clearDisplayCanvas()
  const keepsTool = isBrushStroke({ type: toolType }) || webChart_GetMainPanelByPanel(panel)?.continuousDraw
  if (!keepsTool) engine._curDrawingToolType = prevToolType

  const isZoomBox = drawing.type === T.ZOOMIN
  if (isZoomBox) webChart_SetCurrentToolType()
  drawToolModules.find(drawing.type)?.drawFinish?.(drawing, panel)
  if (isZoomBox) return

  anchorPoints(drawing, panel)
  finishCreateDrawObjExtraOperation(drawing, panel, endKind)
  _drawObjArray.push(drawing)
  if (drawing.type === T.MEASURE) {
    // It shows until the next touch, and is neither saved nor undone.
    drawing.status = webChart_DrawObjStatus.normal
    return
  }
  const change = { drawObj: drawing, panelParam: panel, type: endKind }
  webchart_history_center.set(panel.name, drawing.name, HISTORY_EVENTS.ADD_TOOL, change)
  drawing.status = webChart_DrawObjStatus.be_selected
  webChart_sendMsg(webChart_msgType.TOUCH_DRAW_OBJ, drawing)
  webChart_refresh_now(panel)
  // While a tool stays in hand, the bar would lie over the next drawing.
  if (engine._curDrawingToolType < T.HORIZONTAL_LINE) tellSelectedLater(drawing)
}

/** Drops what the end of an unlimited drawing left behind, and opens the text editor for those that hold a text. */
export function finishCreateDrawObjExtraOperation(drawing: DrawObj, panel: _PanelParam, endKind?: DrawEndKind): void {
  const { canBeClosed, hasEditor } = factsOf(drawing)
  if (canBeClosed) {
    // A double click has placed a point of its own before the one that waits for the next tap.
    drawing.points.splice(endKind ? -1 : -2)
  } else if (hasEditor) {
    convertPanelIdxPrice2PanelXy(drawing, panel)
    drawing.status = webChart_DrawObjStatus.edit_ing
    webChart_sendMsg(webChart_msgType.DISPLAY_TEXT_INPUT, drawing)
  }
}

/** A drawing that was dragged, or only touched, is let go. */
export function finishEditDrawObj(drawing: DrawObj, panel: _PanelParam): void {
  anchorPoints(drawing, panel)
  drawing.status = webChart_DrawObjStatus.be_selected
  engine.need_refresh = true
  if (engine.webchart_current_editObj_isDrag) noteChanged()
  clearDisplayCanvas()
}

/** Gives the points their times and prices. A tick chart has no time after its newest tick: points there go to that tick. */
function anchorPoints(drawing: DrawObj, panel: _PanelParam): void {
  convertDisplayXy2PanelIdxPrice(drawing, panel)
  for (const point of drawing.points) {
    const hasPlace = point.t && webChart_getXInPanelByTimeStamp(point.t, panel) !== 'N/A'
    if (!hasPlace) point.t = barsOfPanel(panel)[0]?.t
  }
}
