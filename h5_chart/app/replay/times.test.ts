import { expect, test } from 'vitest'
import { parsePeriodName } from '../tables/periods'
import { barSoFar, earliestStart, isOutside, progressAt, quickStart, randomStart, rangeOfPeriod } from './times'

const day = 86_400_000
const now = Date.UTC(2026, 0, 1)

test.each([
  ['the first bar at the earliest', { firstTime: now - 380 * day, lastTime: now }, 0, now - 380 * day],
  [
    'half a year before the last bar at the latest',
    { firstTime: now - 380 * day, lastTime: now },
    0.5,
    now - 280 * day,
  ],
  [
    'no earlier than 2010, even when little follows',
    { firstTime: 0, lastTime: earliestStart + day },
    0.9,
    earliestStart,
  ],
  ['no range known', undefined, 1 - 1e-12, now - 180 * day - 1],
])('a random start: %s', (_, range, chance, start) => {
  expect(randomStart(range && { period: 'H1', ...range }, now, chance)).toBe(start)
})

test('the range of a month is found under both of its names', () => {
  const month = { period: 'MN', firstTime: 1, lastTime: 2 }
  expect(rangeOfPeriod([{ ...month, period: 'M1' }, month], 'MN1')).toBe(month)
})

test.each([
  ['M5', Date.UTC(2026, 0, 1), 300_000],
  ['W1', Date.UTC(2026, 0, 4, 22), 7 * day],
  ['MN1', Date.UTC(2026, 0, 1), 31 * day],
])('the last bar in %s has data up to its end', (name, lastTime, length) => {
  const isOut = (time: number) => isOutside({ period: name, firstTime: 10, lastTime }, parsePeriodName(name)!, time)
  expect([9, 10, lastTime + length, lastTime + 2 * length].map(isOut)).toEqual([true, false, false, true])
})

test('progress is whole percent within the range', () => {
  expect([progressAt(5, 10, 20), progressAt(17.95, 10, 20), progressAt(30, 10, 20), progressAt(10, 10, 10)]).toEqual([
    0, 79, 100, 0,
  ])
})

test('a quick range begins whole months ago, but not before the first bar', () => {
  const time = Date.UTC(2026, 4, 31, 12)
  const since = (firstTime: number) => ({ period: 'H1', firstTime, lastTime: time })
  expect(quickStart(since(0), time, 3)).toBe(Date.UTC(2026, 1, 28, 12))
  expect(quickStart(since(time - day), time, 60)).toBe(time - day)
  expect(quickStart(undefined, time, 3)).toBe(Date.UTC(2026, 1, 28, 12))
})

test('of a bar that isn’t over only its past shows: the range, the volume and the change so far', () => {
  const bar = { t: 0, te: 60, o: 10, h: 19, l: 3, c: 4, v: 900, cha: -4, char: -0.5 }
  const part = { ...bar, te: 5, o: 10, h: 12, l: 9, c: 11, v: 7 }
  const shorter = [{ ...part, t: 5, te: 10, h: 13 }, part, { ...part, t: -5, te: 0, h: 99, l: 1 }]
  expect(barSoFar(bar, shorter, 11)).toEqual({ ...bar, h: 13, l: 9, c: 11, v: 14, cha: 3, char: 3 / 8 })
})
