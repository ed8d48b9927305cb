/** What a tick makes of the newest bar, and the bar that it opens. The live feed puts them into the series. */
import type { _PanelParam, KLinePoint, TickData, TimeSlot } from '../state/records'
import { dayOf } from '../time/dates'
import { DAY } from '../time/lengths'
import { getPeriodDate } from '../time/periodCodes'
import { wallTime } from '../time/zoneOffsets'
import { getTimeZoneByPanelName } from '../time/zones'
import { peiodUnitType } from '../vocabulary/enumerations'
import { changeSince } from './barStore'

/**
 * Ticks carry the day's volume and turnover so far. `lastVol` and `lastTurnOver` of a bar are the part of the day before
 * it, or, for periods longer than a day, the days before this one.
 */
function signOfOtherVolume(period: string): 1 | 0 | -1 {
  const { type, n } = getPeriodDate(period)
  if (type < peiodUnitType.day) return -1
  return type === peiodUnitType.day && n === 1 ? 0 : 1
}

/** A tick may come without the day's volume or turnover. One such sum would spoil those of all later bars of the day. */
const known = (sum: number, otherwise = 0): number => (Number.isFinite(sum) ? sum : otherwise)

/**
 * What a tick finds of the newest bar. When a day ends within it, the day's sum begins anew, and the finished day lies before
 * the one that runs.
 */
export function barBefore(tick: TickData, bar: KLinePoint, { name, period }: _PanelParam): KLinePoint {
  const { v, lastVol = 0, endDay } = bar
  if (signOfOtherVolume(period) < 1 || !(tick.v < v - lastVol)) return bar
  // A tick that a page of bars has overtaken brings a lower sum of the same day.
  const dayAt = (time: number) => dayOf(wallTime(getTimeZoneByPanelName(time, name), time))
  if (endDay !== undefined && dayAt(endDay) === dayAt(tick.t)) return bar
  return { ...bar, lastVol: v, lastTurnOver: bar.a ?? bar.to, endDay: tick.t }
}

/** The newest bar after a tick. One that came in a break between sessions (`isInSlot` false) brings no quotes. */
export function updatedBar(
  bar: KLinePoint,
  previous: KLinePoint | undefined,
  tick: TickData,
  period: string,
  isInSlot: boolean,
): KLinePoint {
  const price = tick.c
  const sign = signOfOtherVolume(period)
  const v = known(tick.v + sign * (bar.lastVol ?? 0), bar.v)
  const a = known(tick.a + sign * (bar.lastTurnOver ?? 0), bar.a)
  // Where only virtual ticks have been, the next tick sets the bar's prices anew.
  const { o, h, l } = bar.type === 0 ? { o: price, h: price, l: price } : bar
  return {
    t: bar.t,
    te: bar.te,
    o,
    h: Math.max(h, price),
    l: Math.min(l, price),
    c: price,
    v,
    a,
    ...changeSince(previous?.c, price),
    lastVol: bar.lastVol ?? v,
    lastTurnOver: bar.lastTurnOver ?? a,
    type: bar.type === 0 ? tick.type : 1,
    endDay: bar.endDay,
    state: Math.sign(price - bar.c),
    ...(bar.isFirst && { isFirst: true }),
    ...(isInSlot && { buy: tick.buy, sell: tick.sell }),
  }
}

/** The bar that a tick opens in the slot after `previous`. */
export function openedBar(previous: KLinePoint, slot: TimeSlot, tick: TickData, period: string): KLinePoint {
  const price = tick.c
  // Within a day the sum never falls; when it has, the day's first tick went by unseen.
  const isFirstOfDay = tick.tickVol === tick.v || tick.v < (previous.lastVol ?? 0)
  const startsDay = getPeriodDate(period).v >= DAY || isFirstOfDay
  const lastVol = startsDay ? 0 : (previous.lastVol ?? 0) + previous.v
  const lastTurnOver = startsDay ? 0 : (previous.lastTurnOver ?? 0) + (previous.a ?? 0)
  return {
    t: slot.s,
    te: slot.e,
    ...flat(price),
    v: known(tick.v - lastVol),
    a: known(tick.a - lastTurnOver),
    ...changeSince(previous.c, price),
    lastVol,
    lastTurnOver,
    endDay: tick.t,
    state: Math.sign(price - previous.c),
    ...(tick.type === 0 && { type: 0 }),
  }
}

/** In the Tick period every tick is a bar. */
export function barOfTick({ t, c, tickVol, a, cha, char, buy, sell }: TickData): KLinePoint {
  return {
    t,
    te: t + 1,
    ...flat(c),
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

const flat = (price: number): Pick<KLinePoint, 'o' | 'h' | 'l' | 'c'> => ({ o: price, h: price, l: price, c: price })
