/**
 * The stand-in's market: what the quote service knows of every symbol at a given time. Nothing is stored; every answer
 * is worked out from the symbol and the time, so that pages, quotes and live ticks can't disagree.
 */
import { remembered } from '../getOrCreate'
import { dayAt, dayLength, instantOf, isTradingDay, minutesOf, neighbour, openTimesOf, yearOf } from './hours'
import { type Bar, BarSum, Prices } from './prices'
import {
  isWithinDay,
  type Period,
  type Progress,
  progressOf,
  type Slot,
  type Slots,
  slotsOfDay,
  slotsOfYear,
  ticksOf,
  ticksUntil,
  tickTime,
} from './slots'
import type { MarketSymbol } from './symbols'

export interface MarketBar {
  readonly slot: Slot
  readonly bar: Bar
  readonly progress: Progress
  /** The last close before this bar. */
  readonly closeBefore: number
}

/** Which bars a page holds: those that started at or before a time, or those that end after it. */
interface PageRequest {
  readonly period: Period
  readonly direction: 'older' | 'newer'
  readonly time: number
  readonly size: number
  readonly now: number
}

export interface Tick {
  readonly time: number
  readonly price: number
  readonly volume: number
  readonly turnover: number
  /** The trading day up to this tick. */
  readonly day: Bar
  readonly dayStart: number
  readonly closeBefore: number
}

export const marketStatus = { closed: 2, open: 1, preMarket: 6, afterMarket: 10, notOpen: 18 } as const

const prices = new Map<string, Prices>()

const pricesOf = (symbol: MarketSymbol) =>
  remembered(prices, `${symbol.id} ${symbol.adjustedTo}`, () => new Prices(symbol))

/** The symbol with adjusted prices, which show what a share has earned: older ones are lower by the dividends since. */
export const adjusted = (symbol: MarketSymbol, now: number): MarketSymbol =>
  symbol.dividend ? { ...symbol, adjustedTo: yearOf(now) } : symbol

/** The first trading day; a symbol that is always new has its first one tomorrow. */
const firstDayOf = (symbol: MarketSymbol, now: number) =>
  symbol.state === 'new' ? Math.floor(now / dayLength) + 1 : symbol.since

/** A page of bars, newest first; fewer than asked for when the history ends. */
export function pageOf(symbol: MarketSymbol, { period, direction, time, size, now }: PageRequest): MarketBar[] {
  const { hours } = symbol
  const firstDay = firstDayOf(symbol, now)
  const today = dayAt(hours, now)
  const ticksToday = ticksUntil(hours, today, now)
  const within = isWithinDay(period)
  const slotsOf = (key: number): Slots => (within ? slotsOfDay(hours, period, key) : slotsOfYear(hours, period, key))
  const hasBegun = ({ firstDay, from }: Slot) => firstDay < today || (firstDay === today && from < ticksToday)
  const found: Slot[] = []

  if (direction === 'older') {
    const until = Math.min(time, now)
    const first = within ? firstDay : yearOf(firstDay * dayLength)
    let key = within ? dayAt(hours, until) : yearOf(until) + 1
    for (; found.length < size && key >= first; key = within ? neighbour(hours, key) : key - 1) {
      const slots = slotsOf(key)
      for (let i = countWhile(slots, ({ start }) => start <= until) - 1; i >= 0 && found.length < size; i--) {
        const slot = slots.at(i)
        if (slot.lastDay < firstDay) break
        if (hasBegun(slot)) found.push(slot)
      }
    }
  } else {
    const from = Math.max(time, firstDay * dayLength)
    const last = within ? today : yearOf(now) + 1
    let key = within ? dayAt(hours, from) : yearOf(from) - 1
    for (; found.length < size && key <= last; key = within ? neighbour(hours, key, 1) : key + 1) {
      const slots = slotsOf(key)
      for (let i = countWhile(slots, ({ end }) => end <= from); i < slots.count && found.length < size; i++) {
        const slot = slots.at(i)
        if (!hasBegun(slot)) break
        if (slot.lastDay >= firstDay) found.push(slot)
      }
    }
    found.reverse()
  }
  const bars = found.map((slot) => barOf(symbol, slot, firstDay, today, ticksToday))
  return found.map((slot, i) => ({
    slot,
    bar: bars[i],
    progress: progressOf(hours, period, slot, today, ticksToday),
    closeBefore: bars[i + 1]?.close ?? closeBefore(symbol, slot),
  }))
}

/** How many bars start from one time up to another. */
export function countBars({ hours }: MarketSymbol, period: Period, from: number, until: number): number {
  const within = isWithinDay(period)
  const last = within ? dayAt(hours, until) : yearOf(until)
  let count = 0
  for (
    let key = within ? dayAt(hours, from) : yearOf(from);
    key <= last;
    key = within ? neighbour(hours, key, 1) : key + 1
  ) {
    const slots = within ? slotsOfDay(hours, period, key) : slotsOfYear(hours, period, key)
    count += countWhile(slots, ({ start }) => start <= until) - countWhile(slots, ({ start }) => start < from)
  }
  return count
}

/** How many slots at the front of the row fulfil a condition that the later ones don't. */
function countWhile(slots: Slots, holds: (slot: Slot) => boolean): number {
  let [low, high] = [0, slots.count]
  while (low < high) {
    const middle = (low + high) >> 1
    if (holds(slots.at(middle))) low = middle + 1
    else high = middle
  }
  return low
}

function barOf(symbol: MarketSymbol, slot: Slot, firstDay: number, today: number, ticksToday: number): Bar {
  const { hours } = symbol
  const known = pricesOf(symbol)
  const sum = new BarSum()
  for (let day = Math.max(slot.firstDay, firstDay); day <= Math.min(slot.lastDay, today); day++) {
    if (!isTradingDay(hours, day)) continue
    const from = day === slot.firstDay ? slot.from : 0
    const to = day === slot.lastDay ? slot.to : ticksOf(hours, day)
    known.addTicks(day, from, day === today ? Math.min(to, ticksToday) : to, sum)
  }
  return sum
}

function closeBefore(symbol: MarketSymbol, { firstDay, from }: Slot): number {
  const known = pricesOf(symbol)
  return from > 0 ? known.ofTicks(firstDay, from - 1, from).close : known.ofDay(neighbour(symbol.hours, firstDay)).close
}

/** The last tick at or before `now`; none before the first trading day. */
export function lastTick(symbol: MarketSymbol, now: number): Tick | undefined {
  const { hours } = symbol
  let day = dayAt(hours, now)
  let ticks = ticksUntil(hours, day, now)
  if (ticks === 0) {
    day = neighbour(hours, day)
    ticks = ticksOf(hours, day)
  }
  return day < firstDayOf(symbol, now) ? undefined : tickOf(symbol, day, ticks - 1)
}

/** The ticks after one time up to another, oldest first. */
export function ticksBetween(symbol: MarketSymbol, after: number, until: number): Tick[] {
  const { hours } = symbol
  const found: Tick[] = []
  if (symbol.state) return found
  const last = dayAt(hours, until)
  for (let day = dayAt(hours, after); day <= last; day = neighbour(hours, day, 1)) {
    const to = ticksUntil(hours, day, until)
    for (let tick = ticksUntil(hours, day, after); tick < to; tick++) found.push(tickOf(symbol, day, tick))
  }
  return found
}

function tickOf(symbol: MarketSymbol, day: number, tick: number): Tick {
  const { hours } = symbol
  const known = pricesOf(symbol)
  const { close: price, volume, turnover } = known.ofTicks(day, tick, tick + 1)
  return {
    time: tickTime(hours, day, tick),
    price,
    volume,
    turnover,
    day: known.ofTicks(day, 0, tick + 1),
    dayStart: openTimesOf(hours, day)[0].start,
    closeBefore: known.ofDay(neighbour(hours, day)).close,
  }
}

/** The services' number for what the market is doing. */
export function statusOf({ hours, state }: MarketSymbol, now: number): number {
  if (state) return marketStatus.notOpen
  const today = dayAt(hours, now)
  if (openTimesOf(hours, today).some(({ start, end }) => start <= now && now < end)) return marketStatus.open
  for (const kind of ['preMarket', 'afterMarket'] as const) {
    const session = hours[kind]
    const isOn = (day: number) =>
      isTradingDay(hours, day) &&
      session &&
      instantOf(hours.zone, day, minutesOf(session.open)) <= now &&
      now < instantOf(hours.zone, day, minutesOf(session.close))
    if (isOn(today) || isOn(neighbour(hours, today, 1))) return marketStatus[kind]
  }
  return marketStatus.closed
}
