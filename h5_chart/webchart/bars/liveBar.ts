/**
 * Creates bars from live ticks: the newest bar, updated by the tick, or the next bar if the tick opens one. The live
 * feed adds these bars to the series.
 */
import type { _PanelParam, KLinePoint, TickData, TimeSlot } from '../state/records'
import { dayOf } from '../time/dates'
import { DAY } from '../time/lengths'
import { getPeriodDate } from '../time/periodCodes'
import { wallTime } from '../time/zoneOffsets'
import { getTimeZoneByPanelName } from '../time/zones'
import { peiodUnitType } from '../vocabulary/enumerations'
import { changeSince } from './barStore'

/**
 * Returns the sign with which `lastVol` and `lastTurnOver` of a bar are added to the volume and turnover of a tick,
 * which cover the whole day so far. For periods below one day, these fields contain what was traded on this day before
 * the bar began, and are subtracted (-1). For periods above one day, they contain what was traded on earlier days
 * within the bar, and are added (1). For a single day, they are ignored (0).
 */
function lastVolSign(period: string): 1 | 0 | -1 {
  const { type, n } = getPeriodDate(period)
  if (type < peiodUnitType.day) return -1
  return type === peiodUnitType.day && n === 1 ? 0 : 1
}

/**
 * Returns `fallback` if `value` isn't a finite number. A tick can lack the volume or turnover of the day, which would
 * make the sums of all later bars of the day wrong.
 */
const finiteOr = (value: number, fallback = 0): number => (Number.isFinite(value) ? value : fallback)

/**
 * Starts a new day within the newest bar if a tick is the first one of that day: the volume and turnover of the bar so
 * far become its `lastVol` and `lastTurnOver`, because the volume and turnover of ticks begin at 0 every day.
 * Otherwise returns the same bar.
 */
export function carryOverVolume(tick: TickData, bar: KLinePoint, { name, period }: _PanelParam): KLinePoint {
  const { v, lastVol = 0, endDay } = bar
  const containsWholeDays = lastVolSign(period) === 1
  // `v - lastVol` is the volume of the last day within the bar.
  const hasVolumeFallen = tick.v < v - lastVol
  if (!containsWholeDays || !hasVolumeFallen) return bar

  // A lower volume doesn't always mean a new day: the loaded bar may be newer than the tick. Both
  // then belong to the same day.
  const localDayOf = (time: number) => dayOf(wallTime(getTimeZoneByPanelName(time, name), time))
  if (endDay !== undefined && localDayOf(endDay) === localDayOf(tick.t)) return bar
  return { ...bar, lastVol: v, lastTurnOver: bar.a ?? bar.to, endDay: tick.t }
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

  const sign = lastVolSign(period)
  const volume = tick.v + sign * (bar.lastVol ?? 0)
  const turnover = tick.a + sign * (bar.lastTurnOver ?? 0)
  const v = finiteOr(volume, bar.v)
  const a = finiteOr(turnover, bar.a)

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
export function createNextBar(previousBar: KLinePoint, slot: TimeSlot, tick: TickData, period: string): KLinePoint {
  const price = tick.c
  // Totals of the day at the start of the previous bar. `tick.v` and `tick.a` are totals of the day, too.
  const dayVolumeBefore = previousBar.lastVol ?? 0
  const dayTurnoverBefore = previousBar.lastTurnOver ?? 0
  // Only the first tick of a day has a total that equals its own volume. The total never falls within a day. If it has
  // fallen, the first tick of a new day was missed.
  const isFirstTickOfDay = tick.v === tick.tickVol || tick.v < dayVolumeBefore
  const isFirstBarOfDay = getPeriodDate(period).v >= DAY || isFirstTickOfDay
  // Totals of the day at the start of the new bar.
  const lastVol = isFirstBarOfDay ? 0 : dayVolumeBefore + previousBar.v
  const lastTurnOver = isFirstBarOfDay ? 0 : dayTurnoverBefore + (previousBar.a ?? 0)

  const newBar: KLinePoint = {
    t: slot.s,
    te: slot.e,
    ...flatPrices(price),
    v: finiteOr(tick.v - lastVol),
    a: finiteOr(tick.a - lastTurnOver),
    ...changeSince(previousBar.c, price),
    lastVol,
    lastTurnOver,
    endDay: tick.t,
    state: Math.sign(price - previousBar.c),
  }
  if (tick.type === 0) newBar.type = 0
  return newBar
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
