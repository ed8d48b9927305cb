/*
 * Covers the parsing of period codes: unit, count and bar length, the test for custom periods, and
 * the split into letters and count.
 */
import { expect, it } from 'vitest'
import { getCustomPeriodStatus, getPeriodDate, parseTimeString } from './periodCodes'

it.each([
  ['H4', { u: 'H', n: 4, v: 14_400_000, type: 1, luxonType: 'hour' }],
  ['MN1', { u: 'MN', n: 1, v: 2_592_000_000, type: 4, luxonType: 'month' }],
  ['W2', { u: 'W', n: 2, v: 1_209_600_000, type: 3, luxonType: 'day' }],
  ['Tick', { u: 'Tick', n: 1, v: 1, type: -2, luxonType: 'milliseconds' }],
  ['', { u: 'S', n: 1, v: 1000, type: -1, luxonType: 'second' }],
  ['m15', { u: 'm', n: 15, v: 0, type: 0, luxonType: 'minute' }],
])('parses the period code "%s"', (code, period) => {
  expect(getPeriodDate(code)).toEqual(period)
  // Changes the returned record. If the cache handed out its own object, the next call would
  // return 99.
  getPeriodDate(code).n = 99
  expect(getPeriodDate(code)).toEqual(period)
})

it('distinguishes standard periods from custom ones', () => {
  const custom = ['H1', 'h1', 'MN1', 'S45', 'M2', 'D2', 'Tick'].filter(getCustomPeriodStatus)
  expect(custom).toEqual(['M2', 'D2', 'Tick'])
})

it('splits a period code into letters and count', () => {
  expect(['H4', 'MN1', 'Tick'].map((code) => parseTimeString(code, true))).toEqual([['H', 4], ['MN', 1], []])
  // The arrow function matters: passed directly, `parseTimeString` would take the index 1 of "M15"
  // as `ignoresCase` and match it.
  expect(['m15', 'M15'].map((code) => parseTimeString(code))).toEqual([['m', 15], []])
})
