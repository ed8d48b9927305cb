/*
 * Checks the rules for custom periods without a page: which name a unit and a count get, when a
 * period already exists, and which count a typed text becomes.
 */
import { expect, test } from 'vitest'
import { defaultPeriods, PeriodUnit } from '../tables/periods'
import { createPeriod, hasPeriod, normalizeCount } from './customPeriods'

const { min, hour, day, week } = PeriodUnit

test.each([
  [min, 90, 'M90'],
  [min, 120, 'H2'],
  [min, 1440, 'M1440'],
  [hour, 5, 'H5'],
  [week, 2, 'W2'],
])('unit %i and count %i create the period %s', (unit, count, name) => {
  expect(createPeriod(unit, count)?.name).toBe(name)
})

test("60 minutes count as the existing period of one hour, but 7 days don't count as one week", () => {
  const exists = (unit: number, count: number) => hasPeriod(defaultPeriods, unit, count)
  expect([exists(min, 60), exists(min, 7), exists(day, 7), exists(week, 1)]).toEqual([true, false, false, true])
})

test('a typed count keeps only its digits, and is limited to the largest count of its unit', () => {
  // The digits of `3a00` are 300, above the largest count of hours, 24. An empty text stays empty
  // instead of becoming 0.
  expect([normalizeCount('3a00', hour), normalizeCount('', hour), normalizeCount('-7', day)]).toEqual(['24', '', '7'])
})
