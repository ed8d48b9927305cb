/** Merging the pages of history that the app loads into a chart. */
import { countMergedPage, findBarIndexByTime, isTickPeriod, webChart_GetPanelPoints } from '../bars/barStore'
import { tryNeedMoreFutureTradingTimeInXAaxis } from '../bars/futureSlots'
import { _set_panel_default_newPrice_options } from '../bars/lastPrice'
import { mergeBars } from '../bars/mergeBars'
import { anchorBrushStroke } from '../objects/drawObj'
import { webChart_GetAllDrawIndexFromPanel } from '../state/lookups'
import type { _PanelParam, KLinePoint } from '../state/records'
import { isBrushStroke } from '../vocabulary/toolFacts'

/**
 * Merges a page, newest bar first: an older one with `type` 0, else a newer one. A page that lies inside what is stored
 * is refused, unless the push socket was cut off (`wsDisConnectTime`) and bars may be missing in between.
 */
export function webChart_addPoints(
  panel: _PanelParam | undefined,
  page: KLinePoint[] | undefined,
  type?: number,
  wsDisConnectTime?: number | null,
): void {
  if (!panel || !page?.length) return
  const bars = webChart_GetPanelPoints(panel.name)
  const isFirst = bars.length === 0
  const isOlder = type === 0
  if (!isFirst && !wsDisConnectTime && isInside(bars, page)) return

  for (const bar of page) bar.a ??= bar.to
  mergePage(bars, page, isOlder, isTickPeriod(panel.period))
  countMergedPage(bars)
  // An older page tells nothing of the last price, and a bar has no quotes: those of the last tick stay.
  if (isFirst || !isOlder) {
    _set_panel_default_newPrice_options(panel)
    // What the live feed noted down about slots belongs to the newest bar before this page.
    panel._load_one_line_time_s = undefined
    panel.idx0_timestamp = bars[0].t
    tryNeedMoreFutureTradingTimeInXAaxis(panel, true)
  }
  for (const drawing of webChart_GetAllDrawIndexFromPanel(panel.name)) {
    if (isBrushStroke(drawing)) anchorBrushStroke(drawing, panel)
  }
}

const isInside = (bars: readonly KLinePoint[], page: readonly KLinePoint[]): boolean =>
  page[0].te <= bars[0].te && page[page.length - 1].t >= bars[bars.length - 1].t

function mergePage(bars: KLinePoint[], page: KLinePoint[], isOlder: boolean, isTick: boolean): void {
  // The caller counts on this: its list tells how many bars were added.
  if (isOlder && bars.at(-1)?.t === page[0].t) page.shift()
  if (page.length === 0) return
  if (!isOlder && isTick) dropRepeatedTicks(bars, page)
  mergeBars(bars, page, isOlder, isTick)
}

/** Several ticks may share a time, so repeated ones are told by their number: as many as the page has, from its oldest on. */
function dropRepeatedTicks(bars: KLinePoint[], page: readonly KLinePoint[]): void {
  const oldest = page[page.length - 1].t
  const end = findBarIndexByTime(bars, oldest - 1)
  if (bars[end - 1]?.t !== oldest) return
  const begin = Math.max(end - page.length, 0)
  bars.splice(begin, end - begin)
}
