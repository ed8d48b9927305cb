/** Merges batches of older or newer bars, which the page has loaded, into the bars of a chart. */
import { findBarIndexByTime, increaseSeriesVersion, isTickPeriod, webChart_GetPanelPoints } from '../bars/barStore'
import { tryNeedMoreFutureTradingTimeInXAaxis } from '../bars/futureSlots'
import { _set_panel_default_newPrice_options } from '../bars/lastPrice'
import { mergeBars } from '../bars/mergeBars'
import { anchorBrushStroke } from '../objects/drawObj'
import { webChart_GetAllDrawIndexFromPanel } from '../state/lookups'
import type { _PanelParam, KLinePoint } from '../state/records'
import { isBrushStroke } from '../vocabulary/toolFacts'

/**
 * Merges a batch of bars, sorted from newest to oldest. With `direction` 0, the batch is older than the stored bars,
 * otherwise newer.
 *
 * A batch within the range of the stored bars is ignored, unless ticks may have been missed since `wsDisConnectTime`:
 * bars may then be missing within that range. The batch then also replaces the stored bars after this time that overlap
 * its own bars.
 */
export function webChart_addPoints(
  panel: _PanelParam | undefined,
  batch: KLinePoint[] | undefined,
  direction?: number,
  wsDisConnectTime?: number | null,
): void {
  if (!panel || !batch?.length) return
  const bars = webChart_GetPanelPoints(panel.name)
  if (!wsDisConnectTime && isBatchStored(bars, batch)) return

  // Both fields are the turnover. Bars that are made from ticks have it only in `a`.
  for (const bar of batch) bar.a ??= bar.to
  const isFirstBatch = bars.length === 0
  const isOlder = direction === 0
  const isTick = isTickPeriod(panel.period)
  if (wsDisConnectTime && !isTick) removeRepeatedBars(bars, batch, wsDisConnectTime)
  mergeBatch(bars, batch, isOlder, isTick)
  increaseSeriesVersion(bars)
  if (isFirstBatch || !isOlder) updateNewestBar(panel, bars[0])
  for (const drawing of webChart_GetAllDrawIndexFromPanel(panel.name)) {
    if (isBrushStroke(drawing)) anchorBrushStroke(drawing, panel)
  }
}

/** Whether a batch lies within the range of the stored bars. */
function isBatchStored(bars: readonly KLinePoint[], batch: readonly KLinePoint[]): boolean {
  if (bars.length === 0) return false
  return batch[0].te <= bars[0].te && batch[batch.length - 1].t >= bars[bars.length - 1].t
}

/**
 * Updates the last price and the future slots of a chart to a new newest bar. Don't call it for older bars: the last
 * price would lose the bid and the ask of the last tick, which bars don't have.
 */
function updateNewestBar(panel: _PanelParam, newestBar: KLinePoint): void {
  _set_panel_default_newPrice_options(panel)
  // Resets this field, because the live feed has set it for the previous newest bar.
  panel._load_one_line_time_s = undefined
  panel.idx0_timestamp = newestBar.t
  tryNeedMoreFutureTradingTimeInXAaxis(panel, true)
}

/** Merges a batch with at least one bar. */
function mergeBatch(bars: KLinePoint[], batch: KLinePoint[], isOlder: boolean, isTick: boolean): void {
  const repeatsOldestBar = isOlder && bars.at(-1)?.t === batch[0].t
  if (repeatsOldestBar) {
    // Removes the repeated bar from the caller's array, because the caller takes the array's length as the number of
    // added bars.
    batch.shift()
    if (batch.length === 0) return
  }
  if (!isOlder && isTick) removeRepeatedTicks(bars, batch)
  mergeBars(bars, batch, isOlder, isTick)
}

/**
 * Removes the stored bars that begin after `from` and overlap a bar of the batch. Others stay, because the service may
 * lack the last closed bar for a moment.
 */
function removeRepeatedBars(bars: KLinePoint[], batch: readonly KLinePoint[], from: number): void {
  for (let i = findBarIndexByTime(bars, from) - 1; i >= 0; i--) {
    const { t, te } = bars[i]
    if (batch.some((bar) => bar.t < te && t < bar.te)) bars.splice(i, 1)
  }
}

/**
 * Removes the stored ticks that a newer batch repeats. They can't be found by their times, because several ticks may
 * have the same time. So this function removes as many ticks as the batch contains, from the time of its oldest tick
 * on.
 */
function removeRepeatedTicks(storedTicks: KLinePoint[], batch: readonly KLinePoint[]): void {
  const oldestTime = batch[batch.length - 1].t
  // The list is sorted from new to old: first newer ticks, then repeated ones, then those that are older than the
  // batch.
  const olderTicksIndex = findBarIndexByTime(storedTicks, oldestTime - 1)
  const hasRepeatedTicks = storedTicks[olderTicksIndex - 1]?.t === oldestTime
  if (!hasRepeatedTicks) return
  const repeatedCount = Math.min(batch.length, olderTicksIndex)
  storedTicks.splice(olderTicksIndex - repeatedCount, repeatedCount)
}
