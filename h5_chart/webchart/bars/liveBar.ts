/**
 * Creates bars from live ticks: the newest bar, updated by the tick, or the next bar if the tick opens one. The live
 * feed adds these bars to the series.
 */
import type { _PanelParam, KLinePoint, TickData, TimeSlot } from '../state/records'
import { dayOf } from '../time/dates'
import { DAY, SECOND } from '../time/lengths'
import { getPeriodDate, type PeriodDate } from '../time/periodCodes'
import { wallTime } from '../time/zoneOffsets'
import { getTimeZoneByPanelName } from '../time/zones'
import { peiodUnitType } from '../vocabulary/enumerations'
import { changeSince } from './barStore'

/**
 * The last trade of a session may be later than the end of its bar by this time, ms: up to 5 s later than the close. If a
 * market closes at midnight, the D1 bar ends a second earlier.
 */
const maxTradeDelay = 6 * SECOND

/** Whether each bar of a period contains several days, like a weekly bar. */
const hasSeveralDays = ({ type, n }: PeriodDate): boolean =>
  type > peiodUnitType.day || (type === peiodUnitType.day && n !== 1)

/**
 * Returns the volume or turnover of a bar. Ticks only contain `dayTotal`, the total of their day so far. `lastTotal` is
 * the bar's `lastVol` or `lastTurnOver`. Returns NaN for a total of 0, which some services send for markets without a
 * central volume.
 */
function barTotal(dayTotal: number, lastTotal = 0, period: PeriodDate): number {
  if (dayTotal === 0) return Number.NaN
  // In a weekly bar, `lastTotal` is the total of the earlier days of the week.
  if (hasSeveralDays(period)) return dayTotal + lastTotal
  // In an hourly bar, it is the total of the day before the bar began.
  return period.type < peiodUnitType.day ? dayTotal - lastTotal : dayTotal
}

/**
 * Returns `fallback` if `value` isn't a finite number. A tick can lack the volume or turnover of the day, which would
 * make the sums of all later bars of the day wrong.
 */
const finiteOr = (value: number, fallback = 0): number => (Number.isFinite(value) ? value : fallback)

/** Whether two times are on the same trading day. */
function isSameDay(time: number, otherTime: number, panelName: string): boolean {
  const localDayOf = (time: number) => dayOf(wallTime(getTimeZoneByPanelName(time, panelName), time))
  return localDayOf(time) === localDayOf(otherTime)
}

/**
 * Starts a new day within the newest bar if a tick is the first one of that day. In a bar of several days, the volume
 * and turnover so far become its `lastVol` and `lastTurnOver`, because the volume and turnover of ticks begin at 0
 * every day. Otherwise returns the same bar.
 */
export function carryOverVolume(
  tick: TickData,
  bar: KLinePoint,
  previousBar: KLinePoint | undefined,
  { name, period }: _PanelParam,
): KLinePoint {
  if (!hasSeveralDays(getPeriodDate(period))) return withoutOldTotals(tick, bar, previousBar, name)
  const { v, lastVol = 0, endDay: lastTickTime } = bar
  // `lastVol` is the volume of the earlier days in the bar.
  const volumeOfLastDay = v - lastVol
  const hasVolumeFallen = tick.v < volumeOfLastDay
  if (!hasVolumeFallen) return bar

  // On the same day, a lower volume only means that the loaded bar is newer than the tick.
  const isOfLastDay = lastTickTime !== undefined && isSameDay(lastTickTime, tick.t, name)
  return isOfLastDay ? bar : { ...bar, lastVol: v, lastTurnOver: bar.a ?? bar.to, endDay: tick.t }
}

/**
 * Sets `lastVol` and `lastTurnOver` of a bar to 0 if the volume of ticks has begun at 0 again since the bar was opened.
 * Quotes before the first trade of a day may still have the totals of the previous day, which the bar would subtract.
 * Otherwise returns the same bar.
 */
function withoutOldTotals(
  tick: TickData,
  bar: KLinePoint,
  previousBar: KLinePoint | undefined,
  panelName: string,
): KLinePoint {
  const hasTotalFallen = tick.v !== 0 && tick.v < (bar.lastVol ?? 0)
  if (!hasTotalFallen || !previousBar) return bar
  const isFirstBarOfDay = !isSameDay(previousBar.te - 1, tick.t, panelName)
  // In any other bar that has a volume, a lower total only means that the loaded bar is newer than the tick.
  return isFirstBarOfDay || bar.v === 0 ? { ...bar, lastVol: 0, lastTurnOver: 0 } : bar
}

/**
 * Returns the newest bar after a tick. In a break between sessions (`isTickInSlot` is false), the bar
 * gets no bid and ask price.
 */
export function updatedBar(
  bar: KLinePoint,
  previousBar: KLinePoint | undefined,
  tick: TickData,
  period: string,
  isTickInSlot: boolean,
): KLinePoint {
  const price = tick.c
  // A bar of type 0 contains only virtual ticks, which the price feed marks with type 0. The next
  // tick replaces their prices.
  const isVirtual = bar.type === 0
  const { o, h, l } = isVirtual ? flatPrices(price) : bar

  const periodDate = getPeriodDate(period)
  const v = finiteOr(barTotal(tick.v, bar.lastVol, periodDate), bar.v)
  const a = finiteOr(barTotal(tick.a, bar.lastTurnOver, periodDate), bar.a)

  const newBar: KLinePoint = {
    t: bar.t,
    te: bar.te,
    o,
    h: Math.max(h, price),
    l: Math.min(l, price),
    c: price,
    v,
    a,
    ...changeSince(previousBar?.c, price),
    lastVol: bar.lastVol ?? v,
    lastTurnOver: bar.lastTurnOver ?? a,
    type: isVirtual ? tick.type : 1,
    endDay: bar.endDay,
    state: Math.sign(price - bar.c),
  }
  if (bar.isFirst) newBar.isFirst = true
  if (isTickInSlot) {
    newBar.buy = tick.buy
    newBar.sell = tick.sell
  }
  return newBar
}

/** Returns the bar that a tick opens in the slot after `previousBar`. */
export function createNextBar(previousBar: KLinePoint, slot: TimeSlot, tick: TickData, panel: _PanelParam): KLinePoint {
  const price = tick.c
  // `tick.v` and `tick.a` are totals of the day so far, from which the earlier bars of the day are subtracted.
  const periodDate = getPeriodDate(panel.period)
  const isFirstBarOfDay = periodDate.v >= DAY || beginsNewDay(tick, previousBar, panel)
  const lastVol = isFirstBarOfDay ? 0 : (previousBar.lastVol ?? 0) + previousBar.v
  const lastTurnOver = isFirstBarOfDay ? 0 : (previousBar.lastTurnOver ?? 0) + (previousBar.a ?? 0)

  const newBar: KLinePoint = {
    t: slot.s,
    te: slot.e,
    ...flatPrices(price),
    v: finiteOr(barTotal(tick.v, lastVol, periodDate)),
    a: finiteOr(barTotal(tick.a, lastTurnOver, periodDate)),
    ...changeSince(previousBar.c, price),
    lastVol,
    lastTurnOver,
    endDay: tick.t,
    state: Math.sign(price - previousBar.c),
  }
  // Marks a bar that contains only virtual ticks (see `updatedBar`).
  if (tick.type === 0) newBar.type = 0
  return newBar
}

/**
 * Whether a tick in the break after the newest bar already belongs to the next day, like a quote or an auction before a
 * share is traded. Returns false for bars of several days, which may contain this day, too.
 */
export function belongsToNextDay(tick: TickData, newestBar: KLinePoint, panel: _PanelParam): boolean {
  const period = getPeriodDate(panel.period)
  if (hasSeveralDays(period)) return false
  const [newestSlot, nextSlot] = panel.x_stand_array
  const isIntraday = period.type < peiodUnitType.day
  const { t, v, lastVol = 0 } = newestBar
  // `lastVol` is negative if the volume of the day had already begun at 0 again when the bar was loaded.
  const dayVolume = isIntraday ? Math.max(lastVol, 0) + v : v
  const mayBeLateTrade = tick.t < newestSlot.e + maxTradeDelay
  // Some services begin to count the volume of the next day at the close. After a few seconds, it's still tiny. In a
  // tick with a volume of 0, the volume may only be missing.
  if (mayBeLateTrade) return tick.v !== 0 && tick.v < dayVolume / 100
  // The volume of a day never falls.
  const hasVolumeFallen = tick.v < dayVolume
  const isLunchBreak = isIntraday && isSameDay(t, nextSlot.s, panel.name)
  return hasVolumeFallen || (!isLunchBreak && isSameDay(tick.t, nextSlot.s, panel.name))
}

/** Whether a tick after `previousBar` belongs to a new day. `tick.v` is the total volume of its day so far. */
function beginsNewDay(tick: TickData, { te, v, lastVol = 0 }: KLinePoint, panel: _PanelParam): boolean {
  const isFirstTickOfDay = tick.v === tick.tickVol
  // The total never falls within a day. `lastVol` is the total at the start of the previous bar.
  const hasTotalFallen = tick.v < lastVol
  // The total at the end of that bar only counts on another day. On the same day, a loaded bar may be newer than the tick.
  // `lastVol` is negative if the total had already begun at 0 again when the bar was loaded.
  const hasTotalFallenOvernight = (lastVol < 0 || tick.v < lastVol + v) && !isSameDay(te - 1, tick.t, panel.name)
  // On the same day, a total of 0 only means that the tick lacks the volume.
  return hasTotalFallenOvernight || (tick.v !== 0 && (isFirstTickOfDay || hasTotalFallen))
}

/** Returns the bar of a tick in the Tick period, where every tick is a bar. */
export function barOfTick({ t, c, tickVol, a, cha, char, buy, sell }: TickData): KLinePoint {
  return {
    t,
    te: t + 1,
    ...flatPrices(c),
    v: tickVol,
    a,
    cha,
    char,
    lastVol: 0,
    lastTurnOver: 0,
    endDay: t,
    buy,
    sell,
    state: 0,
  }
}

/** Returns the prices of a bar that has had only one price. */
export function flatPrices(price: number): Pick<KLinePoint, 'o' | 'h' | 'l' | 'c'> {
  return { o: price, h: price, l: price, c: price }
}
