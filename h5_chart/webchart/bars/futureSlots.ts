/**
 * The slots of the x axis. Stored bars have the indices from 0 into the past; to the right of the newest bar the axis goes
 * on with the slots in which the symbol will trade next. They are prepared thousands at a time and used up by live bars.
 */
import { panelPointsMap } from '../state/engine'
import { webChart_GetMainPanelByPanel, webChart_GetPanelParamByName } from '../state/lookups'
import type { _PanelParam, KLinePoint, TimeSlot } from '../state/records'
import { HOUR, MINUTE, SECOND } from '../time/lengths'
import { getCustomPeriodStatus, getPeriodDate } from '../time/periodCodes'
import { addPeriods, startOfUnit } from '../time/periodSteps'
import { daySlots, intradaySlots, monthSlots, type SlotWalk, weekSlots } from '../time/slotWalk'
import { instantOf, zoneOffset } from '../time/zoneOffsets'
import { getTimeZoneByPanelName } from '../time/zones'
import { specialTimezone } from '../vocabulary/enumerations'

type BarTimes = Pick<KLinePoint, 't' | 'te'>

const preparedSlots = 5000
/** New slots are made when no more than these are left. */
const fewSlots = 1000

/** The slot of an x index, or that of `bar` when one is given. Before the oldest bar the slots are bars of equal length. */
export function getTimestampInPanel(xIdx: number, panel: _PanelParam, bar?: BarTimes): TimeSlot {
  if (bar) return slotOf(bar)
  const main = webChart_GetMainPanelByPanel(panel)
  if (!main) return { s: 0, e: 0 }
  if (xIdx < 0) return main.x_stand_array[-xIdx] ?? { s: 0, e: 0 }
  const bars = panelPointsMap[main.name] ?? []
  if (xIdx < bars.length) return slotOf(bars[xIdx])
  const oldest = bars.length > 0 ? bars[bars.length - 1].t : main.idx0_timestamp
  const period = getPeriodDate(main.period)
  const distance = xIdx - bars.length
  return { s: addPeriods(oldest, -distance - 1, period), e: addPeriods(oldest, -distance, period) }
}

/** Prepares the slots after the newest bar anew when few are left, or at once with `recompute`. */
export function tryNeedMoreFutureTradingTimeInXAaxis(panel: _PanelParam, recompute = false): void {
  if (!recompute && panel.x_stand_array.length > fewSlots) return
  panel.x_stand_idx0 = 0
  panel.new_data_count = 0
  const newest = panelPointsMap[panel.name]?.[0]
  if (!newest) return
  panel.x_stand_array = [slotOf(newest), ...getLongXstandTradingTime4Future(newest, panel, preparedSlots)]
}

/** Prepares the slots from the period that holds a tick, after a silence longer than all prepared slots. */
export function reCreatedFutureTradingByTickTime(panel: _PanelParam, time: number): void {
  const zone = getTimeZoneByPanelName(time, panel.name)
  const period = getPeriodDate(panel.period)
  const t = startOfUnit(time, period, zone)
  const tickPeriod = { t, te: addPeriods(t, 1, period, zone) }
  panel.x_stand_array = [
    slotOf(panelPointsMap[panel.name][0]),
    slotOf(tickPeriod),
    ...getLongXstandTradingTime4Future(tickPeriod, panel, preparedSlots),
  ]
}

const slotOf = ({ t, te }: BarTimes): TimeSlot => ({ s: t, e: te })

/** The slots in which a panel's symbol trades after a bar: one more than `count`, and of days those of whole years. */
export function getLongXstandTradingTime4Future(bar: BarTimes, panel: _PanelParam, count: number): TimeSlot[] {
  const { u, n, v } = getPeriodDate(panel.period)
  if (v === 0) return []
  if (u === 'Tick') {
    return Array.from({ length: count - 1 }, (_, i) => {
      const time = bar.te + (i + 1) * SECOND
      return { s: time, e: time }
    })
  }
  const { trading_across_status, origin_trading_hour, ori_array } = panel.trading_session
  const zone = getTimeZoneByPanelName(u === 'MN' ? bar.t : bar.te, panel.name)
  // A week can begin and end at different offsets of a zone that isn't a real one.
  const t = withSameWallTime(bar.t, getTimeZoneByPanelName(bar.t, panel.name), zone)
  const walk: SlotWalk = {
    after: { t, te: bar.te },
    zone,
    instantOf: (wall) => changeTimeBySpecialTimeZone(instantOf(zone, wall), panel.name, zone),
    week: (trading_across_status && origin_trading_hour) || ori_array,
    count: n,
    wanted: count + 1,
  }
  const spansBreaks = getCustomPeriodStatus(panel.period)
  switch (u) {
    case 'MN':
      return monthSlots(walk)
    case 'W':
      return weekSlots(walk)
    case 'D':
      return daySlots(walk)
    case 'H':
      return intradaySlots(walk, HOUR, spansBreaks)
    case 'M':
      return intradaySlots(walk, MINUTE, spansBreaks)
    default:
      return intradaySlots(walk, SECOND, spansBreaks)
  }
}

/**
 * A walk keeps the zone in which it began. Where the server's own zone or a virtual zone has another offset at the time
 * reached, this gives the same wall time at that offset.
 */
export function changeTimeBySpecialTimeZone(time: number, panelName: string, walkZone: string): number {
  const session = webChart_GetPanelParamByName(panelName)?.trading_session
  if (session?.timezone !== specialTimezone && !session?.trading_across_status) return time
  return withSameWallTime(time, walkZone, getTimeZoneByPanelName(time, panelName))
}

/** When clocks in `to` show what clocks in `from` show at `time`. */
function withSameWallTime(time: number, from: string, to: string): number {
  return from === to ? time : time + zoneOffset(from, time) - zoneOffset(to, time)
}
