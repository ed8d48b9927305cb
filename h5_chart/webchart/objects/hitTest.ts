/**
 * Finds the chart object at a point. A touch hits the handles of the selected drawing first, then the newest object.
 * The eraser hits the oldest object. Each kind of object has its own hit test. Objects that aren't painted are never
 * hit.
 */
import { isInPanel } from '../axes/panelAt'
import { webChart_GetPanelParamKLineTypeByPanelName } from '../bars/barStore'
import { isMouseIn, isNear, keyPointSize } from '../paint/hit'
import { _drawObjArray, engine, indexDataMap, webChartPanelArray } from '../state/engine'
import { plotHeight, plotWidth } from '../state/plot'
import type { _PanelParam, DrawObj } from '../state/records'
import { services } from '../state/services'
import { type WorkAreaType, webChart_DrawObjStatus, webChartWorkAreaType } from '../vocabulary/enumerations'
import { toolInfoOf } from '../vocabulary/toolFacts'
import { isDrawType, isIndexType, isKLineDrawObj } from '../vocabulary/toolTypes'
import { isDrawObjVisible, isPaintedIn } from './drawObj'
import { runGuarded } from './guard'
import { isIndexNeedDraw } from './indicatorResults'
import { drawToolModules, indexModules, kLineRenderers } from './kinds'

/**
 * Whether an object is hit at a point in panel pixels. If a drawing is hit, its `edit_status` is set to the part that a
 * drag would move.
 */
export function isMouseInSomeObj(drawObj: DrawObj, x: number, y: number, panel: _PanelParam): boolean {
  return isVisibleAndHit(drawObj, panel, () => {
    if (!isDrawType(drawObj)) return judgeIsMouseInSomeIndexObj(x, y, drawObj, panel)
    const tool = drawToolModules.find(drawObj.type)
    if (!tool || toolInfoOf(drawObj).isNeverHit) return false
    return tool.isMouseIn ? tool.isMouseIn(x, y, drawObj, panel) : isMouseIn(x, y, drawObj)
  })
}

/**
 * Whether a point hits the bars, an indicator or an event marker. Indicators and markers without results are never hit.
 */
export function judgeIsMouseInSomeIndexObj(x: number, y: number, obj: DrawObj, panel: _PanelParam): boolean {
  if (isKLineDrawObj(obj)) {
    const displayType = webChart_GetPanelParamKLineTypeByPanelName(panel.name, panel)
    return kLineRenderers.find(displayType)?.isMouseIn(x, y, obj, panel) ?? false
  }
  return obj.name in indexDataMap && (indexModules.find(obj.type)?.isMouseIn?.(x, y, obj, panel) ?? false)
}

/**
 * Returns the object that the eraser hits: the oldest one at the point. Some drawings have a larger hit area for the
 * eraser, for example a filled shape.
 */
export function getMouseInDrawObj(x: number, y: number, panel: _PanelParam): DrawObj | undefined {
  return _drawObjArray.find((obj) => {
    const tool = isDrawType(obj) ? drawToolModules.find(obj.type) : undefined
    if (tool?.isEraserIn) return isVisibleAndHit(obj, panel, () => tool.isEraserIn?.(x, y, obj, panel))
    return !isKLineDrawObj(obj) && isMouseInSomeObj(obj, x, y, panel)
  })
}

/** Runs a hit test if the object is painted in the panel. An error counts as no hit. */
function isVisibleAndHit(obj: DrawObj, panel: _PanelParam, hitTest: () => boolean | undefined): boolean {
  let isHit = false
  runGuarded(obj, () => {
    if (isDrawType(obj) && !isDrawObjVisible(obj, panel)) return
    if (isIndexType(obj) && !isIndexNeedDraw(obj, panel)) return
    isHit = hitTest() ?? false
  })
  return isHit
}

/** Whether an object may lie in the panel. Always true for drawings, whose panel is checked by `isDrawObjVisible`. */
const mayBeInPanel = (obj: DrawObj, { name }: _PanelParam): boolean => isDrawType(obj) || obj.draw_where === name

function isOnMoveHandle(drawing: DrawObj, x: number, y: number, panel: _PanelParam): boolean {
  return isVisibleAndHit(drawing, panel, () => {
    const handle = drawToolModules.find(drawing.type)?.moveHandle?.(drawing, panel)
    return handle && isNear(x, y, handle, keyPointSize / 2)
  })
}

/**
 * Returns the object that a touch hits: the selected drawing if one of its handles is hit, or else the newest object.
 * Handles come first because they are painted on top. The bars themselves can't be hit.
 */
export function findTouchedObject(xInDisplay: number, yInDisplay: number, panel: _PanelParam): DrawObj | null {
  const x = xInDisplay - panel.x
  const y = yInDisplay - panel.y
  const newestFirst = _drawObjArray.filter((obj) => !isKLineDrawObj(obj) && mayBeInPanel(obj, panel)).reverse()
  const drawingWithHitHandle = newestFirst.find((obj) => isHandleHit(obj, x, y, panel))
  if (drawingWithHitHandle) return drawingWithHitHandle
  return newestFirst.find((obj) => isMouseInSomeObj(obj, x, y, panel)) ?? null
}

/**
 * Whether a point hits one of the handles of a selected drawing. If so, sets the drawing's `edit_status` to the part
 * that a drag would move: the index of a point, or "move" for the whole drawing.
 */
function isHandleHit(obj: DrawObj, x: number, y: number, panel: _PanelParam): boolean {
  if (obj.status !== webChart_DrawObjStatus.be_selected || !isDrawType(obj)) return false
  if (isOnMoveHandle(obj, x, y, panel)) {
    obj.edit_status = 'move'
    return true
  }
  // Sets `edit_status`, too.
  const isDrawingHit = isMouseInSomeObj(obj, x, y, panel)
  return isDrawingHit && typeof obj.edit_status === 'number'
}

/** Marks the object at a point as touched. Only hosts call this function. */
export function judgeIsMouseInSomeDrawObj(xInDisplay: number, yInDisplay: number, panel: _PanelParam): void {
  services.hideIntroduce()
  setHoveredObject(findTouchedObject(xInDisplay, yInDisplay, panel))
}

/**
 * Marks an object as touched, and stores it in `engine._prev_selected_drawobj`. Its handles appear, and those of other
 * objects disappear, except for objects that are selected or edited.
 */
export function setHoveredObject(hoveredObject: DrawObj | null): void {
  const { normal, edit_ing, be_selected, be_hover } = webChart_DrawObjStatus
  for (const obj of _drawObjArray) {
    if (isKLineDrawObj(obj)) continue
    const isInUse = obj.status === be_selected || obj.status === edit_ing
    if (obj === hoveredObject) {
      if (!isInUse) obj.status = be_hover
      showHandles(obj, true)
    } else if (!isInUse) {
      obj.status = normal
      showHandles(obj, false)
    }
  }
  if (hoveredObject?.name === engine._prev_selected_drawobj?.name) return
  engine._prev_selected_drawobj = hoveredObject
  services.refreshNow()
}

function showHandles({ points }: DrawObj, isVisible: boolean): void {
  for (const point of points) point.ing = isVisible ? 1 : 0
}

/** Returns the object that was touched last, if it lies on this panel. */
export function getCurExistMouseSelectedDrawObj(panel: _PanelParam): DrawObj | null {
  const hoveredName = engine._prev_selected_drawobj?.name
  const isOnPanel = (obj: DrawObj) => obj.draw_where === panel.name || isPaintedIn(obj, panel)
  return _drawObjArray.find((obj) => obj.name === hoveredName && isOnPanel(obj)) ?? null
}

/** Whether a point in display pixels lies in the plot area of a panel. The border and the axes are outside. */
export function isXyInPanelDrawArea(x: number, y: number, panel: _PanelParam): boolean {
  const isWithinWidth = panel.x < x && x < panel.x + plotWidth(panel)
  const isWithinHeight = panel.y < y && y < panel.y + plotHeight(panel)
  return isWithinWidth && isWithinHeight
}

/**
 * Returns the panel, the area and the object at a point of the browser window. The bars count as an object. If objects
 * overlap, returns the oldest one. Only hosts call this function.
 */
export function webChartGetObjByXy(xInHtml: number, yInHtml: number) {
  const { left = 0, top = 0 } = engine._displayCanvas?.getBoundingClientRect() ?? {}
  const panel = webChartPanelArray.find((candidate) => isInPanel(xInHtml - left, yInHtml - top, candidate))
  if (!panel) return { obj: undefined, panel, area: webChartWorkAreaType.UNKNOWN }

  const x = xInHtml - left - panel.x
  const y = yInHtml - top - panel.y
  const area = areaAt(panel, x, y)
  if (area !== webChartWorkAreaType.DRAW_AREA) return { obj: undefined, panel, area }
  const obj = _drawObjArray.find((item) => mayBeInPanel(item, panel) && isMouseInSomeObj(item, x, y, panel))
  return { obj, panel, area }
}

/**
 * Returns the area at a point of the panel. A point on the border of an axis belongs to the axis here, but to the plot
 * area in `panelAt.ts`, which handles touches.
 */
function areaAt({ width, height, x_axis, y_axis }: _PanelParam, x: number, y: number): WorkAreaType {
  if (y_axis.visibility && x >= width - y_axis.width) return webChartWorkAreaType.Y_AREA
  if (x_axis.visibility && y >= height - x_axis.height) return webChartWorkAreaType.X_AREA
  return webChartWorkAreaType.DRAW_AREA
}
