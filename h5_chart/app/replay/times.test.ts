/*
 * Checks the time calculations of a replay with fixed inputs. The current time and the random
 * number are passed in, so the results are exact, and most cases sit on a limit where an error of
 * one step would show.
 */
import { expect, test } from 'vitest'
import { parsePeriodName } from '../tables/periods'
import {
  earliestStart,
  hasNoBarAt,
  percentAt,
  randomStartTime,
  rangeOfPeriod,
  startTimeMonthsAgo,
  truncateBar,
} from './times'

const day = 86_400_000
const now = Date.UTC(2026, 0, 1)

// The latest start is 180 days before the last bar. In the second case, the start can be 380 to
// 180 days ago, and half of these 200 days gives 280. In the third, the latest start is before
// 2010, so the random number has no effect. In the last, rounding down gives 1 ms less than the
// limit.
test.each([
  ['at the first bar at the earliest', { firstTime: now - 380 * day, lastTime: now }, 0, now - 380 * day],
  [
    'between the first bar and half a year before the last one',
    { firstTime: now - 380 * day, lastTime: now },
    0.5,
    now - 280 * day,
  ],
  [
    'in 2010 at the earliest, even if few bars follow',
    { firstTime: 0, lastTime: earliestStart + day },
    0.9,
    earliestStart,
  ],
  ['half a year ago at the latest if the range is unknown', undefined, 1 - 1e-12, now - 180 * day - 1],
])('a replay at a random time starts %s', (_, range, random, start) => {
  expect(randomStartTime(range && { period: 'H1', ...range }, now, random)).toBe(start)
})

test('the time range of monthly bars is found, although the service calls their period "MN" and the page "MN1"', () => {
  const month = { period: 'MN', firstTime: 1, lastTime: 2 }
  // The range of the minute bars comes first, so a search that confused "M1" with "MN1" would
  // return the wrong one.
  expect(rangeOfPeriod([{ ...month, period: 'M1' }, month], 'MN1')).toBe(month)
})

test.each([
  ['M5', Date.UTC(2026, 0, 1), 300_000],
  ['W1', Date.UTC(2026, 0, 4, 22), 7 * day],
  ['MN1', Date.UTC(2026, 0, 1), 31 * day],
])('the time range of %s bars includes the whole last bar', (name, lastTime, length) => {
  const hasNoBar = (time: number) => hasNoBarAt({ period: name, firstTime: 10, lastTime }, parsePeriodName(name)!, time)
  // The end of the last bar still counts as inside: for M5, `lastTime` + 300,000 has a bar.
  expect([9, 10, lastTime + length, lastTime + 2 * length].map(hasNoBar)).toEqual([true, false, false, true])
})

test('the progress of a replay is a whole percentage from 0 to 100', () => {
  // 7.95 of 10 is 79.5 percent, which is cut to 79, not rounded. An empty range gives 0 instead of
  // a division by zero.
  expect([percentAt(5, 10, 20), percentAt(17.95, 10, 20), percentAt(30, 10, 20), percentAt(10, 10, 10)]).toEqual([
    0, 79, 100, 0,
  ])
})

test('a quick range such as "last 3 months" starts that many calendar months ago, but not before the first bar', () => {
  const time = Date.UTC(2026, 4, 31, 12)
  const rangeFrom = (firstTime: number) => ({ period: 'H1', firstTime, lastTime: time })
  // Three months before 31 May would be 31 February, so the result is the last day of that month.
  expect(startTimeMonthsAgo(rangeFrom(0), time, 3)).toBe(Date.UTC(2026, 1, 28, 12))
  expect(startTimeMonthsAgo(rangeFrom(time - day), time, 60)).toBe(time - day)
  expect(startTimeMonthsAgo(undefined, time, 3)).toBe(Date.UTC(2026, 1, 28, 12))
})

test('the part of a bar up to the replay time contains only the prices, the volume and the change until then', () => {
  const bar = { t: 0, te: 60, o: 10, h: 19, l: 3, c: 4, v: 900, cha: -4, char: -0.5 }
  const part = { ...bar, te: 5, o: 10, h: 12, l: 9, c: 11, v: 7 }
  const shorterBars = [{ ...part, t: 5, te: 10, h: 13 }, part, { ...part, t: -5, te: 0, h: 99, l: 1 }]
  // The previous close is 4 + 4 = 8, so a price of 11 gives a change of 3. The bar that starts at
  // -5 is left out with its 99 and 1, and the other two add up to a volume of 14.
  expect(truncateBar(bar, shorterBars, 11)).toEqual({ ...bar, h: 13, l: 9, c: 11, v: 14, cha: 3, char: 3 / 8 })
})
