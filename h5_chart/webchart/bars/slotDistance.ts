/**
 * Computes the average time between the slots of a chart. The time axis uses it where the slots aren't known: before the
 * oldest bar, and after the last prepared slot.
 */
import type { _PanelParam, TradingWeek } from '../state/records'
import { MINUTE, SECOND, WEEK } from '../time/lengths'
import { getCustomPeriodStatus, getPeriodDate } from '../time/periodCodes'
import { timeToMinutes } from '../time/sessions'
import { peiodUnitType } from '../vocabulary/enumerations'
import { tradingWeekOf } from './futureSlots'

/** The last computed distance for each trading week. Computing it for each point in each frame would be slow. */
const slotDistances = new WeakMap<TradingWeek, { period: string; ms: number }>()

/**
 * Returns the average time from one slot to the next, for the slots before the oldest bar and after the last prepared
 * slot. It includes the time in which the market is closed. Otherwise, a line would have another price on each period.
 */
export function averageSlotDistance({ period, trading_session }: _PanelParam): number {
  const tradingWeek = tradingWeekOf(trading_session)
  let distance = slotDistances.get(tradingWeek)
  if (distance?.period !== period) {
    distance = { period, ms: computeSlotDistance(tradingWeek, period) }
    slotDistances.set(tradingWeek, distance)
  }
  return distance.ms
}

function computeSlotDistance(tradingWeek: TradingWeek, periodCode: string): number {
  const period = getPeriodDate(periodCode)
  // A tick has no duration.
  if (period.type === peiodUnitType.tick) return SECOND
  if (period.type > peiodUnitType.day) return period.v
  const tradingDays = tradingWeek.filter((sessions) => sessions.length > 0)
  const slotsPerWeek =
    period.type === peiodUnitType.day
      ? tradingDays.length / period.n
      : countSlots(tradingDays, period.v, getCustomPeriodStatus(periodCode))
  // Symbols without trading hours have no slots in this week.
  return slotsPerWeek > 0 ? Math.round(WEEK / slotsPerWeek) : period.v
}

/** Returns the number of slots on all days. With `spansBreaks`, a slot continues after a break within the day. */
function countSlots(tradingDays: TradingWeek, periodMs: number, spansBreaks: boolean): number {
  let count = 0
  for (const sessions of tradingDays) {
    let slotsMs = 0
    for (const { open, close } of sessions) {
      const sessionMs = (timeToMinutes(close) - timeToMinutes(open)) * MINUTE
      slotsMs += spansBreaks ? sessionMs : Math.ceil(sessionMs / periodMs) * periodMs
    }
    count += Math.ceil(slotsMs / periodMs)
  }
  return count
}
