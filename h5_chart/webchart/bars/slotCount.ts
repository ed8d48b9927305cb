/**
 * Counts slots by the trading hours of a symbol. The time axis of drawings uses this module where the slots aren't known:
 * before the oldest bar, and after the last prepared slot.
 */
import type { _PanelParam, TimeSlot, TradingSession, TradingWeek } from '../state/records'
import { HOUR, SECOND, WEEK } from '../time/lengths'
import { getCustomPeriodStatus, getPeriodDate, type PeriodDate } from '../time/periodCodes'
import { countSlotsByInterval, type IntervalSlots } from '../time/slotGroups'
import { sessionTimes } from '../time/slotWalk'
import { exchangeOffset } from '../time/zones'
import { peiodUnitType } from '../vocabulary/enumerations'
import { tradingWeekOf } from './futureSlots'

/** The slots of a trading week, which repeats. */
interface SlotWeek {
  readonly period: string
  readonly periodMs: number
  readonly session: TradingSession
  /** The slots in the first week of 1970, in wall times. In periods of several days, each trading day counts. */
  readonly slotsBySession: readonly IntervalSlots[]
  /**
   * Number of these slots. 0 if whole periods are counted: in periods of weeks and months, without trading hours, and if all
   * slots are a period apart.
   */
  readonly slotCount: number
  /** Number of these slots in a bar. More than 1 only in periods of several days. */
  readonly slotsPerBar: number
  /** The results of `computeBegunSlots` by time. */
  readonly begunSlots: Map<number, number>
}

/** The last slot week that was created for each trading week. */
const slotWeeks = new WeakMap<TradingWeek, SlotWeek>()
/** Limits `begunSlots`. On a tick chart, each tick adds a time. */
const maxCachedTimes = 100_000

/** Returns by how many slots `to` is later than `from`. Negative if it is earlier. */
export function countSlots(from: number, to: number, panel: _PanelParam): number {
  const slotWeek = slotWeekOf(panel)
  if (slotWeek.slotCount === 0) return Math.floor((to - from) / slotWeek.periodMs)
  return Math.floor((begunSlotsAt(to, slotWeek) - begunSlotsAt(from, slotWeek)) / slotWeek.slotsPerBar)
}

/** Returns the slot that is `distance` slots later than the one at `time`, or earlier if `distance` is negative. */
export function slotAtDistance(time: number, distance: number, panel: _PanelParam): TimeSlot {
  const slotWeek = slotWeekOf(panel)
  const { slotCount, slotsPerBar, periodMs } = slotWeek
  const s =
    slotCount === 0
      ? time + distance * periodMs
      : startOfSlot(begunSlotsAt(time, slotWeek) + distance * slotsPerBar, slotWeek)
  return { s, e: s + periodMs }
}

function slotWeekOf({ period, trading_session: session }: _PanelParam): SlotWeek {
  const tradingWeek = tradingWeekOf(session)
  let slotWeek = slotWeeks.get(tradingWeek)
  if (slotWeek?.period !== period) {
    slotWeek = createSlotWeek(tradingWeek, session, period)
    slotWeeks.set(tradingWeek, slotWeek)
  }
  return slotWeek
}

function createSlotWeek(tradingWeek: TradingWeek, session: TradingSession, periodCode: string): SlotWeek {
  const period = getPeriodDate(periodCode)
  // A tick has no duration, so tick charts continue in seconds.
  if (period.type === peiodUnitType.tick) period.v = SECOND
  const spansBreaks = getCustomPeriodStatus(periodCode)
  // 1970 began on a Thursday, and so does this week.
  const slotsBySession = [0, 1, 2, 3, 4, 5, 6]
    .flatMap((day) => slotsOfDay(sessionTimes(tradingWeek, day), period, spansBreaks))
    // The sessions of a day that begins on the evening before may be in another order.
    .sort((a, b) => a.start - b.start)

  const slotCount = slotsBySession.reduce((sum, { count }) => sum + count, 0)
  const slotsPerBar = period.type === peiodUnitType.day ? period.n : 1
  // If all slots are a period apart, they are counted without the exchange's clock, which skips an hour when summer time
  // begins.
  const isRegular = slotCount * period.v === WEEK * slotsPerBar
  return {
    period: periodCode,
    periodMs: period.v,
    session,
    slotsBySession,
    slotCount: isRegular ? 0 : slotCount,
    slotsPerBar,
    begunSlots: new Map(),
  }
}

function slotsOfDay(sessions: readonly TimeSlot[], { type, n, v }: PeriodDate, spansBreaks: boolean): IntervalSlots[] {
  if (type > peiodUnitType.day) return []
  if (type === peiodUnitType.day) return sessions.slice(0, 1).map(({ s }) => ({ start: s, count: 1 }))
  if (spansBreaks) return countSlotsByInterval(sessions, v / n, n)
  return sessions.flatMap((session) => countSlotsByInterval([session], v / n, n))
}

/** Returns how many slots have begun between 1970 and `time`. */
function begunSlotsAt(time: number, slotWeek: SlotWeek): number {
  const { begunSlots } = slotWeek
  let count = begunSlots.get(time)
  if (count === undefined) {
    // Computing the count for each point in each frame would be slow.
    count = computeBegunSlots(time, slotWeek)
    if (begunSlots.size >= maxCachedTimes) begunSlots.clear()
    begunSlots.set(time, count)
  }
  return count
}

function computeBegunSlots(time: number, { session, slotsBySession, slotCount, periodMs }: SlotWeek): number {
  const wallMs = time + wallOffset(time, session)
  const week = Math.floor(wallMs / WEEK)
  const timeInWeek = wallMs - week * WEEK
  let begunCount = week * slotCount
  for (const { start, count } of slotsBySession) {
    const countSinceStart = Math.floor((timeInWeek - start) / periodMs) + 1
    begunCount += Math.min(Math.max(countSinceStart, 0), count)
  }
  return begunCount
}

/** Returns the start of the slot with which `begunSlotsAt` reaches `begunCount`. */
function startOfSlot(begunCount: number, { session, slotsBySession, slotCount, periodMs }: SlotWeek): number {
  const earlierSlots = begunCount - 1
  const week = Math.floor(earlierSlots / slotCount)
  let position = earlierSlots - week * slotCount
  let i = 0
  while (position >= slotsBySession[i].count) {
    position -= slotsBySession[i].count
    i++
  }
  const wallMs = week * WEEK + slotsBySession[i].start + position * periodMs
  // The offset is that of a few hours earlier or later, which only matters if the market is open when the clocks change.
  return wallMs - wallOffset(wallMs, session)
}

/** Returns the offset of wall times from UTC, ms. */
const wallOffset = (time: number, session: TradingSession): number =>
  (exchangeOffset(time, session) + (session.zoneDiff ?? 0)) * HOUR
