import { expect, test } from 'vitest'
import { cleanLevel, cleanParameter, settleLevel, settleParameter } from './numberInputs'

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

test.each([
  [1, '', '10'],
  [1, '0', '10'],
  [1, '-', '10'],
  [1, '20', '20'],
  [0, '0', '0'],
  [0, '0.02', '0.02'],
  [0, '-3', '10'],
  [Number.NEGATIVE_INFINITY, '-3', '-3'],
])('a parameter of at least %s left as "%s" is %s', (least, typed, kept) => {
  expect(settleParameter(least, typed, '10')).toBe(kept)
})

test('figures keep to their limits, and an emptied level is zero', () => {
  expect(
    ['1234567890', '-1234567890', '12.', '-'].map((text) => cleanParameter(Number.NEGATIVE_INFINITY, text)),
  ).toEqual(['999999999', '-999999999', '12.', '-'])
  expect(cleanParameter(1, '-5')).toBe('5')
  expect(['', '-', '7'].map((text) => settleLevel(text, 2))).toEqual(['0.00', '0.00', '7'])
})
