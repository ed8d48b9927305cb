/** Events of a symbol (economic data, dividends, reports …) by main panel; the event markers paint them at their bars. */
import { _drawObjArray } from '../state/engine'
import { webChart_GetPanelParamByName } from '../state/lookups'
import type { KLinePoint } from '../state/records'
import { services } from '../state/services'
import { DAY, HOUR, MINUTE } from '../time/lengths'
import { type KLineEventType, kLineEventType } from '../vocabulary/enumerations'
import { isKLineEvent } from '../vocabulary/toolTypes'
import { webChart_CalcIndexData } from './indicatorResults'

export interface KLineEventItem {
  type: KLineEventType
  time: number
  subType?: unknown[]
  [field: string]: unknown
}

export const kLineEventMap: Record<string, KLineEventItem[]> = {}

/** These have a date, but no hour of their own. */
const eventsOfADay: readonly number[] = [kLineEventType.SHARE_BONUS, kLineEventType.DISSOLVE, kLineEventType.REPORT]

/** How far past the newest bar events still show. */
const outlook = 15 * DAY

export function webChart_addKLineEventList(panelName: string, events: readonly KLineEventItem[]): void {
  const panel = webChart_GetPanelParamByName(panelName)
  if (panel && /^[MH]/.test(panel.period)) {
    for (const event of events) {
      if (eventsOfADay.includes(event.type)) event.time = startOfDay(event.time, panel.trading_session.utc)
    }
  }
  kLineEventMap[panelName] ??= []
  kLineEventMap[panelName].push(...events)
  const layer = _drawObjArray.find((obj) => isKLineEvent(obj) && obj.belong === panelName)
  if (!layer || !panel) return
  webChart_CalcIndexData(layer, panel, true)
  services.refreshNow()
}

/** Hour and minute 0 of the day that a time belongs to at `utc` hours, so that the event sits on the day's first bar. */
function startOfDay(time: number, utc: number): number {
  const local = time + utc * HOUR
  return time - (Math.floor(local / MINUTE) * MINUTE - Math.floor(local / DAY) * DAY)
}

/** The panel's events; with bars given, newest first, those of their time and the days after it. */
export function webChart_getKLineEventList(panelName: string, bars: readonly KLinePoint[] = []): KLineEventItem[] {
  const events = kLineEventMap[panelName] ?? []
  const oldest = bars.at(-1)
  if (!oldest) return events
  return events.filter(({ time }) => time >= oldest.t && time < bars[0].te + outlook)
}

export function webChart_clearKLineEventList(panelName: string): void {
  delete kLineEventMap[panelName]
}
