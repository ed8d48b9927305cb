/*
 * Checks how typed figures are tidied. The clean functions keep unfinished text such as "12.",
 * while the settle functions replace what can't stand as a value.
 */
import { expect, test } from 'vitest'
import { cleanLevel, cleanParameter, settleLevel, settleParameter } from './figures'

// Surplus decimals are cut, not rounded: 2.555 becomes 2.55.
test.each([
  ['2.555', '2.55'],
  ['1.2.3', '1.23'],
  ['.5', '0.5'],
  ['-7', '-7'],
  ['7-', '7'],
  ['1a', '1'],
])('a level typed as %s becomes %s', (typed, kept) => {
  expect(cleanLevel(typed, 2)).toBe(kept)
})

// The fallback is "10". It replaces empty text and, for most names here, zero; `backstep` and
// `shift` may be 0, and `shift` negative.
test.each([
  ['period', '', '10'],
  ['period', '0', '10'],
  ['period', '-', '10'],
  ['jawsPeriod', '-3', '10'],
  ['periodCmo', '0', '10'],
  ['slowEma', '0', '10'],
  ['tenkanSen', '0', '10'],
  ['senkouSpanB', '0', '10'],
  ['slowing', '0', '10'],
  ['depth', '0', '10'],
  ['backstep', '0', '0'],
  ['step', '0.02', '0.02'],
  ['period', '20', '20'],
  ['shift', '0', '0'],
  ['shift', '-3', '-3'],
])('the parameter %s left as "%s" is %s', (name, typed, kept) => {
  expect(settleParameter(name, typed, '10')).toBe(kept)
})

test('figures keep to their limits, and an emptied level is zero', () => {
  expect(['1234567890', '-1234567890', '12.', '-'].map((text) => cleanParameter('shift', text))).toEqual([
    '999999999',
    '-999999999',
    '12.',
    '-',
  ])
  // The minus sign is dropped for a period, but kept for `shift` above.
  expect(cleanParameter('period', '-5')).toBe('5')
  expect(['', '-', '7'].map((text) => settleLevel(text, 2))).toEqual(['0.00', '0.00', '7'])
})
