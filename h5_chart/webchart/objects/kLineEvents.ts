/**
 * Stores the events of symbols (economic data, dividends, reports …) by main panel. The event markers show them at
 * their bars.
 */
import { _drawObjArray, createNameMap } from '../state/engine'
import { webChart_GetPanelParamByName } from '../state/lookups'
import type { _PanelParam, KLinePoint } from '../state/records'
import { services } from '../state/services'
import { DAY, HOUR, MINUTE } from '../time/lengths'
import { exchangeOffset } from '../time/zones'
import { type KLineEventType, kLineEventType } from '../vocabulary/enumerations'
import { isKLineEvent } from '../vocabulary/toolTypes'
import { webChart_CalcIndexData } from './indicatorResults'

export interface KLineEventItem {
  type: KLineEventType
  time: number
  subType?: unknown[]
  [field: string]: unknown
}

export const kLineEventMap = createNameMap<KLineEventItem[]>()

/** Types of events that have a date, but no time of day. */
const allDayEventTypes: readonly number[] = [kLineEventType.SHARE_BONUS, kLineEventType.DISSOLVE, kLineEventType.REPORT]

/** Future events are returned up to this time after the newest bar, in ms. */
const futureRangeMs = 15 * DAY

/**
 * Adds events to those of a chart. The chart loses all its events when it gets other bars, for example those of another
 * period. Add them again then.
 */
export function webChart_addKLineEventList(panelName: string, events: readonly KLineEventItem[]): void {
  const panel = webChart_GetPanelParamByName(panelName)
  if (panel) moveToFirstBars(events, panel)
  kLineEventMap[panelName] ??= []
  kLineEventMap[panelName].push(...events)
  const eventLayer = _drawObjArray.find((obj) => isKLineEvent(obj) && obj.belong === panelName)
  if (!eventLayer || !panel) return
  webChart_CalcIndexData(eventLayer, panel, true)
  services.refreshNow()
}

/**
 * Moves events that have no time of day to the first bar of their day. Without a known time zone of the exchange, for
 * example before its trading hours have arrived, events keep their times.
 */
function moveToFirstBars(events: readonly KLineEventItem[], panel: _PanelParam): void {
  // The codes of periods of minutes (M5) and hours (H1). Codes of months (MN1) match, too, but in their long bars, the
  // time of day doesn't matter.
  const hasSeveralBarsPerDay = /^[MH]/.test(panel.period)
  const { trading_session: session } = panel
  if (!hasSeveralBarsPerDay || !session.timezone) return
  for (const event of events) {
    if (allDayEventTypes.includes(event.type)) event.time = startOfDay(event.time, exchangeOffset(event.time, session))
  }
}

/** Sets the hour and minute of a time to 0 in the time zone with the offset `offsetHours`. The seconds stay. */
function startOfDay(time: number, offsetHours: number): number {
  const localTime = time + offsetHours * HOUR
  const startOfLocalMinute = Math.floor(localTime / MINUTE) * MINUTE
  const startOfLocalDay = Math.floor(localTime / DAY) * DAY
  return time - (startOfLocalMinute - startOfLocalDay)
}

/**
 * Returns the events of a panel. With `bars` (newest first), returns only events from the oldest bar to 15 days after
 * the newest one.
 */
export function webChart_getKLineEventList(panelName: string, bars: readonly KLinePoint[] = []): KLineEventItem[] {
  const events = kLineEventMap[panelName] ?? []
  const newestBar = bars.at(0)
  const oldestBar = bars.at(-1)
  if (!newestBar || !oldestBar) return events
  const endTime = newestBar.te + futureRangeMs
  return events.filter(({ time }) => oldestBar.t <= time && time < endTime)
}

export function webChart_clearKLineEventList(panelName: string): void {
  delete kLineEventMap[panelName]
}
