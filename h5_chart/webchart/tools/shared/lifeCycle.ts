/**
 * Creates drawings from taps. The first tap starts a drawing, each tap places a point, and the last one finishes the
 * drawing: it gets the times and prices of its points, is added to the chart and selected, and can be undone. The touch
 * input calls these functions with positions on the display canvas.
 */
import { getActualYByMagnet } from '../../axes/magnet'
import { getValueByY } from '../../axes/priceScale'
import { getXaxisIdx, webChart_getXInPanelByTimeStamp } from '../../axes/viewport'
import { barsOfPanel } from '../../bars/barStore'
import { reportChangeSoon } from '../../history/changeHook'
import { HISTORY_EVENTS, webchart_history_center } from '../../history/log'
import {
  convertDisplayXy2PanelIdxPrice,
  convertPanelIdxPrice2PanelXy,
  createNewDrawingObj,
} from '../../objects/drawObj'
import { isXyInPanelDrawArea } from '../../objects/hitTest'
import { drawToolModules } from '../../objects/kinds'
import { notifySelectedLater } from '../../objects/selection'
import { webChart_SetCurrentToolType, webChartCancelCurDrawing } from '../../panels/currentTool'
import { anchorNewPoint, movePointsWithChart } from '../../render/anchoredPoints'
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
import { getDrawObjTotalPointNum, isBrushStroke, toolInfoOf } from '../../vocabulary/toolFacts'
import { webChart_ToolType as T } from '../../vocabulary/toolTypes'

/** How the user ended a drawing that takes any number of points. */
export const drawEndKind = { DOUBLE_CLICK: 0, CLOSED: 1, RIGHT_CLICK: 2 } as const
export type DrawEndKind = (typeof drawEndKind)[keyof typeof drawEndKind]

/** The maximum horizontal and vertical distance in px between two positions that count as the same point. */
const samePointTolerance = 5

/**
 * Handles a tap on the chart: adds a point to the drawing in progress. Without such a drawing, starts a new one if
 * a drawing tool is active.
 */
export function dotToolsPointIsDrawingObj(_ctx: unknown, panel: _PanelParam, x: number, y: number): void {
  if (!isXyInPanelDrawArea(x, y, panel)) return
  // Without bars, points would have no times and prices.
  if (barsOfPanel(panel).length === 0) {
    webChartCancelCurDrawing(drawOverType.OTHER)
    return
  }
  const drawing = engine._curDrawingObj ?? startDrawing(panel, x, y)
  if (!drawing) return
  const drawingPanel = webChart_GetPanelParamByName(drawing.belong)
  // The panel of the drawing may have been closed. The drawing must be cancelled then, as it could never be finished.
  if (!drawingPanel) webChartCancelCurDrawing(drawOverType.OTHER)
  else if (isXyInPanelDrawArea(x, y, drawingPanel)) addNewPointAndJudgeIfDrawOver(drawing, drawingPanel, x, y)
}

/** Whether a tap at this position would start a drawing with the active tool. */
export function canStartDrawing(panel: _PanelParam, x: number, y: number): boolean {
  const { needsBars } = toolInfoOf({ type: engine._curDrawingToolType })
  const isPanelAllowed = !needsBars || panel.panel_type === webChartPanelType.main
  return isDrawingToolActive() && isPanelAllowed && isXyInPanelDrawArea(x, y, panel)
}

/** Whether a drawing tool is active, and not a pointer tool. The codes of all drawing tools follow the first one's. */
export const isDrawingToolActive = (): boolean => engine._curDrawingToolType >= T.HORIZONTAL_LINE

/** Starts a drawing with the active tool. Returns undefined if a tap at this position can't start one. */
function startDrawing(panel: _PanelParam, x: number, y: number): DrawObj | undefined {
  if (!canStartDrawing(panel, x, y)) return undefined
  const drawing = createNewDrawingObj(engine._curDrawingToolType, panel)
  drawing.belongIndex = panel.firstIndexName
  engine._curDrawingObj = drawing
  webChart_sendMsg(webChart_msgType.TOOL_DRAW_START, drawing)
  return drawing
}

/**
 * Returns the point of a drawing for a touch: at the centre of the slot, and at the price to which the magnet snaps it.
 * The touch and the point are positions on the display canvas.
 */
function pointAt(drawing: DrawObj, panel: _PanelParam, x: number, y: number): DrawPoint {
  const slot = getXaxisIdx(x - panel.x, panel)
  const snappedY = getActualYByMagnet(panel, x, y, drawing)
  return { x: slot.x, y: snappedY, xIdx: slot.idx, yPrice: getValueByY(snappedY - panel.y, panel) }
}

/** Adds the point of a tap to the drawing in progress. Finishes the drawing with its last point. */
export function addNewPointAndJudgeIfDrawOver(drawing: DrawObj, panel: _PanelParam, x: number, y: number): void {
  const { points } = drawing
  // `ing` is 1 for a point that the user has placed, and 0 for one that follows the touch.
  const newPoint = { ...pointAt(drawing, panel, x, y), ing: 1 }
  if (isBrushStroke(drawing)) {
    // The magnet doesn't snap a brush stroke to prices.
    addPoint(points, { ...newPoint, y }, panel)
    return
  }
  // The last point follows the touch until this tap. All others have been placed by earlier taps.
  const placedPoints = points.slice(0, -1)
  movePointsWithChart(placedPoints, panel)
  // The second tap of a double tap must not finish the drawing, because both points would be equal,
  // and the drawing invisible.
  const isSecondTap = placedPoints.length === 1
  if (isSecondTap && isRepeatedTap(placedPoints[0], newPoint, { x, y })) return

  // The new point replaces the one that has followed the touch.
  points.pop()
  tapOffsets.set(newPoint, { x: x - newPoint.x, y: y - newPoint.y })
  addPoint(points, newPoint, panel)
  finishOrAddNextPoint(drawing, panel, newPoint)
}

/**
 * Finishes a drawing after its last point has been placed. Otherwise, adds the next point. It begins at the placed one,
 * and follows the touch until the next tap.
 */
function finishOrAddNextPoint(drawing: DrawObj, panel: _PanelParam, { x, y, yPrice }: DrawPoint): void {
  const { points } = drawing
  const pointCount = getDrawObjTotalPointNum(drawing.type)
  // A count of 0 means any number of points.
  const needsMorePoints = pointCount === 0 || points.length < pointCount
  if (isShapeClosed(drawing)) {
    finishDrawingObj(drawing, panel, drawEndKind.CLOSED)
  } else if (needsMorePoints) {
    webChart_sendMsg(webChart_msgType.DRAW_ADD_POINT, drawing)
    addPoint(points, { x, y, yPrice, ing: 0 }, panel)
  } else {
    finishDrawingObj(drawing, panel)
  }
}

/**
 * Adds a point to a drawing in progress, and keeps it at its bar and price: on a tick chart, a dozen bars may
 * arrive while the user draws.
 */
function addPoint(points: DrawPoint[], point: DrawPoint, panel: _PanelParam): void {
  points.push(point)
  anchorNewPoint(point, panel)
}

/** Whether the last point of a drawing that takes any number of points is at its first one. */
function isShapeClosed(drawing: DrawObj): boolean {
  const { points } = drawing
  if (!toolInfoOf(drawing).isMultiPoint || points.length < 2) return false
  return areNear(points[0], points[points.length - 1])
}

const areNear = (a: Point, b: Point): boolean =>
  Math.abs(a.x - b.x) <= samePointTolerance && Math.abs(a.y - b.y) <= samePointTolerance

/**
 * How far each tap was from the point that it placed. The two differ because a point is always at the centre of a slot,
 * and may be snapped to a price.
 */
const tapOffsets = new WeakMap<DrawPoint, Point>()

/**
 * Whether the second tap for a drawing only repeats the first one, as in a double tap. True if the taps are close
 * together, even if they place points at neighbouring bars. Also true if the placed points are close together, because
 * the magnet can snap distant taps to the same price.
 */
function isRepeatedTap(firstPoint: DrawPoint, secondPoint: Point, tapPosition: Point): boolean {
  const offset = tapOffsets.get(firstPoint) ?? { x: 0, y: 0 }
  const firstTapPosition = { x: firstPoint.x + offset.x, y: firstPoint.y + offset.y }
  return areNear(firstTapPosition, tapPosition) || areNear(firstPoint, secondPoint)
}

/**
 * Adds a point to a brush stroke, or moves the last point of any other drawing. Call when the touch moves while
 * a drawing is in progress.
 */
export function setDrawingLastPoint(drawing: DrawObj, panel: _PanelParam, x: number, y: number): void {
  if (drawing.status !== webChart_DrawObjStatus.new_one) return
  if (isBrushStroke(drawing)) {
    // The slot and the price are set when the stroke is finished.
    addPoint(drawing.points, { x, y, ing: 1, xIdx: 0, yPrice: 0 }, panel)
    return
  }
  const lastPoint = drawing.points.at(-1)
  if (lastPoint) Object.assign(lastPoint, pointAt(drawing, panel, x, y))
}

/**
 * Finishes a new drawing, and sends messages about it. Hosts and the page rely on the order of these messages. The
 * caller must reset `engine._curDrawingObj` when the touch that finished the drawing ends.
 */
export function finishDrawingObj(drawing: DrawObj, panel: _PanelParam, endKind?: DrawEndKind): void {
  const { _curDrawingToolType: toolType, _prevToolType: prevToolType } = engine
  movePointsWithChart(drawing.points, panel)
  drawing.drawFinishStatus = true
  webChart_sendMsg(webChart_msgType.TOOL_DRAW_OVER, { drawObj: drawing, toolType, prevToolType })
  clearDisplayCanvas()
  if (drawing.type === T.ZOOMIN) {
    finishZoomBox(drawing, panel)
    return
  }
  const keepsTool = isBrushStroke({ type: toolType }) || webChart_GetMainPanelByPanel(panel)?.continuousDraw
  // Activates the previous pointer tool again.
  if (!keepsTool) engine._curDrawingToolType = prevToolType
  drawToolModules.find(drawing.type)?.drawFinish?.(drawing, panel)
  anchorAllPoints(drawing, panel)
  finishCreateDrawObjExtraOperation(drawing, panel, endKind)
  _drawObjArray.push(drawing)
  if (drawing.type === T.MEASURE) {
    // A measurement is visible until the next touch. It is neither saved nor undone.
    drawing.status = webChart_DrawObjStatus.normal
  } else {
    recordAndSelect(drawing, panel, endKind)
  }
}

/** Zooms to the box, which isn't added to the chart. The zoom tool never stays active for another box. */
function finishZoomBox(drawing: DrawObj, panel: _PanelParam): void {
  // Activates the previous pointer tool again.
  webChart_SetCurrentToolType()
  drawToolModules.find(T.ZOOMIN)?.drawFinish?.(drawing, panel)
}

/** Adds the undo step for a new drawing, and selects the drawing. */
function recordAndSelect(drawing: DrawObj, panel: _PanelParam, endKind?: DrawEndKind): void {
  const change = { drawObj: drawing, panelParam: panel, type: endKind }
  webchart_history_center.set(panel.name, drawing.name, HISTORY_EVENTS.ADD_TOOL, change)
  drawing.status = webChart_DrawObjStatus.be_selected
  webChart_sendMsg(webChart_msgType.TOUCH_DRAW_OBJ, drawing)
  webChart_refresh_now(panel)
  // Selecting opens the edit bar. While a tool stays active, this bar would cover the next drawing.
  if (!isDrawingToolActive()) notifySelectedLater(drawing)
}

/**
 * Removes the surplus points of a drawing that takes any number of points, or opens the text editor
 * for a drawing with a text.
 */
export function finishCreateDrawObjExtraOperation(drawing: DrawObj, panel: _PanelParam, endKind?: DrawEndKind): void {
  const { isMultiPoint, hasEditor } = toolInfoOf(drawing)
  if (isMultiPoint) {
    // The last point still follows the touch, or repeats the first point.
    drawing.points.pop()
    // A double tap is the default. Its second tap has placed one more point.
    const isDoubleTap = endKind !== drawEndKind.CLOSED && endKind !== drawEndKind.RIGHT_CLICK
    if (isDoubleTap) drawing.points.pop()
  } else if (hasEditor) {
    convertPanelIdxPrice2PanelXy(drawing, panel)
    drawing.status = webChart_DrawObjStatus.edit_ing
    webChart_sendMsg(webChart_msgType.DISPLAY_TEXT_INPUT, drawing)
  }
}

/**
 * Sets the times and prices of a drawing after a drag, and selects the drawing. Call when the touch on the
 * drawing ends, also after a tap.
 */
export function finishEditDrawObj(drawing: DrawObj, panel: _PanelParam): void {
  anchorAllPoints(drawing, panel)
  drawing.status = webChart_DrawObjStatus.be_selected
  engine.need_refresh = true
  if (engine.webchart_current_editObj_isDrag) reportChangeSoon()
  clearDisplayCanvas()
}

/**
 * Sets the times and prices of the points. On a tick chart, the time axis ends at the newest tick, so later points
 * get the time of this tick, unless they were already in the future before a drag. The user has placed such points on
 * another period.
 */
function anchorAllPoints(drawing: DrawObj, panel: _PanelParam): void {
  const newestTime = barsOfPanel(panel)[0]?.t
  const futurePoints = drawing.points.filter(({ t = 0 }) => t > newestTime)
  convertDisplayXy2PanelIdxPrice(drawing, panel)
  for (const point of drawing.points) {
    const isOnTimeAxis = point.t && webChart_getXInPanelByTimeStamp(point.t, panel) !== 'N/A'
    if (!isOnTimeAxis && !futurePoints.includes(point)) point.t = newestTime
  }
}
