/**
 * Adds loaded and live bars to the series of an overlaid symbol. Each of its bars is painted in the slot with the same
 * index, so the series needs one bar for each slot of the chart's own bars.
 */
import { engine } from '../state/engine'
import type { _PanelParam, KLinePoint, TimeSlot } from '../state/records'
import { changeSince, getPointObj, webChart_GetSuperpositionPoints } from './barStore'
import { getTimestampInPanel } from './futureSlots'
import { flatPrices } from './liveBar'
import { mergeBars } from './mergeBars'

/**
 * Adds a batch of bars, each as an array of values (see `getPointObj`). With `type` 0, the batch is older than the
 * series, otherwise newer.
 */
export function webChart_addSuperpositionPoints(
  panel: _PanelParam,
  symbolId: string,
  batch: readonly (readonly number[])[],
  type?: number,
): void {
  if (batch.length === 0) return
  const bars = webChart_GetSuperpositionPoints(panel.name, symbolId)
  const isOlder = type === 0
  const keepAll = true
  mergeBars(bars, batch.map(getPointObj), isOlder, keepAll)
  engine.need_refresh = true
}

/** Like `addLiveOverlayBar`, but the bar is an array of values (see `getPointObj`). */
export function webChart_addNewSuperpositionPoints(
  panel: _PanelParam | undefined,
  symbolId: string,
  barValues: readonly number[],
): void {
  if (panel) addLiveOverlayBar(panel, symbolId, getPointObj(barValues))
}

/**
 * Adds a live bar to the slot that contains its time. Ignores a bar that belongs neither to the slot of the newest bar
 * nor to the next one.
 */
export function addLiveOverlayBar(panel: _PanelParam, symbolId: string, liveBar: KLinePoint): void {
  const bars = webChart_GetSuperpositionPoints(panel.name, symbolId)
  if (bars.length === 0) return
  const [newestBar, previousBar] = bars
  // Index 0 is the slot of the chart's newest bar, -1 the next slot.
  const currentSlot = getTimestampInPanel(0, panel)
  const nextSlot = getTimestampInPanel(-1, panel)

  if (isInSlot(liveBar, currentSlot)) {
    // The chart's own symbol may have opened this slot while the overlaid symbol has no bar in it yet.
    const isSlotEmpty = newestBar.te <= currentSlot.s
    if (isSlotEmpty) bars.unshift(firstBarInSlot(newestBar, liveBar, currentSlot))
    else bars[0] = mergedBar(newestBar, liveBar, currentSlot, previousBar?.c)
  } else if (isInSlot(liveBar, nextSlot)) {
    // The overlaid symbol may have opened this slot while the chart's own symbol has no bar in it yet.
    const isSlotOpen = newestBar.t >= nextSlot.s
    if (isSlotOpen) bars[0] = mergedBar(newestBar, liveBar, nextSlot, previousBar?.c)
    else bars.unshift(firstBarInSlot(newestBar, liveBar, nextSlot))
  }
}

const isInSlot = ({ t }: KLinePoint, { s, e }: TimeSlot): boolean => s <= t && t < e

function firstBarInSlot(previousBar: KLinePoint, liveBar: KLinePoint, { s, e }: TimeSlot): KLinePoint {
  const price = liveBar.c
  return { ...liveBar, t: s, te: e, ...flatPrices(price), ...changeSince(previousBar.c, price) }
}

function mergedBar(bar: KLinePoint, liveBar: KLinePoint, { s, e }: TimeSlot, previousClose?: number): KLinePoint {
  const { c: price, v, a } = liveBar
  const prices = { o: bar.o, h: Math.max(bar.h, price), l: Math.min(bar.l, price), c: price }
  return { t: s, te: e, ...prices, v, a, ...changeSince(previousClose, price) }
}
