/** Copies a drawing on its chart. */
import { getValueByY } from '../axes/priceScale'
import { getXValueByIdx, webChart_getTimeStampByXInPanel, webChart_getXInPanelByTimeStamp } from '../axes/viewport'
import { HISTORY_EVENTS, webchart_history_center } from '../history/log'
import { convertPanelIdxPrice2PanelXy } from '../objects/drawObj'
import { atRest } from '../objects/transientState'
import { webChart_RedrawPanel } from '../render/panelRedraw'
import { _drawObjArray } from '../state/engine'
import { webChart_CreatePanelNameByPrefix, webChart_GetPanelParamByName } from '../state/lookups'
import { plotHeight } from '../state/plot'
import type { _PanelParam, DrawObj, DrawPoint } from '../state/records'
import { webChart_DrawObjStatus } from '../vocabulary/enumerations'
import { isBrushStroke } from '../vocabulary/toolFacts'
import { isFixedTool } from '../vocabulary/toolTypes'

/** The copy lies two slots to the right and lower, so that both are seen, and is selected. With `isDrag` it follows the finger. */
export function webChart_CopyDrawObj(drawObj: DrawObj, isDrag = false): DrawObj {
  const panel = webChart_GetPanelParamByName(drawObj.belong)
  if (!panel) throw new Error(`The drawing ${drawObj.name} is on no panel.`)
  const copy = atRest(drawObj)
  copy.name = webChart_CreatePanelNameByPrefix('tool')
  copy.status = isDrag ? webChart_DrawObjStatus.edit_ing : webChart_DrawObjStatus.be_selected
  drawObj.status = webChart_DrawObjStatus.normal
  for (const point of drawObj.points) point.ing = 0

  if (!isDrag) moveAside(copy, panel)
  for (const point of copy.points) point.ing = 1
  _drawObjArray.push(copy)
  webchart_history_center.set(panel.name, copy.name, HISTORY_EVENTS.ADD_TOOL, { drawObj: copy, panelParam: panel })
  webChart_RedrawPanel(panel)
  return copy
}

const anchorsOf = (drawObj: DrawObj): DrawPoint[] =>
  isFixedTool(drawObj) ? (drawObj.absolutePoints ?? []) : drawObj.points

const step = 50
const slots = 2

/** px. Below the plot nobody would see the copy: then it lies higher. */
const wayDown = (points: readonly DrawPoint[], panel: _PanelParam): number =>
  Math.min(...points.map(({ y }) => y)) + step < plotHeight(panel) ? step : -step

function moveAside(copy: DrawObj, panel: _PanelParam): void {
  if (isFixedTool(copy)) {
    const down = wayDown(anchorsOf(copy), panel)
    for (const point of anchorsOf(copy)) {
      point.x += slots * panel.wItem
      point.y += down
    }
    return
  }
  convertPanelIdxPrice2PanelXy(copy, panel)
  const startOf = (xIdx: number): number => webChart_getTimeStampByXInPanel(getXValueByIdx(xIdx, panel), panel).s
  const targets = copy.points.map((point) => {
    const from = point.xIdx ?? 0
    const xIdx = from - slots
    const start = startOf(xIdx)
    // The points of a stroke lie within their slots.
    const within = start > 0 && isBrushStroke(copy) ? (point.t ?? 0) - startOf(from) : 0
    return { xIdx, x: getXValueByIdx(xIdx, panel), t: start + within }
  })
  // Tick charts have no future: there a drawing at the newest ticks can only be copied downwards.
  const hasRoom = targets.every(({ t }) => t > 0 && webChart_getXInPanelByTimeStamp(t, panel) !== 'N/A')
  const down = wayDown(copy.points, panel)
  copy.points.forEach((point, i) => {
    if (hasRoom) Object.assign(point, targets[i])
    point.y += down
    point.yPrice = getValueByY(point.y, panel)
  })
}
