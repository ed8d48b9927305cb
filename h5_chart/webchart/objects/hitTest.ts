/**
 * What lies under a point: for a finger a handle that it sees, else the newest object there, for the eraser the oldest.
 * Whether an object is hit, its own kind tells; what is not painted is never hit.
 */
import { webChart_GetPanelParamKLineTypeByPanelName } from '../bars/barStore'
import { isMouseIn, isNear, isTaken, keyPointSize } from '../paint/hit'
import { _drawObjArray, engine, indexDataMap, webChartPanelArray } from '../state/engine'
import { plotHeight, plotWidth } from '../state/plot'
import type { _PanelParam, DrawObj } from '../state/records'
import { services } from '../state/services'
import { type WorkAreaType, webChart_DrawObjStatus, webChartWorkAreaType } from '../vocabulary/enumerations'
import { factsOf } from '../vocabulary/toolFacts'
import { isDrawType, isIndexType, isKLineDrawObj } from '../vocabulary/toolTypes'
import { isDrawObjVisible, verticalLineNeedDraw } from './drawObj'
import { guarded } from './guard'
import { isIndexNeedDraw } from './indicatorResults'
import { drawToolModules, indexModules, kLineRenderers } from './kinds'

/** `x` and `y` in panel pixels. A hit also notes in `edit_status` which part of a drawing was taken. */
export function isMouseInSomeObj(drawObj: DrawObj, x: number, y: number, panel: _PanelParam): boolean {
  return isHit(drawObj, panel, () => {
    if (!isDrawType(drawObj)) return judgeIsMouseInSomeIndexObj(x, y, drawObj, panel)
    const tool = drawToolModules.find(drawObj.type)
    if (!tool || factsOf(drawObj).isNeverHit) return false
    return tool.isMouseIn ? tool.isMouseIn(x, y, drawObj, panel) : isMouseIn(x, y, drawObj)
  })
}

/** Indicators and event markers, once they have results, and the bars themselves. */
export function judgeIsMouseInSomeIndexObj(x: number, y: number, obj: DrawObj, panel: _PanelParam): boolean {
  if (isKLineDrawObj(obj)) {
    const kind = webChart_GetPanelParamKLineTypeByPanelName(panel.name, panel)
    return kLineRenderers.find(kind)?.isMouseIn(x, y, obj, panel) ?? false
  }
  return obj.name in indexDataMap && (indexModules.find(obj.type)?.isMouseIn?.(x, y, obj, panel) ?? false)
}

/** What the eraser takes: the oldest object under it. Drawings may offer it more than a finger, such as a filled area. */
export function getMouseInDrawObj(x: number, y: number, panel: _PanelParam): DrawObj | undefined {
  return _drawObjArray.find((obj) => {
    const tool = isDrawType(obj) ? drawToolModules.find(obj.type) : undefined
    if (tool?.isEraserIn) return isHit(obj, panel, () => tool.isEraserIn?.(x, y, obj, panel))
    return !isKLineDrawObj(obj) && isMouseInSomeObj(obj, x, y, panel)
  })
}

function isHit(obj: DrawObj, panel: _PanelParam, test: () => boolean | undefined): boolean {
  let hit = false
  guarded(obj, () => {
    if (isDrawType(obj) && !isDrawObjVisible(obj, panel)) return
    if (isIndexType(obj) && !isIndexNeedDraw(obj, panel)) return
    hit = test() ?? false
  })
  return hit
}

/** A drawing's own test of visibility knows its panels. */
const isForPanel = (obj: DrawObj, { name }: _PanelParam): boolean => isDrawType(obj) || obj.draw_where === name

function isOnGrip(drawing: DrawObj, x: number, y: number, panel: _PanelParam): boolean {
  return isHit(drawing, panel, () => {
    const grip = drawToolModules.find(drawing.type)?.grip?.(drawing, panel)
    return grip && isTaken(x, y, drawing, [], () => isNear(x, y, grip, keyPointSize / 2))
  })
}

/**
 * What a finger takes: the selected drawing by a handle, which lies on top for the eye, else the newest object. The bars
 * themselves can't be taken. `xInDisplay` and `yInDisplay` in display pixels.
 */
export function objectUnderFinger(xInDisplay: number, yInDisplay: number, panel: _PanelParam): DrawObj | null {
  const [x, y] = [xInDisplay - panel.x, yInDisplay - panel.y]
  const isHit = (obj: DrawObj) => isMouseInSomeObj(obj, x, y, panel)
  const hasHandleThere = (obj: DrawObj) =>
    obj.status === webChart_DrawObjStatus.be_selected &&
    isDrawType(obj) &&
    (isOnGrip(obj, x, y, panel) || (isHit(obj) && typeof obj.edit_status === 'number'))
  const newestFirst = _drawObjArray.filter((obj) => !isKLineDrawObj(obj) && isForPanel(obj, panel)).reverse()
  return newestFirst.find(hasHandleThere) ?? newestFirst.find(isHit) ?? null
}

/** For the host: marks what lies under a finger. `xInDisplay` and `yInDisplay` in display pixels. */
export function judgeIsMouseInSomeDrawObj(xInDisplay: number, yInDisplay: number, panel: _PanelParam): void {
  services.hideIntroduce()
  markTouched(objectUnderFinger(xInDisplay, yInDisplay, panel))
}

/** The touched object shows its handles and is remembered in `engine._prev_selected_drawobj`; all others lose theirs. */
export function markTouched(found: DrawObj | null): void {
  const { normal, edit_ing, be_selected, be_hover } = webChart_DrawObjStatus
  for (const obj of _drawObjArray) {
    if (isKLineDrawObj(obj)) continue
    const isHit = obj === found
    const keepsStatus = obj.status === be_selected || obj.status === edit_ing
    if (!keepsStatus) obj.status = isHit ? be_hover : normal
    if (isHit || !keepsStatus) for (const point of obj.points) point.ing = isHit ? 1 : 0
  }
  if (found?.name === engine._prev_selected_drawobj?.name) return
  engine._prev_selected_drawobj = found
  services.refreshNow()
}

/** What the last finger found, if it lies on this panel. */
export function getCurExistMouseSelectedDrawObj(panel: _PanelParam): DrawObj | null {
  const name = engine._prev_selected_drawobj?.name
  const liesOnPanel = (obj: DrawObj) =>
    obj.belong === panel.name ||
    obj.draw_where === panel.name ||
    (factsOf(obj).isInAllPanels && verticalLineNeedDraw(obj, panel))
  return _drawObjArray.find((obj) => obj.name === name && liesOnPanel(obj)) ?? null
}

/** Whether a point of the display canvas lies in a panel's plot: the border and the axes' bands are outside. */
export function isXyInPanelDrawArea(x: number, y: number, panel: _PanelParam): boolean {
  const [left, top] = [panel.x, panel.y]
  return x > left && x < left + plotWidth(panel) && y > top && y < top + plotHeight(panel)
}

interface ObjectAt {
  obj: DrawObj | undefined
  panel: _PanelParam | undefined
  area: WorkAreaType
}

/** For the host and the app: what lies at a point of the window, the bars included. Where two objects meet, the older one. */
export function webChartGetObjByXy(xInHtml: number, yInHtml: number): ObjectAt {
  const { left = 0, top = 0 } = engine._displayCanvas?.getBoundingClientRect() ?? {}
  const [x, y] = [xInHtml - left, yInHtml - top]
  const panel = webChartPanelArray.find(
    (each) => x >= each.x && x <= each.x + each.width && y >= each.y && y <= each.y + each.height,
  )
  if (!panel) return { obj: undefined, panel, area: webChartWorkAreaType.UNKNOWN }
  const area = areaWithBorders(panel, x - panel.x, y - panel.y)
  const isHere = (obj: DrawObj) => isForPanel(obj, panel) && isMouseInSomeObj(obj, x - panel.x, y - panel.y, panel)
  const obj = area === webChartWorkAreaType.DRAW_AREA ? _drawObjArray.find(isHere) : undefined
  return { obj, panel, area }
}

/** The axes' borders belong to the axes here, unlike for a finger. */
function areaWithBorders({ width, height, x_axis, y_axis }: _PanelParam, x: number, y: number): WorkAreaType {
  if (y_axis.visibility && x >= width - y_axis.width) return webChartWorkAreaType.Y_AREA
  if (x_axis.visibility && y >= height - x_axis.height) return webChartWorkAreaType.X_AREA
  return webChartWorkAreaType.DRAW_AREA
}
