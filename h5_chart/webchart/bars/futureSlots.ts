/**
 * Finds the slots of the time axis. Loaded bars have the indices 0 (the newest bar), 1, 2 and so on. To the right of
 * the newest bar are future slots with negative indices, in which the symbol will trade next. Thousands of them are
 * prepared at once, and new live bars use them up.
 */
import { panelPointsMap } from '../state/engine'
import { webChart_GetMainPanelByPanel, webChart_GetPanelParamByName } from '../state/lookups'
import type { _PanelParam, KLinePoint, TimeSlot, TradingSession, TradingWeek } from '../state/records'
import { SECOND } from '../time/lengths'
import { getCustomPeriodStatus, getPeriodDate, type PeriodDate } from '../time/periodCodes'
import { addPeriods, startOfUnit } from '../time/periodSteps'
import { daySlots, intradaySlots, monthSlots, type SlotRequest, weekSlots } from '../time/slotWalk'
import { instantOf, wallTime, zoneOffset } from '../time/zoneOffsets'
import { getTimeZoneByPanelName } from '../time/zones'
import { specialTimezone } from '../vocabulary/enumerations'

type BarTimes = Pick<KLinePoint, 't' | 'te'>

const preparedSlotCount = 5000
/** New slots are prepared when no more than this number is left. */
const minSlotCount = 1000

/**
 * Returns the slot of an index, or of `bar` if one is given. Slots before the oldest bar all have the length of one
 * period.
 */
export function getTimestampInPanel(xIdx: number, panel: _PanelParam, bar?: BarTimes): TimeSlot {
  if (bar) return slotOf(bar)
  const main = webChart_GetMainPanelByPanel(panel)
  if (!main) return { s: 0, e: 0 }
  // The array begins with the slot of the newest bar, so slot -1 is at position 1.
  if (xIdx < 0) return main.x_stand_array[-xIdx] ?? { s: 0, e: 0 }
  const bars = panelPointsMap[main.name] ?? []
  if (xIdx < bars.length) return slotOf(bars[xIdx])
  const oldestTime = bars.length > 0 ? bars[bars.length - 1].t : main.idx0_timestamp
  const period = getPeriodDate(main.period)
  // The slot with the index `bars.length` ends at `oldestTime`. Each further one ends one period earlier.
  const periodsToEnd = xIdx - bars.length
  const periodsToStart = periodsToEnd + 1
  return { s: addPeriods(oldestTime, -periodsToStart, period), e: addPeriods(oldestTime, -periodsToEnd, period) }
}

/** Prepares new future slots if few are left, or in any case with `recompute`. */
export function tryNeedMoreFutureTradingTimeInXAaxis(panel: _PanelParam, recompute = false): void {
  if (!recompute && panel.x_stand_array.length > minSlotCount) return
  panel.x_stand_idx0 = 0
  panel.new_data_count = 0
  const newestBar = panelPointsMap[panel.name]?.[0]
  if (!newestBar) return
  panel.x_stand_array = [slotOf(newestBar), ...getLongXstandTradingTime4Future(newestBar, panel, preparedSlotCount)]
}

/**
 * Prepares new future slots, beginning with the period that contains a tick. Call when a tick arrives after
 * nearly all prepared slots.
 */
export function reCreatedFutureTradingByTickTime(panel: _PanelParam, time: number): void {
  const zone = getTimeZoneByPanelName(time, panel.name)
  const period = getPeriodDate(panel.period)
  const t = startOfUnit(time, period, zone)
  const tickBar = { t, te: addPeriods(t, 1, period, zone) }
  const newestBar = panelPointsMap[panel.name][0]
  const slotsAfterTick = getLongXstandTradingTime4Future(tickBar, panel, preparedSlotCount)
  panel.x_stand_array = [slotOf(newestBar), slotOf(tickBar), ...slotsAfterTick]
}

const slotOf = ({ t, te }: BarTimes): TimeSlot => ({ s: t, e: te })

/**
 * Returns the slots after a bar in which the panel's symbol will trade. There may be more than requested, because daily
 * slots continue to the end of a year.
 */
export function getLongXstandTradingTime4Future(bar: BarTimes, panel: _PanelParam, count: number): TimeSlot[] {
  const period = getPeriodDate(panel.period)
  if (period.v === 0) return []
  // Hosts get one slot fewer than `count` in the Tick period, and one more in all others.
  if (period.u === 'Tick') return tickSlots(bar, count - 1)
  const request = createSlotRequest(bar, panel, period, count + 1)
  if (period.u === 'MN') return monthSlots(request)
  if (period.u === 'W') return weekSlots(request)
  if (period.u === 'D') return daySlots(request)
  // An hour, a minute or a second.
  const unitMs = period.v / period.n
  return intradaySlots(request, unitMs, getCustomPeriodStatus(panel.period))
}

/** Returns one slot without a duration for each second, because the times of future ticks are unknown. */
function tickSlots(bar: BarTimes, count: number): TimeSlot[] {
  return Array.from({ length: count }, (_, i) => {
    const time = bar.te + (i + 1) * SECOND
    return { s: time, e: time }
  })
}

function createSlotRequest(bar: BarTimes, panel: _PanelParam, period: PeriodDate, slotCount: number): SlotRequest {
  // These are two UTC offsets if summer time began or ended during the bar, and the exchange's zone has no name.
  const startZone = getTimeZoneByPanelName(bar.t, panel.name)
  const endZone = getTimeZoneByPanelName(bar.te, panel.name)
  // Months are counted from the start of the bar, all other slots from its end.
  const zone = period.u === 'MN' ? startZone : endZone
  return {
    barEnd: bar.te,
    wallStart: wallTime(startZone, bar.t),
    wallEnd: wallTime(endZone, bar.te),
    toInstant: (wallMs) => changeTimeBySpecialTimeZone(instantOf(zone, wallMs), panel.name, zone),
    tradingWeek: tradingWeekOf(panel.trading_session),
    unitsPerSlot: period.n,
    slotCount,
  }
}

/** Returns the trading hours of the exchange. If its trading days cross midnight, returns those in its virtual zone. */
export function tradingWeekOf({ trading_across_status, origin_trading_hour, ori_array }: TradingSession): TradingWeek {
  const virtualWeek = trading_across_status ? origin_trading_hour : undefined
  return virtualWeek ?? ori_array
}

/**
 * Corrects a time that was computed with a UTC offset, `sourceZone`, if summer time has changed the offset: 00:00 at
 * UTC+02:00 becomes 00:00 at UTC+03:00. Only the server's own time zone and virtual time zones (see `time/sessions.ts`)
 * are represented by offsets.
 */
export function changeTimeBySpecialTimeZone(time: number, panelName: string, sourceZone: string): number {
  const session = webChart_GetPanelParamByName(panelName)?.trading_session
  const usesUtcOffset = session?.timezone === specialTimezone || session?.trading_across_status
  if (!usesUtcOffset) return time
  const zone = getTimeZoneByPanelName(time, panelName)
  return zone === sourceZone ? time : time + zoneOffset(sourceZone, time) - zoneOffset(zone, time)
}
