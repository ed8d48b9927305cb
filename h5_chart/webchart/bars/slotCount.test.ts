/*
 * Checks that times and indices convert into each other beyond the loaded bars and the prepared
 * future slots. For several markets and periods, the expected index comes from counting the
 * market's bars between two times. `openChart` loads the slots of such bars into a panel, sets the
 * trading sessions and then prepares the future slots. Two further tests use fixed sessions, for
 * changes of summer time and for sessions out of order.
 */
import { beforeEach, expect, test } from 'vitest'
import { dayStartMinutes, zoneInfo } from '../../../standin/market/hours'
import { countBars, getBars } from '../../../standin/market/market'
import { type Period, type Slot, unit } from '../../../standin/market/slots'
import { type MarketSymbol, symbols } from '../../../standin/market/symbols'
import { indexOnEndlessAxis, slotOnEndlessAxis } from '../axes/viewport'
import type { _PanelParam } from '../state/records'
import { addPanel, clearCharts, makeBars } from '../testing/fixtures'
import { webChartSetTradingSession, webchartSetOriginTradingHourByTL } from '../time/sessions'
import { getTimezoneOffset } from '../time/zones'
import { tryNeedMoreFutureTradingTimeInXAaxis } from './futureSlots'

beforeEach(clearCharts)

const hour = 3_600_000
/** A Monday. Summer time began in New York on the day before. */
const now = Date.UTC(2026, 2, 9, 15, 7)

/**
 * Each key is the code that the panel gets, and its value is the same period for the market that
 * supplies the expected bars.
 */
const periods: Record<string, Period> = {
  S45: { unit: unit.second, count: 45 },
  M1: { unit: unit.minute, count: 1 },
  M5: { unit: unit.minute, count: 5 },
  H1: { unit: unit.hour, count: 1 },
  H4: { unit: unit.hour, count: 4 },
  D1: { unit: unit.day, count: 1 },
  // Bars of these periods continue after a break.
  M7: { unit: unit.minute, count: 7 },
  H3: { unit: unit.hour, count: 3 },
  H20: { unit: unit.hour, count: 20 },
}

function openChart({ hours }: MarketSymbol, periodCode: string, slots: readonly Slot[]): _PanelParam {
  const bars = makeBars(slots.length).map((bar, i) => ({ ...bar, t: slots[i].start, te: slots[i].end }))
  const panel = addPanel('chart', bars, { period: periodCode })
  const { timezone, zoneId, dst } = zoneInfo(hours.zone)
  // The lists are copied, so the chart doesn't hold those of the shared `symbols`.
  const trade = hours.trade.map((sessions) => [...sessions])
  webChartSetTradingSession('chart', trade, [], getTimezoneOffset(zoneId), timezone, dst)
  // A negative start means that the trading day begins before midnight. The chart then needs the
  // original hours as well.
  if (dayStartMinutes(hours) < 0) webchartSetOriginTradingHourByTL({ panelName: 'chart', diff: true, trade })
  // This must come last, because the slots are computed from the bars and sessions set above.
  tryNeedMoreFutureTradingTimeInXAaxis(panel, true)
  return panel
}

test.each([
  { code: 'XAUUSD', market: 'gold, which is traded from the evening before' },
  { code: 'EURUSD', market: 'a currency' },
  { code: '600918', market: 'a stock with a lunch break' },
  { code: 'HK50', market: 'an index with four sessions' },
  { code: 'BTCUSD', market: 'a cryptocurrency, which is always traded' },
])('distant points of drawings are at the slots that their bars will have: $market', ({ code }) => {
  const symbol = symbols.find((symbol) => symbol.code === code)!
  for (const [periodCode, period] of Object.entries(periods)) {
    // `beforeEach` runs once per market, but each period opens a panel with the same name.
    clearCharts()
    // The slots are returned from new to old. With `now` in 2060, the market also has bars for the
    // chart's future.
    const slotsAt = (time: number, size = 1) =>
      getBars(symbol, { period, direction: 'older', time, size, now: Date.UTC(2060, 0) }).map(({ slot }) => slot)
    const loadedSlots = slotsAt(now, 500)
    const newest = loadedSlots[0].start
    const panel = openChart(symbol, periodCode, loadedSlots)

    const distances = [9, 30, 70, 300, 2000, 50_000].map((hours) => hours * hour)
    const pastTimes = distances.map((distance) => slotsAt(loadedSlots[499].start - distance)[0].start)
    // Distances start at the last prepared slot, so most of these times are beyond the array. In
    // D1, 9 hours later is still the same slot.
    const futureTimes = distances.map((distance) => slotsAt(panel.x_stand_array.at(-1)!.s + distance)[0].start)
    // `countBars` includes both ends. For the bar just before the newest one it returns 2, which
    // gives index 1. For the next bar it also returns 2, which gives -1.
    const slots = [
      ...pastTimes.map((time) => ({ time, idx: countBars(symbol, period, time, newest) - 1 })),
      ...futureTimes.map((time) => ({ time, idx: 1 - countBars(symbol, period, newest, time) })),
    ]
    const foundIndices = slots.map(({ time }) => ({ time, idx: indexOnEndlessAxis(time, panel) }))
    const foundTimes = slots.map(({ idx }) => ({ time: slotOnEndlessAxis(idx, panel).s, idx }))
    expect(foundIndices, periodCode).toEqual(slots)
    expect(foundTimes, periodCode).toEqual(slots)
  }
})

test.each([
  { change: 'begins', changeTime: Date.UTC(2026, 2, 8, 7) },
  { change: 'ends', changeTime: Date.UTC(2026, 10, 1, 6) },
])('a market that never closes has a slot for each minute when summer time $change', ({ changeTime }) => {
  const minute = 60_000
  const panel = addPanel('chart', makeBars(500, changeTime + 9 * hour, minute), { period: 'M1' })
  const everyDay = Array.from({ length: 7 }, () => [{ open: 0, close: 2400 }])
  webChartSetTradingSession('chart', everyDay, [], -5, 'America/New_York', true)
  tryNeedMoreFutureTradingTimeInXAaxis(panel, true)
  // The newest bar begins 9 hours after the change, so the first time is 8.5 * 60 = 510 slots
  // back. Only 500 bars are loaded, so all three indices are calculated. An hour skipped or
  // counted twice at the change would shift the last two by 60.
  const times = [0.5, -0.5, -4].map((hours) => changeTime + hours * hour)
  expect(times.map((time) => indexOnEndlessAxis(time, panel))).toEqual([510, 570, 780])
})

test('the start of each distant slot leads back to this slot, even if the sessions of a day aren’t in order', () => {
  const panel = addPanel('chart', makeBars(5, now), { period: 'H1' })
  const everyDay = Array.from({ length: 7 }, () => [
    { open: 2100, close: 2400 },
    { open: 900, close: 1500 },
  ])
  webChartSetTradingSession('chart', everyDay, [], 8, '', false)
  tryNeedMoreFutureTradingTimeInXAaxis(panel, true)
  // The array covers the indices from 0 down to 1 - length, so this is the first one after it.
  const firstFutureIndex = -panel.x_stand_array.length
  // Indices 0 to 4 are loaded bars, so 5 is the first older slot. With 3 + 6 = 9 hourly slots a
  // day, 50 indices cover more than five days in each direction.
  const indices = Array.from({ length: 50 }, (_, i) => [i + 5, firstFutureIndex - i]).flat()
  expect(indices.map((idx) => indexOnEndlessAxis(slotOnEndlessAxis(idx, panel).s, panel))).toEqual(indices)
})
