import { expect, test } from 'vitest'
import { defaultPeriods, PeriodUnit } from '../tables/periods'
import { countText, isKnownPeriod, newPeriod } from './customPeriods'

const { min, hour, day, week } = PeriodUnit

test.each([
  [min, 90, 'M90'],
  [min, 120, 'H2'],
  [min, 1440, 'M1440'],
  [hour, 5, 'H5'],
  [week, 2, 'W2'],
])('unit %i, count %i makes %s', (unit, count, name) => {
  expect(newPeriod(unit, count)?.name).toBe(name)
})

test('a period that is there can’t be made again, under another unit neither', () => {
  const known = (unit: number, count: number) => isKnownPeriod(defaultPeriods, unit, count)
  expect([known(min, 60), known(min, 7), known(day, 7), known(week, 1)]).toEqual([true, false, false, true])
})

test('a count holds digits, up to what its unit allows', () => {
  expect([countText('3a00', hour), countText('', hour), countText('-7', day)]).toEqual(['24', '', '7'])
})
