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
  const price = liveBar.c

  const containsLiveBar = ({ s, e }: TimeSlot): boolean => s <= liveBar.t && liveBar.t < e
  const currentSlot = getTimestampInPanel(0, panel)
  const isInCurrentSlot = containsLiveBar(currentSlot)
  // Index 0 is the slot of the chart's newest bar, -1 the next slot.
  const slot = isInCurrentSlot ? currentSlot : getTimestampInPanel(-1, panel)
  if (!containsLiveBar(slot)) return

  // The chart's own symbol may already have a bar in this slot while the overlaid symbol has none.
  const isNewBar = !isInCurrentSlot || newestBar.te <= slot.s
  const times = { t: slot.s, te: slot.e }
  if (isNewBar) {
    bars.unshift({ ...liveBar, ...times, ...flatPrices(price), ...changeSince(newestBar.c, price) })
    return
  }
  const { o, h, l } = newestBar
  const prices = { o, h: Math.max(h, price), l: Math.min(l, price), c: price }
  bars[0] = { ...times, ...prices, v: liveBar.v, a: liveBar.a, ...changeSince(previousBar?.c, price) }
}
