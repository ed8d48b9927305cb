/**
 * The horizontal geometry of a chart: where each slot and each time lies on a panel, and how the view scrolls, zooms and
 * follows a panel's size. A main panel and all its sub-panels move together.
 *
 * Slot 0 holds the newest bar; its centre lies `xOffset` px right of the drawing area's right edge, and each older slot
 * one `wItem` further left.
 */
import { barsOfPanel, findBarIndexByTime, getElement, getFirstElementIdx } from '../bars/barStore'
import { getTimestampInPanel } from '../bars/futureSlots'
import { webchartSetCanvasPixelRatio } from '../state/canvas'
import { engine, objSelAssistMap, parentBoxInfoMap } from '../state/engine'
import { webChart_GetAllDrawIndexFromPanel, webChart_GetMainPanelByPanel } from '../state/lookups'
import { plotWidth } from '../state/plot'
import type { _PanelParam, KLinePoint, TimeSlot } from '../state/records'
import { getPeriodDate } from '../time/periodCodes'
import { page } from '../vocabulary/page'
import { isIndexType } from '../vocabulary/toolTypes'
import { webchart_getkLineWidth_by_rateLevel } from '../vocabulary/zoomLevels'

interface SlotPlace {
  idx: number
  /** The slot's centre on the display canvas. */
  x: number
}

interface BarPlace {
  e: KLinePoint | undefined
  x: number
}

/** The centre of a slot, in panel pixels; any index will do. */
export function getXValueByIdx(idx: number, panel: _PanelParam | undefined): number {
  if (!panel) return -100
  return panel.width - panel.y_axis.width + panel.xOffset - idx * panel.wItem
}

/** The slot under a panel x. The boundary to the newer slot still belongs to it. */
export function getXaxisIdx(x: number, panel: _PanelParam | undefined): SlotPlace {
  if (!panel) return { idx: -1, x }
  const slots = (getXValueByIdx(0, panel) + panel.wItem / 2 - x) / panel.wItem
  // Binary fractions may put a boundary just on the wrong side.
  const idx = Math.floor(slots + 1e-9)
  return { idx, x: getXValueByIdx(idx, panel) + panel.x }
}

/** The bar under a panel x. Right of the first visible slot and left of the panel there is none, and x stays as given. */
export function getElementByX(x: number, panel: _PanelParam): BarPlace {
  const slot = getXaxisIdx(x, panel)
  const isVisible = slot.idx >= getFirstElementIdx(panel) && slot.x - panel.x + panel.wItem > 0
  return isVisible ? { e: getElement(slot.idx, panel), x: slot.x } : { e: undefined, x: x + panel.x }
}

/** The same in the frame of the panel's chart, for panels that have no bars of their own. */
export function commom_getElementByX(x: number, panel: _PanelParam): BarPlace {
  return getElementByX(x, webChart_GetMainPanelByPanel(panel) ?? panel)
}

export function webChart_getTimeStampByXInPanel(x: number, panel: _PanelParam | undefined): TimeSlot {
  if (!panel) return { s: 0, e: 0 }
  const { idx } = getXaxisIdx(x, panel)
  return getTimestampInPanel(idx, panel, getElement(idx, panel))
}

/** The centre, or the index, of the slot that holds a time; "N/A" for a time that the axis doesn't have. */
export function webChart_getXInPanelByTimeStamp(
  time: number,
  panel: _PanelParam | undefined,
  returnIndex = false,
): number | 'N/A' {
  const main = webChart_GetMainPanelByPanel(panel)
  const idx = main && indexOfTime(time, main)
  if (idx === undefined) return 'N/A'
  return returnIndex ? idx : getXValueByIdx(idx, main)
}

function indexOfTime(time: number, main: _PanelParam): number | undefined {
  const bars = barsOfPanel(main)
  const newest = bars[0]
  const oldest = bars.at(-1)
  if (newest && oldest) {
    if (time < oldest.t) return bars.length - 1 + Math.floor((oldest.t - time) / getPeriodDate(main.period).v)
    // A tick's bar may end when it begins.
    if (time < newest.te || time === newest.t) return findBarIndexByTime(bars, time)
  }
  return indexOfFutureTime(time, main.x_stand_array)
}

/** `slots` begins with the newest bar's own, index 0. */
function indexOfFutureTime(time: number, slots: readonly TimeSlot[]): number | undefined {
  if (time === slots[0]?.e) return -1
  let from = 0
  let to = slots.length
  while (from < to) {
    const middle = (from + to) >> 1
    if (slots[middle].s <= time) from = middle + 1
    else to = middle
  }
  let position = from - 1
  // Hour slots run on to the full hour and may reach into the next session: the earlier one holds the time.
  while (position > 0 && slots[position - 1].e > time) position--
  return slots[position]?.e > time ? 0 - position : undefined
}

/** The panels that move with a panel: its main panel, then the main panel's other children. */
export function getNeedSyncPanelArray(panel: _PanelParam): _PanelParam[] {
  const main = webChart_GetMainPanelByPanel(panel)
  return main ? [main, ...main.child.filter((child) => child.name !== panel.name)] : []
}

/** Keeps the newest bar from leaving to the left and the oldest from leaving to the right. */
export function limitPanelParamXOffset(panel: _PanelParam): void {
  // On a page that the host has not shown yet nothing has a width; limits would scroll the newest bars away.
  if (panel.width <= 0) return
  const low = 1.5 * panel.wItem - plotWidth(panel)
  const high = (barsOfPanel(panel).length - 2.5) * panel.wItem
  panel.xOffset = Math.min(Math.max(panel.xOffset, low), high)
  setToNewBtnDisplay(panel)
}

const panelsWithPendingButton = new WeakSet<_PanelParam>()

/** Shows the to-newest button while the newest bar is out of sight or not loaded. A drag asks often; one timer serves it. */
export function setToNewBtnDisplay(panel: _PanelParam): void {
  if (panelsWithPendingButton.has(panel)) return
  panelsWithPendingButton.add(panel)
  setTimeout(() => {
    panelsWithPendingButton.delete(panel)
    const main = webChart_GetMainPanelByPanel(panel)
    const button = main && parentBoxInfoMap[main.name]?.el.querySelector<HTMLElement>('.to-new')
    if (button) button.style.display = panel.xOffset >= 0 || page.hasNewerBars?.() ? 'flex' : 'none'
  }, 100)
}

/** Sets the scroll position of a main panel from outside; a drag under way takes a new reference point. */
export function webChart_SetMainPanelXOffset(panel: _PanelParam, xOffset: number): void {
  for (const each of [panel, ...panel.child]) {
    each.xOffset = xOffset
    each.xOffset_prev = xOffset
  }
  engine.customXOffset = true
  setToNewBtnDisplay(panel)
}

/** One step of a drag, `dx` and `dy` from where it began. A finger moving right shows older bars. */
export function webChart_ChangePanelDisplayArea(panel: _PanelParam, dx: number, dy: number): true {
  panel.yOffset = panel.y_axis.fixed ? 0 : panel.yOffset_prev + dy
  panel.xOffset = panel.xOffset_prev + dx
  limitPanelParamXOffset(panel)
  for (const other of getNeedSyncPanelArray(panel)) other.xOffset = panel.xOffset
  return true
}

/** The end of a drag: the next one starts from here. */
export function webChart_EndChangeElemntPos(panel: _PanelParam): void {
  if (panel.y_axis.fixed) panel.yOffset = 0
  panel.yOffset_prev = panel.yOffset
  panel.xOffset_prev = panel.xOffset
  for (const other of getNeedSyncPanelArray(panel)) other.xOffset_prev = panel.xOffset
}

/** Places a panel inside its chart's box. */
export function webChart_ChangePanelSize(
  panel: _PanelParam,
  x: number,
  y: number,
  width: number,
  height: number,
): void {
  const main = webChart_GetMainPanelByPanel(panel)
  const box = main && parentBoxInfoMap[main.name]?.el
  panel.relativeX = x
  panel.relativeY = y
  panel.x = x + (box ? box.offsetLeft + box.clientLeft : 0)
  panel.y = y + (box ? box.offsetTop + box.clientTop : 0)
  panel.width = width
  panel.height = height
  webchartSetCanvasPixelRatio(panel.offscreenCanvas, { width, height })
  if (panel.canvasWrap) {
    Object.assign(panel.canvasWrap.style, {
      left: `${x}px`,
      top: `${y}px`,
      width: `${width}px`,
      height: `${height}px`,
    })
  }
  // Hit shapes are kept in panel pixels.
  for (const obj of webChart_GetAllDrawIndexFromPanel(main?.name ?? panel.name)) {
    if (isIndexType(obj)) delete objSelAssistMap[obj.name]
  }
  limitPanelParamXOffset(panel)
}

/** Zooms by one level, or to `rateLevel`, and keeps the time under the anchor (a display x; -1: the right edge) in place. */
export function webChart_ChangePanelRateLevel(
  panel: _PanelParam,
  enlarge: boolean,
  anchor = -1,
  options: { rateLevel?: number | null } = {},
): void {
  const level = webchart_getkLineWidth_by_rateLevel(options.rateLevel ?? panel.rateLevel + (enlarge ? 1 : -1))
  const rate = level.wItem / panel.wItem
  const fromRightEdge = anchor === -1 ? 0 : plotWidth(panel) - (anchor - panel.x)
  panel.rateLevel = level.rateLevel
  panel.wItem = level.wItem
  panel.wItemRect = level.wItemRect
  panel.xOffset = (panel.xOffset + fromRightEdge) * rate - fromRightEdge
  limitPanelParamXOffset(panel)
  panel.xOffset_prev = panel.xOffset
  const { rateLevel, wItem, wItemRect, xOffset, xOffset_prev } = panel
  for (const other of getNeedSyncPanelArray(panel)) {
    Object.assign(other, { rateLevel, wItem, wItemRect, xOffset, xOffset_prev })
  }
}
