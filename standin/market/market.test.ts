/*
 * Checks that the simulated market agrees with itself: short bars with long ones, bars with live
 * ticks, and separate batches with one request. Small helpers turn names and UTC times into the
 * arguments of `getBars`, whose bars come newest first, while ticks come oldest first. Each test
 * passes its own fixed `now`, so the results don't depend on the day of the run. Most prices are
 * compared with each other and not with stored values; only slots, statuses and dividend ratios
 * are written out.
 */
import { expect, test } from 'vitest'
import {
  getBars,
  lastTick,
  type MarketBar,
  marketStatus,
  marketStatusOf,
  ticksBetween,
  withAdjustedPrices,
} from './market'
import { CombinedBar } from './prices'
import { type Period, unit } from './slots'
import { type MarketSymbol, symbols } from './symbols'

const symbolOf = (code: string) => symbols.find((symbol) => symbol.code === code)!
const periodOf = (name: string): Period => {
  // The optional N separates months from minutes: "MN5" is five months, "M7" seven minutes.
  // Without digits the count is 1, as for "Tick".
  const [, letters, count] = /^([A-Z][a-z]*N?)(\d*)$/.exec(name)!
  const units = {
    Tick: unit.tick,
    S: unit.second,
    M: unit.minute,
    H: unit.hour,
    D: unit.day,
    W: unit.week,
    MN: unit.month,
  }
  return { unit: units[letters as keyof typeof units], count: Number(count || 1) }
}
const at = (text: string) => Date.parse(`${text}Z`)
/**
 * Cuts off fractions of a second, so an expected end of 23:59:59 says nothing about the
 * milliseconds.
 */
const text = (time: number) => new Date(time).toISOString().slice(0, 19).replace('T', ' ')

const barsBefore = (symbol: MarketSymbol, period: string, now: number, size = 500, time = now) =>
  getBars(symbol, { period: periodOf(period), direction: 'older', time, size, now })
const barsAfter = (symbol: MarketSymbol, period: string, time: number, now: number, size = 500) =>
  getBars(symbol, { period: periodOf(period), direction: 'newer', time, size, now })

function combine(bars: readonly MarketBar[]) {
  const combined = new CombinedBar()
  // The bars are added from the oldest to the newest, because the open of the result belongs to
  // the first one and the close to the last.
  for (const { bar } of [...bars].reverse()) combined.add(bar)
  return { ...combined }
}

test.each([
  ['XAGUSD', 'Tick', 'S15'],
  ['XAGUSD', 'S5', 'M1'],
  ['600918', 'M1', 'M7'],
  ['HRBR', 'M1', 'M30'],
  ['XAUUSD', 'M15', 'H4'],
  ['BTCUSD', 'M5', 'D1'],
  ['XAUUSD', 'H1', 'D1'],
  ['EURUSD', 'H4', 'W1'],
  ['HRBR', 'D1', 'W2'],
  ['WHEAT', 'D1', 'MN1'],
  ['BTCUSD', 'MN1', 'MN5'],
])('for %s, the %s bars add up to the %s bars', (code, short, long) => {
  const symbol = symbolOf(code)
  // This time lies within a minute, so where the market is open, the newest long bar is unfinished
  // and must still equal the sum of its parts.
  const now = at('2026-03-18T14:07:21.300')
  const longBars = barsBefore(symbol, long, now, 3)
  // The short bars must cover all three long ones: three days of BTCUSD alone have up to 864 bars
  // of five minutes.
  const bars = barsBefore(symbol, short, now, 2000)
  for (const { slot, bar } of longBars) {
    const inside = bars.filter(({ slot: { start } }) => start >= slot.start && start < slot.end)
    // With a single short bar inside, the comparison would hardly test the adding up.
    expect(inside.length).toBeGreaterThan(1)
    expect(combine(inside)).toEqual({ ...bar })
  }
})

test('adjusted prices of a share are lower by the dividends of later years', () => {
  const share = symbolOf('HRBR')
  const now = at('2026-03-18T14:07:21')
  const closes = (symbol: MarketSymbol) => barsBefore(symbol, 'MN1', now, 16).map(({ bar }) => bar.close)
  const ratios = closes(withAdjustedPrices(share, now)).map((close, i) => Number((close / closes(share)[i]).toFixed(2)))
  // Newest first: three months of 2026 are unchanged, the twelve of 2025 are lower by one
  // dividend, and December 2024 by two, as 0.97 × 0.97 is about 0.94.
  expect(ratios).toEqual([...Array(3).fill(1), ...Array(12).fill(0.97), 0.94])
})

test('adjusted prices of a share have no gap at a dividend', () => {
  const share = symbolOf('HRBR')
  const now = at('2026-03-18T14:07:21')
  // The two newest daily bars at this time lie on either side of the turn of the year, where the
  // dividend falls.
  const newYear = at('2026-01-02T00:00:00')
  const gapOf = (symbol: MarketSymbol) => {
    const [first, last] = barsBefore(symbol, 'D1', newYear, 2)
    return first.bar.open / last.bar.close
  }
  // Dividing the two gaps cancels the ordinary price move between close and open, so only the
  // dividend's factor remains.
  expect(gapOf(share) / gapOf(withAdjustedPrices(share, now))).toBeCloseTo(0.97, 3)
})

/** Returns the ticks around the start of a trading day, at 22:00. */
function ticksAroundNewDay() {
  const symbol = symbolOf('EURUSD')
  const [from, until] = [at('2026-03-18T21:58:00'), at('2026-03-18T22:02:00')]
  return { symbol, from, until, ticks: ticksBetween(symbol, from, until) }
}

test('live ticks match the bars that are requested later', () => {
  const { symbol, until, ticks } = ticksAroundNewDay()
  for (const { slot, bar } of barsBefore(symbol, 'M1', until, 4)) {
    // The end of a slot is exclusive, so a tick on the border counts only for the next bar. The
    // first and last price are the open and close only because the ticks are in order of time.
    const prices = ticks.filter(({ time }) => time >= slot.start && time < slot.end).map(({ price }) => price)
    expect([prices[0], Math.max(...prices), Math.min(...prices), prices.at(-1)]).toEqual([
      bar.open,
      bar.high,
      bar.low,
      bar.close,
    ])
  }
})

test('live ticks contain the totals of their trading day', () => {
  const { ticks } = ticksAroundNewDay()
  const newDayIndex = ticks.findIndex(({ time }) => time >= at('2026-03-18T22:00:00'))
  // The first tick of a day is the whole day so far, so the day's volume must start again from it.
  // The previous close is the price of the tick just before.
  expect(ticks[newDayIndex].volume).toBe(ticks[newDayIndex].dayBar.volume)
  expect(ticks[newDayIndex].previousClose).toBe(ticks[newDayIndex - 1].price)
})

test('live ticks are the same, whatever range is requested', () => {
  const { symbol, from, until, ticks } = ticksAroundNewDay()
  expect(lastTick(symbol, until)).toEqual(ticks.at(-1))
  // The border at 22:00:30 must neither lose nor repeat a tick. It lies within the new day, so the
  // second range must also continue the day's totals and not start them at its own beginning.
  expect(
    ticksBetween(symbol, from, at('2026-03-18T22:00:30')).concat(
      ticksBetween(symbol, at('2026-03-18T22:00:30'), until),
    ),
  ).toEqual(ticks)
})

// Expected slots are in UTC, newest first. The seven-minute bar from 03:29 has one minute before
// the lunch break at 03:30 and six after 05:00, so it ends at 05:06. Groups of five months leave
// November and December as a short bar of two.
test.each([
  // BTCUSD is traded at all times, XAGUSD only until Friday.
  [
    'BTCUSD',
    'D1',
    '2026-03-15T12:00',
    ['2026-03-15 00:00:00 to 2026-03-15 23:59:59', '2026-03-14 00:00:00 to 2026-03-14 23:59:59'],
  ],
  [
    'XAGUSD',
    'H4',
    '2026-03-15T12:00',
    ['2026-03-13 12:00:00 to 2026-03-13 16:00:00', '2026-03-13 08:00:00 to 2026-03-13 12:00:00'],
  ],
  // A lunch break ends a bar of a standard period, but not of a period that a user has added.
  [
    '600918',
    'H4',
    '2026-03-18T06:00',
    ['2026-03-18 05:00:00 to 2026-03-18 07:00:00', '2026-03-18 01:30:00 to 2026-03-18 03:30:00'],
  ],
  [
    '600918',
    'M7',
    '2026-03-18T05:01',
    ['2026-03-18 03:29:00 to 2026-03-18 05:06:00', '2026-03-18 03:22:00 to 2026-03-18 03:29:00'],
  ],
  // New York's clocks went forward on 8 March.
  [
    'HRBR',
    'D1',
    '2026-03-09T15:00',
    ['2026-03-09 13:30:00 to 2026-03-09 20:00:00', '2026-03-06 14:30:00 to 2026-03-06 21:00:00'],
  ],
  // Monday's trading opens on Sunday evening.
  [
    'XAUUSD',
    'D1',
    '2026-03-08T23:00',
    ['2026-03-08 22:00:00 to 2026-03-09 21:00:00', '2026-03-05 23:00:00 to 2026-03-06 22:00:00'],
  ],
  [
    'XAUUSD',
    'H4',
    '2026-03-10T04:30',
    ['2026-03-10 04:00:00 to 2026-03-10 08:00:00', '2026-03-10 02:00:00 to 2026-03-10 04:00:00'],
  ],
  // Periods of several weeks or months are counted from the beginning of each year, so the last one
  // of a year may be shorter.
  [
    'BTCUSD',
    'W3',
    '2026-01-06T00:00',
    ['2026-01-05 00:00:00 to 2026-01-25 23:59:59', '2025-12-29 00:00:00 to 2026-01-04 23:59:59'],
  ],
  [
    'BTCUSD',
    'MN5',
    '2026-01-06T00:00',
    ['2026-01-01 00:00:00 to 2026-05-31 23:59:59', '2025-11-01 00:00:00 to 2025-12-31 23:59:59'],
  ],
])('for %s, the last two %s bars at %s have the right start and end', (code, period, now, expected) => {
  // The newest slot is given with its full length even if it is unfinished: on 6 January, the bar
  // of five months already ends on 31 May.
  expect(
    barsBefore(symbolOf(code), period, at(now), 2).map(({ slot }) => `${text(slot.start)} to ${text(slot.end)}`),
  ).toEqual(expected)
})

test.each(['Tick', 'M1', 'H3', 'D1', 'W2', 'MN1'])(
  '%s bars that are requested in two batches have no gap between them',
  (period) => {
    const symbol = symbolOf('600918')
    // Half an hour after the lunch break, so that 60 bars of a minute reach back into the morning.
    const now = at('2026-03-18T05:30:10')
    const allBars = barsBefore(symbol, period, now, 60)
    const firstBatch = barsBefore(symbol, period, now, 30)
    expect(firstBatch).toEqual(allBars.slice(0, 30))
    const { slot } = firstBatch.at(-1)!
    // A request for older bars includes the bar that starts exactly at `time`. The last bar of the
    // first batch, at index 29, is therefore repeated, and 31 bars are needed to reach the end of
    // the 60.
    expect(barsBefore(symbol, period, now, 31, slot.start)).toEqual(allBars.slice(29))
    expect(barsAfter(symbol, period, slot.start, now).slice(-1)[0].slot.start).toBeGreaterThanOrEqual(slot.start)
    // From the end of that bar, only the 29 newer ones follow, without the bar itself.
    expect(barsAfter(symbol, period, slot.end, now)).toEqual(allBars.slice(0, 29))
  },
)

test('the bars of a symbol begin with its first trading day and end with the current time', () => {
  const symbol = symbolOf('ETHUSD')
  const now = at('2026-03-18T05:30:10')
  const months = barsBefore(symbol, 'MN1', now)
  // August 2017 to March 2026 is 5 + 96 + 3 = 104 months. The default size of 500 is larger, so
  // the first trading day ends the list and not the size.
  expect([months.length, text(months.at(-1)!.slot.start)]).toEqual([104, '2017-08-01 00:00:00'])
  // From a time before the first trading day, newer bars begin with that day. The size keeps the
  // two oldest, still in the order newest first.
  expect(barsAfter(symbol, 'D1', 0, now, 2).map(({ slot }) => text(slot.start))).toEqual([
    '2017-08-02 00:00:00',
    '2017-08-01 00:00:00',
  ])
  // A range that lies wholly before the first day or after the current time gives an empty list,
  // not an error. The same holds for a symbol whose trading hasn't begun.
  expect(barsBefore(symbol, 'D1', now, 5, at('2017-07-31T23:00'))).toEqual([])
  expect(barsAfter(symbol, 'H1', now + 3_600_000, now)).toEqual([])
  expect(barsBefore(symbolOf('DAWN'), 'D1', now)).toEqual([])
})

// The closing time itself is already closed, as XAGUSD shows at 16:00:00. For 600918, 04:00 falls
// into the lunch break, which counts as closed too. HRBR trades from 13:30 to 20:00 on this date,
// so its two times lie before and after the regular session.
test.each([
  ['XAGUSD', '2026-03-13T15:59:59', marketStatus.open],
  ['XAGUSD', '2026-03-13T16:00:00', marketStatus.closed],
  ['BTCUSD', '2026-03-15T03:00:00', marketStatus.open],
  ['600918', '2026-03-18T04:00:00', marketStatus.closed],
  ['HRBR', '2026-03-18T12:00:00', marketStatus.preMarket],
  ['HRBR', '2026-03-18T21:00:00', marketStatus.afterMarket],
  ['DAWN', '2026-03-18T15:00:00', marketStatus.notOpen],
])('the market of %s at %s has the status %i', (code, now, status) => {
  expect(marketStatusOf(symbolOf(code), at(now))).toBe(status)
})
