/*
 * Checks how typed parameters and levels are cleaned, both during typing and on leaving the field.
 * Each case passes through a single function, so no case depends on another.
 */
import { expect, test } from 'vitest'
import { normalizeLevel, normalizeParameter, sanitizeLevel, sanitizeParameter } from './numberInputs'

test.each([
  ['2.555', '2.55'],
  ['1.2.3', '1.23'],
  ['.5', '0.5'],
  ['-7', '-7'],
  ['7-', '7'],
  ['1a', '1'],
])('a level typed as %s becomes %s', (typed, expected) => {
  expect(sanitizeLevel(typed, 2)).toBe(expected)
})

// The minimum itself is allowed: "0" stays with the minimum 0, but falls back to 10 with the
// minimum 1.
test.each([
  [1, '', '10'],
  [1, '0', '10'],
  [1, '-', '10'],
  [1, '20', '20'],
  [0, '0', '0'],
  [0, '0.02', '0.02'],
  [0, '-3', '10'],
  [Number.NEGATIVE_INFINITY, '-3', '-3'],
])('a parameter of 10 with the minimum %s, changed to "%s", becomes %s', (minimum, typed, expected) => {
  expect(normalizeParameter(minimum, typed, '10')).toBe(expected)
})

test('a parameter stays between -999999999 and 999999999', () => {
  // "12." and "-" must survive, because the user may still be typing the rest of the number.
  expect(
    ['1234567890', '-1234567890', '12.', '-'].map((text) => sanitizeParameter(Number.NEGATIVE_INFINITY, text)),
  ).toEqual(['999999999', '-999999999', '12.', '-'])
})

test('a parameter that can’t be negative loses its minus', () => {
  expect(sanitizeParameter(1, '-5')).toBe('5')
})

test('a level whose field contains no number becomes zero', () => {
  expect(['', '-', '7'].map((text) => normalizeLevel(text, 2))).toEqual(['0.00', '0.00', '7'])
})
