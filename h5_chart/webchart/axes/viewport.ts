/**
 * Converts between slots, times and x positions, and scrolls, zooms and resizes panels. A main panel and its sub-panels
 * always move together.
 *
 * Slot 0 contains the newest bar. Its centre is `xOffset` px to the right of the plot area's right edge. Each older
 * slot is `wItem` px further to the left. Future slots have negative indices.
 */
import { barsOfPanel, findBarIndexByTime, getElement, getFirstElementIdx, isTickPeriod } from '../bars/barStore'
import { getTimestampInPanel } from '../bars/futureSlots'
import { countSlots, slotAtDistance } from '../bars/slotCount'
import { webchartSetCanvasPixelRatio } from '../state/canvas'
import { engine, objSelAssistMap, parentBoxInfoMap } from '../state/engine'
import { webChart_GetAllDrawIndexFromPanel, webChart_GetMainPanelByPanel } from '../state/lookups'
import { plotWidth } from '../state/plot'
import type { _PanelParam, KLinePoint, TimeSlot } from '../state/records'
import { getPeriodDate } from '../time/periodCodes'
import { page } from '../vocabulary/page'
import { isIndexType } from '../vocabulary/toolTypes'
import { webchart_getkLineWidth_by_rateLevel } from '../vocabulary/zoomLevels'

interface SlotPosition {
  idx: number
  /** The centre of the slot on the display canvas. */
  x: number
}

/**
 * Returns the centre of a slot in panel pixels. The index can be that of any past or future slot. It is 0 for the
 * newest bar, and grows to the left.
 */
export function getXValueByIdx(idx: number, panel: _PanelParam | undefined): number {
  if (!panel) return -100
  return panel.width - panel.y_axis.width + panel.xOffset - idx * panel.wItem
}

/**
 * Returns the slot at an x position of the panel, and the slot's centre on the display canvas. The border between two
 * slots belongs to the older one.
 */
export function getXaxisIdx(x: number, panel: _PanelParam | undefined): SlotPosition {
  if (!panel) return { idx: -1, x }
  // Counted in slots, from the right edge of slot 0 to the left.
  const slotDistance = (getXValueByIdx(0, panel) + panel.wItem / 2 - x) / panel.wItem
  // Without the small addition, rounding errors could assign the border between two slots to the newer one.
  const idx = Math.floor(slotDistance + 1e-9)
  return { idx, x: getXValueByIdx(idx, panel) + panel.x }
}

/**
 * Returns the bar at an x position of the panel, and the centre of its slot on the display canvas. Outside the visible
 * slots, there is no bar, and the result contains the x position itself.
 */
export function getElementByX(x: number, panel: _PanelParam) {
  const slot = getXaxisIdx(x, panel)
  // Indexes grow to the left.
  const isLeftOfPriceAxis = slot.idx >= getFirstElementIdx(panel)
  // The centre of a slot at the left edge can be outside the panel, but by less than a slot.
  const isRightOfLeftEdge = slot.x - panel.x > -panel.wItem
  if (!isLeftOfPriceAxis || !isRightOfLeftEdge) return { e: undefined, x: x + panel.x }
  return { e: getElement(slot.idx, panel), x: slot.x }
}

/** Like `getElementByX`, but also works for sub-panels, as it uses the bars and the position of their main panel. */
export function commom_getElementByX(x: number, panel: _PanelParam) {
  return getElementByX(x, webChart_GetMainPanelByPanel(panel) ?? panel)
}

/** Returns the start and end time of the slot at an x position of the panel. */
export function webChart_getTimeStampByXInPanel(x: number, panel: _PanelParam | undefined): TimeSlot {
  if (!panel) return { s: 0, e: 0 }
  const { idx } = getXaxisIdx(x, panel)
  return getTimestampInPanel(idx, panel, getElement(idx, panel))
}

/**
 * Returns the centre of the slot that contains a time, or with `returnIndex` the index of this slot. A time between two
 * bars belongs to the earlier one. "N/A" if no slot contains the time.
 */
export function webChart_getXInPanelByTimeStamp(
  time: number,
  panel: _PanelParam | undefined,
  returnIndex = false,
): number | 'N/A' {
  const main = webChart_GetMainPanelByPanel(panel)
  const idx = main && (indexOfPastTime(time, main) ?? indexOfFutureTime(time, main.x_stand_array))
  if (idx === undefined) return 'N/A'
  return returnIndex ? idx : getXValueByIdx(idx, main)
}

/**
 * Returns the index of the slot for a time, for points of drawings. Unlike with `webChart_getXInPanelByTimeStamp`, each
 * future time has a slot: in a break in trading, the one before the break, as between two bars. Before the oldest bar and
 * after the last prepared slot, the slots follow from the trading hours. Undefined while the chart is empty.
 */
export function indexOnEndlessAxis(time: number, panel: _PanelParam): number | undefined {
  const main = webChart_GetMainPanelByPanel(panel)
  if (!main) return undefined
  const bars = barsOfPanel(main)
  const oldestBar = bars.at(-1)
  if (oldestBar && time < oldestBar.t) return bars.length - 1 - countSlots(oldestBar.t, time, main)
  const pastIndex = indexOfBarAt(time, bars)
  if (pastIndex !== undefined) return pastIndex

  const lastSlot = lastKnownSlot(main)
  if (!lastSlot) return undefined
  if (time >= lastSlot.s) return lastSlot.idx - countSlots(lastSlot.s, time, main)
  return 0 - findStartedSlot(main.x_stand_array, time)
}

/** Returns the slot of an index that `indexOnEndlessAxis` has returned. */
export function slotOnEndlessAxis(idx: number, panel: _PanelParam): TimeSlot {
  const main = webChart_GetMainPanelByPanel(panel)
  const lastSlot = main && lastKnownSlot(main)
  if (!lastSlot) return getTimestampInPanel(idx, panel)

  const bars = barsOfPanel(main)
  if (idx < lastSlot.idx) return slotAtDistance(lastSlot.s, lastSlot.idx - idx, main)
  const isBeforeBars = bars.length > 0 && idx >= bars.length
  if (isBeforeBars) return slotAtDistance(bars[bars.length - 1].t, bars.length - 1 - idx, main)
  return getTimestampInPanel(idx, panel)
}

/**
 * Returns the index and the start of the last slot that is known. On a tick chart, this is the newest tick, because live
 * ticks don't arrive at the times of the prepared slots.
 */
function lastKnownSlot(panel: _PanelParam): { idx: number; s: number } | undefined {
  if (isTickPeriod(panel.period)) {
    const newestTick = barsOfPanel(panel)[0]
    return newestTick && { idx: 0, s: newestTick.t }
  }
  const slots = panel.x_stand_array
  return slots.length > 0 ? { idx: 1 - slots.length, s: slots[slots.length - 1].s } : undefined
}

/**
 * Returns the index of the bar for a time, or of a slot before the oldest bar. Undefined for a time after the newest bar,
 * and without bars.
 */
function indexOfPastTime(time: number, panel: _PanelParam): number | undefined {
  const bars = barsOfPanel(panel)
  const oldestBar = bars.at(-1)
  // Older slots begin a whole number of periods before the oldest bar. A time between two of these starts counts as the
  // later start.
  if (oldestBar && time < oldestBar.t) {
    return bars.length - 1 + Math.floor((oldestBar.t - time) / getPeriodDate(panel.period).v)
  }
  return indexOfBarAt(time, bars)
}

/** Returns the index of the bar for a time that isn't before the oldest bar. Undefined after the newest bar. */
function indexOfBarAt(time: number, bars: readonly KLinePoint[]): number | undefined {
  const newestBar = bars.at(0)
  if (!newestBar) return undefined
  // A bar of the Tick period can end at the time when it begins.
  const isWithinBars = time < newestBar.te || time === newestBar.t
  return isWithinBars ? findBarIndexByTime(bars, time) : undefined
}

/**
 * Returns the index of the slot that contains a time: 0 for the newest bar, -1 for the first future slot, and so on.
 * `slots` begins with the slot of the newest bar.
 */
function indexOfFutureTime(time: number, slots: readonly TimeSlot[]): number | undefined {
  // The end of the newest bar belongs to the next slot, even if that slot begins later, after a break in trading.
  if (time === slots[0]?.e) return -1
  let position = findStartedSlot(slots, time)
  // An hour slot can extend into the next session, and then contains the time instead of the next slot.
  while (slots[position - 1]?.e > time) position--
  // `-position` would be -0 for the newest bar.
  return slots[position]?.e > time ? 0 - position : undefined
}

/** Returns the position of the last slot that begins at `time` or earlier, or -1 if there is none. */
function findStartedSlot(slots: readonly TimeSlot[], time: number): number {
  // A binary search for the first slot that begins later.
  let from = 0
  let to = slots.length
  while (from < to) {
    const middle = (from + to) >> 1
    if (slots[middle].s > time) to = middle
    else from = middle + 1
  }
  return from - 1
}

/** Returns the panels that move together with a panel: its main panel, and the other sub-panels. */
export function getNeedSyncPanelArray(panel: _PanelParam): _PanelParam[] {
  const main = webChart_GetMainPanelByPanel(panel)
  if (!main) return []
  const otherSubPanels = main.child.filter(({ name }) => name !== panel.name)
  return [main, ...otherSubPanels]
}

/** Returns the scroll position at which the newest bar is 1.5 slots from the left edge. */
const minXOffset = (panel: _PanelParam): number => 1.5 * panel.wItem - plotWidth(panel)

/**
 * Limits the scroll position, so that the newest bar can't leave the panel on the left, and the oldest bar can't
 * leave the panel on the right.
 */
export function limitPanelParamXOffset(panel: _PanelParam): void {
  // A panel has no width before the host shows the page. The limits would then scroll the newest bars out of view.
  if (panel.width <= 0) return
  // The centre of bar i is at plotWidth + xOffset - i * wItem. The newest bar stops 1.5 slots before the left edge, the
  // oldest bar 1.5 slots before the right edge.
  const oldestIndex = barsOfPanel(panel).length - 1
  const maxOffset = (oldestIndex - 1.5) * panel.wItem
  panel.xOffset = Math.min(Math.max(panel.xOffset, minXOffset(panel)), maxOffset)
  setToNewBtnDisplay(panel)
}

const panelsWithPendingButton = new WeakSet<_PanelParam>()

/**
 * Shows the button for scrolling to the newest bar, unless this bar is loaded and visible. The button changes after 100
 * ms. Calls until then have no effect, as a drag makes many of them.
 */
export function setToNewBtnDisplay(panel: _PanelParam): void {
  if (panelsWithPendingButton.has(panel)) return
  panelsWithPendingButton.add(panel)
  setTimeout(() => {
    panelsWithPendingButton.delete(panel)
    const button = boxOfPanel(panel)?.querySelector<HTMLElement>('.to-new')
    if (!button) return
    // From 0, at least half of the newest bar is hidden behind the price axis.
    const isNeeded = panel.xOffset >= 0 || page.hasNewerBars?.()
    button.style.display = isNeeded ? 'flex' : 'none'
  }, 100)
}

/** Returns the element that contains all panels of a chart. */
function boxOfPanel(panel: _PanelParam): HTMLElement | undefined {
  const main = webChart_GetMainPanelByPanel(panel)
  return main && parentBoxInfoMap[main.name]?.el
}

/** Scrolls a main panel and its sub-panels to a position. A drag in progress continues from there. */
export function webChart_SetMainPanelXOffset(panel: _PanelParam, xOffset: number): void {
  for (const chartPanel of [panel, ...panel.child]) {
    chartPanel.xOffset = xOffset
    chartPanel.xOffset_prev = xOffset
  }
  engine.customXOffset = true
  setToNewBtnDisplay(panel)
}

/** Scrolls a chart back if its newest bar has left it on the left. Call when the plots have become narrower. */
export function scrollBackToNewestBar(mainPanel: _PanelParam): void {
  const minOffset = minXOffset(mainPanel)
  if (mainPanel.width > 0 && mainPanel.xOffset < minOffset) webChart_SetMainPanelXOffset(mainPanel, minOffset)
}

/**
 * Scrolls a chart during a drag. `dx` and `dy` are the distances from the start of the drag. A drag to the right shows
 * older bars.
 */
export function webChart_ChangePanelDisplayArea(panel: _PanelParam, dx: number, dy: number): true {
  // With `fixed`, the price scale adapts to the visible bars, so it can't be scrolled.
  panel.yOffset = panel.y_axis.fixed ? 0 : panel.yOffset_prev + dy
  panel.xOffset = panel.xOffset_prev + dx
  limitPanelParamXOffset(panel)
  for (const syncedPanel of getNeedSyncPanelArray(panel)) syncedPanel.xOffset = panel.xOffset
  return true
}

/** Call at the end of a drag. The next drag starts from the current position. */
export function webChart_EndChangeElemntPos(panel: _PanelParam): void {
  if (panel.y_axis.fixed) panel.yOffset = 0
  panel.yOffset_prev = panel.yOffset
  panel.xOffset_prev = panel.xOffset
  for (const syncedPanel of getNeedSyncPanelArray(panel)) syncedPanel.xOffset_prev = panel.xOffset
}

/** Sets the position and size of a panel within the box of its chart. */
export function webChart_ChangePanelSize(panel: _PanelParam, x: number, y: number, width: number, height: number) {
  const box = boxOfPanel(panel)
  panel.relativeX = x
  panel.relativeY = y
  panel.x = x + (box ? box.offsetLeft + box.clientLeft : 0)
  panel.y = y + (box ? box.offsetTop + box.clientTop : 0)
  panel.width = width
  panel.height = height
  webchartSetCanvasPixelRatio(panel.offscreenCanvas, { width, height })
  if (panel.canvasWrap) {
    const position = { left: `${x}px`, top: `${y}px`, width: `${width}px`, height: `${height}px` }
    Object.assign(panel.canvasWrap.style, position)
  }
  // The recorded hit shapes of indicators are in panel pixels, and don't fit the new size.
  const mainPanelName = webChart_GetMainPanelByPanel(panel)?.name ?? panel.name
  for (const obj of webChart_GetAllDrawIndexFromPanel(mainPanelName)) {
    if (isIndexType(obj)) delete objSelAssistMap[obj.name]
  }
  limitPanelParamXOffset(panel)
}

/**
 * Zooms in or out by one level, or to `rateLevel`. The time at `anchorX` stays in place. `anchorX` is an x position on
 * the display canvas, or -1 for the right edge of the plot area.
 */
export function webChart_ChangePanelRateLevel(
  panel: _PanelParam,
  enlarge: boolean,
  anchorX = -1,
  options: { rateLevel?: number | null } = {},
): void {
  const neighbouringLevel = panel.rateLevel + (enlarge ? 1 : -1)
  const { rateLevel, wItem, wItemRect } = webchart_getkLineWidth_by_rateLevel(options.rateLevel ?? neighbouringLevel)
  const zoomRatio = wItem / panel.wItem
  Object.assign(panel, { rateLevel, wItem, wItemRect })
  // Distances in px, positive if the second place is further right. `xOffset` leads from the right edge to the newest
  // bar. The zoom only changes the distance between the anchor and the newest bar.
  const anchorToRightEdge = anchorX === -1 ? 0 : plotWidth(panel) - (anchorX - panel.x)
  const anchorToNewestBar = anchorToRightEdge + panel.xOffset
  panel.xOffset = anchorToNewestBar * zoomRatio - anchorToRightEdge
  limitPanelParamXOffset(panel)

  const newState = { rateLevel, wItem, wItemRect, xOffset: panel.xOffset, xOffset_prev: panel.xOffset }
  for (const chartPanel of [panel, ...getNeedSyncPanelArray(panel)]) Object.assign(chartPanel, newState)
}
