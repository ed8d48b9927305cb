/**
 * The mock market: the bars, ticks and market status of each symbol at any time. Nothing is stored. Everything is
 * computed from the symbol and the time, so that bars, quotes and live ticks always agree.
 */
import { getOrCreate } from '../getOrCreate'
import {
  adjacentTradingDay,
  dayMs,
  isTradingDay,
  minutesOf,
  sessionTimesOf,
  timestampOf,
  tradingDayAt,
  yearOf,
} from './hours'
import { type Bar, CombinedBar, PriceHistory } from './prices'
import {
  isIntraday,
  type Period,
  type Progress,
  progressOf,
  type Slot,
  type Slots,
  slotsOfDay,
  slotsOfYear,
  tickCountAt,
  tickCountOf,
  timeOfTick,
} from './slots'
import type { MarketSymbol } from './symbols'

export interface MarketBar {
  readonly slot: Slot
  readonly bar: Bar
  readonly progress: Progress
  /** The last closing price before this bar. */
  readonly previousClose: number
}

/** Selects the newest bars that began at or before `time` ("older"), or the oldest bars that end after it ("newer"). */
interface BarQuery {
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
  /** Bar of the trading day up to this tick. */
  readonly dayBar: Bar
  readonly dayStart: number
  readonly previousClose: number
}

export const marketStatus = { closed: 2, open: 1, preMarket: 6, afterMarket: 10, notOpen: 18 } as const

const cachedPrices = new Map<string, PriceHistory>()

const priceHistoryOf = (symbol: MarketSymbol) =>
  getOrCreate(cachedPrices, `${symbol.id} ${symbol.adjustedTo}`, () => new PriceHistory(symbol))

/** Returns the symbol with adjusted prices: older prices are lower by the dividends that were paid since. */
export const withAdjustedPrices = (symbol: MarketSymbol, now: number): MarketSymbol =>
  symbol.dividend ? { ...symbol, adjustedTo: yearOf(now) } : symbol

/** Returns the first trading day of a symbol. For a symbol with the state "new", this is always tomorrow. */
const firstTradingDay = (symbol: MarketSymbol, now: number) =>
  symbol.state === 'new' ? Math.floor(now / dayMs) + 1 : symbol.since

/** Returns up to `size` bars, newest first. There are fewer at the beginning and the end of the history. */
export function getBars(symbol: MarketSymbol, { period, direction, time, size, now }: BarQuery): MarketBar[] {
  const { hours } = symbol
  const firstDay = firstTradingDay(symbol, now)
  const today = tradingDayAt(hours, now)
  const ticksToday = tickCountAt(hours, today, now)
  const intraday = isIntraday(period)
  // `key` is a trading day for intraday periods, and a year for all others.
  const slotsOf = (key: number): Slots => (intraday ? slotsOfDay(hours, period, key) : slotsOfYear(hours, period, key))
  const hasBegun = ({ firstDay, fromTick }: Slot) => firstDay < today || (firstDay === today && fromTick < ticksToday)
  const slots: Slot[] = []

  if (direction === 'older') {
    const until = Math.min(time, now)
    const firstKey = intraday ? firstDay : yearOf(firstDay * dayMs)
    let key = intraday ? tradingDayAt(hours, until) : yearOf(until) + 1
    for (; slots.length < size && key >= firstKey; key = intraday ? adjacentTradingDay(hours, key) : key - 1) {
      const candidates = slotsOf(key)
      for (let i = countWhile(candidates, ({ start }) => start <= until) - 1; i >= 0 && slots.length < size; i--) {
        const slot = candidates.at(i)
        if (slot.lastDay < firstDay) break
        if (hasBegun(slot)) slots.push(slot)
      }
    }
  } else {
    const from = Math.max(time, firstDay * dayMs)
    const lastKey = intraday ? today : yearOf(now) + 1
    let key = intraday ? tradingDayAt(hours, from) : yearOf(from) - 1
    for (; slots.length < size && key <= lastKey; key = intraday ? adjacentTradingDay(hours, key, 1) : key + 1) {
      const candidates = slotsOf(key)
      for (let i = countWhile(candidates, ({ end }) => end <= from); i < candidates.count && slots.length < size; i++) {
        const slot = candidates.at(i)
        if (!hasBegun(slot)) break
        if (slot.lastDay >= firstDay) slots.push(slot)
      }
    }
    slots.reverse()
  }
  const bars = slots.map((slot) => barOf(symbol, slot, firstDay, today, ticksToday))
  return slots.map((slot, i) => ({
    slot,
    bar: bars[i],
    progress: progressOf(hours, period, slot, today, ticksToday),
    previousClose: bars[i + 1]?.close ?? previousCloseOf(symbol, slot),
  }))
}

/** Returns the number of bars that begin between `from` and `until`, both inclusive. */
export function countBars({ hours }: MarketSymbol, period: Period, from: number, until: number): number {
  const intraday = isIntraday(period)
  const lastDayOrYear = intraday ? tradingDayAt(hours, until) : yearOf(until)
  let count = 0
  for (
    let dayOrYear = intraday ? tradingDayAt(hours, from) : yearOf(from);
    dayOrYear <= lastDayOrYear;
    dayOrYear = intraday ? adjacentTradingDay(hours, dayOrYear, 1) : dayOrYear + 1
  ) {
    const slots = intraday ? slotsOfDay(hours, period, dayOrYear) : slotsOfYear(hours, period, dayOrYear)
    count += countWhile(slots, ({ start }) => start <= until) - countWhile(slots, ({ start }) => start < from)
  }
  return count
}

/**
 * Returns how many slots at the beginning meet a condition. All later slots must fail the condition, because
 * this is a binary search.
 */
function countWhile(slots: Slots, condition: (slot: Slot) => boolean): number {
  let [low, high] = [0, slots.count]
  while (low < high) {
    const middle = (low + high) >> 1
    if (condition(slots.at(middle))) low = middle + 1
    else high = middle
  }
  return low
}

function barOf(symbol: MarketSymbol, slot: Slot, historyFirstDay: number, today: number, ticksToday: number): Bar {
  const { hours } = symbol
  const prices = priceHistoryOf(symbol)
  const combinedBar = new CombinedBar()
  for (let day = Math.max(slot.firstDay, historyFirstDay); day <= Math.min(slot.lastDay, today); day++) {
    if (!isTradingDay(hours, day)) continue
    const fromTick = day === slot.firstDay ? slot.fromTick : 0
    const toTick = day === slot.lastDay ? slot.toTick : tickCountOf(hours, day)
    prices.addTicks(day, fromTick, day === today ? Math.min(toTick, ticksToday) : toTick, combinedBar)
  }
  return combinedBar
}

function previousCloseOf(symbol: MarketSymbol, { firstDay, fromTick }: Slot): number {
  const prices = priceHistoryOf(symbol)
  return fromTick > 0
    ? prices.tickRangeBar(firstDay, fromTick - 1, fromTick).close
    : prices.dayBar(adjacentTradingDay(symbol.hours, firstDay)).close
}

/** Returns the last tick at or before `now`, or undefined before the first trading day. */
export function lastTick(symbol: MarketSymbol, now: number): Tick | undefined {
  const { hours } = symbol
  let day = tradingDayAt(hours, now)
  let tickCount = tickCountAt(hours, day, now)
  if (tickCount === 0) {
    day = adjacentTradingDay(hours, day)
    tickCount = tickCountOf(hours, day)
  }
  return day < firstTradingDay(symbol, now) ? undefined : tickOf(symbol, day, tickCount - 1)
}

/** Returns the ticks after the time `after`, up to `until`. Oldest first. */
export function ticksBetween(symbol: MarketSymbol, after: number, until: number): Tick[] {
  const { hours } = symbol
  const ticks: Tick[] = []
  if (symbol.state) return ticks
  const lastDay = tradingDayAt(hours, until)
  for (let day = tradingDayAt(hours, after); day <= lastDay; day = adjacentTradingDay(hours, day, 1)) {
    const tickCount = tickCountAt(hours, day, until)
    for (let tick = tickCountAt(hours, day, after); tick < tickCount; tick++) ticks.push(tickOf(symbol, day, tick))
  }
  return ticks
}

function tickOf(symbol: MarketSymbol, day: number, tickIndex: number): Tick {
  const { hours } = symbol
  const prices = priceHistoryOf(symbol)
  const { close: price, volume, turnover } = prices.tickRangeBar(day, tickIndex, tickIndex + 1)
  return {
    time: timeOfTick(hours, day, tickIndex),
    price,
    volume,
    turnover,
    dayBar: prices.tickRangeBar(day, 0, tickIndex + 1),
    dayStart: sessionTimesOf(hours, day)[0].start,
    previousClose: prices.dayBar(adjacentTradingDay(hours, day)).close,
  }
}

/** Returns the market status of a symbol: one of the codes in `marketStatus`. */
export function marketStatusOf({ hours, state }: MarketSymbol, now: number): number {
  if (state) return marketStatus.notOpen
  const today = tradingDayAt(hours, now)
  if (sessionTimesOf(hours, today).some(({ start, end }) => start <= now && now < end)) return marketStatus.open
  for (const sessionType of ['preMarket', 'afterMarket'] as const) {
    const session = hours[sessionType]
    const isSessionOpen = (day: number) =>
      isTradingDay(hours, day) &&
      session &&
      timestampOf(hours.zone, day, minutesOf(session.open)) <= now &&
      now < timestampOf(hours.zone, day, minutesOf(session.close))
    if (isSessionOpen(today) || isSessionOpen(adjacentTradingDay(hours, today, 1))) return marketStatus[sessionType]
  }
  return marketStatus.closed
}
