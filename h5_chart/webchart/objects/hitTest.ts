/** Whether a point of a panel lies on an object: its own kind tells. What is not painted there is never hit. */
import { webChart_GetPanelParamKLineTypeByPanelName } from '../bars/barStore'
import { _drawObjArray, indexDataMap } from '../state/engine'
import type { _PanelParam, DrawObj } from '../state/records'
import { isDrawType, isIndexType, isKLineDrawObj } from '../vocabulary/toolTypes'
import { isDrawObjVisible } from './drawObj'
import { guarded } from './guard'
import { isIndexNeedDraw } from './indicatorResults'
import { drawToolModules, indexModules, kLineRenderers } from './kinds'

/** `x` and `y` in panel pixels. A hit also notes in `edit_status` which part of a drawing was taken. */
export function isMouseInSomeObj(drawObj: DrawObj, x: number, y: number, panel: _PanelParam): boolean {
  return isHit(drawObj, panel, () => {
    if (!isDrawType(drawObj)) return judgeIsMouseInSomeIndexObj(x, y, drawObj, panel)
    return drawToolModules.find(drawObj.type)?.isMouseIn?.(x, y, drawObj, panel)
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
